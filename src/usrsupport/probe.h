#pragma once

#include <optional>

#include "driversupport/driver.h"

// What a row of a dialog needs of the running driver.
struct Probe {
  // Codes set apart by blanks; the first that exists counts. Null: the row is always there.
  const wchar_t* codes = nullptr;
  bool gives_unit = false;
  bool gives_title = false;  // where the variable has one

  // False when the driver lacks them all; else it changes the texts that it gives.
  bool Ask(QDDriver& driver, QDWString& unit, QDWString& title) const;
};

// What becomes of a row that the driver lacks. It is never written.
enum class Missing { kHidden, kGreyed };

// The variable's title in the user's language.
QDWString VariableTitle(const tagSVariableInfo& info);
