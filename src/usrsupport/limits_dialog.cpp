#include "usrsupport/limits_dialog.h"

#include <set>

#include "core/main_cfg.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "usrsupport/device_setups.h"

using namespace ui;

namespace {

// By field.
constexpr const wchar_t* kElements[] = {L"Nominal", L"MaxW", L"MaxD", L"MinW", L"MinD"};
constexpr int kHeadings[] = {334_text, 335_text, 336_text, 335_text, 336_text};

// A nominal of 0 colours nothing. With such thresholds a power factor of any value would be in
// danger as soon as it has one.
constexpr std::array<double, kLimitFields> kNoLimits = {0, 1, 1, 1, 1};
constexpr std::array<double, kLimitFields> kUsualPowerFactor = {0, -0.9, -0.8, 0.9, 0.8};

// From left to right.
std::span<const LimitField> Columns(Sides sides) {
  static constexpr LimitField kColumns[] = {kMinD, kMinW, kNominal, kMaxW, kMaxD};
  return std::span(kColumns).last(FieldsOf(sides));
}

Words SideCaption(Sides sides, bool upper) {
  if (sides == Sides::kPowerFactor) return upper ? 917_text : 916_text;
  return upper ? 803_text : 802_text;
}

// What a row's fields need across, with their headings and captions.
int FieldsWidth(const LimitsRow& row) {
  int column = std::max({60, row.unit.Width(), SideCaption(row.sides, true).Width() / 2,
                         SideCaption(row.sides, false).Width() / 2});
  for (const int heading : kHeadings) column = std::max(column, Words(heading).Width());
  return FieldsOf(row.sides) * (column + QDLayout::smallGap.cx);
}

Cell Beside(const std::vector<int>& ids) {
  std::vector<Cell> cells;
  for (const int id : ids) {
    if (!cells.empty()) cells.push_back(kHalfSmallGap);
    cells.push_back(Put(id));
  }
  return Row(std::move(cells));
}

}  // namespace

LimitsDialog::LimitsDialog(const OptionsCall& call, LimitsTable table)
    : FormDialog(call.parent), device_(call.device), table_(std::move(table)) {}

bool LimitsDialog::OnInitDialog() {
  SetWindowText(Words(32903_text, QDMeridaneSetup::Get().DriverName(device_.ModelClass())).text);
  for (LimitsPage& page : table_.pages) AddPage(page);
  Finish();
  return true;
}

void LimitsDialog::AddPage(LimitsPage& page) {
  for (LimitsRow& row : page.rows) {
    QDWString unit;
    row.present &= row.probe.Ask(device_, unit, row.title.text);
    if (row.probe.gives_unit) row.unit = QDFormat(table_.unit_format, unit.Text());
  }
  if (table_.missing == Missing::kHidden) {
    std::erase_if(page.rows, [](const LimitsRow& row) { return !row.present; });
  }

  BeginPage(page.tab);
  Groups groups;
  std::wstring lines;
  for (const LimitsRow& row : page.rows) {
    const QDWString name = row.block ? row.block : row.key.Text();
    if (std::ranges::count(groups, name, &Groups::value_type::first)) continue;
    groups.emplace_back(name, row.block ? AddBlock(page, row.block) : AddBox(page, row));
    (lines += name.View()) += L'|';
  }
  EndPage(InLines(groups, page.lines ? page.lines : lines));
}

FormDialog::Group LimitsDialog::AddBox(const LimitsPage& page, const LimitsRow& row) {
  const int box = Add(kGroupBox, row.title, {.disabled = !row.present});
  return {Box(box, {AddHeadings(row.sides, row.present), kLabelEditGap, AddFields(page, row),
                    kHalfSmallGap, AddFoot(row)}),
          std::max(FieldsWidth(row), row.title.Width()) + 2 * QDLayout::smallGap.cx};
}

FormDialog::Group LimitsDialog::AddBlock(const LimitsPage& page, const wchar_t* block) {
  constexpr int kCaptionShare = 30;
  const auto line = [](const Cell& caption, const Cell& fields) {
    return Row{Sized(kCaptionShare, caption), kSmallGap, fields};
  };
  std::optional<LimitsRow> common;  // stands for all lines, and is never grey
  std::vector<Cell> lines;
  int width = 0;
  for (const LimitsRow& row : page.rows) {
    if (!row.block || std::wstring_view(row.block) != block) continue;
    if (!common) lines.push_back(line(0, AddHeadings(row.sides, true)));
    const int caption = Add(kLabel, row.title, {.disabled = !row.present, .right = true});
    lines.insert(lines.end(), {kHalfSmallGap, line(Put(caption), AddFields(page, row))});
    width = std::max({width, (row.title.Width() + QDLayout::smallGap.cx) * 100 / kCaptionShare,
                      FieldsWidth(row) * 100 / (100 - kCaptionShare)});
    common = row;
    common->present = true;
  }
  lines.insert(lines.end(), {kHalfSmallGap, line(0, AddFoot(*common))});
  return {Column(std::move(lines)), width};
}

Cell LimitsDialog::AddHeadings(Sides sides, bool enabled) {
  std::vector<int> ids;
  for (const LimitField field : Columns(sides)) {
    ids.push_back(Add(kLabel, kHeadings[field], {.disabled = !enabled, .centred = true}));
  }
  return Beside(ids);
}

Cell LimitsDialog::AddFields(const LimitsPage& page, const LimitsRow& row) {
  const bool is_stored = row.present || table_.stores_greyed;
  const XmlNode* view = is_stored ? FindViewSetup(device_) : nullptr;
  const XmlNode* check = view ? view->NodeV(L"Check?Var=%s?", row.key.Text()) : nullptr;
  Shown shown{&page, &row};
  for (const LimitField field : Columns(row.sides)) {
    const XmlNode* stored = check ? check->Node(kElements[field]) : nullptr;
    if (stored) shown.stored[field] = ReadDouble(stored->Value());
  }
  if (row.sides == Sides::kPowerFactor && shown.stored == kNoLimits) {
    shown.stored = kUsualPowerFactor;
  }
  std::vector<int> ids;
  for (const LimitField field : Columns(row.sides)) {
    ids.push_back(shown.ids[field] = Add(kEdit, {}, {.number = true, .disabled = !row.present}));
    Added(ids.back()).SetWindowText(NumberText(shown.stored[field], row.decimals));
  }
  if (is_stored) shown_.push_back(shown);
  return Beside(ids);
}

Cell LimitsDialog::AddFoot(const LimitsRow& row) {
  const auto label = [&](const Words& text) {
    return Put(Add(kLabel, text, {.disabled = !row.present, .centred = true}));
  };
  if (row.sides == Sides::kUpper) {
    return Row{Sized(34, label(row.unit)), 0, label(SideCaption(row.sides, true))};
  }
  return Row{label(SideCaption(row.sides, false)), 0, Sized(20, label(row.unit)), 0,
             label(SideCaption(row.sides, true))};
}

int LimitsDialog::FieldOf(const wchar_t* key, LimitField field) const {
  for (const Shown& shown : shown_) {
    if (shown.row->key == key) return shown.ids[field];
  }
  return 0;
}

// A field that was left alone keeps the decimals that it does not show.
TypedLimits LimitsDialog::Typed(const Shown& shown) const {
  TypedLimits typed;
  for (const LimitField field : Columns(shown.row->sides)) {
    const QDWString text = Added(shown.ids[field]).GetWindowText();
    typed[field] = text == NumberText(shown.stored[field], shown.row->decimals)
                       ? TypedLimit{true, shown.stored[field]}
                       : TypedLimit{IsValidNumber(text.Text(), -1), ReadUserNumber(text)};
  }
  return typed;
}

bool LimitsDialog::IsValid(const Shown& shown) {
  const LimitsRules& rules = shown.page->rules;
  const std::optional<LimitFault> fault = CheckLimitsGroup(*shown.row, rules, Typed(shown));
  if (!fault) return true;
  const Words& head = !shown.row->head.IsEmpty() ? shown.row->head
                      : !rules.head.IsEmpty()    ? rules.head
                                                 : shown.row->title;
  QDWString message = Words(fault->reason).text;
  if (rules.message) {
    message = rules.message(*shown.row, fault->field, message);
  } else if (!head.IsEmpty()) {
    message = QDFormat(L"%s\n\n%s", head.text.Text(), message.Text());
  }
  return Refuse(shown.ids[fault->field], message);
}

bool LimitsDialog::IsValid() {
  const auto is_last = [](const Shown& shown) {
    return shown.page->checked_last && shown.row->key == shown.page->checked_last;
  };
  for (const bool last : {false, true}) {
    for (const Shown& shown : shown_) {
      if (shown.row->present && is_last(shown) == last && !IsValid(shown)) return false;
    }
  }
  return true;
}

bool LimitsDialog::IsModified(const Shown& shown) const {
  const TypedLimits typed = Typed(shown);
  return std::ranges::any_of(Columns(shown.row->sides), [&](LimitField field) {
    return typed[field].value != shown.stored[field];
  });
}

void LimitsDialog::SaveLimits() {
  std::set<const LimitsPage*> changed;
  for (const Shown& shown : shown_) {
    if (IsModified(shown)) changed.insert(shown.page);
  }
  if (changed.empty()) return;
  XmlNode& view = ViewSetupOf(device_);
  for (const Shown& shown : shown_) {
    if (table_.stores_changed_pages && !changed.contains(shown.page)) continue;
    const TypedLimits typed = Typed(shown);
    XmlNode& check = CheckOf(view, shown.row->key);
    for (int i = 0; i < FieldsOf(shown.row->sides); ++i)
      check.SetValue(kElements[i], typed[i].value);
  }
  QDMainCfg::Get().SetDirty(true);
}

void LimitsDialog::OnOK() {
  if (!IsValid()) return;
  SaveLimits();
  EndDialog(IDOK);
}
