#pragma once

#include "platform/ui/dialog.h"

// What a field must fulfil, and the text that says so.
struct FieldCheck {
  bool good;
  int field;
  int text;
};

// Refuses the field of the first check that fails; true when none does.
inline bool PassesChecks(CDialog& dialog, std::initializer_list<FieldCheck> checks) {
  for (const FieldCheck& check : checks) {
    if (check.good) continue;
    dialog.RefuseField(check.field, check.text);
    return false;
  }
  return true;
}
