#pragma once

#include <functional>

#include "tools/string.h"

// What the actions of events leave to the main window.

struct ProgramToRun {
  QDWString program;  // a program with or without parameters, or a document
  QDWString parameters;
};

// Who takes them; without a receiver they are dropped. Called with the events' lock held, by the
// thread that checks or acknowledges: a receiver only passes them on.
struct EventRequestReceivers {
  std::function<void(ProgramToRun)> run_program = {};
};
