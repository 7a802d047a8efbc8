#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "documentsupport/calendar_period.h"
#include "documentsupport/document.h"
#include "events/event_logger_data.h"

// The table of the configured events over a period: a row for each activation or, totalised, for
// each event. It shows the events that are named and those of the named groups; all, when there are
// none of either. Serves one request, and holds the events' lock only to learn which there are.
class QDXmlCreatorTableEvents {
 public:
  QDXmlCreatorTableEvents() = default;
  QDXmlCreatorTableEvents(const QDXmlCreatorTableEvents&) = delete;
  QDXmlCreatorTableEvents& operator=(const QDXmlCreatorTableEvents&) = delete;

  // "ALL" forgets those named before. A group has a name or an id; false when there is none such.
  void AddEvent(const QDWString& name);
  bool AddGroupEvent(const QDWString& name_or_id);
  // The period in UTC; without both ends the present one of the grouping. `parts` are TableParts,
  // but the rows are always written.
  void Setup(const QDDateTime& begin, const QDDateTime& end, uint32_t parts,
             const QDString& group_by, bool totalized);
  // Writes the whole answer but its end. False, and nothing written, when there is no such period.
  bool CreateXmlCode(const QDHttpRequest& request, QDHttpResponse& response);

 private:
  using Names = std::vector<std::string>;  // UTF-8

  void SelectEvents();
  void CreateTitleXmlCode(std::string& out) const;
  void CreateTableInfoXmlCode(std::string& out) const;
  void CreateToolbarXmlCode(std::string& out) const;
  void CreateValuesXmlCodeNormal(DocumentStream& stream) const;
  void CreateValuesXmlCodeTotalized(DocumentStream& stream);
  void AppendNameColumn(std::string& out, const GUID& event) const;

  CalendarPeriod period_;
  uint32_t parts_ = kPartsAll;
  bool totalized_ = false;
  Names events_, groups_;  // as asked for

  // As they were configured when the answer began.
  Names all_events_, all_groups_;
  std::unordered_map<GUID, std::string, GuidHash> names_;
  QDEventLoggerData data_;
};
