#include "plugins/common/user_variables_dialogs.h"

#include <set>

#include "core/main_cfg.h"
#include "core/ui/select_hour_type.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "usrsupport/device_setups.h"

using namespace ui;

namespace {

VariableList ReadNumbers(QDDriver& driver, const UserVariablesModel& model) {
  const auto is_read = [&](unsigned index, const tagSVariableInfo&) {
    return IsReadVariable(driver, index);
  };
  return ListVariables(driver, model, is_read).numeric;
}

Words Title(int text, const QDDriver& driver) {
  return {text, QDMeridaneSetup::Get().DriverName(driver.Class())};
}

}  // namespace

namespace {

// By LimitField.
constexpr struct {
  const wchar_t* element;
  int heading, name;
} kLimits[] = {
    {L"Nominal", 334_text, 32276_text}, {L"MaxW", 335_text, 32272_text},
    {L"MaxD", 336_text, 32274_text},    {L"MinW", 335_text, 32273_text},
    {L"MinD", 336_text, 32275_text},
};
constexpr LimitField kLimitColumns[] = {kMinD, kMinW, kNominal, kMaxW, kMaxD};
constexpr int kLimitLabelShare = 35, kLimitShare = 13;
constexpr int kNarrowestLimits = 600;

// The controls of the fields follow one another from `first_field` on.
Cell LimitsLine(const Cell& label, int first_field) {
  std::vector<Cell> cells{Sized(kLimitLabelShare, label)};
  for (const LimitField field : kLimitColumns) {
    cells.insert(cells.end(), {kHalfSmallGap, Sized(kLimitShare, Put(first_field + field))});
  }
  return Row(std::move(cells));
}

QDWString LimitText(double value) { return NumberText(value, -3); }

}  // namespace

UserLimitsDialog::UserLimitsDialog(const OptionsCall& call, const UserVariablesModel& model)
    : PagedDialog(call.parent), device_(call.device) {
  rows_ = ReadNumbers(device_, model);
}

bool UserLimitsDialog::OnInitDialog() {
  SetWindowText(Title(32903_text, device_).text);
  LoadLimits();
  AddList(
      {}, rows_.size(), RowsPerPage(rows_.size()),
      std::max(kNarrowestLimits, (LabelWidth() + QDLayout::bigGap.cx) * 100 / kLimitLabelShare));
  FinishLists();
  return true;
}

void UserLimitsDialog::LoadLimits() {
  const XmlNode* view = FindViewSetup(device_);
  for (const ListedVariable& row : rows_) {
    const XmlNode* check = view ? view->NodeV(L"Check?Var=%s?", row.info.name) : nullptr;
    Values& values = values_.emplace_back();
    for (int field = 0; field < kLimitFields; ++field) {
      const XmlNode* stored = check ? check->Node(kLimits[field].element) : nullptr;
      if (stored) values.stored[field] = ReadDouble(stored->Value());
      values.texts[field] = LimitText(values.stored[field]);
    }
  }
}

Cell UserLimitsDialog::AddHead() {
  int last = 0;
  for (const auto& limit : kLimits) last = Add(kLabel, limit.heading, {.centred = true});
  return LimitsLine(0, last + 1 - kLimitFields);
}

PagedDialog::Line UserLimitsDialog::AddLine() {
  const int label = Add(kLabel);
  for (int field = 0; field < kLimitFields; ++field) Add(kEdit, {}, {.number = true});
  return {LimitsLine(Put(label), label + 1), label, 1 + kLimitFields};
}

Cell UserLimitsDialog::AddFoot() {
  const auto side = [this](int text) {
    return Sized(2 * kLimitShare, Put(Add(kLabel, text, {.centred = true})));
  };
  return Row{kLimitLabelShare, kHalfSmallGap, side(802_text), kHalfSmallGap,
             kLimitShare,      kHalfSmallGap, side(803_text)};
}

void UserLimitsDialog::ShowRow(size_t row, int first_id) {
  Added(first_id).SetWindowText(LabelOf(row));
  for (const QDWString& text : values_[row].texts) Added(++first_id).SetWindowText(text);
}

void UserLimitsDialog::KeepRow(size_t row, int first_id) {
  for (QDWString& text : values_[row].texts) text = Added(++first_id).GetWindowText();
}

// A field that was left alone keeps the decimals that it does not show.
TypedLimits UserLimitsDialog::Typed(size_t row) const {
  const auto& [stored, texts] = values_[row];
  TypedLimits typed;
  for (int field = 0; field < kLimitFields; ++field) {
    const QDWString& text = texts[field];
    typed[field] = text == LimitText(stored[field])
                       ? TypedLimit{true, stored[field]}
                       : TypedLimit{IsValidNumber(text.Text(), -1), ReadUserNumber(text)};
  }
  return typed;
}

bool UserLimitsDialog::CheckLimitRow(size_t row) {
  const std::optional<LimitFault> fault =
      CheckLimitsGroup({{}, {}, {}, Sides::kBoth}, {}, Typed(row));
  if (!fault) return true;
  RefuseField(
      FieldOf(rows_[row].info.name, fault->field),
      QDFormat(L"%s\n\n%s\n\n%s", rows_[row].title.Text(),
               Words(kLimits[fault->field].name).text.Text(), Words(fault->reason).text.Text()));
  return false;
}

bool UserLimitsDialog::IsLimitsModified() const {
  for (size_t row = 0; row < rows_.size(); ++row) {
    if (!std::ranges::equal(Typed(row), values_[row].stored, {}, &TypedLimit::value)) return true;
  }
  return false;
}

void UserLimitsDialog::SaveLimits() {
  XmlNode& view = ViewSetupOf(device_);
  for (size_t row = 0; row < rows_.size(); ++row) {
    XmlNode& check = CheckOf(view, rows_[row].info.name);
    const TypedLimits typed = Typed(row);
    for (int i = 0; i < kLimitFields; ++i) check.SetValue(kLimits[i].element, typed[i].value);
  }
  QDMainCfg::Get().SetDirty(true);
}

void UserLimitsDialog::OnOK() {
  KeepRows();
  for (size_t row = 0; row < rows_.size(); ++row) {
    if (!CheckLimitRow(row)) return;
  }
  if (IsLimitsModified()) SaveLimits();
  EndDialog(IDOK);
}

namespace {

constexpr int kMostDecimals = 3;
constexpr int kUnitsLabelShare = 60;
constexpr int kNarrowestUnits = 440;

}  // namespace

UserUnitsDialog::UserUnitsDialog(const OptionsCall& call, const UserVariablesModel& model)
    : PagedDialog(call.parent), device_(call.device) {
  rows_ = ReadNumbers(device_, model);
}

bool UserUnitsDialog::OnInitDialog() {
  SetWindowText(Title(532_text, device_).text);
  LoadUnits();
  AddList({}, rows_.size(), RowsPerPage(rows_.size()),
          std::max(kNarrowestUnits, (LabelWidth() + QDLayout::bigGap.cx) * 100 / kUnitsLabelShare));
  FinishLists();
  return true;
}

// Without a choice, a variable has the decimals that its device shows.
void UserUnitsDialog::LoadUnits() {
  const XmlNode* setup = FindUnitSetup(device_);
  for (const ListedVariable& row : rows_) {
    const XmlNode* stored =
        setup ? setup->NodeV(L"Unit?Name=%s?/Decimals", row.info.name) : nullptr;
    stored_.push_back(stored ? ReadInt(stored->Value()) : row.info.user_decimals);
  }
  chosen_ = stored_;
}

Cell UserUnitsDialog::AddHead() {
  return Row{kUnitsLabelShare, Put(Add(kLabel, 736_text, {.centred = true}))};
}

PagedDialog::Line UserUnitsDialog::AddLine() {
  const int label = Add(kLabel);
  std::vector<Cell> cells{Sized(kUnitsLabelShare, Put(label))};
  for (int count = 0; count <= kMostDecimals; ++count) {
    const int button = Add(kRadioButton, QDFormat(L"%d", count), {.group = count == 0});
    cells.insert(cells.end(), {kHalfSmallGap, Put(button)});
  }
  return {Row(std::move(cells)), label, kMostDecimals + 2};
}

void UserUnitsDialog::ShowRow(size_t row, int first_id) {
  Added(first_id).SetWindowText(LabelOf(row));
  CheckRadio(first_id + 1, chosen_[row]);
}

void UserUnitsDialog::KeepRow(size_t row, int first_id) {
  const int count = GetCheckedRadio(first_id + 1);
  if (count >= 0) chosen_[row] = count;  // more decimals than there are buttons stay
}

void UserUnitsDialog::SaveUnits() {
  XmlNode& setup = UnitSetupOf(device_);
  for (size_t row = 0; row < rows_.size(); ++row) {
    if (chosen_[row] == stored_[row]) continue;
    UnitOf(setup, rows_[row].info.name).SetValue(L"Decimals", chosen_[row]);
  }
  QDMainCfg::Get().SetDirty(true);
  device_.UpdateUserUnits(setup);
}

void UserUnitsDialog::OnOK() {
  KeepRows();
  if (chosen_ == stored_) return EndDialog(IDCANCEL);
  SaveUnits();
  EndDialog(IDOK);
}

namespace {

constexpr int kTitleShare = 65;
constexpr int kNarrowestSelection = 480;

}  // namespace

UserSelectionDialog::UserSelectionDialog(const SelectionCall& call, const UserVariablesModel& model)
    : PagedDialog(call.parent), call_(call), model_(model) {}

bool UserSelectionDialog::OnInitDialog() {
  SetWindowText(QDFormat(L"%s - %s", Words(196_text).text.Text(), call_.driver.Name()));
  const auto [numeric, binary] =
      ListVariables(call_.driver, model_, [this](unsigned, const tagSVariableInfo& info) {
        return ServesOneOf(call_.mask, info.flags);
      });
  rows_ = numeric;
  rows_.insert(rows_.end(), binary.begin(), binary.end());
  CheckInitialVariables();

  const size_t rows_per_page = RowsPerPage(numeric.size(), binary.size());
  const int width =
      std::max(kNarrowestSelection, (LabelWidth() + 2 * QDLayout::bigGap.cx) * 100 / kTitleShare);
  for (const auto& [tab, count] :
       {std::pair(model_.numeric, numeric.size()), std::pair(model_.binary, binary.size())}) {
    if (count > 0) AddList({tab.dialog_text, tab.picture}, count, rows_per_page, width);
  }
  FinishLists(call_.mask & kFlagDiscriminable ? Words(32400_text) : Words());
  return true;
}

void UserSelectionDialog::CheckInitialVariables() {
  const std::set<QDWString> before(call_.selection.begin(), call_.selection.end());
  for (const ListedVariable& row : rows_) {
    states_.push_back(before.contains(row.shown.name) ? kChosenBefore : kFree);
  }
}

PagedDialog::Line UserSelectionDialog::AddLine() {
  const int button = Add(kPushButton), box = Add(kCheckBox);
  const Row line{10, Sized(kTitleShare, Put(button)), 12, Sized(-6, Put(box)), 13};
  return {Sized(kSmallButtonHeight, line), button, 2};
}

void UserSelectionDialog::ShowRow(size_t row, int first_id) {
  QDWString caption = rows_[row].title;
  if (call_.mask & rows_[row].info.flags & kFlagDiscriminable) caption += L" *";
  Added(first_id).SetWindowText(caption);
  CheckDlgButton(first_id + 1, states_[row] != kFree);
  EnableDlgItem(first_id + 1, states_[row] != kChosenBefore);
}

// Tells the user when not.
bool UserSelectionDialog::CanSelectOneMore() {
  if (call_.maximum == 0 || std::ranges::count(states_, kTicked) < call_.maximum) return true;
  ShowVariableLimit(this, call_.maximum);
  return false;
}

bool UserSelectionDialog::OnCommand(int id) {
  const auto line = RowAt(id);
  if (!line) return PagedDialog::OnCommand(id);
  State& state = states_[line->first];
  if (state != kChosenBefore) state = state == kFree && CanSelectOneMore() ? kTicked : kFree;
  ShowRow(line->first, line->second);
  return true;
}

void UserSelectionDialog::OnOK() {
  call_.selection.clear();
  for (size_t row = 0; row < rows_.size(); ++row) {
    if (states_[row] == kTicked) call_.selection.push_back(rows_[row].shown.name);
  }
  EndDialog(IDOK);
}
