#pragma once

#include "tools/string.h"

// The form in which configuration files keep a password that the program must know again: only this
// user on this machine can read it.

// `stored` becomes that form of a UTF-8 password; empty stays empty. False, and `stored` unchanged,
// when the machine has no key and none can be made.
bool ProtectPassword(const char* password, QDWString& stored);

// Whether the text has that form. Earlier releases stored other texts.
bool IsProtectedPassword(const wchar_t* stored);

// The way back. A text without that form is the password itself. False, and `password` unchanged,
// when it was protected elsewhere or has been changed.
bool UnprotectPassword(const wchar_t* stored, QDString& password);
