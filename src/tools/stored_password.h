#pragma once

#include "tools/string.h"

// The form in which the configuration keeps the password of the edit mode: readable for the
// program, not at a glance. It is no encryption; other secrets need one.

// Always true.
bool EncodePassword(QDWString& text);
// False, and the text as it was, when it is no stored password.
bool DecodePassword(QDWString& text);
