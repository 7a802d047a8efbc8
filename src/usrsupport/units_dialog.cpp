#include "usrsupport/units_dialog.h"

#include <ranges>

#include "core/main_cfg.h"
#include "driversupport/locked_driver.h"
#include "support/meridane_setup.h"
#include "usrsupport/device_setups.h"

using namespace ui;

namespace {

constexpr int kMarkWidth = 28;  // of a radio button beside its text

// Variables that show a group, for rows without a probe; the first that the device has counts.
constexpr std::pair<std::wstring_view, const wchar_t*> kShownBy[] = {
    {L"V", L"VI1 VI"},        {L"HZ", L"HZI HZI1"},
    {L"D", L"DAI1 DVI1 DAI"}, {L"A", L"AI1 AI"},
    {L"AP", L"API1 API"},     {L"AP-VA", L"API1 API"},
    {L"CP-IP", L"CPI1 CPI"},  {L"AE", L"AE AET1 AEC1TOT"},
    {L"AE-VAE", L"AE"},       {L"CE-IE", L"CE CET1 IE1Q"},
    {L"VAE", L"VAE VAET1"},   {L"ARM", L"ARM2A1"},
    {L"PF", L"PFI1"},         {L"COS", L"COSI1"},
    {L"C1", L"C1"},           {L"F1", L"F1"},
    {L"AI1", L"AII1"},        {L"AI2", L"AII2"},
    {L"AI3", L"AII3"},
};

std::optional<tagSVariableInfo> VariableOf(QDDriver& device, const UnitsRow& row) {
  const wchar_t* codes = row.probe.codes;
  for (const auto& [name, variables] : kShownBy) {
    if (!codes && row.name.View() == name) codes = variables;
  }
  std::optional<tagSVariableInfo> found;
  const auto take = [&found](unsigned, const tagSVariableInfo& info) { found = info; };
  for (const auto code : std::views::split(std::wstring_view(codes ? codes : L""), L' ')) {
    if (WithVariable(device, std::wstring(code.begin(), code.end()).c_str(), take)) break;
  }
  return found;
}

int FactorOf(const UnitChoice& choice) { return choice.factor ? ReadInt(choice.factor) : 0; }

std::wstring TwoALine(const FormDialog::Groups& groups) {
  std::wstring lines;
  for (size_t i = 0; i < groups.size(); ++i) {
    AppendFormat(lines, L"%s=50%s", groups[i].first.Text(), (groups.size() - i) % 2 ? L"|" : L" ");
  }
  return lines;
}

}  // namespace

UnitsDialog::UnitsDialog(const OptionsCall& call, UnitsTable table)
    : FormDialog(call.parent), device_(call.device), table_(std::move(table)) {}

bool UnitsDialog::OnInitDialog() {
  SetWindowText(Words(532_text, QDMeridaneSetup::Get().DriverName(device_.ModelClass())).text);
  BeginPage(table_.tab);
  Groups groups;
  for (const UnitsRow& row : table_.rows) {
    Words caption = row.caption, unit = row.choices.empty() ? L"" : row.choices[0].label;
    const bool present = row.probe.Ask(device_, unit.text, caption.text);
    if (!present && table_.missing == Missing::kHidden) continue;
    groups.emplace_back(row.name, AddGroup(row, caption, unit, present));
  }
  EndPage(InLines(groups, table_.lines ? table_.lines : TwoALine(groups)));
  for (const DecimalsPage& page : table_.pages) {
    if (!page.rows.empty()) AddPage(page);
  }
  Finish();
  return true;
}

void UnitsDialog::AddPage(const DecimalsPage& page) {
  constexpr int kMargin = 15, kCaption = 28, kButtons = 100 - 2 * kMargin - kCaption;
  constexpr size_t kMostSpaced = 12;
  const auto line = [](const Cell& caption, const Cell& buttons) {
    return Row{kMargin, Sized(kCaption, caption), Sized(kButtons, buttons), kMargin};
  };
  BeginPage(page.tab);
  std::vector<Cell> lines{line(Put(Add(kLabel)), Put(Add(kLabel, 736_text)))};
  int width = 0;
  for (const UnitsRow& row : page.rows) {
    const int caption = Add(kLabel, row.caption);
    std::vector<Cell> buttons;
    Shown& shown = shown_.emplace_back(Shown{&row, InEffect(row)});
    for (int n = 0; n <= row.most_decimals; ++n) {
      const int id = Add(kRadioButton, std::to_wstring(n).c_str(), {.group = n == 0});
      if (n == 0) shown.decimals = id;
      buttons.push_back(Put(id));
    }
    CheckRadio(shown.decimals, shown.before.decimals);
    lines.push_back(page.rows.size() > kMostSpaced ? kHalfSmallGap : kSmallGap);
    lines.push_back(line(Put(caption), Row(std::move(buttons))));
    width = std::max(width, (row.caption.Width() + kMarkWidth) * 100 / kCaption);
  }
  EndPage({Column(std::move(lines)), width});
}

FormDialog::Group UnitsDialog::AddGroup(const UnitsRow& row, const Words& caption,
                                        const Words& unit, bool present) {
  const int box = Add(kGroupBox, caption, {.disabled = !present});
  Shown group{&row, InEffect(row)};

  const bool has_choice = row.choices.size() > 1;
  std::vector<Words> choices{unit};
  for (size_t i = 1; i < row.choices.size(); ++i) choices.push_back(row.choices[i].label);
  Group units{Column{}};
  if (!row.choices.empty()) units = AddChoices(407_text, choices, has_choice, present);
  if (has_choice) {
    const auto in_effect = std::ranges::find(row.choices, group.before.factor, FactorOf);
    const bool is_listed = in_effect != row.choices.end();
    CheckRadio(group.units = last_choices_,
               is_listed ? static_cast<int>(in_effect - row.choices.begin()) : -1);
  }

  choices = {403_text};
  for (int n = 1; n <= row.most_decimals; ++n)
    choices.push_back({n == 1 ? 404_text : 32330_text, n});
  const Group decimals = AddChoices(table_.decimals_label, choices, true, present);
  CheckRadio(group.decimals = last_choices_, group.before.decimals);

  if (present) shown_.push_back(group);
  const int inside = std::max(2 * std::max(units.width, decimals.width), caption.Width());
  return {Box(box, {Row{units.layout, decimals.layout}}), inside + 3 * QDLayout::smallGap.cx};
}

FormDialog::Group UnitsDialog::AddChoices(const Words& label, const std::vector<Words>& choices,
                                          bool radios, bool enabled) {
  std::vector<Cell> cells{Put(Add(kLabel, label, {.disabled = !enabled}))};
  int width = label.Width();
  for (const Words& choice : choices) {
    const bool first = &choice == &choices.front();
    const int id =
        Add(radios ? kRadioButton : kLabel, choice, {.group = first, .disabled = !enabled});
    if (first) last_choices_ = id;
    cells.insert(cells.end(), {kHalfSmallGap, Put(id)});
    width = std::max(width, choice.Width() + kMarkWidth);
  }
  return {Column(std::move(cells)), width};
}

const UnitsDialog::Shown& UnitsDialog::Named(const wchar_t* name) const {
  const auto named = [name](const Shown& group) { return group.row->name == name; };
  return shown_.at(std::ranges::find_if(shown_, named) - shown_.begin());
}

UnitsDialog::Choice UnitsDialog::InEffect(const UnitsRow& row) const {
  constexpr int kUsualUnit = 1;
  Choice choice{row.choices.size() > 1 ? FactorOf(row.choices[kUsualUnit]) : 0, row.decimals};
  if (const auto variable = VariableOf(device_, row)) {
    choice = {variable->user_unit_factor, variable->user_decimals};
  }
  const XmlNode* setup = FindUnitSetup(device_);
  const XmlNode* unit = setup ? setup->NodeV(L"Unit?Name=%s?", row.name.Text()) : nullptr;
  if (!unit) return choice;
  const auto take = [unit](const wchar_t* key, int& number) {
    if (const XmlNode* stored = unit->Node(key)) number = ReadInt(stored->Value());
  };
  take(L"Factor", choice.factor);
  take(L"Decimals", choice.decimals);
  return choice;
}

// What has no button stays.
UnitsDialog::Choice UnitsDialog::Chosen(const Shown& group) const {
  const int unit = group.units ? GetCheckedRadio(group.units) : -1;
  const int decimals = GetCheckedRadio(group.decimals);
  return {unit < 0 ? group.before.factor : FactorOf(group.row->choices[unit]),
          decimals < 0 ? group.before.decimals : decimals};
}

void UnitsDialog::SaveUnits() {
  XmlNode& setup = UnitSetupOf(device_);
  for (const Shown& group : shown_) {
    const Choice chosen = Chosen(group);
    if (chosen == group.before) continue;
    XmlNode& unit = UnitOf(setup, group.row->name);
    unit.SetValue(L"Decimals", chosen.decimals);
    const std::span<const UnitChoice> choices = group.row->choices;
    if (!choices.empty() && choices[0].factor) unit.SetValue(L"Factor", chosen.factor);
  }
  QDMainCfg::Get().SetDirty(true);
  device_.UpdateUserUnits(setup);
}

void UnitsDialog::OnOK() {
  const bool changed =
      std::ranges::any_of(shown_, [this](const Shown& one) { return Chosen(one) != one.before; });
  if (changed) SaveUnits();
  EndDialog(changed ? IDOK : IDCANCEL);
}
