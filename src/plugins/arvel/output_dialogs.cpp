#include "plugins/arvel/output_dialogs.h"

#include <cmath>

#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/text_id.h"

using namespace ui;

namespace {

using Alarms = QDDeviceSlotDigitalOutputAlarmsCfgArvel;
using Equation = QDDeviceSlotDigitalOutputEquationCfgArvel;

constexpr int kRecords = 16;
constexpr int kOr = 1;

QDWString RecordElement(int record) { return QDFormat(L"record%d", record); }
bool IsOperator(int record) { return record % 2 == 1; }

// True when the element had another number, or was missing.
bool Change(XmlNode& entry, const wchar_t* element, int number) {
  const bool changed = !entry.Node(element) || ReadInt(entry.Value(element)) != number;
  entry.SetValue(element, number);
  return changed;
}

QDWString Lines(const Words& first, const Words& second) {
  return QDFormat(L"%s\n%s", first.text, second.text);
}

QDWString Between(double least, double most) {
  return QDFormat(Words(32926_text).text.Text(), static_cast<int>(least), static_cast<int>(most));
}

}  // namespace

XmlNode& EntryOf(XmlNode& list, const wchar_t* tag, int number) {
  if (XmlNode* found = list.NodeV(L"%s?num=%d?", tag, number)) return *found;
  XmlNode& entry = *list.NewChild(tag);
  entry.SetValue(L"num", number);
  return entry;
}

QDWString EquationText(const XmlNode& output) {
  QDWString text;
  for (int i = 0; i < kRecords; ++i) {
    const int record = ReadInt(output.Value(RecordElement(i)));
    text += IsOperator(i) ? QDWString(record == kOr ? L"+" : L"*") : QDFormat(L"%02d", record);
  }
  return text;
}

Alarms::QDDeviceSlotDigitalOutputAlarmsCfgArvel(CWnd* parent, XmlNode& alarms)
    : FormDialog(parent), alarms_(alarms) {
  OnSelect(Run(kQuantity, kAlarmsOfCard), &Alarms::OnSelected);
}

bool Alarms::OnInitDialog() {
  constexpr int kWidth = 820;
  SetWindowText(Words(34380_text).text);
  BeginPage({});
  const Cell rows =
      AddRows(kAlarmsOfCard, {{306_text, 40, kQuantity, kComboBox},
                              {307_text, 14, kMaximum, kEdit, {.limit = 10, .number = true}},
                              {308_text, 14, kMinimum, kEdit, {.limit = 10, .number = true}},
                              {309_text, 16, kDelayOn, kEdit, {.limit = 4, .digits = true}},
                              {310_text, 16, kDelayOff, kEdit, {.limit = 4, .digits = true}}});
  for (int i = 0; i < kAlarmsOfCard; ++i) {
    const XmlNode& alarm = EntryOf(alarms_, L"alarm", i);
    quantities_.Fill(Item<CComboBox>(kQuantity + i), ReadInt(alarm.Value(L"code")));
    ShowLimits(i);
    SetDlgItemText(kDelayOn + i, alarm.Value(L"delayOn", L"0"));
    SetDlgItemText(kDelayOff + i, alarm.Value(L"delayOff", L"0"));
    Enable(i);
  }
  EndPage({rows, kWidth});
  Finish();
  return true;
}

void Alarms::ShowLimits(int alarm) {
  const CardQuantity& quantity = Selected(alarm);
  for (const auto& [field, element] : {std::pair(kMaximum, L"max"), {kMinimum, L"min"}}) {
    const double limit = quantity.Shown(EntryOf(alarms_, L"alarm", alarm).Value(element));
    SetDlgItemText(field + alarm, NumberText(limit, -quantity.decimals));
  }
  has_unit_[alarm] = quantity.code != 0;
}

bool Alarms::IsAlarmTouched(int alarm) const {
  constexpr int kFields[] = {kQuantity, kMaximum, kMinimum, kDelayOn, kDelayOff};
  return std::ranges::any_of(kFields, [&](int field) { return IsTouched(field + alarm); });
}

const CardQuantity& Alarms::Selected(int alarm) const {
  return quantities_.Selected(Item<CComboBox>(kQuantity + alarm));
}

double Alarms::Number(int id) const { return ReadUserNumber(GetDlgItemText(id)); }

// An alarm that was off keeps the card's own numbers, which mean nothing without a quantity.
void Alarms::OnSelected(int id) {
  const int alarm = id - kQuantity;
  if (!has_unit_[alarm]) ShowLimits(alarm);
  Enable(alarm);
}

void Alarms::Enable(int alarm) {
  const CardQuantity& quantity = Selected(alarm);
  for (const int field : {kMaximum, kDelayOn, kDelayOff}) {
    EnableDlgItem(field + alarm, quantity.code != 0);
  }
  EnableDlgItem(kMinimum + alarm, quantity.code != 0 && quantity.kind != CardQuantity::kEnergy);
}

std::optional<Alarms::Fault> Alarms::CheckLimits(int alarm) const {
  const CardQuantity& quantity = Selected(alarm);
  const Words decimals(551_text, quantity.decimals);
  const double largest = quantity.Largest();
  const auto is_number = [&](int field) {
    return IsValidNumber(GetDlgItemText(field + alarm).Text(), quantity.decimals);
  };
  if (quantity.kind == CardQuantity::kEnergy) {
    const double energy = Number(kMaximum + alarm);
    if (!is_number(kMaximum)) return Fault{kMaximum, Lines(32249_text, decimals)};
    if (energy <= 0) return Fault{kMaximum, Lines(32249_text, 32250_text)};
    if (energy > largest) return Fault{kMaximum, Lines(32249_text, Between(1, largest))};
    return std::nullopt;
  }

  // Each rule is tried on the maximum, then on the minimum.
  std::optional<Fault> fault;
  const auto refuse = [&](auto is_wrong, const Words& reason, bool names_field) {
    for (const int field : {kMaximum, kMinimum}) {
      if (fault || !is_wrong(field, Number(field + alarm))) continue;
      const int name = field == kMaximum ? 659_text : 660_text;
      fault = {field, names_field ? Lines(name, reason) : reason.text};
    }
  };
  refuse([&](int field, double) { return !is_number(field); }, decimals, true);
  if (quantity.kind == CardQuantity::kRatio) {
    refuse([](int, double value) { return value > 1; }, 316_text, false);
    refuse([](int, double value) { return value <= -1; }, 317_text, false);
  } else if (quantity.kind == CardQuantity::kPercentage) {
    refuse([](int, double value) { return value > 100; }, 318_text, false);
  }
  refuse([&](int, double value) { return std::abs(value) > largest; }, Between(-largest, largest),
         true);
  return fault;
}

std::optional<Alarms::Fault> Alarms::CheckDelays(int alarm) const {
  constexpr int kLongest = 9999;
  for (const auto& [field, text] : {std::pair(kDelayOn, 319_text), {kDelayOff, 320_text}}) {
    if (!IsValidNumber(GetDlgItemText(field + alarm).Text(), 0)) {
      return Fault{field, Lines(text, {551_text, 0})};
    }
    const double delay = Number(field + alarm);
    if (delay < 0 || delay > kLongest) return Fault{field, Words(text).text};
  }
  return std::nullopt;
}

void Alarms::OnOK() {
  for (int i = 0; i < kAlarmsOfCard; ++i) {
    if (Selected(i).code == 0 || !IsAlarmTouched(i)) continue;
    std::optional<Fault> fault = CheckLimits(i);
    if (!fault) fault = CheckDelays(i);
    if (fault) return RefuseField(fault->field + i, Words(313_text, i + 1).text += fault->text);
  }
  bool changed = false;
  for (int i = 0; i < kAlarmsOfCard; ++i) {
    if (!IsAlarmTouched(i)) continue;
    XmlNode& alarm = EntryOf(alarms_, L"alarm", i);
    changed |= Change(alarm, L"code", Selected(i).code);
    if (Selected(i).code == 0) continue;
    changed |= Change(alarm, L"max", Selected(i).Held(Number(kMaximum + i)));
    changed |= Change(alarm, L"min", Selected(i).Held(Number(kMinimum + i)));
    changed |= Change(alarm, L"delayOn", ReadInt(GetDlgItemText(kDelayOn + i)));
    changed |= Change(alarm, L"delayOff", ReadInt(GetDlgItemText(kDelayOff + i)));
  }
  EndDialog(changed ? IDOK : IDCANCEL);
}

Equation::QDDeviceSlotDigitalOutputEquationCfgArvel(CWnd* parent, XmlNode& output)
    : FormDialog(parent), output_(output) {
  OnSelect(Run(kRecord, kRecords), &Equation::ShowEquation);
}

bool Equation::OnInitDialog() {
  constexpr Control kControls[] = {{Run(kRecord, kRecords), kComboBox},
                                   {kEquation, kLabel, {}, {.centred = true}}};
  SetWindowText(Words(34377_text).text);
  BeginPage({});
  std::vector<Cell> lines{Put(Add(kLabel, {34376_text, ReadInt(output_.Value(L"num")) + 1}))};
  const int box = Add(kGroupBox, 34379_text);
  Add(kControls);
  for (int i = 0; i < kRecords; ++i) {
    auto& list = Item<CComboBox>(kRecord + i);
    if (IsOperator(i)) {
      for (const wchar_t* name : {L"AND (*)", L"OR (+)"}) list.AddString(name);
      lines.push_back(Row{Put(kRecord + i - 1), Put(kRecord + i)});
    } else {
      list.AddString(Words(358_text).text);
      for (int n = 1; n <= kAlarmsOfCard; ++n) list.AddString(Words(304_text, n).text);
    }
    const int record = ReadInt(output_.Value(RecordElement(i)));
    list.SetCurSel(record >= 0 && record < list.GetCount() ? record : 0);
  }
  ShowEquation();
  lines.push_back(Box(box, {Put(kEquation)}));
  EndPage({Column(std::move(lines))});
  Finish();
  return true;
}

bool Equation::Store(XmlNode& output) const {
  bool changed = false;
  for (int i = 0; i < kRecords; ++i) {
    changed |= Change(output, RecordElement(i), Item<CComboBox>(kRecord + i).GetCurSel());
  }
  return changed;
}

void Equation::ShowEquation() {
  XmlDocument chosen(output_);
  Store(*chosen.Root());
  SetDlgItemText(kEquation, EquationText(*chosen.Root()));
}

void Equation::OnOK() { EndDialog(Store(output_) ? IDOK : IDCANCEL); }
