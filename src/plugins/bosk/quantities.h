#pragma once

#include "tools/format.h"
#include "tools/texts/text_id.h"

// What documents and dialogs of Bosk and Dunmar count alike.
namespace bosk {

// An energy by the code of its total, and its texts: in a box of energies, as the title of a box of
// its own, and in a selection.
struct Energy {
  const wchar_t* code;
  bool generated;
  int row, title, choice;
};
constexpr Energy kEnergies[] = {
    {L"AE", false, 129_text, 401_text, 566_text}, {L"CE", false, 130_text, 520_text, 567_text},
    {L"IE", false, 131_text, 521_text, 568_text}, {L"NAE", true, 129_text, 401_text, 566_text},
    {L"NCE", true, 130_text, 520_text, 567_text}, {L"NIE", true, 131_text, 521_text, 568_text},
};

constexpr int kTariffs = 3;

// "AET1" to "AET3" of "AE".
inline std::vector<QDWString> ByTariff(const wchar_t* total) {
  std::vector<QDWString> codes;
  for (int tariff = 1; tariff <= kTariffs; ++tariff) {
    codes.push_back(QDFormat(L"%sT%d", total, tariff));
  }
  return codes;
}

}  // namespace bosk
