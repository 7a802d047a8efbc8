#include "reports/text_elements.h"

#include <charconv>

#include "documentsupport/document.h"
#include "reports/element_check.h"
#include "reports/element_values.h"
#include "support/text_block.h"
#include "tools/dates/date_text.h"

namespace {

constexpr int kMostDigits = 99;
constexpr char kNoResult[] = "<text><textStr>#</textStr></text>";

// With all the digits that it has, as a plain decimal.
std::string ExactText(double number) {
  char digits[400];
  return {digits, std::to_chars(digits, std::end(digits), number, std::chars_format::fixed).ptr};
}

}  // namespace

bool QDCardLabel::GetStyleFromFile(const QDWString& name) {
  const std::optional<TextStyle> read = TextStyle::Load(name);
  if (!read) return false;
  font = read->font;
  color = read->color;
  return true;
}

void QDCardLabel::Exchange(ElementFields& fields) {
  QDCardControl::Exchange(fields);
  fields.OptionalText(L"style", style.id);
  uint32_t font_color = color;  // a copy for viewers: the element's own counts
  font.Exchange(fields, font_color);
  fields.OptionalText(L"text/textStr", text);
}

void QDCardLabel::ApplyStyle(TextStyles& styles) { styles.Apply(style, font, color); }

void QDCardLabel::Check(ElementCheck& check) const { check.Style(style); }

QDDateTime QDCardDate::Moment() const {
  QDDateTime moment;
  String2DateTime(moment, value);
  return moment;
}

void QDCardDate::SetMoment(const QDDateTime& utc) {
  DateTime2String(value, utc.Valid() ? QDDateTime::FromSeconds(utc.Seconds()) : utc, false, false);
}

QDWString QDCardDate::ShownText() const {
  if (!field.IsEmpty() || !Moment().Valid()) return value;
  std::string block;
  AppendTextDate(block, Moment().UTC2LTC(),
                 WideToUtf8((pattern.IsEmpty() ? QDWString(kWholePattern) : pattern).View()));
  QDWString shown;
  return ParseXMLText(block.c_str(), shown);
}

void QDCardDate::Exchange(ElementFields& fields) {
  QDCardLabel::Exchange(fields);
  if (fields.Source()) value.Empty();  // one without a moment is not of today
  fields.Text(L"value", value);
  fields.Text(L"pattern", pattern);
}

void QDCardDate::ForgetPeriod() {
  if (field != kBegin && field != kEnd) return;
  field.Empty();
  SetMoment(QDDateTime::UTC());
}

void QDCardDate::AppendValue(std::string& out, ElementValues& values) const {
  QDDateTime moment;
  if (field.IsEmpty()) moment = Moment();
  if (field == kNow) moment = QDDateTime::UTC();
  if (field == kBegin) moment = values.Period().begin;
  if (field == kEnd) moment = values.Period().end;
  if (!moment.Valid()) {
    out += kNoResult;
    return;
  }
  out += "<text>";
  AppendTextDate(out, QDDateTime::FromSeconds(moment.Seconds()), WideToUtf8(pattern.View()));
  out += "</text>";
}

void QDCardDate::Check(ElementCheck& check) const {
  QDCardLabel::Check(check);
  if (pattern.IsEmpty() || (field.IsEmpty() && !Moment().Valid())) check.Warn(kWarnBadDate);
  if (!field.IsEmpty() && field != kNow && field != kBegin && field != kEnd) {
    check.Warn(kWarnUnknownDateField);
  }
}

QDWString QDCardFormule::Formatted(double result) const {
  QDWString shown;
  FormatDouble(shown, result, integers, decimals, thousands, left_padding, right_padding);
  return shown;
}

void QDCardFormule::Exchange(ElementFields& fields) {
  QDCardLabel::Exchange(fields);
  fields.Formula(L"value", value);
  fields.Number(L"integers", integers, kAutomatic, kMostDigits);
  fields.Number(L"decimals", decimals, kAutomatic, kMostDigits);
  fields.Padding(L"leftPadding", left_padding);
  fields.Padding(L"rightPadding", right_padding);
  fields.Flag(L"thousandSeparator", thousands);
  fields.OptionalFlag(L"enableVariableDefaultValue", default_value);
}

void QDCardFormule::CollectFormulas(std::vector<QDWString>& formulas) const {
  formulas.push_back(value);
}

void QDCardFormule::AppendValue(std::string& out, ElementValues& values) const {
  const std::optional<double> result = values.Number(value, default_value);
  if (!result) {
    out += kNoResult;
    return;
  }
  // Without a format: screens are made of this, and their viewers ask every second.
  out.append("<text><textValue><value>").append(ExactText(*result));
  out.append("</value><integers>").append(std::to_string(integers));
  out.append("</integers><decimals>").append(std::to_string(decimals));
  out.append("</decimals><thousandSeparator>").append(thousands ? "T" : "F");
  out.append("</thousandSeparator><leftPadding>").append(std::to_string(left_padding));
  out.append("</leftPadding><rightPadding>").append(std::to_string(right_padding));
  out += "</rightPadding></textValue></text>";
}

void QDCardFormule::Check(ElementCheck& check) const {
  QDCardLabel::Check(check);
  check.Formula(value, kNumericOperand,
                {kWarnNoFormula, kWarnFormulaSyntax, kWarnUnknownFormula, kWarnFormulaVariable});
}
