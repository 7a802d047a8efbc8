#pragma once

#include <vector>

#include "platform/ui/types.h"
#include "tools/xml/xml_nodes.h"

// What the editors of tariffs and time tables read and write in their elements:
//
//   main       id, name, description, hourTypes, dayTypes, calendar
//   hourTypes  hour...: id, name, color
//   dayTypes   day...: id, name, color, slot...: id of an hour, from, to ("08:00"; `to` is outside)
//   calendar   year...: year, month1 to month12: day1 to day31, each the id of a day

constexpr int kMinutesOfDay = 24 * 60;

// Hexadecimal digits in either case, blue first: "0080FF" is orange.
COLORREF ReadColor(const QDWString& text);
QDWString ColorText(COLORREF colour);

// As every reader takes it: the first two characters are the hours, the last two the minutes.
struct SlotTime {
  int hours = 0;
  int minutes = 0;

  static SlotTime Read(const QDWString& text);
  static SlotTime OfMinute(int minute) { return {minute / 60, minute % 60}; }
  int MinuteOfDay() const { return hours * 60 + minutes; }
  QDWString Text() const;
};

inline std::vector<XmlNode*> Tagged(XmlNode& parent, const wchar_t* tag) {
  return ChildrenAt(&parent, L"", tag);
}
// Appends a white one without a name.
XmlNode* AppendType(XmlNode& types, const wchar_t* tag);
