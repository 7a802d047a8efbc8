#include "toolsmfc/numeric_combo_box.h"

#include "platform/system/text/text.h"
#include "tools/texts/locale_information.h"

void QDNumericComboBox::SetLimits(double maximum, double minimum) {
  maximum_ = maximum;
  minimum_ = minimum;
}

void QDNumericComboBox::SetMaxDecimals(int count) { max_decimals_ = count; }

bool QDNumericComboBox::OnReflect(const ui::Notice& notice, LRESULT&) {
  // What stands there when the user begins is good.
  if (notice.event == ui::Event::kFocus) good_text_ = GetWindowText();
  if (notice.event == ui::Event::kSelect) good_text_ = GetLBText(notice.item);
  if (notice.event != ui::Event::kChange) return false;
  if (!correcting_) OnEditUpdate();
  return true;
}

void QDNumericComboBox::OnEditUpdate() {
  const QDWString text = GetWindowText();
  const QDWString& user = LocaleInformationWide().decimalSeparator;
  const wchar_t separator = user.IsEmpty() ? L'.' : user[0];

  QDWString number;  // what is kept, as the system reads it, and a sign that may not stay
  QDWString kept;
  bool has_separator = false;
  int decimals = 0;
  for (int i = 0; i < text.GetLength(); ++i) {
    // Whatever key it is: there are no thousands here.
    const wchar_t unit = text[i] == L'.' || text[i] == L',' ? separator : text[i];
    const bool splits = unit == separator && !has_separator;
    const bool is_sign = unit == L'-' && i == 0;
    if (unit >= L'0' && unit <= L'9') {
      if (has_separator) ++decimals;
    } else if (!splits && !is_sign) {
      continue;
    }
    number += splits ? L'.' : unit;
    if (is_sign) continue;
    has_separator |= splits;
    kept += unit;
  }
  const double value = ReadDouble(number);
  const bool too_long = has_separator && max_decimals_ > 0 && decimals > max_decimals_;
  const bool refused = value > maximum_ || value < minimum_ || too_long;
  if (!refused) good_text_ = kept;
  if (refused || kept != text) {
    int from = 0;
    int to = 0;
    GetEditSel(from, to);
    const int entered = text.GetLength() - good_text_.GetLength();
    const int caret = std::clamp(from - std::max(entered, 0), 0, good_text_.GetLength());
    correcting_ = true;
    SetWindowText(good_text_);
    SetEditSel(caret, caret);
    correcting_ = false;
  }
}
