#pragma once

#include "tools/dates/date_time.h"
#include "tools/string.h"

// The compact date text of configuration files and web requests: DDMMYYYYhhmmss, then milliseconds
// and microseconds of three digits each where there are any or the caller wants them. False, and
// `out` empty, when the time is invalid.
bool DateTime2String(QDWString& out, const QDDateTime& time, bool withMilliseconds,
                     bool withMicroseconds);
bool DateTime2String(QDString& out, const QDDateTime& time, bool withMilliseconds,
                     bool withMicroseconds);
// That text, with milliseconds and microseconds only where there are any.
std::string DateText(const QDDateTime& time);
// Reads exactly DDMMYYYYhhmmss. On any other text the time becomes invalid, and false comes back.
bool String2DateTime(QDDateTime& time, const wchar_t* text);
bool String2DateTime(QDDateTime& time, const char* text);

// "Fri, 05 Mar 2010 14:30:00 GMT". The time is written as it stands: give it in UTC.
QDWString DateTime2RFC822(const QDDateTime& time, bool fourDigitYear);

// Whichever of a and b is nearer to the reference; the earlier one half-way between them.
const QDDateTime& NearestDateTime(const QDDateTime& reference, const QDDateTime& a,
                                  const QDDateTime& b);

// The length of the time's month in the true calendar, in which 2100 is a common year.
int DaysOfMonth(const QDDateTime& time);

// The start of the sampling period that holds a time, both in seconds (QDDateTime::toDouble). The
// period 31 is a calendar month.
double AdjustToSamplePeriod(double time, double period);
