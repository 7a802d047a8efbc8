#include "driversupport/variable_names.h"
#include "graphsupport/graph_creator.h"
#include "support/driver_types.h"
#include "support/file_names.h"
#include "tablesupport/closures_table.h"
#include "tablesupport/table_creator.h"
#include "tools/xml/xml_text.h"
#include "web/parts_wanted.h"
#include "web/services.h"

namespace {

constexpr wchar_t kDiary[] = L"R$SYS.TEVE";

// What a request for a table or a graph asks.
struct WantedHistory {
  // Tables take "device=" for a variable too, as the buttons of those of movements name it. In the
  // table of device events any name stands for the device's events.
  enum Names { kGraphVariables, kTableVariables, kEventSources };
  WantedHistory(std::string_view path, Names names);

  std::vector<QDWString> variables;
  QDDateTime begin, end;
  int period = RowPeriod::kAutomatic;
  QDString group_by = "WEEK";
  QDString contract = "ALL", tariff = "ALL";
};

WantedHistory::WantedHistory(std::string_view path, Names names) {
  for (const std::string_view parameter : WebParameters(path)) {
    std::string_view value;
    if (IsParameter(parameter, "var=", value) ||
        (names != kGraphVariables && IsParameter(parameter, "device=", value))) {
      const QDWString name = ParameterText(value);
      variables.push_back(names == kEventSources ? EventsVariable(name) : name);
    } else if (IsParameter(parameter, "begin=", value)) {
      ParseDateTime(QDString(value), begin, false);
    } else if (IsParameter(parameter, "end=", value)) {
      ParseDateTime(QDString(value), end, false);
    } else if (IsParameter(parameter, "period=", value)) {
      // "FILE" reads as 0, like every word.
      period = value == "AUTO" ? RowPeriod::kAutomatic : ReadInt(std::string(value).c_str());
    } else if (IsParameter(parameter, "groupBy=", value)) {
      group_by = CleanUtf8(value).c_str();
    } else if (IsParameter(parameter, "contract=", value)) {
      contract = CleanUtf8(value).c_str();
    } else if (IsParameter(parameter, "tariff=", value)) {
      tariff = CleanUtf8(value).c_str();
    }
  }
}

// The right to each variable's device. With `notes_diary`, the diary tells who asked to read it.
bool MayRead(WebCall& call, const std::vector<QDWString>& variables, bool notes_diary) {
  std::vector<QDWString> granted;
  for (const QDWString& variable : variables) {
    const QDWString device = DeviceOfVariable(variable);
    if (std::ranges::count(granted, device)) continue;
    const bool is_noted = notes_diary && device == driver_type::kVirtualSystem &&
                          std::ranges::count(variables, QDWString(kDiary));
    if (is_noted ? !MayAccessNoted(call, QDSecurityManager::kDevice, device, kWebDiary, device)
                 : !MayAccess(call, QDSecurityManager::kDevice, device)) {
      return false;
    }
    granted.push_back(device);
  }
  return true;
}

bool AnswerTable(WebCall& call, QDXmlCreatorTable&& creator, const WantedHistory& wanted) {
  for (const QDWString& variable : wanted.variables) creator.AddVariable(variable);
  creator.Setup(wanted.begin, wanted.end, wanted.period,
                ReadPartsWanted(call.path, "TABLEINFO", kWithToolbar), wanted.group_by);
  if (auto* closures = dynamic_cast<QDXmlTableKVT*>(creator.XmlTable())) {
    closures->SetContractTariff(wanted.contract, wanted.tariff);
  }
  if (!creator.CreateXmlCode(call.request, call.response)) return AnswerEmpty(call, 404);
  return call.response.End();
}

}  // namespace

bool ServeLoggerTable(WebCall& call) {
  const WantedHistory wanted(call.path, WantedHistory::kTableVariables);
  if (!MayRead(call, wanted.variables, true)) return call.response.End();
  return AnswerTable(call, QDXmlCreatorTable(), wanted);
}

bool ServeLoggerGraph(WebCall& call) {
  const WantedHistory wanted(call.path, WantedHistory::kGraphVariables);
  call.is_applet = false;
  if (!MayRead(call, wanted.variables, false)) return call.response.End();
  QDXmlCreatorGraph creator;
  creator.Setup(wanted.begin, wanted.end, wanted.period,
                ReadPartsWanted(call.path, "GRAPHINFO", kWithToolbar), wanted.group_by);
  for (const QDWString& variable : wanted.variables) creator.AddVariable(variable);
  if (!creator.CreateXmlCode(call.request, call.response)) return AnswerEmpty(call, 404);
  return call.response.End();
}

bool ServeEventsTable(WebCall& call) {
  const WantedHistory wanted(call.path, WantedHistory::kEventSources);
  if (!MayRead(call, wanted.variables, false)) return call.response.End();
  return AnswerTable(call, QDXmlCreatorTableEVE(), wanted);
}
