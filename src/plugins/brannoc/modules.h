#pragma once

#include <vector>

#include "xmlsupport/creator_view.h"

// How a concentrator's variables are sorted into tabs within tabs, in dialogs and documents alike.
// Module 0 is the concentrator itself. Any thread that holds the driver.

// A text, and the numbers that go into it.
struct ModuleCaption {
  int text;
  std::vector<int> numbers = {};

  QDText ForDocument() const;
  QDWString InUsersLanguage() const;
};

struct ModuleVariable {
  enum Kind { kCurrent, kVoltage, kDigital, kStation };

  Kind kind;
  QDWString code;
  QDWString label;  // without the module
  FoundVariable found;
};

struct BrannocModule {
  ModuleCaption caption;  // its station number, once that has been read
  std::vector<ModuleVariable> variables;
};

// The modules of one main tab. The concentrator has its own, without further tabs.
struct ModuleRange {
  bool own;
  ModuleCaption caption;
  std::vector<BrannocModule> modules;
};

// What the driver has now; nothing in it is empty.
std::vector<ModuleRange> ModuleRangesOf(QDDriver& driver);
