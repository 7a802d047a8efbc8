#pragma once

#include <vector>

#include "platform/ui/controls.h"

// What a card's alarm can watch, and what an analog output can repeat.
struct CardQuantity {
  enum Kind { kGeneral, kRatio, kPercentage, kEnergy };  // an energy has no minimum

  int code;  // 0: none
  QDWString text;
  int decimals;  // the card holds values times ten to this power
  Kind kind = kGeneral;

  // What users see of a number of the card.
  double Shown(const wchar_t* held) const;
  // The nearest number that the card can hold.
  int Held(double shown) const;
  // Of the values that users may give, and its negative of the least.
  double Largest() const;
};

// In the order of their codes, and in the user's language.
class CardQuantities {
 public:
  // Only alarms know energies.
  explicit CardQuantities(bool for_alarms);

  // Offers them all, and selects that of the code or else the first.
  void Fill(CComboBox& list, int code) const;
  const CardQuantity& Selected(const CComboBox& list) const;

 private:
  std::vector<CardQuantity> all_;
};
