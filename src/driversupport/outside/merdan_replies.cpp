#include "driversupport/outside/merdan_replies.h"

#include <cmath>

#include "support/file_names.h"
#include "tools/dates/date_text.h"
#include "tools/format.h"
#include "tools/xml/xml_document.h"

namespace {

// Adds what the children of that tag say, each with "id" and "value".
void ReadFields(const XmlNode& parent, const wchar_t* tag, RemoteNames names, size_t first_place,
                std::vector<RemoteValue>& values) {
  for (const XmlNode* field : parent.Childs()) {
    if (field->Tag() != tag) continue;
    const QDWString id = field->Value(L"id");
    const auto name = std::ranges::find(names, id.View(), &QDWString::View);
    const double value = ReadDouble(field->Value(L"value"));
    if (name == names.end() || !std::isfinite(value)) continue;
    values.push_back({first_place + (name - names.begin()), value});
  }
}

}  // namespace

std::vector<RemoteNames> InRequests(RemoteNames names) {
  std::vector<RemoteNames> runs;
  for (size_t first = 0; first < names.size(); first += kNamesPerRequest) {
    runs.push_back(names.subspan(first, std::min(kNamesPerRequest, names.size() - first)));
  }
  return runs;
}

QDString VariablesRequest(const char* path, RemoteNames names) {
  std::string request = path;
  for (const QDWString& name : names) request.append("?var=").append(WideToUtf8(name.View()));
  return QDString(request);
}

bool ReadRemoteValues(const std::string& answer, RemoteNames names,
                      std::vector<RemoteValue>& values) {
  XmlDocument document;
  if (!document.Parse(answer.c_str())) return false;
  ReadFields(*document.Root(), L"variable", names, 0, values);
  return true;
}

QDString RecordsRequest(RemoteNames names, const RecordRange& range) {
  QDString begin, end;
  DateTime2String(begin, range.begin, false, false);
  DateTime2String(end, range.end, false, false);
  return VariablesRequest("/services/user/records.xml", names) +=
         QDFormat("?begin=%s?end=%s?period=FILE", begin.View(), end.View());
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
    ReadFields(*record, L"field", names, first_place,
               records[QDDateTime::FromSeconds(date.Seconds())]);
  }
  return true;
}
