#include "ctrlsupport/buttons.h"

#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/layout.h"

namespace {

// In place of its text.
void ShowPicture(CButton& button, const CBitmap& picture) {
  if (picture.IsEmpty()) return;
  button.SetWindowText(L"");
  button.SetPicture(picture);
}

}  // namespace

void QDCtrlCheck::ParseXml(const XmlNode& element, QDCtrlBase* owner) {
  CreateInner(button_, ui::kCheckBox, element, true);
  initial_ = element.Value(L"state") == L"CHECKED";
  button_.SetCheck(initial_);
  if (!Id().IsEmpty()) variables_.push_back(Id());
  for (const XmlNode* variable : ChildrenAt(&element, L"", L"variable")) {
    variables_.push_back(variable->Value(L"id", variable->Value()));
  }
  On(ui::Event::kClick, kInner, [this](const ui::Notice&) {
    RefreshMultiChecks();
    TellChoice();
    return 0;
  });
  Support().AddControl(*this);
  Join(owner);
}

// A box without a text stands in the middle.
void QDCtrlCheck::Layout(const RECT& client) {
  constexpr int kBoxWidth = -4;
  RECT place = client;
  if (button_.GetWindowText().IsEmpty()) {
    const int width = std::min(QDLayout::Size2Pixels(kBoxWidth).cx, client.Width());
    place.left += (client.Width() - width) / 2;
    place.right = place.left + width;
  }
  button_.MoveWindow(place);
}

void QDCtrlCheck::SetCheck(bool check) {
  if (!IsWindowEnabled()) return;
  button_.SetCheck(check);
  RefreshMultiChecks();
}

void QDCtrlCheck::RefreshMultiChecks() {
  for (QDCtrlMultiCheck* button : multi_checks_) button->RefreshImage();
}

void QDCtrlCheck::CreateXml(XmlNode& result) {
  if (!IsChecked()) return;
  for (const QDWString& variable : variables_) result.NewChild(L"variable")->SetValue(variable);
}

void QDCtrlMultiCheck::ParseXml(const XmlNode& element, QDCtrlBase*) {
  CreateInner(button_, ui::kPushButton, element, true);
  for (const XmlNode* child : element.Childs()) {
    if (child->Tag() == L"check") check_ids_.insert(child->Value());
    CBitmap* slot = child->Tag() == L"checked"     ? &checked_
                    : child->Tag() == L"unchecked" ? &unchecked_
                                                   : nullptr;
    if (!slot || !slot->IsEmpty()) continue;
    *slot = Support().GetImage(child->Node(L"image"));
    Show(*slot);
  }
  OnClick(kInner, &QDCtrlMultiCheck::OnClicked);
  Support().AddControl(*this);
}

void QDCtrlMultiCheck::AddCheck(QDCtrlCheck& check) {
  checks_.push_back(&check);
  check.AddMultiCheck(*this);
}

bool QDCtrlMultiCheck::AllAreChecked() const {
  return std::ranges::all_of(checks_, &QDCtrlCheck::IsChecked);
}

void QDCtrlMultiCheck::RefreshImage() {
  if (shown_ && !is_ticking_) Show(AllAreChecked() ? checked_ : unchecked_);
}

void QDCtrlMultiCheck::Show(const CBitmap& picture) {
  if (picture.IsEmpty() || &picture == shown_) return;
  shown_ = &picture;
  ShowPicture(button_, picture);
}

void QDCtrlMultiCheck::OnClicked() {
  const bool tick = !AllAreChecked();
  is_ticking_ = true;
  for (QDCtrlCheck* check : checks_) check->SetCheck(tick);
  is_ticking_ = false;
  RefreshImage();
}

void QDCtrlRadioButton::ParseXml(const XmlNode& element, QDCtrlBase* owner) {
  for (const XmlNode* node : ChildrenAt(&element, L"", L"option")) {
    if (!Support().HasRoom()) break;
    const int place = static_cast<int>(options_.size());
    Option& option = options_.emplace_back();
    option.value = ReadDouble(node->Value(L"value"));
    CreateInner(option.button, ui::kRadioButton, *node, true, {}, kInner + place);
    const bool selected = IsTrue(*node, L"selected");
    if (selected) initial_ = option.value;
    if (selected || place == 0) option.button.SetCheck(true);
  }
  Join(owner);
}

void QDCtrlRadioButton::Layout(const RECT& client) {
  if (options_.empty()) return;
  const int count = static_cast<int>(options_.size());
  const int share = 100 / count, rest = 100 - count * share;
  QDVerticalLayout column(nullptr);
  column.AddGap(rest / 2);
  for (const Option& option : options_) column.AddControl(option.button.Handle(), share);
  column.AddGap(rest - rest / 2);
  RECT room = client;
  room.Inflate(-ui::kEdge, -ui::kEdge);
  column.Layout(room);
}

void QDCtrlRadioButton::CreateXml(XmlNode& result) {
  for (const Option& option : options_) {
    if (!option.button.GetCheck() || option.value == initial_) continue;
    AppendValue(result, L"variable", Id(), QDFormat(L"%.2f", option.value));
  }
}

void QDCtrlResetMaximeter::ParseXml(const XmlNode& element, QDCtrlBase* owner) {
  CreateInner(button_, ui::kPushButton, element, true);
  ShowPicture(button_, Support().GetImage(element.Node(L"image")));
  On(ui::Event::kClick, kInner,
     [](const ui::Notice&) { return AfxMessageBox(L"RESET MAXIMETRO"); });
  Join(owner);
}
