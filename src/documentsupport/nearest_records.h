#pragma once

#include <vector>

#include "tools/dates/date_time.h"
#include "tools/string.h"

// The dates (UTC) of a stored record and of its neighbours; invalid where there is none.
struct NearestRecords {
  QDDateTime shown;  // the date that was asked for when there is no record near it
  QDDateTime previous, next;
};

// The record nearest to a date, or to the present if it is invalid, among all files of the
// variables. Its neighbours are only looked for on demand.
NearestRecords NearestPreviousNextDateRecord(const std::vector<QDWString>& names,
                                             const QDDateTime& date, bool with_neighbours);
