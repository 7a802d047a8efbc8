#pragma once

#include <vector>

#include "documentsupport/calendar_period.h"

// The buttons of tables and graphs, written to the end of a text between <toolbar> and </toolbar>.
// A button carries the parameters of the request that it stands for; `params` are ready elements.

// "<tag>text</tag>", escaped: one parameter.
std::string Param(const char* tag, std::string_view utf8);
std::string Param(const char* tag, int number);
// How the service that a button asks reads its dates.
enum class ParamZone { kUtc, kLocal };
// <begin> and <end>, as far as they are valid.
std::string RangeParams(const TimeRange& range, ParamZone zone = ParamZone::kUtc);

// Lead to that range, if it has a begin; the `params` follow its dates. Unless a record is known to
// be there, not to one that begins before the year 2000 or in the future.
enum ButtonReach { kPlausibleDates, kAnyDate };
void AppendPreviousButton(std::string& out, const TimeRange& range, std::string_view params,
                          ButtonReach reach = kPlausibleDates, ParamZone zone = ParamZone::kUtc);
void AppendNextButton(std::string& out, const TimeRange& range, std::string_view params,
                      ButtonReach reach = kPlausibleDates, ParamZone zone = ParamZone::kUtc);
// Lets the user type another range than this one.
void AppendGoToButton(std::string& out, const TimeRange& range, std::string_view params,
                      ParamZone zone = ParamZone::kUtc);

// One of the things that a button offers.
struct ButtonOption {
  bool checked;
  std::string text;    // pieces of a text block
  std::string params;  // sent with those of the button
};
// Texts for options: of a number of the language tables, and of one that takes a parameter.
std::string OptionText(int text);
std::string OptionText(int text, int parameter);

void AppendChoiceButton(std::string& out, int text, int picture, std::string_view params,
                        const std::vector<ButtonOption>& options);

// The four buttons of a document that shows a range of time: back, on, to a range that the user
// types, and to the period of another grouping around the begin of this one.
struct RangeToolbar {
  // The parameters of each button: before and behind the word of its grouping.
  std::string before;
  std::string after = "";
  CalendarPeriod::Future future = CalendarPeriod::kNotIntoFuture;
  int row_seconds = 0;  // groupings into which no such row fits are not offered
  // In front of all; of those of the groupings it is a part of each option.
  std::string filters = "";
  ParamZone zone = ParamZone::kUtc;
  bool keeps_grouping = false;  // when the user types a range
};
void AppendRangeButtons(std::string& out, const CalendarPeriod& period,
                        const RangeToolbar& toolbar);
