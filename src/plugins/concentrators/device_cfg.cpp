#include "plugins/concentrators/device_cfg.h"

#include "plugins/concentrators/models.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"

using namespace ui;

namespace {

constexpr int kLongestTimer = 255;
constexpr int kTimerStep = 20;  // milliseconds

bool IsTimer(int value) { return value >= 1 && value <= kLongestTimer; }

// The cells run down so many columns, which they fill.
Cell InColumns(const std::vector<Cell>& cells, size_t columns) {
  const size_t lines = cells.size() / columns;
  std::vector<Cell> rows;
  for (size_t line = 0; line < lines; ++line) {
    std::vector<Cell> row;
    for (size_t i = line; i < cells.size(); i += lines) row.push_back(cells[i]);
    if (line > 0) rows.push_back(kHalfSmallGap);
    rows.push_back(Row(std::move(row)));
  }
  return Column(std::move(rows));
}

}  // namespace

QDDeviceCfgConcentrator::QDDeviceCfgConcentrator(const OptionsCall& call)
    : DeviceSetupDialog(call), concentrator_(ConcentratorOf(call.device)) {
  OnClick(kLoad, &QDDeviceCfgConcentrator::OnLoad);
}

bool QDDeviceCfgConcentrator::ReadConfiguration() {
  if (!concentrator_.GetDeviceCfg(read_)) return false;
  sent_ = read_;
  return true;
}

void QDDeviceCfgConcentrator::AddPages() {
  constexpr int kNarrowest = 520, kPresetWidth = 135;  // pixels
  BeginPage({});
  std::vector<Cell> boxes{AddInformation({read_.StNum(), read_.Id(), TypeName(), read_.Version()})};
  if (concentrator_.Outputs() > 0) boxes.push_back(AddTimers());
  boxes.push_back(AddCounters());
  EndPage({Column(std::move(boxes)),
           std::max(kNarrowest, LookOf(concentrator_).preset_columns * kPresetWidth)});
}

Cell QDDeviceCfgConcentrator::AddField(int id, int channel, const Traits& traits, uint32_t value) {
  constexpr int kNumberWidth = -6;  // millimetres
  const int number = Add(kLabel, QDFormat(L"%d", channel + 1), {.right = true});
  const Control field[] = {{id, kEdit, {}, traits}};
  Add(field);
  GetDlgItem(id)->SetWindowText(QDFormat(L"%u", value));
  return Row{Sized(kNumberWidth, Put(number)), kHalfSmallGap, Put(id)};
}

Cell QDDeviceCfgConcentrator::AddCounters() {
  const int frame = Add(kGroupBox, 487_text);
  std::vector<Cell> cells;
  for (int n = 0; n < concentrator_.Inputs(); ++n) {
    cells.push_back(AddField(kCounters + n, n, {.limit = 10, .digits = true, .disabled = true},
                             read_.CounterValue(n)));
  }
  const Control load[] = {{kLoad, kCheckBox, Text(229)}};
  Add(load);
  return Box(frame, {InColumns(cells, LookOf(concentrator_).preset_columns), Put(kLoad)});
}

Cell QDDeviceCfgConcentrator::AddTimers() {
  const int frame = Add(kGroupBox, 34363_text);
  std::vector<Cell> cells;
  for (int n = 0; n < concentrator_.Outputs(); ++n) {
    const Control time[] = {{kMilliseconds + n, kLabel}};
    Add(time);
    const Cell field = AddField(kTimers + n, n, {.limit = 3, .digits = true}, read_.TimerValue(n));
    cells.push_back(Row{Sized(35, field), Put(kMilliseconds + n)});
    ShowMilliseconds(n);
  }
  return Box(frame, {InColumns(cells, 2)});
}

void QDDeviceCfgConcentrator::ShowMilliseconds(int timer) {
  const int value = ReadInt(GetDlgItemText(kTimers + timer));
  GetDlgItem(kMilliseconds + timer)
      ->SetWindowText(IsTimer(value) ? QDFormat(L"x %d ms = %d ms", kTimerStep, value * kTimerStep)
                                     : QDLoadString(33848_text));
}

LRESULT QDDeviceCfgConcentrator::OnNotify(const Notice& notice) {
  if (notice.event == Event::kChange && Run(kTimers, concentrator_.Outputs()).Has(notice.id)) {
    ShowMilliseconds(notice.id - kTimers);
  }
  return DeviceSetupDialog::OnNotify(notice);
}

void QDDeviceCfgConcentrator::OnLoad() {
  for (int n = 0; n < concentrator_.Inputs(); ++n) {
    GetDlgItem(kCounters + n)->EnableWindow(IsDlgButtonChecked(kLoad));
  }
}

bool QDDeviceCfgConcentrator::IsValid() {
  // A record never forgets that a counter was changed. So those that a failed write has sent are
  // sent again, and those of an OK without a write are not.
  const bool loads = IsDlgButtonChecked(kLoad);
  entered_ = loads ? sent_ : read_;
  return (!loads || ReadCounters()) && ReadTimers();
}

bool QDDeviceCfgConcentrator::ReadCounters() {
  for (int n = 0; n < concentrator_.Inputs(); ++n) {
    const double value = ReadDouble(GetDlgItemText(kCounters + n));
    if (!(value >= 0 && value <= UINT32_MAX)) {
      return Refuse(kCounters + n, Words(673_text, n + 1).text +=
                                   QDFormat(QDLoadString(674_text).Text(), UINT32_MAX));
    }
    entered_.SetCounterValue(n, static_cast<uint32_t>(value));
  }
  return true;
}

bool QDDeviceCfgConcentrator::ReadTimers() {
  for (int n = 0; n < concentrator_.Outputs(); ++n) {
    const int value = ReadInt(GetDlgItemText(kTimers + n));
    if (value != read_.TimerValue(n) && !IsTimer(value)) {
      return Refuse(kTimers + n, Words(34364_text, n + 1).text +=
                                 QDFormat(QDLoadString(34365_text).Text(), 1, kLongestTimer));
    }
    entered_.SetTimerValue(n, static_cast<uint8_t>(value));
  }
  return true;
}

DeviceSetupDialog::Change QDDeviceCfgConcentrator::IsModified() {
  for (int n = 0; n < concentrator_.Inputs(); ++n) {
    if (entered_.CounterChanged(n)) return kInstrumentChange;
  }
  for (int n = 0; n < concentrator_.Outputs(); ++n) {
    if (entered_.TimerValue(n) != read_.TimerValue(n)) return kInstrumentChange;
  }
  return kNoChange;
}

bool QDDeviceCfgConcentrator::WriteConfiguration() {
  if (IsDlgButtonChecked(kLoad)) sent_ = entered_;
  return concentrator_.SetDeviceCfg(entered_);
}
