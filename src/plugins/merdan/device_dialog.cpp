#include "plugins/merdan/device_dialog.h"

#include "deviceconfig/trial_run.h"
#include "driversupport/outside/outside_device.h"
#include "platform/ui/message_box.h"
#include "support/protected_password.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"

using namespace ui;

namespace {

using Dialog = QDDlgNewModifyMerdan;

constexpr FormRow kRows[] = {
    NameField(5000, 5001),
    DescriptionField(5002, 5003),
    EditField(5004, Text(771), 5005, L"Address", 128),
    SocketField(5006, 5007).Digits(),
    EditField(5008, Text(900), Dialog::kUser, L"User", 64),
    {{Dialog::kPassword, kEdit, {}, {.limit = 64, .password = true}}, 5010, Text(291)},
    {{Dialog::kAnonymous, kCheckBox, Text(889)}},
};

constexpr TrialRun kTrial = {2000, &QDOutsideDevice::IsReached};

bool IsServerPort(int port) { return port == 80 || (port >= 1025 && port <= UINT16_MAX); }

}  // namespace

QDDlgNewModifyMerdan::QDDlgNewModifyMerdan(CWnd* parent, XmlNode* device, XmlNode* root)
    : QDDeviceForm({220, kRows}, parent, device, root->Node(L"CommSystem")) {
  OnClick(kAnonymous, &Dialog::OnMerdanAnonymous);
}

bool QDDlgNewModifyMerdan::OnInitDialog() {
  QDDeviceForm::OnInitDialog();
  SetTyped(L"Socket", Node().Value(L"Socket"));
  QDString password;  // stays empty when it was protected on another machine
  UnprotectPassword(Node().Value(L"Password"), password);
  SetDlgItemText(kPassword, Utf8ToWide(password.View()).c_str());
  CheckDlgButton(kAnonymous, IsTrue(Node(), L"Anonymous"));
  OnMerdanAnonymous();
  return true;
}

Cell QDDlgNewModifyMerdan::Cells() const {
  return Column{LabelAbove(5000, 5001),
                LabelAbove(5002, 5003),
                Row{Sized(80, LabelAbove(5004, 5005)), Sized(20, LabelAbove(5006, 5007))},
                LabelAbove(5008, kUser),
                LabelAbove(5010, kPassword),
                Put(kAnonymous)};
}

void QDDlgNewModifyMerdan::OnMerdanAnonymous() {
  for (const int row : {kUser, kPassword}) EnableRow(row, !IsAnonymous());
}

bool QDDlgNewModifyMerdan::IsValid() {
  return CheckName() && Require(!Typed(L"Address").IsEmpty(), L"Address", 34234_text) &&
         CheckNameIsFree() && Require(!Typed(L"Socket").IsEmpty(), L"Socket", 589_text) &&
         Require(IsServerPort(TypedNumber(L"Socket")), L"Socket", 32398_text) &&
         Require(IsAnonymous() || !Typed(L"User").IsEmpty() || GetDlgItemText(kPassword).IsEmpty(),
                 L"User", 905_text);
}

bool QDDlgNewModifyMerdan::Verify() {
  if (!ProtectPassword(WideToUtf8(GetDlgItemText(kPassword).View()).c_str(), protected_password_)) {
    AfxMessageBox(61703_text, MB_ICONERROR, this);
    return false;
  }
  XmlDocument trial = TrialNode({L"Name", L"Address", L"Socket", L"User"});
  WriteLogin(*trial.Root());
  return RunSearch(true,
                   [&](QDProgress& progress) { return kTrial.Check(*trial.Root(), progress); }) ||
         Confirm(this, IsModifying() ? 581_text : 375_text);
}

void QDDlgNewModifyMerdan::Store() {
  QDDeviceForm::Store();
  WriteLogin(Node());
}

void QDDlgNewModifyMerdan::WriteLogin(XmlNode& device) const {
  device.SetValue(L"Password", protected_password_);
  SetFlag(device, L"Anonymous", IsAnonymous());
}
