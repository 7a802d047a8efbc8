#pragma once

#include <optional>
#include <set>
#include <span>

#include "tools/progress.h"
#include "tools/xml/xml_document.h"

// Opens the line of a connection's node beside the driver tree, and gives the addresses at which a
// car park's device of that type answers. After a cancel: those found until then. For a worker.
std::set<int> SearchBus(QDProgress& progress, const XmlNode& connection, const wchar_t* type,
                        std::span<const std::optional<int>> addresses);
