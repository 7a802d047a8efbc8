#include "reports/ui/property_page.h"

#include "reports/ui/canvas.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/align_control.h"

PageControls PageControls::operator+(const PageControls& more) const {
  PageControls all = *this;
  all.rows_.insert(all.rows_.end(), more.rows_.begin(), more.rows_.end());
  return all;
}

ui::Template PageControls::AsTemplate() const {
  ui::Template table({170, 600}, ui::kChildPage);
  table.controls = rows_.data();
  table.count = rows_.size();
  return table;
}

PropertyPage::PropertyPage(const PageContext& context, PageControls controls, UINT edited_message)
    : PageControls(std::move(controls)),
      CDialog(AsTemplate()),
      context_(context),
      edited_message_(edited_message) {}

void PropertyPage::SetControl(ElementLocator element) {
  locator_ = std::move(element);
  Refresh();
}

void PropertyPage::Refresh() {
  if (!HasWindow() || !Shown()) return;
  Showing([this] {
    if (fields_) ShowField();
    InitializeFields();
  });
  Layout();
}

void PropertyPage::Showing(const std::function<void()>& show) {
  const bool was_showing = std::exchange(is_showing_, true);
  show();
  is_showing_ = was_showing;
}

void PropertyPage::Changed(EditorChange change) {
  Layout();
  GetParent()->PostMessage(edited_message_, 0, change);
}

void PropertyPage::Layout() {
  if (!Shown()) return;
  width_ = GetClientRect().Width();
  Showing([this] { ChangeVisibility(); });
  ui::Arrange(*this, ui::Column{Rows(), 100});
  MeasureHeight();
  Invalidate();
  GetParent()->SendMessage(WM_PAGE_RESIZED);
}

void PropertyPage::MeasureHeight() {
  int bottom = 0;
  for (const ui::Control& row : rows_) {
    const CWnd* control = GetDlgItem(row.ids.first + row.ids.count - 1);
    if (control->IsWindowVisible()) bottom = std::max(bottom, control->GetRectIn(*this).bottom);
  }
  const int width = width_;
  const int height = LayOutBelow(bottom) + QDLayout::smallGap.cy;
  // What lies below may have brought a scroll bar: then all is laid out already, for less width.
  if (width == width_) height_ = height;
}

// Texts that wrap need another height then.
void PropertyPage::OnSize(int width, int) {
  if (width != width_) Layout();
}

void PropertyPage::OnPaint(CDC& dc) {
  if (bordered_) dc.FrameRect(GetClientRect(), ui::SystemColour(ui::Colour::kShadow));
}

void PropertyPage::ShowItems(std::initializer_list<int> ids, bool show) {
  for (const int id : ids) ShowDlgItem(id, show);
}

void PropertyPage::BindAlignment() {
  OnMessage(WM_ALIGN_CHANGED, [this](WPARAM horizontal, LPARAM vertical) {
    if (QDCardControl* element = Shown()) {
      element->align = {static_cast<int>(horizontal), static_cast<int>(vertical)};
      Changed();
    }
    return 0;
  });
}

void PropertyPage::ShowAlignment(int picker) {
  auto& control = Item<QDAlignCtrl>(picker);
  control.SetVerticalAlign(Shown()->align.vertical);
  control.SetHoritzontalAlign(Shown()->align.horizontal);
}

void PropertyPage::BindField(const FieldList& list) {
  fields_ = list;
  OnEdit<QDCardControl>(ui::Event::kSelect, list.list, [this](QDCardControl& element) {
    const CComboBox& box = Combo(fields_->list);
    const QDWString name = box.GetCurSel() > 0 ? box.GetLBText(box.GetCurSel()) : QDWString();
    QDWString id;
    QDEditTemplateWnd::GetDatabaseValue(id, context_.fields, L"/field?name=", name, L"/id");
    if (name.IsEmpty()) id.Empty();
    if (id == element.field) return false;
    element.field = id;
    OnFieldChosen(name);
    return true;
  });
}

void PropertyPage::ShowField() {
  CComboBox& box = Combo(fields_->list);
  if (box.GetCount() == 0) {
    box.AddString(QDLoadString(fields_->own_text));
    for (const XmlNode* field : ChildrenAt(context_.fields.Root(), L"", L"field")) {
      if (field->Value(L"type") == fields_->type) box.AddString(field->Value(L"name"));
    }
    ShowItems({fields_->label, fields_->list}, box.GetCount() > 1);
  }
  const QDWString& id = Shown()->field;
  QDWString name;
  QDEditTemplateWnd::GetDatabaseValue(name, context_.fields, L"/field?id=", id, L"/name");
  box.SetCurSel(id.IsEmpty() ? 0 : box.FindStringExact(name));
}
