#pragma once

#include "platform/ui/testing/script.h"

// The walk over all dialogs. Each library has its part of it, a test with a row for every dialog:
//
//   TEST_F(Tariffs, Walk) {
//     const auto list = [] { CDlgSetupDiscriminators(nullptr).DoModal(); };
//     ui::Walk({
//         {"tariffs", list},
//         {"tariff", list, {5008}},  // what the button 5008 of that dialog opens
//         {"tariff calendar", list, {5008, 5004}},
//     });
//   }
//
// In every language the dialog is opened and inspected, and left with Escape, as are those on the
// way to it. No file of the test's TemporaryRoot may have changed then, but for what the engine
// writes with each record and in its log.
namespace ui {

// What the user does in one dialog to open the next: a click, or anything else.
struct Move {
  Move(int button) : deeds([button](User& user) { user.Click(button); }) {}  // NOLINT
  template <class F>
  requires std::is_invocable_v<F, User&> Move(F function) : deeds(std::move(function)) {}  // NOLINT
  std::function<void(User&)> deeds;
};

struct WalkRow {
  std::string name;            // of its pictures, and in failures
  std::function<void()> open;  // runs the first dialog
  std::vector<Move> way = {};  // from there to the one that is meant
};

void Walk(const std::vector<WalkRow>& rows);

// Fails the test when the shown window has LayoutFaults, or a control that Tab does not reach, on
// any of its tabs. With MERIDANE_PICTURES it leaves pictures of that name. For views and pages,
// which no row can open.
void Inspect(CWnd& window, const std::string& name);

}  // namespace ui
