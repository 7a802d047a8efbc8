#pragma once

#include "tools/string.h"

// The path by which a request is routed: runs of slashes become one, "./" segments go, and no slash
// stands at the front. False, and an empty path, when a segment begins with another point: nobody
// climbs out of a folder or reads a hidden file.
bool NormalizeRequestPath(const QDString& target, QDString& path);
