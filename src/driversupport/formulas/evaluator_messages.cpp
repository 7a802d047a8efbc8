#include "driversupport/formulas/evaluator.h"

#include "platform/system/text/text.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

// The texts of the error codes, by code. 0 is no error and has the text of unknown ones.
constexpr int kTexts[] = {
    32617_text,
    // The variable; + - * / and a division by zero; ^; the minus sign.
    32556_text, 32557_text, 32558_text, 32559_text, 32560_text, 32561_text, 32562_text, 32563_text,
    32564_text, 32565_text, 32566_text, 32567_text, 32568_text, 32569_text,
    // sqrt, log, exp, sin, cos, tan.
    32570_text, 32571_text, 32572_text, 32573_text, 32574_text, 32575_text, 32576_text, 32577_text,
    32578_text, 32579_text, 32580_text, 32581_text, 32582_text, 32583_text,
    // asin, acos, atan, log10.
    32584_text, 32585_text, 32586_text, 32587_text, 32588_text, 32589_text, 32590_text, 32591_text,
    32592_text, 32593_text,
    // The formula as a whole.
    32594_text, 32595_text, 32596_text, 32597_text, 32598_text,
    // ! < > <= >= == != && ||
    32599_text, 32600_text, 32601_text, 32602_text, 32603_text, 32604_text, 32605_text, 32606_text,
    32607_text, 32608_text, 32609_text, 32610_text, 32611_text, 32612_text, 32613_text, 32614_text,
    32615_text, 32616_text,
    // A provisional value; atan2, round, trunc, if, mod, max, min, abs.
    32740_text, 32741_text, 32742_text, 33934_text, 33936_text, 33935_text, 33937_text, 33958_text,
    33959_text, 33961_text, 34196_text, 34197_text, 34501_text, 34198_text, 34199_text, 34200_text,
    34201_text, 34202_text, 34203_text,
    // An infinite result.
    64300_text};
static_assert(std::size(kTexts) == 82);

}  // namespace

int QDEvaluator::SyntaxErrorText(const QDWString& formula) {
  const std::wstring_view text = formula.View();
  for (size_t i = 1; i + 1 < text.size(); ++i) {
    if (text[i] == L',' && IsDigitUnit(text[i - 1]) && IsDigitUnit(text[i + 1])) return 64821_text;
  }
  return 32446_text;
}

bool QDEvaluator::ErrorMsg(int code, QDWString& text) {
  const bool known = code >= 0 && code < static_cast<int>(std::size(kTexts));
  QDLoadString(kTexts[known ? code : 0], text);
  return true;
}
