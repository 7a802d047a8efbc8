#include "reports/page_editor.h"

#include "reports/text_style.h"

namespace {

constexpr double kPasteOffset = 3;  // millimetres from an element that lies in the way

// The two numbers of a box along one direction.
struct Axis {
  double PageBox::*start;
  double PageBox::*length;
};
constexpr Axis kAxes[] = {{&PageBox::x, &PageBox::width}, {&PageBox::y, &PageBox::height}};

// Where the one value begins in which two states of a page differ; 0 when they differ in more.
size_t ChangedValueAt(std::string_view before, std::string_view after) {
  const size_t shorter = std::min(before.size(), after.size());
  const size_t same = std::ranges::mismatch(before, after).in1 - before.begin();
  size_t rest = 0;
  while (rest < shorter - same &&
         before[before.size() - rest - 1] == after[after.size() - rest - 1]) {
    ++rest;
  }
  for (const std::string_view text : {before, after}) {
    if (text.substr(same, text.size() - rest - same).find('<') != text.npos) return 0;
  }
  const size_t bracket = before.rfind('>', same);
  return bracket == before.npos || before.substr(bracket, same - bracket).find('<') != before.npos
             ? 0
             : bracket + 1;
}

}  // namespace

PageEditor::PageEditor(const TemplateKind& kind) : kind_(kind) { AddUndoInfo(true); }

void PageEditor::SetTemplate(const XmlNode& page) {
  Read(page);
  selection_.clear();
  AddUndoInfo(true);
}

void PageEditor::Read(const XmlNode& page) {
  TemplatePage read = TemplatePage::Read(kind_, page);
  read.ApplyStyles();
  read.properties.background.LoadPictures();  // while the old elements still hold the pictures
  for (const auto& element : read.elements) element->LoadPictures();
  page_ = std::move(read);
}

bool PageEditor::AddUndoInfo(bool new_page) {
  if (new_page) undo_.clear();
  return Remember(!new_page);
}

bool PageEditor::Remember(bool is_typed) {
  XmlDocument document;
  document.Create(L"undo");
  page_.Write(*document.Root());
  QDString text;
  document.CreateXmlCode(text, false);
  if (!undo_.empty() && undo_.back().page == text) return false;
  const size_t at = is_typed ? ChangedValueAt(undo_.back().page.View(), text.View()) : 0;
  if (at != 0 && at == typed_at_ && undo_.size() > 1) undo_.pop_back();
  typed_at_ = at;
  undo_.push_back({std::move(text), selection_});
  if (undo_.size() > kMostUndoSteps + 1) undo_.pop_front();
  return true;
}

void PageEditor::Commit(Change change) { OnPageChanged(Remember() ? change : kOnlySelected); }

void PageEditor::ControlUndo() {
  XmlDocument document;
  if (!IsActionUndoEnabled() || !document.Parse(undo_[undo_.size() - 2].page)) return;
  undo_.pop_back();
  typed_at_ = 0;
  Read(*document.Node(L"page"));
  // The styles may have changed since: the present state is what was read.
  selection_ = std::move(undo_.back().selection);
  undo_.pop_back();
  if (!Remember()) undo_.back().selection = selection_;
  OnPageChanged(kEdited);
}

PageEditor::Orientation PageEditor::GetOrientation() const {
  const QDGlobalProperties& page = page_.properties;
  if (page.width == page.height) return square_orientation_;
  return page.width > page.height ? kWide : kTall;
}

bool PageEditor::SetOrientation(Orientation orientation) {
  square_orientation_ = orientation;
  if (GetOrientation() == orientation) return false;
  page_.properties.SetSize(page_.properties.height, page_.properties.width);
  Commit();
  return true;
}

QDWString PageEditor::GetSelectedControl() const {
  return selection_.empty() ? QDWString() : selection_.back();
}

bool PageEditor::IsSelected(const QDWString& id) const {
  return std::ranges::find(selection_, id) != selection_.end();
}

void PageEditor::Select(std::vector<QDWString> ids) {
  std::erase_if(ids, [this](const QDWString& id) { return !page_.Find(id); });
  selection_ = std::move(ids);
  undo_.back().selection = selection_;
  OnPageChanged(kOnlySelected);
}

void PageEditor::ControlSelectAll() {
  std::vector<QDWString> ids;
  for (const auto& element : page_.elements) ids.push_back(element->id);
  Select(std::move(ids));
}

std::vector<QDCardControl*> PageEditor::SelectedControls() const {
  std::vector<QDCardControl*> elements;
  for (const QDWString& id : selection_) {
    if (QDCardControl* element = page_.Find(id)) elements.push_back(element);
  }
  return elements;
}

PageBox PageEditor::SelectionBounds() const {
  const std::vector<QDCardControl*> elements = SelectedControls();
  PageBox bounds = elements.empty() ? PageBox() : elements.front()->box;
  for (const QDCardControl* element : elements) {
    const PageBox& box = element->box;
    const double x = std::min(bounds.x, box.x), y = std::min(bounds.y, box.y);
    bounds = {x, y, std::max(bounds.Right(), box.Right()) - x,
              std::max(bounds.Bottom(), box.Bottom()) - y};
  }
  return bounds;
}

void PageEditor::KeepOnPage(PageBox& box) const {
  box.x = std::max(std::min(box.x, page_.properties.width - box.width), 0.0);
  box.y = std::max(std::min(box.y, page_.properties.height - box.height), 0.0);
}

void PageEditor::AddControl(std::unique_ptr<QDCardControl> element, bool below) {
  element->InitializeId();
  element->SetFlags(kind_.flags);
  KeepOnPage(element->box);
  selection_ = {element->id};
  page_.elements.insert(below ? page_.elements.begin() : page_.elements.end(), std::move(element));
  Commit(kAdded);
}

void PageEditor::DeleteSelectedControls() {
  std::erase_if(page_.elements, [this](const auto& element) { return IsSelected(element->id); });
  selection_.clear();
  Commit();
}

// What lies outside already, as after a change of paper, may come nearer.
void PageEditor::Shift(double dx, double dy) {
  const PageBox bounds = SelectionBounds();
  const QDGlobalProperties& page = page_.properties;
  dx = std::clamp(dx, std::min(-bounds.x, 0.0), std::max(page.width - bounds.Right(), 0.0));
  dy = std::clamp(dy, std::min(-bounds.y, 0.0), std::max(page.height - bounds.Bottom(), 0.0));
  for (QDCardControl* element : SelectedControls()) {
    element->box.x += dx;
    element->box.y += dy;
  }
}

void PageEditor::MoveSelectedControls(double dx, double dy) {
  Shift(dx, dy);
  Commit();
}

void PageEditor::AlignSelectedControls(Alignment edge) {
  const std::vector<QDCardControl*> elements = SelectedControls();
  if (elements.size() < 2) return;
  const PageBox model = elements.back()->box;
  for (QDCardControl* element : elements) {
    PageBox& box = element->box;
    if (edge == kAlignLeft) box.x = model.x;
    if (edge == kAlignRight) box.x = model.Right() - box.width;
    if (edge == kAlignTop) box.y = model.y;
    if (edge == kAlignBottom) box.y = model.Bottom() - box.height;
    KeepOnPage(box);
  }
  Commit();
}

void PageEditor::ResizeSelectedControls(bool width, bool height) {
  const std::vector<QDCardControl*> elements = SelectedControls();
  if (elements.size() < 2) return;
  const PageBox model = elements.back()->box;
  for (QDCardControl* element : elements) {
    if (width) element->box.width = model.width;
    if (height) element->box.height = model.height;
    KeepOnPage(element->box);
  }
  Commit();
}

void PageEditor::DistributeSelectedControls(Direction direction) {
  std::vector<QDCardControl*> elements = SelectedControls();
  if (elements.size() < 3) return;
  const Axis axis = kAxes[direction];
  std::ranges::stable_sort(elements, {}, [axis](const auto* one) { return one->box.*axis.start; });
  const PageBox bounds = SelectionBounds();
  double room = bounds.*axis.length;
  for (const QDCardControl* element : elements) room -= element->box.*axis.length;
  const double gap = room / static_cast<double>(elements.size() - 1);
  double at = bounds.*axis.start;
  for (QDCardControl* element : elements) {
    element->box.*axis.start = at;
    at += element->box.*axis.length + gap;
    KeepOnPage(element->box);
  }
  Commit();
}

void PageEditor::JustifySelectedControls(Direction direction, bool as_block) {
  const auto [start, length] = kAxes[direction];
  const PageBox bounds = SelectionBounds();
  const double side = direction == kAcross ? page_.properties.width : page_.properties.height;
  for (QDCardControl* element : SelectedControls()) {
    const PageBox centred = as_block ? bounds : element->box;
    element->box.*start += (side - centred.*length) / 2 - centred.*start;
  }
  Commit();
}

void PageEditor::CopySelection(XmlDocument& clipboard) const {
  clipboard.Create(kClipboardRoot);
  for (const auto& element : page_.elements) {
    if (IsSelected(element->id)) element->Save(*clipboard.Root()->NewChild(element->Tag()));
  }
}

// Copies do not hide what they were made of. They go down to the right, and from where that ends up
// to the left. `place` is that of a selected element.
void PageEditor::UncoverOthers(const PageBox& place) {
  const PageBox start = place;
  const auto is_here = [&place](const PageBox& box) {
    return std::abs(box.x - place.x) + std::abs(box.y - place.y) < kPasteOffset / 10;
  };
  const auto is_hidden = [&](const auto& element) {
    return is_here(element->box) && !IsSelected(element->id);
  };
  for (double step = kPasteOffset; std::ranges::any_of(page_.elements, is_hidden);) {
    const PageBox before = place;
    Shift(step, step);
    if (!is_here(before)) continue;
    if (step < 0) return;  // the page is full of them
    step = -step;
    Shift(start.x - place.x, start.y - place.y);
  }
}

void PageEditor::PasteElements(const XmlNode& clipboard) {
  TemplatePage pasted = TemplatePage::Read(kind_, clipboard);
  if (pasted.elements.empty()) return;
  pasted.ApplyStyles();
  const PageBox& place = pasted.elements.front()->box;
  selection_.clear();
  for (auto& element : pasted.elements) {
    if (&kind_ != &ReportKind()) element->ForgetPeriod();
    element->InitializeId();
    element->LoadPictures();
    KeepOnPage(element->box);
    selection_.push_back(element->id);
    page_.elements.push_back(std::move(element));
  }
  UncoverOthers(place);
  Commit();
}
