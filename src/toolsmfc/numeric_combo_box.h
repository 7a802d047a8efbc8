#pragma once

#include "platform/ui/controls.h"

// A combo box whose field takes only a number within limits, without a sign. What breaks them is
// refused as a whole, and the last good text stands again.
class QDNumericComboBox : public CComboBox {
 public:
  void SetLimits(double maximum, double minimum);
  void SetMaxDecimals(int count);  // 0 or less: no limit

  bool OnReflect(const ui::Notice& notice, LRESULT& answer) override;

 private:
  void OnEditUpdate();

  double maximum_ = 2147483647;
  double minimum_ = -2147483648.0;
  int max_decimals_ = 1;
  QDWString good_text_;
  bool correcting_ = false;
};

namespace ui {
constexpr Kind kNumericComboBox{&Make<QDNumericComboBox>, 1};
}
