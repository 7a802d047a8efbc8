#include "documentsupport/document.h"
#include "documentsupport/row_period.h"
#include "driversupport/variable_names.h"
#include "web/services.h"
#include "web/values/record_xml.h"

namespace {

// Other than a number of seconds, a period can be:
enum : int { kAsStored = 0, kAutomatic = -1, kWhole = -2 };

struct WantedRecords {
  QDLoggerInfo variables;
  QDDateTime begin, end;
  int period;
};

int ReadPeriod(std::string_view text) {
  if (text == "AUTO") return kAutomatic;
  if (text == "FILE") return kAsStored;
  if (text == "ALL") return kWhole;
  return ReadInt(std::string(text).c_str());
}

WantedRecords ReadWantedRecords(const WebCall& call) {
  WantedRecords wanted{
      {}, call.Time("begin"), call.Time("end"), ReadPeriod(call.Value("period", "AUTO"))};
  for (const QDWString& name : call.Texts("var")) wanted.variables.AddVariable(name);
  return wanted;
}

std::vector<QDWString> DevicesOf(const QDLoggerInfo& variables) {
  std::vector<QDWString> devices;
  for (auto it = variables.VarsBegin(); it != variables.VarsEnd(); ++it) {
    devices.push_back(DeviceOfVariable((*it)->Name()));
  }
  return devices;
}

QDDateTimeSpan PeriodOf(const WantedRecords& wanted, const QDDateTimeSpan& stored) {
  const QDDateTimeSpan whole = wanted.end - wanted.begin;
  if (wanted.period > 0) return {0, 0, 0, wanted.period, 0, 0};
  if (wanted.period == kAsStored) return stored;
  if (wanted.period == kWhole) return whole;
  return AutomaticPeriod({wanted.begin, wanted.end}, stored);
}

}  // namespace

bool ServeRecords(WebCall& call) {
  WantedRecords wanted = ReadWantedRecords(call);
  if (!MayAccessAll(call, QDSecurityManager::kDevice, DevicesOf(wanted.variables))) {
    return call.response.End();
  }
  if (!wanted.begin.Valid() || !wanted.end.Valid()) return AnswerEmpty(call, 404);
  if (wanted.begin == wanted.end) wanted.end += QDDateTimeSpan(1, 0, 0, 0, 0, 0);

  QDLoggerData data;
  data.Setup(wanted.variables);
  data.ExpectSteps(PeriodOf(wanted, {}));
  // What could be loaded is served.
  data.SelectData(wanted.begin, wanted.end);
  if (data.WasTooMuch()) return AnswerEmpty(call, 413);
  const QDDateTimeSpan period = PeriodOf(wanted, data.Period());
  const bool is_whole = wanted.period == kWhole;
  const auto* const sum = is_whole ? data.DataRecord(wanted.begin, wanted.end) : nullptr;
  const auto* const steps = is_whole ? nullptr : &data.RecordGroup(period);
  // The viewer may stop reading.
  if (steps) {
    data.ReleaseAllBut(*steps);
  } else {
    data.ReleaseDrivers();
  }

  BeginDocument(call.request, call.response);
  const RecordXml xml(data.Info());
  DocumentStream stream(call.response);
  std::string& out = stream.text;
  // Of variables that nobody knows the stored period has no end.
  const int seconds = period.TotalSeconds();
  AppendFormat(out, "<recordGroup><period>%d</period>", seconds == INT32_MAX ? 0 : seconds);
  if (sum) xml.Append(out, *sum);
  if (steps) {
    for (const QDLoggerData::CDataRecord& record : *steps) {
      if (!stream.Flow()) break;
      xml.Append(out, record);
    }
  }
  out += "</recordGroup>";
  stream.Flush();
  return call.response.End();
}
