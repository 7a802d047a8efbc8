#pragma once

#include "events/ui/event_dialog.h"
#include "events/ui/events_dialog.h"
#include "platform/ui/testing/script.h"
#include "platform/ui/testing/steps.h"
#include "tools/xml/xml_testing.h"

// What the tests of the dialogs of events and time tables share.

// The controls of the lists of events, groups and time tables.
enum { kRows = 5600, kAddRow = 5602, kModifyRow = 5603, kDeleteRow = 5604 };
// Those of an event, and of a page of its actions.
enum { kName = 5613, kCondition = 5648, kTimeTable = 5655, kNotify = 5657, kMainTabs = 5734 };
enum { kActions = 5702, kAddAction = 5704, kModifyAction = 5706, kDeleteAction = 5707 };
enum { kForceLink = 5721, kProgramLink = 5722, kScreenLink = 5724, kMailLink = 5728 };

inline std::string Narrow(const QDWString& text) { return WideToUtf8(text.View()); }

// "a,b|c,d": two rows of two columns.
inline std::string RowsOf(ui::User& user, int id = kRows) {
  std::string text;
  const auto& list = user.Window().Item<ElementList>(id);
  for (int row = 0; row < list.GetItemCount(); ++row) {
    for (int column = 0; column < std::ssize(list.ShownRows()[row].cells); ++column) {
      text += (column ? "," : row ? "|" : "") + Narrow(list.GetItemText(row, column));
    }
  }
  return text;
}

inline void ClickHeader(ui::User& user, int id, int column) {
  LRESULT answer = 0;
  user.Window().Item<ElementList>(id).OnReflect(
      {.event = ui::Event::kHeader, .id = id, .column = column}, answer);
}

inline auto Modifies(int row) {
  return [row](ui::User& user) { user.Pick(kRows, row), user.Click(kModifyRow); };
}

// In an event's dialog: turns to that page of actions.
inline ui::User ActionsPage(ui::User& user, ActionSide side, EventMoment moment = kOnActivate) {
  user.Pick(kMainTabs, 2 + side);
  user.Pick(side == kServerActions ? 5700 : 5703, int{moment});
  return ui::User(dynamic_cast<QDEDlgEventCfg&>(user.Window()).Page(side, moment));
}
inline auto AddsAction(ActionSide side = kServerActions) {
  return [side](ui::User& user) { ActionsPage(user, side).Click(kAddAction); };
}
