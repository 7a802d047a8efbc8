#pragma once

// 355_text is 355: it marks a number of the language tables, wherever one stands among other
// numbers. A test looks for the marks whose text is missing in lng/.
consteval int operator""_text(unsigned long long id) { return static_cast<int>(id); }
