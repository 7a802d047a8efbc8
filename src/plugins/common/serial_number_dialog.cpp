#include "plugins/common/serial_number_dialog.h"

#include "driversupport/devices/common/model_device.h"
#include "platform/ui/message_box.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/progress_dialogs.h"

using namespace ui;

namespace {

enum { kCaption = 6584, kHint = 6586 };
constexpr Control kControls[] = {
    {kCaption, kLabel, Text(32314), {.centred = true}},
    {SerialNumberDialog::kSerialNumber,
     kEdit,
     {},
     {.limit = SerialNumberModel::kDigits, .digits = true}},
    {kHint, kLabel, Text(33806), {.centred = true}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{290, 90}, kFixedFrame, kControls};

}  // namespace

SerialNumberDialog::SerialNumberDialog(CWnd* parent, const SerialNumberModel& model, int station,
                                       QDDriverConnection* connection, bool& is_taken)
    : CDialog(kDialog, parent),
      model_(model),
      station_(station),
      connection_(connection),
      is_taken_(is_taken) {}

bool SerialNumberDialog::Offer() { return Confirm(Owner(), 33804_text) && DoModal() == IDOK; }

bool SerialNumberDialog::OnInitDialog() {
  SetWindowText(
      QDFormat(QDLoadString(33805).Text(), QDMeridaneSetup::Get().DriverName(model_.type)));
  Arrange(*this, Column{Put(kCaption), kLabelEditGap, Row{30, Sized(40, Put(kSerialNumber)), 30},
                        kMediumGap, Put(kHint), OkCancel()});
  return true;
}

void SerialNumberDialog::OnOK() {
  const QDWString typed = GetDlgItemText(kSerialNumber);
  if (const QDWString complaint = model_.complaint(typed); !complaint.IsEmpty()) {
    RefuseField(kSerialNumber, complaint);
    return;
  }
  const int serial_number = ReadInt(typed);
  CDlgProgress dialog(this);
  dialog.Setup(QDLoadString(600), QDLoadString(601), QDLoadString(32037), true);
  dialog.SetButtonText(QDLoadString(312));
  // A cancel that comes too late must not hide that the instrument has taken its station.
  bool assigned = false;
  RunJob(dialog, [&](QDProgress& progress) { return assigned = Assign(progress, serial_number); });
  EndDialog(assigned ? IDOK : IDCANCEL);
}

bool SerialNumberDialog::Assign(QDProgress& progress, uint32_t serial_number) const {
  if (!connection_ || !connection_->Open()) return false;
  XmlDocument node;
  node.Create(L"Device");
  node.Root()->SetValue(L"Driver", model_.type);
  node.Root()->SetValue(L"Name", model_.type);  // a driver without one refuses its node
  node.Root()->SetValue(L"StNum", station_);
  const TrialDriver<QDDriverDevice> device = NewTrialDevice(*node.Root());
  if (!device) return false;
  device->Start();
  is_taken_ = IsTaken(progress, station_, *connection_, model_.rates.front());
  if (is_taken_ || progress.Cancelled()) return false;

  progress.SetRange(0, std::ssize(model_.rates) + 1);
  int tried = 0;
  for (const int rate : model_.rates) {
    connection_->SetOutput(rate, 8, 0, 0);
    model_.tell(*device, *connection_, serial_number, rate);
    for (int attempt = 0; attempt < model_.attempts; ++attempt) {
      if (device->ReadVersion(*connection_, false)) {
        const uint32_t found = static_cast<const QDModelDevice&>(*device).SerialNumber();
        is_taken_ = found != 0 && found != serial_number;
        return !is_taken_;
      }
      if (progress.Cancelled()) return false;
    }
    progress.SetPos(++tried);
  }
  return false;
}
