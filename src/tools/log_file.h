#pragma once

#include "platform/system/text/text.h"

// Appends a text of at most 4095 characters to C:\log.txt; a longer one is cut. What the file does
// not take, on a full disk, goes to the standard error output.
void AppendToLog(std::string_view text);
void AppendToLog(std::wstring_view text);

// The text with the present date and time before it.
std::string Dated(std::string_view text);
inline std::string Dated(std::wstring_view text) { return Dated(WideToUtf8(text)); }

// A line of the log, with its date. The format holds the line's end.
template <typename Ch, typename... Values>
void LogLine(const Ch* format, const Values&... values) {
  AppendToLog(Dated(Format(format, values...)));
}

// Such a line, and to the standard error output in any case: for what tells of a failing disk.
void AnnounceInLog(std::wstring_view text);

// For diagnostics, from any thread: printf with types (see QDFormat). No line end is added.
template <typename Ch, typename... Values>
void printlog(const Ch* format, const Values&... values) {
  AppendToLog(std::basic_string_view<Ch>(Format(format, values...)));
}

// Takes what a trace would write, and writes nothing.
template <typename... Values>
void printk(const Values&...) {}
