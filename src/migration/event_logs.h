#pragma once

#include <functional>
#include <map>

#include "migration/journal.h"

// Turns the event files of releases before 2.7, one a month for all events, into a log for each
// event of default.xeve. A log that is there gets the records it lacks. An old file goes, with its
// annotations, once all its records are on the disk in their logs.
class QDTransformEventsFilesTo27 {
 public:
  // `next_file` is told the path of each old file before it is converted.
  using Notice = std::function<void(const wchar_t* path)>;
  explicit QDTransformEventsFilesTo27(Journal& journal, Notice next_file = {})
      : journal_(journal), next_file_(std::move(next_file)) {}

  void Transform();

 private:
  struct Record;

  // Each is false when some records stay behind.
  bool TransformFile(const QDWString& path, int year, int month, std::string_view annotations);
  bool AddToLog(const QDWString& path, std::vector<Record>& records);

  Journal& journal_;
  const Notice next_file_;
  std::map<QDWString, QDWString> names_;  // of the events, by id
};
