#include "plugins/merdan/selection_screen.h"

#include <set>

#include "platform/ui/message_box.h"
#include "tools/text_id.h"
#include "tools/xml_nodes.h"
#include "toolsmfc/image_button.h"
#include "toolsmfc/layout.h"

using namespace ui;

namespace {

constexpr Control kControls[] = {
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{520, 400}, kMaximiseFrame, kControls, Text(10102)};

}  // namespace

CDlgVarSelection::CDlgVarSelection(CWnd* parent, const XmlNode& selection)
    : CDialog(kDialog, parent), selection_(selection) {}

bool CDlgVarSelection::OnInitDialog() {
  for (const XmlNode* image : ChildrenAt(&selection_, L"", L"image")) support_.AddImage(*image);
  if (const XmlNode* layout = LayoutElement(selection_)) {
    screen_.Create(*this, support_, *layout, nullptr);
  }
  SetLayout([this](const RECT& client) { Layout(client); });
  return true;
}

void CDlgVarSelection::Layout(const RECT& client) {
  QDHoritzontalLayout buttons(Handle());
  buttons.AddGap(10);
  buttons.AddControl(IDOK, 40);
  buttons.AddGap(kSmallGap);
  buttons.AddControl(IDCANCEL, 40);
  buttons.AddGap(10);
  QDVerticalLayout column(Handle());
  column.SetBorders(kSmallGap, kSmallGap);
  column.AddGap(kSmallGap);
  column.AddControl(screen_.Handle(), 100);
  column.AddGap(kSmallGap);
  column.AddLayout(&buttons, kButtonHeight);
  column.AddGap(kSmallGap);
  column.Layout(client);
}

void CDlgVarSelection::OnOK() {
  XmlDocument result;
  result.Create(L"variablesSelected");
  screen_.CreateXml(*result.Root());
  variables_.clear();
  std::set<QDWString> taken = {L""};
  for (const XmlNode* variable : ChildrenAt(result.Root(), L"", L"variable")) {
    if (taken.insert(variable->Value()).second) variables_.push_back(variable->Value());
  }
  variables_.empty() ? void(AfxMessageBox(3320_text, MB_OK, this)) : CDialog::OnOK();
}
