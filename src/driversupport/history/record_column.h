#pragma once

#include <functional>
#include <optional>

// Gives a number of a file's current record, or none.
using RecordColumn = std::function<std::optional<double>()>;
