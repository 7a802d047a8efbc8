#include "events/events_variables.h"

#include "driversupport/variable.h"
#include "driversupport/variable_titles.h"
#include "events/event_driver.h"
#include "support/driver_types.h"
#include "tools/identifiers.h"
#include "tools/texts/text_id.h"

namespace {

using Figures = QDEventState::Figures;

constexpr int kPeriod = 60;
constexpr uint32_t kUses = kFlagEvent | kFlagScreen;
constexpr unsigned kStateIndex = 0;

constexpr struct Row {
  const wchar_t* code;
  int title;
  int units;
  double (*value)(const Figures& event);
} kRows[] = {
    {L"ST", 32031_text, kUnitsNone, [](const Figures& e) -> double { return e.is_active; }},
    {L"TACT", 34103_text, kUnitsSecond,
     [](const Figures& e) -> double { return e.ActiveSeconds(); }},
    {L"CACT", 34100_text, kUnitsNone, [](const Figures& e) -> double { return e.activations; }},
    {L"CDIS", 34101_text, kUnitsNone, [](const Figures& e) -> double { return e.deactivations; }},
    {L"CACK", 34102_text, kUnitsNone,
     [](const Figures& e) -> double { return e.acknowledgements; }},
    {L"CTIM", 32725_text, kUnitsSecond, [](const Figures& e) { return e.ended_seconds; }},
};

QDString TextBlock(int id) {
  QDString block;
  JoinVarTitle(block, StringId2String(id).Text());
  return block;
}

class EventVariable : public QDDriver::CVariable {
 public:
  EventVariable(const Row& row, std::shared_ptr<const QDEventState> state)
      : CVariable(row.code, TextBlock(row.title), kSampleLast, row.units, 0, 0, kNotStored, 0,
                  kUses),
        row_(row),
        state_(std::move(state)) {}

  bool ReadLast(double& last) override {
    last = row_.value(state_->Read());
    return true;
  }

 private:
  const Row& row_;
  const std::shared_ptr<const QDEventState> state_;
};

}  // namespace

QDDriverVirtualEventsVariables::QDDriverVirtualEventsVariables(const QDEventDriver* event)
    : QDDriverVirtual(std::size(kRows) + 1) {
  int index = 0;
  for (const Row& row : kRows) {
    SetVariable(index++, std::make_unique<EventVariable>(row, event->State()));
  }
  SetVariable(index, NewStatus());
  QDDriver::SetFlags(kUses);
  QDDriver::SetStatus(kStatusStarting);
}

const wchar_t* QDDriverVirtualEventsVariables::Class() const { return driver_type::kVirtualEvents; }

bool QDDriverVirtualEventsVariables::Start() { return SetStatus(kStatusCommunicating); }

bool QDDriverVirtualEventsVariables::VariableInfo(unsigned index, tagSVariableInfo& info) {
  if (!QDDriver::VariableInfo(index, info)) return false;
  info.period = kPeriod;
  return true;
}

bool QDDriverVirtualEventsVariables::VariableValueInfo(unsigned index,
                                                       tagSVariableValueInfo& info) {
  if (!QDDriver::VariableValueInfo(index, info)) return false;
  if (index == kStateIndex) {
    info.maximum = 1;
    info.enum_texts = {TextBlock(607_text), TextBlock(608_text)};
    info.enum_codes = {0, 1};
  }
  return true;
}
