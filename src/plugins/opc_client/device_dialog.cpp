#include "plugins/opc_client/device_dialog.h"

#include "deviceconfig/trial_run.h"
#include "driversupport/outside/opc_client.h"
#include "platform/ui/message_box.h"
#include "plugins/opc_client/browse_dialogs.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

using namespace ui;

namespace {

constexpr FormRow kRows[] = {
    NameField(5000, 5001),
    DescriptionField(5002, 5003),
    EditField(5004, Text(34733), 5005, L"Address", 128),
    {{QDDlgNewModifyOPCClient::kSearch, kImageButton, Text(218)}},
};

constexpr TrialRun kTrial = {6000, &QDOutsideDevice::IsReached};

}  // namespace

QDDlgNewModifyOPCClient::QDDlgNewModifyOPCClient(CWnd* parent, XmlNode* device, XmlNode* root)
    : QDDeviceForm({260, kRows}, parent, device, root->Node(L"CommSystem")) {
  OnClick(kSearch, &QDDlgNewModifyOPCClient::OnOPCClientSearch);
}

Cell QDDlgNewModifyOPCClient::Cells() const {
  return Column{
      LabelAbove(5000, 5001), LabelAbove(5002, 5003),
      Row{Sized(70, LabelAbove(5004, 5005)), Sized(30, Column{kTextHeightGap, Put(kSearch)})}};
}

void QDDlgNewModifyOPCClient::OnOPCClientSearch() {
  QDDlgSelectOPCServer dialog(this);
  if (dialog.DoModal() == IDOK) SetTyped(L"Address", dialog.SelectedUrl());
}

bool QDDlgNewModifyOPCClient::IsValid() {
  return CheckName() && Require(!Typed(L"Address").IsEmpty(), L"Address", 34234_text) &&
         CheckNameIsFree();
}

bool QDDlgNewModifyOPCClient::Verify() {
  const XmlDocument trial = TrialNode({L"Name", L"Address"});
  return RunSearch(true,
                   [&](QDProgress& progress) { return kTrial.Check(*trial.Root(), progress); }) ||
         Confirm(this, IsModifying() ? 581_text : 375_text);
}
