#include "plugins/novrel/serial_number.h"

#include "platform/ui/message_box.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/string_table.h"
#include "tools/text_id.h"
#include "toolsmfc/progress_dialogs.h"

using namespace ui;

namespace {

constexpr int kDigits = 9;
constexpr int kSeries = 386, kOfOneSeries = 1'000'000;
constexpr int kRates[] = {19200, 9600, 4800, 2400, 1200};
constexpr int kAttempts = 3;

enum { kCaption = 6584, kHint = 6586 };
constexpr Control kControls[] = {
    {kCaption, kLabel, Text(32314), {.centred = true}},
    {CDlgNewSerialnumberNovrel::kSerialNumber, kEdit, {}, {.limit = kDigits, .digits = true}},
    {kHint, kLabel, Text(33806), {.centred = true}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{290, 90}, kFixedFrame, kControls};

}  // namespace

bool QDDlgChildDeviceNovrelCfg::AssignDeviceStnum(int station, QDDriverConnection* connection) {
  return Ask(QDLoadString(33804)) &&
         CDlgNewSerialnumberNovrel(this, station, connection).DoModal() == IDOK;
}

CDlgNewSerialnumberNovrel::CDlgNewSerialnumberNovrel(CWnd* parent, int station,
                                                     QDDriverConnection* connection)
    : CDialog(kDialog, parent), station_(station), connection_(connection) {}

bool CDlgNewSerialnumberNovrel::OnInitDialog() {
  SetWindowText(QDFormat(QDLoadString(33805).Text(),
                         QDMeridaneSetup::Get().DriverName(driver_type::kNovrel)));
  Arrange(*this, Column{Put(kCaption), kLabelEditGap, Row{30, Sized(40, Put(kSerialNumber)), 30},
                        kMediumGap, Put(kHint), OkCancel()});
  return true;
}

void CDlgNewSerialnumberNovrel::OnOK() {
  const int serial_number = ReadInt(GetDlgItemText(kSerialNumber));
  if (serial_number / kOfOneSeries != kSeries) {
    RefuseField(kSerialNumber, QDFormat(QDLoadString(33807).Text(), kDigits, L"386123123"));
    return;
  }
  CDlgProgress dialog(this);
  dialog.Setup(QDLoadString(600), QDLoadString(601), QDLoadString(32037), true);
  dialog.SetButtonText(QDLoadString(312));
  // A cancel that comes too late must not hide that the analyser has taken its station.
  bool assigned = false;
  RunJob(dialog, [&](QDProgress& progress) { return assigned = Assign(progress, serial_number); });
  EndDialog(assigned ? IDOK : IDCANCEL);
}

bool CDlgNewSerialnumberNovrel::Assign(QDProgress& progress, uint32_t serial_number) const {
  if (!connection_ || !connection_->Open()) return false;
  XmlDocument node;
  node.Create(L"Device");
  node.Root()->SetValue(L"Driver", driver_type::kNovrel);
  node.Root()->SetValue(L"Name", driver_type::kNovrel);  // a driver without one refuses its node
  node.Root()->SetValue(L"StNum", station_);
  const TrialDriver<QDDriverDevice> analyser = NewTrialDevice(*node.Root());
  if (!analyser) return false;
  analyser->Start();

  progress.SetRange(0, std::ssize(kRates) + 1);
  int tried = 0;
  for (const int rate : kRates) {
    connection_->SetOutput(rate, 8, 0, 0);
    QDDriverDeviceNovrel::SetupStnumFromSerialNumber(*connection_, station_, serial_number, rate);
    for (int attempt = 0; attempt < kAttempts; ++attempt) {
      if (analyser->ReadVersion(*connection_, false)) return true;
      if (progress.Cancelled()) return false;
    }
    progress.SetPos(++tried);
  }
  return false;
}
