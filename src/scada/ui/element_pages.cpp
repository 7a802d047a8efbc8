#include "scada/ui/element_pages.h"

#include "documentsupport/calendar_period.h"
#include "driversupport/codes.h"
#include "reports/ui/graph_page.h"
#include "scada/action_elements.h"
#include "scada/parking_elements.h"
#include "scada/screen_kind.h"
#include "scada/ui/fill_area.h"
#include "support/driver_types.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

using Options = PageField::Options;
using enum PageField::Kind;

template <const TemplateKind& (*kKind)()>
Options Documents() {
  Options options;
  for (const QDWString& name : DocumentNames(kKind().extension)) options.push_back({name, name});
  return options;
}

Options TimeGroupings() {
  Options options;
  for (const Grouping& one : Groupings()) {
    options.push_back({Utf8ToWide(one.word).c_str(), QDLoadString(one.text)});
  }
  return options;
}

Options Periods() { return GraphPeriods(L""); }

Options EventGroups() {
  Options options{{L"", QDLoadString(62041)}};
  for (const auto& [id, name] : QDCardShowHistoricEvents::Groups()) options.push_back({id, name});
  return options;
}

Options Arrows() {
  return {{L"NONE", QDLoadString(62050)},
          {L"UP", QDLoadString(62051)},
          {L"DOWN", QDLoadString(62052)},
          {L"LEFT", QDLoadString(62053)},
          {L"RIGHT", QDLoadString(62054)}};
}

constexpr PageField DeviceOfType(const wchar_t* path, const wchar_t* type) {
  return {.kind = kDevice, .caption = 34230_text, .path = path, .device_type = type};
}

constexpr PageField kGroupBy{kChoice, 62037_text, L"groupBy", TimeGroupings};
constexpr PageField kDigitColor{kColor, 62045_text, L"digitColor"};
constexpr PageField kKeepRatio{kFlag, 32534_text, L"maintainAspectRatio"};
constexpr PageField kPlace{kAlignment, 32638_text};
constexpr int kLongestDisplay = ParkingElement::kMostDigits;

constexpr PageField kFloodFill[] = {{kLength, 62030_text, L"hotX"},
                                    {kLength, 62031_text, L"hotY"},
                                    {kButton, 62032_text, L"", nullptr, 0, FindFillArea}};
constexpr PageField kFillRule[] = {{kCondition, 32479_text, L"condition"},
                                   {kColor, 411_text, L"color"}};
constexpr PageField kShowScada[] = {{kChoice, 62033_text, L"scada", Documents<ScreenKind>}};
constexpr PageField kLaunchApp[] = {{kText, 62034_text, L"appName"},
                                    {kText, 62035_text, L"appParam"}};
constexpr PageField kForced[] = {{kText, 62055_text, L"value"}};
constexpr PageField kShowDevice[] = {{kDevice, 34230_text, L"device"}};
constexpr PageField kShowReport[] = {{kChoice, 62036_text, L"report", Documents<ReportKind>},
                                     kGroupBy,
                                     {kDay, 62038_text, L"begin"},
                                     {kDay, 62039_text, L"end"}};
constexpr PageField kPastEvents[] = {
    {kChoice, 62040_text, L"group", EventGroups}, kGroupBy, {kFlag, 62042_text, L"totalized"}};
constexpr PageField kHistory[] = {kGroupBy, {kChoice, 232_text, L"period", Periods}};
constexpr PageField kParkingSensor[] = {DeviceOfType(L"sensorName", driver_type::kCadwel),
                                        {kDigits, 62043_text, L"busyTime"},
                                        kKeepRatio,
                                        kPlace};
constexpr PageField kParkingDisplay[] = {
    DeviceOfType(L"displayName", driver_type::kHarrow),
    {kChoice, 62044_text, L"digits", Numbers<0, kLongestDisplay>},
    kDigitColor,
    {kChoice, 62046_text, L"arrowType", Arrows},
    {kFlag, 62047_text, L"displayAnimation"},
    kKeepRatio,
    kPlace};
constexpr PageField kParkingCounters[] = {
    DeviceOfType(L"displayName", driver_type::kTalvery),
    {kChoice, 62048_text, L"counter", Numbers<1, QDCardParkingCounters::kCounters>},
    {kChoice, 62044_text, L"digits", Numbers<1, kLongestDisplay>},
    kDigitColor,
    {kColor, 62049_text, L"matrixColor"},
    kKeepRatio,
    kPlace};
constexpr PageField kMonoxideSensor[] = {DeviceOfType(L"sensorName", driver_type::kCO), kKeepRatio,
                                         kPlace};

}  // namespace

constexpr PageDescription kFloodFillPage{kFloodFill,
                                         {L"control", 62056_text, L"condition", 0, kFillRule}};
constexpr PageDescription kShowScadaPage{kShowScada};
constexpr PageDescription kLaunchAppPage{kLaunchApp};
constexpr PageDescription kForceValuesPage{
    {}, {L"variable", 62057_text, L"id", kFlagForcible, kForced}};
constexpr PageDescription kShowDevicePage{kShowDevice};
constexpr PageDescription kShowReportPage{kShowReport};
constexpr PageDescription kActiveEventsPage{};
constexpr PageDescription kPastEventsPage{kPastEvents};
constexpr PageDescription kHistoryPage{
    kHistory, {L"variable", 62057_text, L"id", kFlagStandard | kFlagDiscriminable}};
constexpr PageDescription kParkingSensorPage{kParkingSensor};
constexpr PageDescription kParkingDisplayPage{kParkingDisplay};
constexpr PageDescription kParkingCountersPage{kParkingCounters};
constexpr PageDescription kMonoxideSensorPage{kMonoxideSensor};
