#include "tablesupport/events_table.h"

#include <algorithm>

#include "documentsupport/toolbar.h"
#include "events/event_system.h"
#include "tablesupport/cells.h"
#include "tools/guid.h"
#include "tools/texts/text_id.h"

namespace {

using Names = std::vector<std::string>;

constexpr char kAll[] = "ALL";
constexpr int kNeedsNoAcknowledgement = 32861_text;
// The service reads local dates, so the buttons that lead back to it must give such.
constexpr ParamZone kZone = ParamZone::kLocal;

struct Column {
  const char* id;
  int width;
  int text;
};
constexpr Column kActivationColumns[] = {{"DATE", 16, 32055_text},
                                         {"NAME", 30, 355_text},
                                         {"ANNOTATION", 30, 32806_text},
                                         {"ACKNOWLEDGE", 12, 32859_text},
                                         {"DISABLED", 12, 32860_text}};
constexpr Column kTotalColumns[] = {{"NAME", 52, 355_text},
                                    {"ACTIVED", 12, 32724_text},
                                    {"ACKNOWLEDGE", 12, 32858_text},
                                    {"DISABLED", 12, 32149_text},
                                    {"DURATION", 12, 32725_text}};

bool Has(const Names& names, const std::string& name) { return std::ranges::count(names, name); }

void AddName(Names& names, const std::string& name) {
  if (!Has(names, name)) names.push_back(name);
}

// ", Events 'A', 'B'"
void AppendTitleNames(std::string& out, const Names& names, int one, int several) {
  if (names.empty()) return;
  AppendText(out, ", ");
  AppendTextId(out, names.size() == 1 ? one : several);
  for (const std::string& name : names) {
    AppendText(out, &name == &names.front() ? " " : ", ");
    for (const char* piece : {"'", name.c_str(), "'"}) AppendText(out, piece);
  }
}

std::string NameParams(const char* tag, const Names& names) {
  std::string params = names.empty() ? Param(tag, kAll) : "";
  for (const std::string& name : names) params += Param(tag, name);
  return params;
}

// All, or one of those offered; the other filter is lifted.
std::vector<ButtonOption> FilterOptions(const char* tag, const char* other, const Names& offered,
                                        const Names& chosen) {
  std::vector<ButtonOption> options = {
      {chosen.empty(), OptionText(32054_text), Param("group", kAll) + Param("event", kAll)}};
  for (const std::string& name : offered) {
    options.push_back(
        {Has(chosen, name), Param("textStr", name), Param(tag, name) + Param(other, kAll)});
  }
  return options;
}

void BeginCell(std::string& out, const char* column, const std::string& pieces) {
  BeginColumn(out, column);
  out.append("<text>").append(pieces).append("</text>");
}

void AppendCell(std::string& out, const char* column, const std::string& text, int weight) {
  BeginCell(out, column, Param("textStr", text));
  EndColumn(out, weight);
}

void AppendCount(std::string& out, const char* column, int count) {
  AppendCell(out, column, std::to_string(count), count);
}

void AppendNoAcknowledgement(std::string& out) {
  BeginCell(out, "ACKNOWLEDGE", OptionText(kNeedsNoAcknowledgement));
  EndColumn(out, -1);
}

// How long after the activation something happened, -1 for not yet; the tip tells when.
void AppendDelay(std::string& out, const char* column, const QDDateTime& activated, int seconds,
                 int tip, int weight) {
  BeginCell(out, column, Param("textStr", Value2TimeString(seconds)));
  if (seconds > 0) {
    out.append("<tooltip><text>").append(OptionText(tip));
    AppendText(out, ": ");
    AppendTextDate(out, activated + QDDateTimeSpan(0, 0, 0, seconds, 0, 0));
    out += "</text></tooltip>";
  }
  EndColumn(out, weight);
}

}  // namespace

void QDXmlCreatorTableEvents::AddEvent(const QDWString& name) {
  const std::string text = WideToUtf8(name.View());
  text == kAll ? events_.clear() : AddName(events_, text);
}

bool QDXmlCreatorTableEvents::AddGroupEvent(const QDWString& name_or_id) {
  if (WideToUtf8(name_or_id.View()) == kAll) {
    groups_.clear();
    return true;
  }
  QDEventSystem& system = QDEventSystem::Get();
  const CSingleLock lock(&system.Mutex(), TRUE);
  for (const auto& group : system.EventsGroups()) {
    if (group->Name() != name_or_id && guidtow(group->Id()) != name_or_id) continue;
    AddName(groups_, WideToUtf8(group->Name().View()));
    return true;
  }
  return false;
}

void QDXmlCreatorTableEvents::Setup(const QDDateTime& begin, const QDDateTime& end, uint32_t parts,
                                    const QDString& group_by, bool totalized) {
  period_ = {{begin, end}, group_by};
  parts_ = parts;
  totalized_ = totalized;
}

void QDXmlCreatorTableEvents::SelectEvents() {
  QDEventSystem& system = QDEventSystem::Get();
  const CSingleLock lock(&system.Mutex(), TRUE);
  QDEventLoggerInfo selection;
  for (const std::string& name : events_) {
    if (const QDEventDriver* event = system.LockEvent(Utf8ToWide(name).c_str())) {
      selection.AddVariable(event->Id());
    }
  }
  for (const std::string& name : groups_) {
    const QDWString group(Utf8ToWide(name));
    for (const auto& event : system.AllEvents()) {
      if (event->IsInGroup(group)) selection.AddVariable(event->Id());
    }
  }
  for (const auto& event : system.AllEvents()) {
    if (events_.empty() && groups_.empty()) selection.AddVariable(event->Id());
    all_events_.push_back(WideToUtf8(event->Name().View()));
    names_.try_emplace(event->Id(), all_events_.back());
  }
  for (const auto& group : system.EventsGroups()) {
    all_groups_.push_back(WideToUtf8(group->Name().View()));
  }
  data_.Setup(selection);
}

bool QDXmlCreatorTableEvents::CreateXmlCode(const QDHttpRequest& request,
                                            QDHttpResponse& response) {
  if (!period_.Complete()) return false;
  SelectEvents();
  data_.SelectData(period_.begin, period_.end, false);

  BeginDocument(request, response);
  DocumentStream stream(response);
  stream.text += "<table><type>TEVENTS</type>";
  AppendPartsWanted(stream.text, parts_);
  if (parts_ & kPartInfo) {
    CreateTitleXmlCode(stream.text);
    CreateTableInfoXmlCode(stream.text);
  }
  if (parts_ & kPartToolbar) CreateToolbarXmlCode(stream.text);
  totalized_ ? CreateValuesXmlCodeTotalized(stream) : CreateValuesXmlCodeNormal(stream);
  stream.text += "</table>";
  stream.Flush();
  return true;
}

void QDXmlCreatorTableEvents::CreateTitleXmlCode(std::string& out) const {
  std::string title;
  period_.AppendTitle(title);
  AppendTitleNames(title, groups_, 32038_text, 382_text);
  AppendTitleNames(title, events_, 32909_text, 32782_text);
  AppendTableTitle(out, title);
}

void QDXmlCreatorTableEvents::CreateTableInfoXmlCode(std::string& out) const {
  BeginTableInfo(out);
  for (const Column& column : totalized_ ? kTotalColumns : kActivationColumns) {
    AppendHeader(out, column.id, column.width, column.text, false);
  }
  out += "</tableInfo>";
}

void QDXmlCreatorTableEvents::CreateToolbarXmlCode(std::string& out) const {
  const std::string range = RangeParams(period_, kZone);
  const std::string filters = NameParams("event", events_) + NameParams("group", groups_);
  const std::string grouping = Param("groupBy", period_.group_by.View());
  const std::string form = Param("totalized", totalized_ ? "T" : "F");
  out += "<toolbar>";
  AppendRangeButtons(out, period_, {.before = filters, .after = form, .zone = kZone});
  if (!all_groups_.empty()) {
    AppendChoiceButton(out, 32682_text, 183, range + grouping + form,
                       FilterOptions("group", "event", all_groups_, groups_));
  }
  AppendChoiceButton(out, 32909_text, 184, range + grouping + form,
                     FilterOptions("event", "group", all_events_, events_));
  AppendChoiceButton(out, 32058_text, 185, range + filters + grouping,
                     {{totalized_, OptionText(32724_text), Param("totalized", "T")},
                      {!totalized_, OptionText(32149_text), Param("totalized", "F")}});
  out += "</toolbar>";
}

void QDXmlCreatorTableEvents::AppendNameColumn(std::string& out, const GUID& event) const {
  BeginCell(out, "NAME", Param("textStr", names_.at(event)));
  out += "</column>";
}

void QDXmlCreatorTableEvents::CreateValuesXmlCodeNormal(DocumentStream& stream) const {
  std::string& out = stream.text;
  const QDEventLoggerData::CRecordGroup& records = data_.RecordGroup();
  for (auto record = records.Begin(); record != records.End() && stream.Flow(); ++record) {
    BeginRow(out, guidtoc(record->RecordId()).View());
    AppendDateColumn(out, "DATE", record->Time(), period_.RowPattern());
    AppendNameColumn(out, record->EventId());
    if (!record->Annotation().IsEmpty()) {
      std::string annotation;
      AppendStoredAnnotation(annotation, "textStr", record->Annotation());
      BeginCell(out, "ANNOTATION", annotation);
      out += "</column>";
    }
    const auto acknowledged = static_cast<int>(record->AckOffset());
    const auto ended = static_cast<int>(record->DisableOffset());
    if (record->Notify()) {
      AppendDelay(out, "ACKNOWLEDGE", record->Time(), acknowledged, 34450_text,
                  std::max(acknowledged, 0));
    } else {
      AppendNoAcknowledgement(out);
    }
    AppendDelay(out, "DISABLED", record->Time(), ended, 34449_text, ended);
    out += "</row>";
  }
}

void QDXmlCreatorTableEvents::CreateValuesXmlCodeTotalized(DocumentStream& stream) {
  std::string& out = stream.text;
  const QDEventLoggerData::CRecordGroupTotalized& totals = data_.RecordGroupTotalized();
  for (auto total = totals.Begin(); total != totals.End() && stream.Flow(); ++total) {
    BeginRow(out, guidtoc(total->EventId()).View());
    AppendNameColumn(out, total->EventId());
    AppendCount(out, "ACTIVED", total->EnableCount());
    if (total->Notify()) {
      AppendCount(out, "ACKNOWLEDGE", total->AckCount());
    } else {
      AppendNoAcknowledgement(out);
    }
    AppendCount(out, "DISABLED", total->DisableCount());
    AppendCell(out, "DURATION", Value2TimeString(total->Duration()), total->Duration());
    out += "</row>";
  }
}
