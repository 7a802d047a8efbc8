#pragma once

#include <functional>

// Asks the user the question of that text, from code that knows no windows, and waits for the
// answer. Without windows it is No.
bool QDAskYesNo(int text_id);
// How QDAskYesNo does it; the program with windows sets it once, at its start.
void QDSetQuestionAsker(std::function<bool(int text_id)> asker);
