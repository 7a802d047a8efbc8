#include "plugins/parking/select_dialogs.h"

#include "driversupport/parking/ilvane.h"
#include "driversupport/parking/parking_counter.h"
#include "plugins/parking/documents.h"
#include "support/driver_types.h"
#include "tools/format.h"

using namespace ui;

namespace {

struct Word {
  const wchar_t* code;
  int text;
};
constexpr Word kStates[] = {{L"EMPTY", 34298_text},
                            {L"FULL", 34299_text},
                            {L"ERROR", 34300_text},
                            {L"UNKNOWN", 34301_text}};
constexpr size_t kPlainStates = 2;  // free and occupied
constexpr Word kKinds[] = {{L"", 714_text}, {L"RESERVED", 34302_text}, {L"TOTAL", 32943_text}};
enum Kind : size_t { kNormalPlaces, kReservedPlaces, kAllPlaces };

bool HasZoneNoSensor(QDDriver& driver) {
  const auto* counter = dynamic_cast<QDDriverVirtualParkingCounter*>(&driver);
  return counter && counter->HasZoneNoSensor();
}

}  // namespace

void CDlgSelectVarCadwel::AddPages() {
  Grid grid{{{{}, {}, 0, call_.maximum != 1}}, {}};
  for (const ParkingVariable& variable : kSensorVariables) {
    if (!IsOffered(variable.code)) continue;
    grid.lines.push_back({variable.title, {variable.code}, variable.tariffs});
  }
  AddGrids({}, {grid});
}

void CDlgSelectVarIlvane::AddPages() {
  Grid grid{{{{}, {}, 0, false}}, {}};
  for (int n = 1; n <= QDDriverDeviceIlvane::kSlots; ++n) {
    grid.lines.push_back({{32065_text, n}, {QDFormat(L"VALUE%d", n)}});
  }
  AddGrids({}, {grid});
}

CDlgParkingCounterSelectVar::CDlgParkingCounterSelectVar(const SelectionCall& call)
    : SelectionDialog(call),
      without_sensors_(HasZoneNoSensor(call.driver)),
      in_detail_(!without_sensors_ && Asks(kFlagEvent | kFlagScreen)) {}

bool CDlgParkingCounterSelectVar::IsOffered(const wchar_t* code) const {
  return FindVariable(call_.driver, code).has_value();
}

void CDlgParkingCounterSelectVar::AddPages() {
  constexpr int kMargins = 30;
  QDWString name = call_.driver.Name();
  if (name.View().starts_with(driver_type::kVirtualParking)) {
    name = name.Mid(std::size(driver_type::kVirtualParking));  // and the underscore
  }
  SetWindowText(QDFormat(L"%s - %s", Words(196_text).text.Text(), name.Text()));

  BeginPage({});
  std::vector<Cell> boxes{AddPlaces(34303_text, L""), AddPlaces(34304_text, L"PERCENT")};
  if (Asks(kFlagReport | kFlagStandard)) boxes.push_back(AddHistory());
  const int columns = 1 + (in_detail_ ? static_cast<int>(std::size(kKinds)) : 1);
  EndPage({Column(std::move(boxes)), columns * (widest_ + kMargins)});
}

bool CDlgParkingCounterSelectVar::Shows(size_t kind) const {
  return in_detail_ || kind == (without_sensors_ ? kNormalPlaces : kAllPlaces);
}

// A label, and what the function adds for each kind of place that is shown; 0 leaves a gap.
Cell CDlgParkingCounterSelectVar::AddLine(const Words& label,
                                          const std::function<int(size_t kind)>& add_cell) {
  const int share = in_detail_ ? 25 : 50;
  widest_ = std::max(widest_, label.Width());
  std::vector<Cell> cells{Sized(share, Put(Add(kLabel, label)))};
  for (size_t kind = 0; kind < std::size(kKinds); ++kind) {
    if (!Shows(kind)) continue;
    const int id = add_cell(kind);
    cells.push_back(Sized(share, Put(id ? id : Add(kLabel))));
  }
  return Row(std::move(cells));
}

Cell CDlgParkingCounterSelectVar::AddPlaces(int title, const wchar_t* suffix) {
  const int frame = Add(kGroupBox, title);
  std::vector<Cell> lines;
  if (!without_sensors_) {
    lines.push_back(AddLine({}, [this](size_t kind) { return Add(kLabel, kKinds[kind].text); }));
  }
  for (const Word& state : std::span(kStates, in_detail_ ? std::size(kStates) : kPlainStates)) {
    lines.push_back(AddLine(state.text, [&](size_t kind) {
      return AddBox(QDFormat(L"%s%s%s", state.code, kKinds[kind].code, suffix));
    }));
  }
  if (!*suffix) {
    lines.push_back(AddLine(32943_text, [this](size_t kind) {
      return !in_detail_ || kind == kAllPlaces ? AddBox(L"TOTAL") : 0;
    }));
  }
  return Box(frame, {Column(std::move(lines))});
}

Cell CDlgParkingCounterSelectVar::AddHistory() {
  const int frame = Add(kGroupBox);
  std::vector<Cell> lines;
  const auto add = [&](const wchar_t* code, Words caption) {
    if (Asks(kFlagDiscriminable)) caption.text += L" *";
    lines.push_back(Row{20, Put(AddBox(code, caption))});
  };
  if (!without_sensors_) add(L"MOVEMENTS", 33982_text);
  add(L"OCCUPANCY", 33981_text);
  return Box(frame, {Column(std::move(lines))});
}
