#pragma once

#include <cstdint>
#include <utility>

#include "support/value.h"

// Whether two values hold the same thing; complex ones are compared as their kinds define it.
// An empty value equals nothing, not even another one.
bool EqualValues(const QDValue& a, const QDValue& b);
// Whether two header entries of a history file have the same code and value.
bool EqualValues(const std::pair<uint16_t, QDValue>& a, const std::pair<uint16_t, QDValue>& b);
