#include "usrsupport/setup_dialog.h"

#include <algorithm>

#include "core/ui/wait_behind.h"
#include "platform/ui/application.h"
#include "platform/ui/message_box.h"
#include "support/meridane_setup.h"
#include "tools/format.h"

using namespace ui;

DeviceSetupDialog::DeviceSetupDialog(const OptionsCall& call)
    : FormDialog(call.parent), node_(*call.node), device_(call.device) {}

int DeviceSetupDialog::DoModal() {
  const int cancelled = device_.CancelledRequests();
  if (!ReadConfiguration()) {
    if (device_.CancelledRequests() == cancelled) AfxMessageBox(330_text, MB_OK, Owner());
    return IDCANCEL;
  }
  return MayOpen() ? FormDialog::DoModal() : IDCANCEL;
}

bool DeviceSetupDialog::OnInitDialog() {
  SetWindowText(Words(523_text, TypeName()).text);
  AddPages();
  Finish();
  return true;
}

QDWString DeviceSetupDialog::TypeName() const {
  return QDMeridaneSetup::Get().DriverName(device_.ModelClass());
}

Cell DeviceSetupDialog::AddInformation(const Information& information) {
  const int frame = Add(kGroupBox, 282_text);
  const auto pair = [this](int caption, int id, const QDWString& value) {
    const Traits traits{.hidden = id == kVersion && value.IsEmpty()};
    const int label = Add(kLabel, caption, traits);
    const Control shown[] = {{id, kLabel, value.Text(), traits}};
    Add(shown);
    return Column{Put(label), kLabelEditGap, Row{kMediumGap, Put(id)}};
  };
  const Row first{pair(283_text, kStation, QDFormat(L"%d", information.station)),
                  pair(285_text, kModel, information.model)};
  const Cell identifier = pair(290_text, kIdentifier, information.identifier);
  const Cell version = pair(286_text, kVersion, information.version);
  const Cell description = pair(284_text, kDescription, node_.Value(L"Description"));
  if (!information.serial_number) return Box(frame, {first, Row{identifier, version}, description});
  const Cell serial_number = pair(32314_text, kSerialNumber, *information.serial_number);
  return Box(frame, {first, Row{identifier, serial_number}, Row{description, version}});
}

void DeviceSetupDialog::Reset(const ResetTexts& texts, const std::function<bool()>& send) {
  if (!Confirm(this, texts.question)) return;
  const bool done = (CWaitCursor(), send());
  AfxMessageBox(done ? texts.done : texts.failed, done ? MB_ICONINFORMATION : MB_ICONWARNING, this);
}

void DeviceSetupDialog::SendClock(const std::function<bool()>& send) {
  Reset({32921_text, 32924_text, 32923_text}, [&] {
    return WaitBehind(this, Words(32922_text).text, [&](QDProgress&) { return send(); });
  });
}

Words DeviceSetupDialog::WithUnit(int text, const wchar_t* unit) {
  return QDFormat(L"%s (%s)", Words(text).text.Text(), unit);
}

DeviceSetupDialog::Change DeviceSetupDialog::Pending() { return std::max(IsModified(), failed_); }

bool DeviceSetupDialog::Write(Change change) {
  if (!Confirm(this, 326_text)) return false;
  if (!MayWrite()) return false;
  // Some instruments are read once more first, which the user may cancel.
  const int cancelled = device_.CancelledRequests();
  while (!(CWaitCursor(), WriteConfiguration())) {
    failed_ = change;
    if (device_.CancelledRequests() != cancelled) return false;
    if (AfxMessageBox(329_text, MB_RETRYCANCEL | MB_ICONWARNING, this) != IDRETRY) return false;
  }
  return true;
}

void DeviceSetupDialog::OnOK() {
  if (!IsValid()) return;
  const Change change = Pending();
  if (change == kNoChange) return EndDialog(IDCANCEL);
  if (change >= kInstrumentChange && !Write(change)) return;
  if (change == kScaleChange) device_.RestartValues();
  KeepInDevice();
  if (saves_node_) device_.SaveCfg(node_);
  EndDialog(IDOK);
}
