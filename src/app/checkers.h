#pragma once

#include <vector>

#include "tools/string.h"

class CMainFrame;

// What looks through the configuration before run mode is entered, in this order: screens, reports,
// events. A new checker is a row of Checkers.
struct Checker {
  int resource;     // of QDDebugInfo: whose warnings it gives
  void (*check)();  // adds what it finds wrong to the list of warnings
  // Leads the user to the place of a warning, given its name and info. Null: the view that edits
  // such documents shows it.
  void (*show)(CMainFrame& frame, const QDWString& name, const QDWString& info) = nullptr;
};

const std::vector<Checker>& Checkers();
