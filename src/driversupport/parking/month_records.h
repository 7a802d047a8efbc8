#pragma once

#include <functional>
#include <span>

#include "driversupport/history/parking_file.h"

// The records of sensors and counters, in their monthly files. Times are UTC.

// One value of a record, with the type and the code of its column.
struct ParkingColumn {
  uint16_t type;
  uint16_t code;
  double value;
};

// Adds the record of a period that ended then. A file that is missing or damaged is
// made first, with that tag and these columns. True once the record is on the disk.
bool StoreParkingRecord(const wchar_t* path, const char* tag, const QDDateTimeSpan& period,
                        const QDDateTime& date, std::span<const ParkingColumn> columns);

// Calls `row` for each record whose period begins from `from` on and before `to`, with that begin.
// `period` serves a file that does not tell its own. False when the file cannot be opened.
using ParkingRow = std::function<void(const QDDateTime& time, const QDStdParkingFile& record)>;
bool WalkParkingRecords(const wchar_t* path, const QDDateTimeSpan& period, const QDDateTime& from,
                        const QDDateTime& to, const ParkingRow& row);
