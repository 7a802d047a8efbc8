#pragma once

#include "platform/system/guid.h"
#include "tools/string.h"

// A new GUID; on failure it is the zero GUID, and the answer false.
inline bool NewGUID(GUID* guid) { return CoCreateGuid(guid); }

// "12345678-9ABC-DEF0-0123-456789ABCDEF": upper case, no braces.
QDWString guidtow(const GUID& guid);
QDString guidtoc(const GUID& guid);
// That text of a new GUID: the id of a new device, element or file.
QDWString NewGuidText();
// The GUID of such a text in either case, which ends there or goes on behind a blank; the zero GUID
// for any other text.
GUID wtoguid(const wchar_t* text);
