// The analyser's own set-up: its document, and the registers behind it.
#include "driversupport/devices/arvel/arvel.h"
#include "driversupport/devices/arvel/arvel_registers.h"
#include "tools/xml/xml_nodes.h"

namespace {

using arvel::Element;
using enum arvel::Form;

constexpr Element kModel[] = {{L"information/model", kText, 14},
                              {L"information/version", kText, 6}};
constexpr Element kName[] = {{L"moduleName", kText, 10}};
constexpr Element kRecording[] = {{L"registerPeriod"}, {L"nominalFrequency"}};
constexpr Element kTemperature[] = {{L"temperatureUnit"}};
constexpr Element kTransformers[] = {
    {L"transformationRelation/primaryVoltage", kPair}, {L"transformationRelation/secondaryVoltage"},
    {L"transformationRelation/primaryCurrent"},        {L"transformationRelation/secondaryCurrent"},
    {L"transformationRelation/primaryCurrentNeutral"},
};
constexpr Element kDemand[] = {{L"maxDemand/period"}, {L"maxDemand/MDWindow", kWindow}};
constexpr Element kDistortion[] = {{L"THD"}};
constexpr Element kSwitching[] = {
    {L"tariff/synchronism"}, {L"tariff/input"}, {L"tariff/tariffNumber"}};
constexpr Element kDates[] = {
    {L"tariff/dateChange", kDate}, {L"tariff/dateSummer", kDate}, {L"tariff/dateWinter", kDate}};
// The type of each of 366 days, and for each type the tariff of each hour.
constexpr Element kCalendar[][1] = {{{L"tariff/calendar", kDigits, 184}},
                                    {{L"tariff/calendar", kDigits, 182, 184}}};
constexpr Element kDays[][1] = {
    {{L"tariff/day0", kDigits, 24}}, {{L"tariff/day1", kDigits, 24}},
    {{L"tariff/day2", kDigits, 24}}, {{L"tariff/day3", kDigits, 24}},
    {{L"tariff/day4", kDigits, 24}}, {{L"tariff/day5", kDigits, 24}},
    {{L"tariff/day6", kDigits, 24}}, {{L"tariff/day7", kDigits, 24}},
    {{L"tariff/day8", kDigits, 24}}, {{L"tariff/day9", kDigits, 24}},
};
constexpr Element kCards[] = {{L"", kUnused, 8}, {L"slot/code1"},    {L"", kUnused, 10},
                              {L"slot/code2"},   {L"", kUnused, 10}, {L"slot/code3"},
                              {L"", kUnused, 2}};

enum Written { kNever, kAlways, kWithTariffs, kWithTariffsByClock };

constexpr struct CfgRequest {
  int start;
  arvel::Elements elements;
  Written written;
} kRequests[] = {
    {11000, kModel, kNever},
    {11130, kName, kAlways},
    {11120, kRecording, kAlways},
    {12160, kTemperature, kAlways},
    {10000, kTransformers, kAlways},
    {10030, kDemand, kAlways},
    {10040, kDistortion, kAlways},
    {10070, kSwitching, kWithTariffs},
    {10073, kDates, kWithTariffsByClock},
    {10100, kCalendar[0], kWithTariffs},
    {10192, kCalendar[1], kWithTariffs},
    {10500, kDays[0], kWithTariffs},
    {10512, kDays[1], kWithTariffs},
    {10524, kDays[2], kWithTariffs},
    {10536, kDays[3], kWithTariffs},
    {10548, kDays[4], kWithTariffs},
    {10560, kDays[5], kWithTariffs},
    {10572, kDays[6], kWithTariffs},
    {10584, kDays[7], kWithTariffs},
    {10596, kDays[8], kWithTariffs},
    {10608, kDays[9], kWithTariffs},
    {12000, kCards, kNever},
};
constexpr int kSteps = std::ssize(kRequests);

constexpr std::pair<const wchar_t*, const wchar_t*> kDefaults[] = {
    {L"information/id", L"?"},
    {L"information/description", L"?"},
    {L"information/model", L"?"},
    {L"information/version", L"?"},
    {L"information/stNum", L"?"},
    {L"transformationRelation/primaryVoltage", L"1"},
    {L"transformationRelation/secondaryVoltage", L"1"},
    {L"transformationRelation/primaryCurrent", L"5"},
    {L"transformationRelation/secondaryCurrent", L"5"},
    {L"maxDemand/period", L"0"},
    {L"maxDemand/MDWindow", L"Fixed"},
    {L"THD", L"0"},
    {L"tariff/modified", L"F"},
    {L"tariff/synchronism", L"0"},
    {L"tariff/input", L"1001"},
    {L"tariff/tariffNumber", L"9"},
    {L"tariff/dateChange", L""},
    {L"tariff/dateSummer", L""},
    {L"tariff/dateWinter", L""},
    {L"tariff/calendar", L""},
    {L"slot/code1", L"0"},
    {L"slot/code2", L"0"},
    {L"slot/code3", L"0"},
};

bool TariffsModified(const XmlNode& root) { return IsTrue(root, L"tariff/modified"); }

bool IsWritten(const CfgRequest& request, const XmlNode& root) {
  if (request.written < kWithTariffs) return request.written == kAlways;
  return TariffsModified(root) &&
         (request.written == kWithTariffs || ReadInt(root.Value(L"tariff/synchronism")) == 0);
}

}  // namespace

QDDriverDeviceArvel::CDeviceCfg::CDeviceCfg() {
  XmlNode& root = *Document().Root();
  for (const auto& [path, text] : kDefaults) root.SetValue(path, text);
  for (const auto& day : kDays) root.SetValue(day->path, L"");
}

void QDDriverDeviceArvel::CDeviceCfg::Create() {
  QDDeviceCfg::Create();
  for (const wchar_t* group :
       {L"information", L"transformationRelation", L"maxDemand", L"tariff", L"slot"}) {
    Document().Root()->NewChild(group);
  }
}

bool QDDriverDeviceArvel::GetDeviceCfg(CDeviceCfg& cfg) {
  if (!cfg.Document().IsOK()) cfg.Create();
  return RequestRead(kSteps, [&](QDDriverConnection& connection, QDProgress& progress) {
    return Attempt(request_tries_,
                   [&] { return ReadDeviceCfg(connection, *cfg.Document().Root(), progress); });
  });
}

bool QDDriverDeviceArvel::ReadDeviceCfg(QDDriverConnection& connection, XmlNode& root,
                                        QDProgress& progress) {
  root.SetValue(L"information/id", Name());
  root.SetValue(L"information/description", Description());
  root.SetValue(L"information/stNum", StNum());
  root.SetValue(L"tariff/modified", L"F");
  ModbusStation station = Station(connection);
  int step = 0;
  return std::ranges::all_of(kRequests, [&](const CfgRequest& request) {
    return Reach(progress, step++) &&
           arvel::ReadElements(station, request.start, request.elements, root);
  });
}

bool QDDriverDeviceArvel::SetDeviceCfg(CDeviceCfg& cfg) {
  for (const wchar_t* needed : {L"transformationRelation", L"maxDemand", L"THD", L"tariff"}) {
    if (!cfg.Document().Node(needed)) return false;
  }
  return RequestWrite(kSteps, [&](QDDriverConnection& connection, QDProgress& progress) {
    return Attempt(request_tries_,
                   [&] { return WriteDeviceCfg(connection, *cfg.Document().Root(), progress); });
  });
}

bool QDDriverDeviceArvel::WriteDeviceCfg(QDDriverConnection& connection, const XmlNode& root,
                                         QDProgress& progress) {
  ModbusStation station = Station(connection);
  int step = 0;
  for (const CfgRequest& request : kRequests) {
    progress.SetPos(step++);
    if (!IsWritten(request, root)) continue;
    if (!arvel::WriteElements(station, request.start, request.elements, root)) return false;
  }
  if (!station.ApplySettings()) return false;

  SetTemperatureUnit(ReadInt(root.Value(L"temperatureUnit")));
  demand_window_ = root.Value(L"maxDemand/MDWindow") == L"Slicing" ? kSliding : kFixed;
  if (HasMemoryCard()) card_minutes_ = LowWord(ReadInt(root.Value(L"registerPeriod")));
  if (TariffsModified(root)) EnableTariffVariables(ReadInt(root.Value(L"tariff/tariffNumber")));
  InvalidateDriverGUID();
  return true;
}
