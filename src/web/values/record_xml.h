#pragma once

#include <string>

#include "driversupport/logged/logger_data.h"

// Writes records of stored history as XML: the date, then a field for each variable that has a
// value there, whose form depends on the kind of value.
class RecordXml {
 public:
  explicit RecordXml(const QDLoggerInfo& info);
  void Append(std::string& out, const QDLoggerData::CDataRecord& record) const;

 private:
  std::vector<std::string> ids_;  // an <id> element for each variable
};
