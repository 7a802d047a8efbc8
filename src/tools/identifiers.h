#pragma once

#include <cstdint>
#include <functional>

#include "tools/string.h"

// A number made of the current time that is greater than every one given out before by this run
// of the program. Any thread.
uint32_t GetNewId();

// Whether a name that a user gives to a device or another object may stand: it becomes a file name
// too. False for an empty name, forbidden characters, a blank at either end and the reserved names
// of devices (COM1, NUL...); blanks inside pass with allow_spaces.
bool IsValidId(const wchar_t* text, bool allow_spaces);
// Whether a name may be a part of variables' names. Formulas write those in square brackets,
// so the name's own ones must pair.
bool HasPairedBrackets(std::wstring_view name);
bool IsValidVariablePart(const wchar_t* text, bool allow_spaces);
// Makes a name valid in all but its blanks; always true.
bool NormalizeId(QDWString& text);
// The first of "name", "name_1", "name_2"... that is not taken.
QDWString FreeName(const QDWString& name, const std::function<bool(const QDWString&)>& taken);

// "IDS_00436": how XML carries a text of the language tables.
QDString StringId2String(uint32_t id);
QDString& StringId2String(uint32_t id, QDString& out);
QDWString& StringId2String(uint32_t id, QDWString& out);
