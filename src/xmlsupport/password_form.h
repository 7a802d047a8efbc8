#pragma once

#include "tools/string.h"

// How screens and their results carry a password: Base64 of its UTF-16LE, and as many zero bytes
// again.
QDString EncodedPassword(const QDWString& password);
// A text that decodes to nothing is given back.
QDWString DecodedPassword(const QDWString& text);
