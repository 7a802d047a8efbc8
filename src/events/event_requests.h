#pragma once

#include <functional>

#include "tools/string.h"

// What the actions of events leave to the main window.
struct ProgramToRun {
  QDWString program;  // a program with or without parameters, or a document
  QDWString parameters;
};

// Called with the events' lock held, by the thread that checks or acknowledges: it only passes the
// program on.
using ProgramRunner = std::function<void(ProgramToRun)>;
