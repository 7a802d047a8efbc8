#pragma once

#include <functional>
#include <vector>

#include "tools/string.h"

// What the actions of events leave to the main window. A request owns its texts.

struct ProgramToRun {
  QDWString program;  // a program with or without parameters, or a document
  QDWString parameters;
};

struct VariablesToForce {
  struct Value {
    QDWString variable;  // "Relay.O1", also in square brackets
    QDWString value;
  };
  QDWString resource;  // whose right to force is asked for
  std::vector<Value> values;
};

// Who takes them; without a receiver they are dropped. Called with the events' lock held, by the
// thread that checks or acknowledges: a receiver only passes them on.
struct EventRequestReceivers {
  std::function<void(ProgramToRun)> run_program = {};
  std::function<void(VariablesToForce)> force_variables = {};
};
