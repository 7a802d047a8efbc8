#include "driversupport/outside/merdan_replies.h"

#include <cmath>

#include "driversupport/codes.h"
#include "driversupport/variable_names.h"
#include "remote/http_client.h"
#include "support/file_names.h"
#include "tools/dates/date_text.h"
#include "tools/format.h"
#include "tools/xml/xml_document.h"

namespace {

constexpr wchar_t kStatus[] = L"STATUS";
constexpr wchar_t kTime[] = L"VDTTM";  // of the last whole reading

// Of the target, well below what servers take.
constexpr size_t kLongestVariables = 3500;

void AppendVariable(std::string& request, const QDWString& name) {
  request.append("?var=").append(WideToUtf8(name.View()));
}

// What a name takes in a target, which writes some characters as three.
size_t LengthOf(const QDWString& name) {
  std::string variable;
  AppendVariable(variable, name);
  QDString target;
  URI2Web(target, QDString(variable));
  return target.View().size();
}

// Its status may tell something besides.
bool Communicates(double status) {
  const int code = static_cast<int>(status);
  return code & kStatusCommunicating || code == kStatusBadPhase || code == kStatusMemoryCardError;
}

// Calls `take(id, value)` for each child of that tag.
template <typename Take>
void ForEachField(const XmlNode& parent, const wchar_t* tag, Take take) {
  for (const XmlNode* field : parent.Childs()) {
    if (field->Tag() == tag) take(field->Value(L"id"), ReadDouble(field->Value(L"value")));
  }
}

void AddValue(const QDWString& id, double value, RemoteNames names, size_t first_place,
              std::vector<RemoteValue>& values) {
  const auto name = std::ranges::find(names, id.View(), &QDWString::View);
  if (name == names.end() || !std::isfinite(value)) return;
  values.push_back({first_place + (name - names.begin()), value});
}

}  // namespace

std::vector<RemoteNames> ByDevice(RemoteNames names) {
  std::vector<RemoteNames> devices;
  for (size_t first = 0, next; first < names.size(); first = next) {
    const QDWString device = DeviceOfVariable(names[first]);
    for (next = first + 1; next < names.size() && DeviceOfVariable(names[next]) == device;) ++next;
    devices.push_back(names.subspan(first, next - first));
  }
  return devices;
}

std::vector<RemoteNames> InRequests(RemoteNames names) {
  std::vector<RemoteNames> runs;
  size_t first = 0, length = 0;
  QDWString device;
  for (size_t i = 0; i < names.size(); ++i) {
    const QDWString its_device = DeviceOfVariable(names[i]);
    const size_t states = 3 * LengthOf(QDFormat(L"%s.%s", its_device.Text(), kStatus));
    size_t needed = LengthOf(names[i]) + (its_device == device && i > first ? 0 : states);
    if (i - first == kNamesPerRequest || (i > first && length + needed > kLongestVariables)) {
      runs.push_back(names.subspan(first, i - first));
      needed = LengthOf(names[i]) + states;
      first = i;
      length = 0;
    }
    length += needed;
    device = its_device;
  }
  if (first < names.size()) runs.push_back(names.subspan(first));
  return runs;
}

QDString VariablesRequest(const char* path, RemoteNames names) {
  std::string request = path;
  for (const QDWString& name : names) AppendVariable(request, name);
  return QDString(request);
}

// The server reads one after the other. A device that falls silent meanwhile is found out by the
// status behind its values, and one that comes back by what stands before them. An older release
// knows nothing of the last parameter and writes 0 for a calculated variable without a value.
QDString ValuesRequest(RemoteNames names) {
  std::string request = "/services/user/values.xml";
  for (const RemoteNames variables : ByDevice(names)) {
    const QDWString device = DeviceOfVariable(variables.front());
    const auto append_state = [&](const wchar_t* code) {
      if (!device.IsEmpty()) AppendVariable(request, JoinDriverVariable(device, code));
    };
    append_state(kStatus);
    append_state(kTime);
    for (const QDWString& name : variables) AppendVariable(request, name);
    append_state(kStatus);
  }
  return QDString(request.append("?onlyKnown=true"));
}

bool ReadRemoteValues(const std::string& answer, RemoteNames names, size_t first_place,
                      std::vector<RemoteValue>& values, RemoteDevices& devices) {
  XmlDocument document;
  if (!document.Parse(answer.c_str())) return false;
  const auto is_state = [](const QDWString& code) { return code == kStatus || code == kTime; };
  ForEachField(*document.Root(), L"variable", [&](const QDWString& id, double value) {
    QDWString device, code;
    SplitDriverVariable(id, device, code);
    if (!is_state(code)) return;
    const bool is_good = code == kStatus ? Communicates(value) : value != 0;
    const auto [known, is_new] = devices.try_emplace(device, is_good);
    known->second &= is_good;
  });
  ForEachField(*document.Root(), L"variable", [&](const QDWString& id, double value) {
    QDWString device, code;
    SplitDriverVariable(id, device, code);
    const auto known = devices.find(device);
    const bool counts =
        device.IsEmpty() || is_state(code) || (known != devices.end() && known->second);
    if (counts) AddValue(id, value, names, first_place, values);
  });
  return true;
}

QDString RecordsRequest(RemoteNames names, const RecordRange& range) {
  return VariablesRequest("/services/user/records.xml", names) +=
         QDFormat("?begin=%s?end=%s?period=FILE", DateText(range.begin), DateText(range.end));
}

bool ReadRemoteRecords(const std::string& answer, RemoteNames names, size_t first_place,
                       const RecordRange& range, RemoteRecords& records) {
  XmlDocument document;
  if (!document.Parse(answer.c_str())) return false;
  for (const XmlNode* record : document.Root()->Childs()) {
    if (record->Tag() != L"record") continue;
    QDDateTime date;
    ParseDateTime(QDString(WideToUtf8(record->Value(L"dateTime").View())), date, false);
    // A date in the future would be taken for the place where the history goes on.
    if (!date.Valid() || date < range.begin || date > range.end) continue;
    std::vector<RemoteValue>& values = records[QDDateTime::FromSeconds(date.Seconds())];
    ForEachField(*record, L"field", [&](const QDWString& id, double value) {
      AddValue(id, value, names, first_place, values);
    });
  }
  return true;
}
