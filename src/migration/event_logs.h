#pragma once

#include <map>

#include "migration/journal.h"

// Turns the event files of releases before 2.7, one a month for all events, into a log for each
// event of default.xeve. A log that is there gets the records it lacks. An old file goes, with its
// annotations, once all its records are on the disk in their logs.
class QDTransformEventsFilesTo27 {
 public:
  explicit QDTransformEventsFilesTo27(Journal& journal) : journal_(journal) {}

  void Transform();

 private:
  struct Record;

  // Each is false when some records stay behind.
  bool TransformFile(const QDWString& path, int year, int month, std::string_view annotations);
  bool AddToLog(const QDWString& path, std::vector<Record>& records);

  Journal& journal_;
  std::map<QDWString, QDWString> names_;  // of the events, by id
};
