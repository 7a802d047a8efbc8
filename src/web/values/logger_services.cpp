#include "driversupport/variable_names.h"
#include "graphsupport/graph_creator.h"
#include "support/driver_types.h"
#include "tablesupport/closures_table.h"
#include "tablesupport/table_creator.h"
#include "web/parts_wanted.h"
#include "web/services.h"

namespace {

constexpr wchar_t kDiary[] = L"R$SYS.TEVE";

// Tables take "device=" for a variable too, as the buttons of those of movements name it.
std::vector<QDWString> TableVariables(const WebCall& call) {
  std::vector<QDWString> variables;
  for (const std::string_view parameter : WebParameters(call.path)) {
    std::string_view name;
    if (IsParameter(parameter, "var", name) || IsParameter(parameter, "device", name)) {
      variables.push_back(ParameterText(name));
    }
  }
  return variables;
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

// Of tables and graphs alike.
template <typename Creator>
void Setup(Creator& creator, const WebCall& call, const char* info_word) {
  // "FILE" reads as 0, like every word.
  const int period =
      call.Value("period", "AUTO") == "AUTO" ? RowPeriod::kAutomatic : call.Number("period");
  creator.Setup(call.Time("begin"), call.Time("end"), period,
                ReadPartsWanted(call, info_word, kWithToolbar), call.Word("groupBy", "WEEK"));
}

bool AnswerTable(WebCall& call, QDXmlCreatorTable&& creator,
                 const std::vector<QDWString>& variables) {
  for (const QDWString& variable : variables) creator.AddVariable(variable);
  Setup(creator, call, "TABLEINFO");
  if (auto* closures = dynamic_cast<QDXmlTableKVT*>(creator.XmlTable())) {
    closures->SetContractTariff(call.Word("contract", "ALL"), call.Word("tariff", "ALL"));
  }
  if (!creator.CreateXmlCode(call.request, call.response)) return AnswerEmpty(call, 404);
  return call.response.End();
}

}  // namespace

bool ServeLoggerTable(WebCall& call) {
  const std::vector<QDWString> variables = TableVariables(call);
  if (!MayRead(call, variables, true)) return call.response.End();
  return AnswerTable(call, QDXmlCreatorTable(), variables);
}

bool ServeLoggerGraph(WebCall& call) {
  const std::vector<QDWString> variables = call.Texts("var");
  if (!MayRead(call, variables, false)) return call.response.End();
  QDXmlCreatorGraph creator;
  Setup(creator, call, "GRAPHINFO");
  for (const QDWString& variable : variables) creator.AddVariable(variable);
  if (!creator.CreateXmlCode(call.request, call.response)) return AnswerEmpty(call, 404);
  return call.response.End();
}

bool ServeEventsTable(WebCall& call) {
  std::vector<QDWString> variables = TableVariables(call);
  // Any name stands for the device's events.
  for (QDWString& variable : variables) variable = EventsVariable(variable);
  if (!MayRead(call, variables, false)) return call.response.End();
  return AnswerTable(call, QDXmlCreatorTableEVE(), variables);
}
