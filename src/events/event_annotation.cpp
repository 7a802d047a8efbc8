// What the codes in an event's texts stand for.
#include <algorithm>

#include "events/event_driver.h"
#include "events/time_tables.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

bool QDEventDriver::ParseAnnotation(QDWString& out, const QDWString& text) const {
  std::wstring expanded;
  std::wstring_view rest = text.View();
  for (size_t sign; (sign = rest.find(L'%')) != rest.npos;) {
    expanded += rest.substr(0, sign);
    const std::wstring_view code = rest.substr(sign, 2);
    rest.remove_prefix(sign + code.size());
    if (code.size() < 2) break;
    const std::optional<QDWString> value = CodeText(code[1], rest);
    expanded += value ? value->View() : code;
  }
  out.Assign(expanded += rest);
  return true;
}

std::optional<QDWString> QDEventDriver::CodeText(wchar_t letter, std::wstring_view& rest) const {
  switch (letter) {
    case L'%':
      return L"%";
    case L'n':
      return name_;
    case L't':
      return description_;
    case L'c':
      return condition_text_;
    case L's':
      return stop_condition_text_;
    case L'b':
      return QDFormat(L"%d", delay_to_activate_.Seconds());
    case L'e':
      return QDFormat(L"%d", delay_to_deactivate_.Seconds());
    case L'd':
      return time_table_ ? time_table_->Name() : QDLoadString(32830_text);
  }
  constexpr size_t kBeyondAll = 1 << 30;
  size_t digits = 0, number = 0;
  for (; digits < rest.size() && IsDigitUnit(rest[digits]); ++digits) {
    number = std::min(number * 10 + (rest[digits] - L'0'), kBeyondAll);
  }
  const size_t index = number - 1;
  std::optional<QDWString> text;
  if (letter == L'g' && index < groups_.size() && groups_[index]) {
    text = groups_[index]->Name();
  } else if (letter == L'a' && index < arguments_.size() && !arguments_[index].formula.IsEmpty()) {
    text = ArgumentText(arguments_[index]);
  }
  if (text) rest.remove_prefix(digits);
  return text;
}

// What gives no number stands for itself.
QDWString QDEventDriver::ArgumentText(const Argument& argument) {
  QDEvaluator formula(argument.formula);
  formula.SetFlags(kFlagEvent);
  double value = 0;
  int type = -1;
  if (formula.AnalizeExpression() != kNumericOperand || formula.Evaluate(value, type) != 0) {
    return argument.formula;
  }
  int integers, decimals;
  bool pads_left, pads_right;
  ParseFormat(argument.format, integers, decimals, pads_left, pads_right);
  QDWString text;
  FormatDouble(text, value, integers, decimals, argument.has_thousands, pads_left, pads_right);
  return text;
}
