#pragma once

#include "tools/format.h"

// What a pulse is worth, as the configuration holds it: six decimals, and up to ten where six would
// lose digits.
inline QDWString PulseFactorText(double factor) {
  constexpr int kSpareDecimals = 4;
  const QDWString text = QDFormat(L"%.10f", factor);
  std::wstring_view digits = text.View();
  for (int i = 0; i < kSpareDecimals && digits.ends_with(L'0'); ++i) digits.remove_suffix(1);
  return QDWString(digits);
}
