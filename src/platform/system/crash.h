#pragma once

#include "platform/system/types.h"

// What a thread did that nobody handles, by the codes that Windows gives: 0xC0000005 is an access
// to memory that is not there. Good while the filter runs.
struct CrashInfo {
  DWORD code;
  const void* address;  // what it wanted to reach, or where it was
  const void* context;  // the processor's registers: ucontext_t
};

// Called once, on the thread that crashed and on a stack of its own, while the other threads run
// on. It may call async-signal-safe functions only. True ends the process; false leaves it to the
// system, which may write a core file.
using CrashFilter = bool (*)(const CrashInfo& crash);

// For every thread that _beginthread starts from now on, and the calling one. An exception that
// nobody catches counts as a crash too.
void SetUnhandledExceptionFilter(CrashFilter filter);

// Writes the registers, the calls that led to the crash and where the program's libraries lie, as
// text. May be called by a CrashFilter.
void WriteMiniDump(int file, const CrashInfo& crash);
