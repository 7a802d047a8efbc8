#pragma once

#include <functional>

#include "toolsmfc/progress_dialogs.h"

// Runs the job on a worker behind a wait dialog with that text and the program's icon, and returns
// what it answered. With `bar` the dialog shows the progress that the job reports.
bool WaitBehind(CWnd* parent, const wchar_t* text, const QDJob& job, bool bar = false);
