#include "ctrlsupport/containers.h"

#include "ctrlsupport/buttons.h"
#include "ctrlsupport/cfg_controls.h"
#include "ctrlsupport/cfg_var_limit.h"
#include "ctrlsupport/fields.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/layout.h"

namespace {

constexpr int kFrame = ui::kEdge + 1;  // of a box, and of a tab's page

template <typename Control>
std::unique_ptr<QDCtrlBase> New() {
  return std::make_unique<Control>();
}

struct ElementRow {
  const wchar_t* tag;
  std::unique_ptr<QDCtrlBase> (*make)();
};
constexpr ElementRow kElements[] = {
    {L"horizontal", &New<QDCtrlLayout>},
    {L"vertical", &New<QDCtrlLayout>},
    {L"tab", &New<QDCtrlTab>},
    {L"box", &New<QDCtrlBox>},
    {L"multiCheck", &New<QDCtrlMultiCheck>},
    {L"check", &New<QDCtrlCheck>},
    {L"label", &New<QDCtrlLabel>},
    {L"radioButton", &New<QDCtrlRadioButton>},
    {L"edit", &New<QDCtrlEdit>},
    {L"comboBox", &New<QDCtrlComboBox>},
    {L"resetMaximeter", &New<QDCtrlResetMaximeter>},
    {L"cfgVarLimit", &New<QDCtrlCfgVarLimit>},
    {L"cfgAlarm", &New<QDCtrlCfgAlarm>},
    {L"cfgAnalogOutput", &New<QDCtrlCfgAnalogOutput>},
    {L"cfgAnalogInput", &New<QDCtrlCfgAnalogInput>},
    {L"cfgMaximeter", &New<QDCtrlCfgMaximeter>},
    {L"cfgTransformationRelation", &New<QDCtrlCfgTransformationRelation>},
    {L"cfgPassword", &New<QDCtrlCfgPassword>},
    {L"cfgQuorvInput", &New<QDCtrlCfgQuorvInput>},
};

// Null for a gap.
std::unique_ptr<QDCtrlBase> NewControl(const QDWString& tag) {
  for (const ElementRow& row : kElements) {
    if (tag == row.tag) return row.make();
  }
  return nullptr;
}

// No share and no length beyond what a screen can show.
int SoundSize(int size) {
  constexpr int kLargest = 1000;
  return size <= kSmallGap && size >= kTextHeightGap ? size : std::clamp(size, -kLargest, kLargest);
}

}  // namespace

bool QDCtrlContainer::IsValid() {
  return std::ranges::all_of(controls_, [](const auto& control) { return control->IsValid(); });
}

void QDCtrlContainer::CreateXml(XmlNode& result) {
  for (const auto& control : controls_) control->CreateXml(result);
}

QDCtrlBase& QDCtrlContainer::Add(std::unique_ptr<QDCtrlBase> control, const XmlNode& element,
                                 QDCtrlBase* owner) {
  control->Create(*this, Support(), element, owner);
  return *controls_.emplace_back(std::move(control));
}

QDCtrlBase* QDCtrlContainer::AddLayout(const XmlNode& element, QDCtrlBase* owner) {
  const XmlNode* layout = LayoutElement(element);
  return layout && Support().HasRoom() ? &Add(New<QDCtrlLayout>(), *layout, owner) : nullptr;
}

void QDCtrlLayout::ParseXml(const XmlNode& element, QDCtrlBase* owner) {
  vertical_ = element.Tag() == L"vertical";
  for (const XmlNode* child : element.Childs()) {
    Place place = {nullptr, SoundSize(ReadInt(child->Value(L"size")))};
    if (auto made = NewControl(child->Tag()); made && Support().HasRoom()) {
      QDCtrlBase& control = Add(std::move(made), *child, owner);
      control.ShowWindow(place.size != 0);
      place.control = &control;
    }
    if (place.size != 0) places_.push_back(place);
  }
}

void QDCtrlLayout::Layout(const RECT& client) {
  QDVerticalLayout column(nullptr);
  QDHoritzontalLayout row(nullptr);
  QDLayout& layout = vertical_ ? static_cast<QDLayout&>(column) : row;
  for (const Place& place : places_) {
    layout.AddControl(place.control ? place.control->Handle() : HWND(), place.size);
  }
  layout.Layout(client);
}

SIZE QDCtrlLayout::NeededSize() const {
  constexpr int kLargest = 4000;  // tiny shares multiply each other
  const auto along = [this](SIZE size) -> int { return vertical_ ? size.cy : size.cx; };
  int fixed = vertical_ ? ui::kEdge : 0, shared = 0, across = 0;
  for (const Place& place : places_) {
    const SIZE needed = place.control ? place.control->NeededSize() : SIZE{};
    across = std::max<int>(across, vertical_ ? needed.cx : needed.cy);
    if (place.size > 0) {
      shared = std::max(shared, (along(needed) * 100 + place.size - 1) / place.size);
    } else {
      fixed = std::min(fixed + along(QDLayout::Size2Pixels(place.size)), kLargest);
    }
  }
  const int length = std::min(fixed + shared, kLargest);
  across = std::min(across, kLargest);
  return vertical_ ? SIZE{across, length} : SIZE{length, across};
}

void QDCtrlBox::ParseXml(const XmlNode& element, QDCtrlBase* owner) {
  if (!IsTrue(element, L"hide")) CreateInner(frame_, ui::kGroupBox, element, true);
  content_ = AddLayout(element, owner);
}

SIZE QDCtrlBox::NeededSize() const {
  const SIZE content = content_ ? content_->NeededSize() : SIZE{};
  return {content.cx + 2 * kFrame, content.cy + QDLayout::Size2Pixels(kTextHeight).cy + kFrame};
}

void QDCtrlBox::Layout(const RECT& client) {
  frame_.MoveWindow(client);
  if (!content_) return;
  content_->MoveWindow({client.left + kFrame, client.top + QDLayout::Size2Pixels(kTextHeight).cy,
                        client.right - kFrame, client.bottom - kFrame});
}

void QDCtrlTab::ParseXml(const XmlNode& element, QDCtrlBase* owner) {
  std::vector<const XmlNode*> sheets = ChildrenAt(&element, L"", L"sheet");
  std::erase_if(sheets, [this](const XmlNode*) { return !Support().HasRoom(); });
  AddTabs(sheets);
  for (const XmlNode* sheet : sheets) pages_.push_back(AddLayout(*sheet, owner));
  const int first = ReadInt(element.Value(L"defaultSheet"));
  tabs_.SetCurSel(first > 0 && first < tabs_.GetItemCount() ? first : 0);
  OnSelect(kInner, &QDCtrlTab::OnSelChange);
  OnSelChange();
}

// The first font of any sheet is that of all tabs, and the first picture has the size of all.
void QDCtrlTab::AddTabs(const std::vector<const XmlNode*>& sheets) {
  const auto with_font =
      std::ranges::find_if(sheets, [](const XmlNode* sheet) { return sheet->Node(L"font"); });
  if (with_font != sheets.end()) tabs_.SetFont(CreateXmlFont(*(*with_font)->Node(L"font")));
  tabs_.CreateChild(this, {kInner, ui::kTabs}, {});

  CImageList images;
  std::vector<int> indexes(sheets.size(), -1);
  for (size_t i = 0; i < sheets.size(); ++i) {
    for (const XmlNode* image : ChildrenAt(sheets[i], L"", L"image")) {
      const CBitmap picture = Support().GetImage(image);
      if (picture.IsEmpty()) continue;
      if (images.Count() == 0) images = CImageList(picture.Width(), picture.Height());
      indexes[i] = images.Add(picture.Scaled(images.ImageSize().cx, images.ImageSize().cy));
      break;
    }
  }
  tabs_.SetImageList(images);
  for (size_t i = 0; i < sheets.size(); ++i) {
    tabs_.InsertItem(static_cast<int>(i), XmlText(sheets[i]), indexes[i]);
  }
}

void QDCtrlTab::OnSelChange() {
  Layout(GetClientRect());
  for (int i = 0; i < static_cast<int>(pages_.size()); ++i) {
    if (pages_[i]) pages_[i]->ShowWindow(i == tabs_.GetCurSel());
  }
}

SIZE QDCtrlTab::NeededSize() const {
  SIZE largest{};
  for (const QDCtrlBase* page : pages_) {
    const SIZE needed = page ? page->NeededSize() : SIZE{};
    largest = {std::max(largest.cx, needed.cx), std::max(largest.cy, needed.cy)};
  }
  const int row_of_tabs = pages_.empty() ? 0 : tabs_.GetItemRect(0).Height();
  return {largest.cx + 2 * kFrame, largest.cy + row_of_tabs + 2 * kFrame};
}

// A page is placed when it comes into sight.
void QDCtrlTab::Layout(const RECT& client) {
  tabs_.MoveWindow(client);
  const int current = tabs_.GetCurSel();
  if (current >= 0 && pages_[current]) pages_[current]->MoveWindow(tabs_.PageRect());
}
