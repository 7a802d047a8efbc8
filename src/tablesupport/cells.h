#pragma once

#include <string>

#include "tools/dates/date_time.h"

// The pieces of every table, written to the end of a text. Ids are given as XML has them.

// <title> around the pieces of a text block.
void AppendTableTitle(std::string& out, std::string_view text);
// <tableInfo> up to the first header.
void BeginTableInfo(std::string& out);
// The header of a column that is no variable's; its width in percent.
void AppendHeader(std::string& out, std::string_view id, int width, int text,
                  bool is_locked = true);

// Up to the first column, and up to what a cell shows.
void BeginRow(std::string& out, std::string_view id);
void BeginColumn(std::string& out, std::string_view id);
// Ends a column with that by which a viewer sorts it; an invalid date weighs nothing.
void EndColumn(std::string& out, double weight);
void EndColumn(std::string& out, const QDDateTime& weight);
void AppendDateColumn(std::string& out, std::string_view id, const QDDateTime& utc,
                      std::string_view pattern = {});

// A number, rounded to its decimals, as a piece of a text block.
void AppendNumber(std::string& out, double value, int decimals);
// Pieces that stand within a text of HTML: what they say does not become its markup.
void AppendWithinHtml(std::string& out, std::string_view pieces);

// "1h 2' 3'' 456 ms" and "1h 2m 5s"; empty for less than nothing.
std::string Duration2String(double milliseconds);
std::string Value2TimeString(int seconds);
