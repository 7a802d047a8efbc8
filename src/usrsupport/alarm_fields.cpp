#include "usrsupport/alarm_fields.h"

#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/text_id.h"

namespace {

constexpr int kLargest = 9999;

// A field keeps the zeros that another variable's decimals have given it.
std::wstring WithoutLastZeros(std::wstring_view text) {
  const std::wstring_view sign = LocaleInformationWide().decimalSeparator.View();
  if (!sign.empty() && text.find(sign) != text.npos) {
    text = text.substr(0, text.find_last_not_of(L'0') + 1);
    if (text.ends_with(sign)) text.remove_suffix(sign.size());
  }
  return std::wstring(text);
}

Words RangeDetail(int lowest, int highest = kLargest) {
  return QDFormat(Words(32926_text).text.Text(), lowest, highest);
}

}  // namespace

AlarmValues AlarmValues::Of(const AlarmsCfg& record, int alarm) {
  return {record.AlarmCode(alarm), record.AlarmMax(alarm), record.AlarmMin(alarm),
          record.AlarmDelay(alarm)};
}

void AlarmValues::WriteTo(AlarmsCfg& record, int alarm) const {
  record.SetAlarmCode(alarm, code);
  record.SetAlarmMax(alarm, maximum);
  record.SetAlarmMin(alarm, minimum);
  record.SetAlarmDelay(alarm, delay);
}

int AlarmVariable::Decimals() const { return static_cast<int>(std::lround(std::log10(factor))); }

std::vector<ui::Control> AlarmFields::Controls(int threshold_length, bool has_headings) const {
  constexpr int kHeadings[] = {306_text, 307_text, 308_text, 309_text, 310_text}, kDelayLength = 5;
  std::vector<ui::Control> controls;
  for (int field = kVariable; field < kFields && setup_.ids[field]; ++field) {
    controls.push_back({setup_.headings[field],
                        ui::kLabel,
                        ui::Text(kHeadings[field]),
                        {.disabled = !has_headings}});
    const ui::Traits length{.limit = field < kDelay ? threshold_length : kDelayLength,
                            .number = true};
    controls.push_back(field == kVariable ? ui::Control{setup_.ids[field], ui::kComboBox}
                                          : ui::Control{setup_.ids[field], ui::kEdit, {}, length});
  }
  return controls;
}

ui::Cell AlarmFields::Line(int caption, int caption_share, std::span<const int> shares) const {
  std::vector<ui::Cell> cells{
      ui::Sized(caption_share, ui::Column{kTextHeightGap, kHalfSmallGap, ui::Put(caption)})};
  for (size_t field = 0; field < shares.size(); ++field) {
    cells.push_back(
        ui::Sized(shares[field], ui::LabelAbove(setup_.headings[field], setup_.ids[field])));
  }
  return ui::Row(std::move(cells));
}

void AlarmFields::Show(std::vector<AlarmVariable> variables, const AlarmValues& values) {
  variables_ = std::move(variables);
  read_ = values_ = values;
  auto& list = dialog_.Item<CComboBox>(setup_.ids[kVariable]);
  int selected = 0;
  for (const AlarmVariable& variable : variables_) {
    QDWString text = Words(variable.name).text;
    if (variable.phase) (text += L" ") += Words(variable.phase).text;
    const int place = list.AddString((text += variable.before_unit) += variable.unit);
    if (variable.code == values.code) selected = place;
  }
  list.SetCurSel(selected);
  UpdateAlarmControls();
  ShowNumbers();
}

void AlarmFields::ShowNumbers() {
  has_unit_ = Selected().code != 0;
  const AlarmValues& values = read_;
  const double factor = Selected().factor;
  const double numbers[kFields] = {0, values.maximum / factor, values.minimum / factor,
                                   1.0 * values.delay, 1.0 * values.delay_off};
  const int decimals = setup_.drops_zeros ? -Selected().Decimals() : Selected().Decimals();
  for (int field = kMaximum; field < kFields && setup_.ids[field]; ++field) {
    dialog_.SetDlgItemText(setup_.ids[field],
                           NumberText(numbers[field], field < kDelay ? decimals : 0));
  }
}

void AlarmFields::Enable(Field field, bool enable, bool with_heading) {
  if (!setup_.ids[field]) return;
  dialog_.EnableDlgItem(setup_.ids[field], enable);
  if (with_heading) dialog_.EnableDlgItem(setup_.headings[field], enable);
}

void AlarmFields::Disable() {
  for (const Field field : {kVariable, kMaximum, kMinimum, kDelay, kDelayOff}) {
    Enable(field, false, field == kDelayOff && !has_delay_off_);
  }
}

const AlarmVariable& AlarmFields::Selected() const {
  return variables_[std::max(dialog_.Item<CComboBox>(setup_.ids[kVariable]).GetCurSel(), 0)];
}

void AlarmFields::OnSelected() {
  // An alarm that was off keeps the instrument's own numbers, which mean nothing without a
  // variable.
  if (!has_unit_ && Selected().code != 0) ShowNumbers();
  UpdateAlarmControls();
  if (Selected().kind != AlarmVariable::kCounter) return;
  for (const Field field : {kMinimum, kDelay, kDelayOff}) {
    if (setup_.ids[field]) dialog_.SetDlgItemText(setup_.ids[field], L"0");
  }
}

void AlarmFields::UpdateAlarmControls() {
  const AlarmVariable& variable = Selected();
  const bool active = variable.code != 0;
  const bool counter = variable.kind == AlarmVariable::kCounter;
  Enable(kMaximum, active, false);
  Enable(kMinimum, active && !counter, active);
  Enable(kDelay, active && !counter, active);
  Enable(kDelayOff, active && !counter && has_delay_off_, active || !has_delay_off_);
  if (!active) return;
  const QDWString unit = variable.unit;  // in brackets
  const Words heading = counter ? Words(32248_text, unit.Mid(1, unit.GetLength() - 2)) : 307_text;
  dialog_.SetDlgItemText(setup_.headings[kMaximum], heading.text);
}

double AlarmFields::Number(Field field) const {
  return setup_.ids[field] ? ReadUserNumber(Text(field)) : 0;
}

bool AlarmFields::Refuse(Field field, const Words& complaint, const Words& detail) {
  QDWString message = QDWString(setup_.prefix.text) += complaint.text;
  if (!detail.IsEmpty()) (message += L"\n") += detail.text;
  return dialog_.Refuse(setup_.ids[field], message);
}

bool AlarmFields::IsNumber(Field field, int decimals, int complaint) {
  constexpr int kAnyDecimals = 9;
  const QDWString text = Text(field);
  return (IsValidNumber(text.Text(), kAnyDecimals) &&
          IsValidNumber(WithoutLastZeros(text.View()).c_str(), decimals) &&
          !(setup_.strict && text.IsEmpty())) ||
         Refuse(field, complaint, {551_text, decimals});
}

bool AlarmFields::CheckCounter() {
  if (!IsNumber(kMaximum, Selected().Decimals(), 32249_text)) return false;
  if (Number(kMaximum) > kLargest) return Refuse(kMaximum, 32249_text, RangeDetail(0));
  if (Number(kMaximum) > 0) return true;
  return setup_.strict ? Refuse(kMaximum, 32250_text) : Refuse(kMaximum, 32249_text, 32250_text);
}

bool AlarmFields::CheckThresholds(const AlarmVariable& variable) {
  using enum AlarmVariable::Kind;
  const int decimals = variable.Decimals();
  if (!IsNumber(kMaximum, decimals, 659_text) || !IsNumber(kMinimum, decimals, 660_text)) {
    return false;
  }
  // A rule is held to both thresholds before the next one is.
  const auto holds = [this](bool (*rule)(double), int complaint, const Words& detail = {}) {
    for (const Field field : {kMaximum, kMinimum}) {
      const int own = field == kMaximum ? 659_text : 660_text;
      if (IsTouched(field) && !rule(Number(field)))
        return Refuse(field, complaint ? complaint : own, detail);
    }
    return true;
  };
  const bool may_be_negative = variable.kind == kPowerFactor || variable.kind == kSigned;
  if (!may_be_negative && !setup_.strict && !setup_.tells_ranges &&
      !holds([](double x) { return x >= 0; }, 315_text)) {
    return false;
  }
  switch (variable.kind) {
    case kPowerFactor:
    case kCosPhi:
      return holds([](double x) { return x <= 1; }, 316_text) &&
             holds([](double x) { return x > -1; }, 317_text);
    case kPercentage:
      if (setup_.tells_ranges) {
        return holds([](double x) { return x >= 0 && x <= 100; }, 0, RangeDetail(0, 100));
      }
      return holds([](double x) { return x <= 100; }, 318_text);
    case kSigned:
      return holds([](double x) { return std::abs(x) <= kLargest; }, 0, RangeDetail(-kLargest));
    default:
      return holds([](double x) { return x >= 0 && x <= kLargest; }, 0, RangeDetail(0));
  }
}

bool AlarmFields::CheckDelay(Field field, int heading, int complaint) {
  return !IsTouched(field) ||
         (IsNumber(field, 0, heading) &&
          ((Number(field) >= 0 && Number(field) <= kLargest) || Refuse(field, complaint)));
}

bool AlarmFields::Check() {
  values_ = read_;
  const auto is_touched = [this](int id) { return dialog_.IsTouched(id); };
  if (std::ranges::none_of(setup_.ids, is_touched)) return true;

  const AlarmVariable& variable = Selected();
  values_.code = variable.code;
  if (variable.code == 0) return true;
  const bool counter = variable.kind == AlarmVariable::kCounter;
  if (counter ? !CheckCounter()
              : !CheckThresholds(variable) || !CheckDelay(kDelay, 309_text, 319_text) ||
                    (has_delay_off_ && !CheckDelay(kDelayOff, 310_text, 320_text))) {
    return false;
  }
  const auto whole = [&](Field field, int factor) {
    const bool counts = field == kMaximum || !(counter && setup_.strict);
    return counts ? static_cast<int>(std::lround(Number(field) * factor)) : 0;
  };
  values_.maximum = whole(kMaximum, variable.factor);
  values_.minimum = whole(kMinimum, variable.factor);
  values_.delay = whole(kDelay, 1);
  if (has_delay_off_) values_.delay_off = whole(kDelayOff, 1);
  return true;
}
