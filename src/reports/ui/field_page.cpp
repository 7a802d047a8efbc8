#include "reports/ui/field_page.h"

#include "core/ui/formula_wizard.h"
#include "core/ui/select_driver.h"
#include "documentsupport/calendar_period.h"
#include "driversupport/codes.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/value_controls.h"
#include "tools/dates/date_text.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/align_control.h"
#include "toolsmfc/color_swatch.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

constexpr int kLongestText = 512;
constexpr int kMostDigits = 9;
constexpr int kMorePicture = 1209;
constexpr ListColumn kOneColumn[] = {{}};

bool HasButton(const PageField& field) {
  return field.kind == PageField::kDevice || field.kind == PageField::kCondition;
}

PageControls ControlsOf(const PageField& field, int id) {
  const Control label{id - 1, kLabel, Text(field.caption)};
  const Control edit{id, kEdit, {}, {.limit = kLongestText}};
  switch (field.kind) {
    case PageField::kText:
    case PageField::kLength:
      return {label, edit};
    case PageField::kDigits:
      return {label, {id, kEdit, {}, {.limit = kMostDigits, .digits = true}}};
    case PageField::kDevice:
    case PageField::kCondition:
      return {label, edit, {id + 1, kImageButton, {}, {.image = kMorePicture}}};
    case PageField::kChoice:
      return {label, {id, kComboBox}};
    case PageField::kFlag:
      return {{id, kCheckBox, label.text}};
    case PageField::kColor:
      return {{id, kSwatch}, label};
    case PageField::kDay:
      return {{id - 1, kCheckBox, label.text}, {id, kDatePicker}};
    case PageField::kAlignment:
      return {label, {id, kAlignPicker}};
    case PageField::kButton:
      break;
  }
  return {{id, kPushButton, label.text}};
}

Cell CellOf(const PageField& field, int id) {
  switch (field.kind) {
    case PageField::kFlag:
    case PageField::kButton:
      return Put(id);
    case PageField::kColor:
      return SwatchAndLabel(id, id - 1);
    case PageField::kDay:
      return Column{Put(id - 1), kLabelEditGap, Put(id)};
    case PageField::kAlignment:
      return Column{Put(id - 1), kLabelEditGap, Sized(-20, Put(id))};
    default:
      return LabelAbove(id - 1, id, HasButton(field) ? id + 1 : 0);
  }
}

// Visits the fields with the ids of their controls.
void ForEachField(const PageDescription& description,
                  const std::function<void(const PageField&, int id, bool is_of_row)>& visit) {
  int count = 0;
  for (const bool is_of_row : {false, true}) {
    for (const PageField& one : is_of_row ? description.list.fields : description.fields) {
      const int usual = FieldPage::ControlOf(count++);
      visit(one, one.id ? one.id : usual, is_of_row);
    }
  }
}

PageControls ControlsOf(const PageList& list) {
  if (!list.tag) return {};
  const Control rows{list.id,
                     kList,
                     {},
                     {.noHeader = !list.header,
                      .columns = list.header ? list.header : kOneColumn,
                      .columnCount = 1}};
  const PageControls all{rows,
                         {list.id + 1, kImageButton, Text(378), {.image = 152}},
                         {list.id + 2, kImageButton, Text(380), {.image = 153}}};
  return list.header ? all : PageControls{{list.id - 1, kLabel, Text(list.caption)}} + all;
}

PageControls ControlsOf(const PageDescription& description) {
  PageControls fields{}, fields_of_row{};
  ForEachField(description, [&](const PageField& one, int id, bool is_of_row) {
    PageControls& all = is_of_row ? fields_of_row : fields;
    all = all + ControlsOf(one, id);
  });
  return fields + ControlsOf(description.list) + fields_of_row;
}

std::vector<XmlNode*> ItemsOf(XmlDocument& stored, const PageList& list) {
  return ChildrenAt(stored.Root(), L"", list.tag);
}

}  // namespace

PageField::Options NumbersBetween(int first, int last) {
  PageField::Options options;
  for (int number = first; number <= last; ++number) {
    const QDWString text = QDFormat(L"%d", number);
    options.push_back({text, text});
  }
  return options;
}

FieldPage::FieldPage(const PageContext& context, const PageDescription& description,
                     const PageControls& above)
    : PropertyPage(context, above + ControlsOf(description)), list_(description.list) {
  ForEachField(description, [this](const PageField& one, int id, bool is_of_row) {
    bound_.push_back({one, id, is_of_row});
  });
  for (Bound& bound : bound_) BindField(bound);
  if (list_.tag) BindList();
}

void FieldPage::BindField(Bound& bound) {
  const int id = bound.id;
  const auto store = [this, &bound](QDCardControl& element) { return Store(bound, element); };
  switch (bound.field.kind) {
    case PageField::kChoice:
      return OnEdit<QDCardControl>(Event::kSelect, id, store);
    case PageField::kFlag:
      return OnEdit<QDCardControl>(Event::kClick, id, store);
    case PageField::kColor:
      return OnEdit<QDCardControl>(Event::kClick, id, [=, this](QDCardControl& element) {
        return Item<QDColorSwatch>(id).Choose() && store(element);
      });
    case PageField::kAlignment:
      return BindAlignment();
    case PageField::kButton:
      return OnEdit<QDCardControl>(Event::kClick, id, [this, &bound](QDCardControl& element) {
        return bound.field.press(element, context_.page());
      });
    case PageField::kDay:
      OnEdit<QDCardControl>(Event::kClick, id - 1, store);
      break;
    case PageField::kDevice:
      OnClick(id + 1, [this, id, type = bound.field.device_type](const Notice&) {
        QDWString device;
        const bool chosen = type ? QDSelectDriver::Select(this, device, {type}, false)
                                 : QDSelectDriver::Select(this, device, kFlagScreen);
        if (chosen) SetDlgItemText(id, device);
        return 0;
      });
      break;
    case PageField::kCondition:
      OnClick(id + 1, [this, id](const Notice&) {
        const FormulaRules rules = context_.Rules();
        return RunFormulaWizard(
            *this, id,
            {.flags = rules.WizardFlags(), .condition = true, .formulas = rules.formulas});
      });
      break;
    case PageField::kText:
    case PageField::kDigits:
    case PageField::kLength:
      break;
  }
  OnEdit<QDCardControl>(Event::kChange, id, store);
}

void FieldPage::BindList() {
  OnEdit<QDCardControl>(Event::kClick, list_.id + 1,
                        [this](QDCardControl& one) { return AddRows(one); });
  OnEdit<QDCardControl>(Event::kClick, list_.id + 2,
                        [this](QDCardControl& one) { return RemoveRow(one); });
  OnItem(list_.id, [this](const Notice&) {
    if (IsShowing() || !Shown()) return 0;
    ShowFields();
    Layout();
    return 0;
  });
}

XmlDocument FieldPage::Stored(const wchar_t* path) const {
  XmlDocument stored;
  stored.Create(Shown()->Tag());
  Shown()->SaveField(*stored.Root(), path);
  return stored;
}

const wchar_t* FieldPage::PathOf(const Bound& bound) const {
  return bound.is_of_row ? list_.tag : bound.field.path;
}

int FieldPage::SelectedRow() const { return Item<CListCtrl>(list_.id).GetNextSelected(); }

XmlNode* FieldPage::NodeOf(const Bound& bound, XmlDocument& stored) const {
  if (!bound.is_of_row) return stored.Root();
  const std::vector<XmlNode*> items = ItemsOf(stored, list_);
  const int row = SelectedRow();
  return row >= 0 && row < std::ssize(items) ? items[row] : nullptr;
}

QDWString FieldPage::ValueOf(const Bound& bound) const {
  if (*bound.field.path == 0) return {};  // a button, say
  XmlDocument stored = Stored(PathOf(bound));
  const XmlNode* node = NodeOf(bound, stored);
  return node ? node->Value(bound.field.path) : QDWString();
}

void FieldPage::InitializeFields() { list_.tag ? ShowList(0) : ShowFields(); }

void FieldPage::ShowList(int selected) {
  Showing([&] {
    auto& list = Item<CListCtrl>(list_.id);
    list.DeleteAllItems();
    XmlDocument stored = Stored(list_.tag);
    for (const XmlNode* item : ItemsOf(stored, list_)) {
      list.InsertItem(list.GetItemCount(), item->Value(list_.key));
    }
    if (const int row = std::min(selected, list.GetItemCount() - 1); row >= 0) list.Select(row);
  });
  ShowFields();
}

void FieldPage::ShowFields() {
  Showing([&] {
    for (Bound& bound : bound_) ShowField(bound, ValueOf(bound));
  });
}

void FieldPage::ShowField(Bound& bound, const QDWString& value) {
  const int id = bound.id;
  switch (bound.field.kind) {
    case PageField::kChoice:
      return ShowChoice(bound, value);
    case PageField::kFlag:
      CheckDlgButton(id, value == L"T");
      break;
    case PageField::kColor:
      return Item<QDColorSwatch>(id).SetColor(std::wcstoul(value, nullptr, 16));
    case PageField::kDay: {
      QDDateTime moment;
      const bool has_day = String2DateTime(moment, value);
      CheckDlgButton(id - 1, has_day);
      return Item<CDateTimeCtrl>(id).SetTime(has_day ? moment.UTC2LTC() : QDDateTime::LTC());
    }
    case PageField::kLength:
      return SetDlgItemText(id, NumberText(ReadDouble(value), 2, false));
    case PageField::kAlignment:
      Item<QDAlignCtrl>(id).SetType(QDAlignCtrl::kPicture);
      return ShowAlignment(id);
    case PageField::kButton:
      break;
    default:
      SetDlgItemText(id, value);
  }
}

// What is no longer offered, a deleted report say, stays until the user chooses another.
void FieldPage::ShowChoice(Bound& bound, const QDWString& value) {
  PageField::Options& options = bound.options;
  options = OptionsOf(bound.field);
  const auto row = std::ranges::find(options, value, &PageField::Option::value) - options.begin();
  if (row == std::ssize(options)) options.push_back({value, value});
  CComboBox& box = Combo(bound.id);
  box.ResetContent();
  for (const PageField::Option& option : options) box.AddString(option.text);
  box.SetCurSel(static_cast<int>(row));
}

QDWString FieldPage::Entered(const Bound& bound) const {
  const int id = bound.id;
  switch (bound.field.kind) {
    case PageField::kChoice:
      return bound.options[std::max(Combo(id).GetCurSel(), 0)].value;
    case PageField::kFlag:
      return TrueOrFalse(IsDlgButtonChecked(id));
    case PageField::kColor:
      return QDFormat(L"%06X", Item<QDColorSwatch>(id).Color());
    case PageField::kDay: {
      const TimeRange day = Groupings().front().Around(Item<CDateTimeCtrl>(id).GetTime().LTC2UTC());
      QDWString text;
      if (IsDlgButtonChecked(id - 1)) DateTime2String(text, day.begin, false, false);
      return text;
    }
    case PageField::kLength: {
      std::wstring text(GetDlgItemText(id).View());
      std::ranges::replace(text, L',', L'.');  // whatever key it was: there are no thousands here
      return QDWString(text);
    }
    default:
      return GetDlgItemText(id);
  }
}

bool FieldPage::Store(const Bound& bound, QDCardControl& element) {
  XmlDocument stored = Stored(PathOf(bound));
  XmlNode* node = NodeOf(bound, stored);
  const QDWString value = Entered(bound);
  if (!node || node->Value(bound.field.path) == value) return false;
  node->SetValue(bound.field.path, value);
  element.LoadField(*stored.Root(), PathOf(bound));
  if (bound.is_of_row) {
    Showing(
        [&] { Item<CListCtrl>(list_.id).SetItemText(SelectedRow(), 0, node->Value(list_.key)); });
  }
  return true;
}

bool FieldPage::AddRows(QDCardControl& element) {
  XmlDocument stored = Stored(list_.tag);
  const std::vector<XmlNode*> items = ItemsOf(stored, list_);
  std::list<QDWString> keys;
  if (list_.variables == 0) {
    keys.emplace_back();
  } else if (QDSelectDriver::SelectDriverAndVar(this, keys, list_.variables, 0)) {
    for (const XmlNode* item : items) keys.remove(item->Value(list_.key));
  }
  if (keys.empty()) return false;
  for (const QDWString& key : keys) stored.Root()->NewChild(list_.tag)->SetValue(list_.key, key);
  element.LoadField(*stored.Root(), list_.tag);
  ShowList(static_cast<int>(items.size()));
  return true;
}

bool FieldPage::RemoveRow(QDCardControl& element) {
  const int row = SelectedRow();
  if (row < 0) return false;
  XmlDocument stored = Stored(list_.tag);
  stored.Root()->RemoveChild(ItemsOf(stored, list_).at(row));
  element.LoadField(*stored.Root(), list_.tag);
  ShowList(row);
  return true;
}

void FieldPage::ChangeVisibility() {
  const bool has_row = list_.tag && SelectedRow() >= 0;
  if (list_.tag) EnableDlgItem(list_.id + 2, has_row);
  for (const Bound& bound : bound_) {
    const int id = bound.id;
    if (bound.field.kind == PageField::kDay) EnableDlgItem(id, IsDlgButtonChecked(id - 1));
    if (!bound.is_of_row) continue;
    ShowItems({id - 1, id}, has_row);
    if (HasButton(bound.field)) ShowDlgItem(id + 1, has_row);
  }
}

Cell FieldPage::Rows() const {
  std::vector<Cell> cells;
  const auto add = [&](bool of_rows) {
    for (const Bound& bound : bound_) {
      if (bound.is_of_row == of_rows) cells.push_back(CellOf(bound.field, bound.id));
    }
  };
  add(false);
  if (list_.tag) {
    const int id = list_.id;
    cells.push_back(list_.header ? Sized(-60, Put(id))
                                 : Column{Put(id - 1), kLabelEditGap, Sized(-40, Put(id))});
    cells.push_back(Row{Put(id + 1), Put(id + 2)});
  }
  add(true);
  return Column(std::move(cells));
}
