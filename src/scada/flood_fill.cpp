#include "scada/flood_fill.h"

#include "reports/element_check.h"
#include "reports/element_values.h"
#include "scada/screen_kind.h"
#include "tools/base64.h"

namespace {

void ExchangeMask(ElementFields& fields, PictureBytes& mask) {
  constexpr wchar_t kPath[] = L"image/image64";
  if (!fields.Carries(kPath)) return;
  QDWString text;
  if (mask) EncodeBase64(text, mask->data(), static_cast<int>(mask->size()));
  fields.OptionalText(kPath, text);
  if (!fields.Source()) return;
  std::string bytes(std::max(DecodedBase64Size(text.Text()), 0), '\0');
  const bool is_sound = !bytes.empty() && DecodeBase64(bytes.data(), text.Text());
  mask = is_sound ? std::make_shared<const std::string>(std::move(bytes)) : nullptr;
}

}  // namespace

void QDCardFloodFill::Exchange(ElementFields& fields) {
  QDCardControl::Exchange(fields);
  fields.List(L"control", rules, [](ElementFields& item, Rule& rule) {
    item.Formula(L"condition", rule.condition);
    item.Color(L"color", rule.color);
  });
  fields.Length(L"hotX", hot_x);
  fields.Length(L"hotY", hot_y);
  ExchangeMask(fields, mask);
}

void QDCardFloodFill::AppendValue(std::string& out, ElementValues& values) const {
  for (const Rule& rule : rules) {
    if (values.Holds(rule.condition)) return AppendFormat(out, "<color>%06X</color>", rule.color);
  }
}

void QDCardFloodFill::Check(ElementCheck& check) const {
  if (rules.empty()) check.Warn(kWarnNoFillRule);
  for (const Rule& rule : rules) {
    check.Formula(rule.condition, kBooleanOperand,
                  {kWarnNoFillRule, kWarnFillSyntax, kWarnUnknownFormula, kWarnFillVariable});
  }
}
