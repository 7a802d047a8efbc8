#pragma once

#include <string>
#include <string_view>

#include "tools/dates/date_time.h"

// "Fri, 1 Jan 2010 9:5:0 GMT", of a time in UTC.
std::string HttpDate(const QDDateTime& time);

// Reads what HttpDate writes, and the other usual forms with a comma behind the weekday. False, and
// `time` unchanged, for every other text. `time` becomes invalid when it cannot hold the date.
bool ReadHttpDate(std::string_view text, QDDateTime& time);
