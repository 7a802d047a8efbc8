#pragma once

#include "reports/element.h"
#include "reports/text_style.h"
#include "tools/dates/date_time.h"
#include "tools/numbers.h"

// A fixed text.
class QDCardLabel : public ElementOf<QDCardLabel> {
 public:
  static constexpr wchar_t kTag[] = L"label";

  // Copies font and colour of the style; false, and nothing changed, when it cannot be read.
  bool GetStyleFromFile(const QDWString& name);

  void Exchange(ElementFields& fields) override;
  void ApplyStyle(TextStyles& styles) override;
  void Check(ElementCheck& check) const override;

  QDWString text;
  TextFont font;
  StyleReference style;
};

// A fixed moment, or one of the report's dates.
class QDCardDate : public ElementOf<QDCardDate, QDCardLabel> {
 public:
  static constexpr wchar_t kTag[] = L"date";
  static constexpr wchar_t kWholePattern[] = L"dd/MM/yyyy HH:mm:ss";
  // The fields that it may show.
  static constexpr wchar_t kNow[] = L"ACTUAL_DATE";
  static constexpr wchar_t kBegin[] = L"BEGIN_DATE";
  static constexpr wchar_t kEnd[] = L"END_DATE";

  QDCardDate() { SetMoment(QDDateTime::UTC()); }

  // In UTC; invalid when the value is none.
  QDDateTime Moment() const;
  void SetMoment(const QDDateTime& utc);
  // What the editor shows: the moment in local time, or the field's name.
  QDWString ShownText() const;

  void Exchange(ElementFields& fields) override;
  void ForgetPeriod() override;
  void AppendValue(std::string& out, ElementValues& values) const override;
  void Check(ElementCheck& check) const override;

  QDWString value;  // DDMMYYYYhhmmss, or the name of the field
  QDWString pattern = kWholePattern;
};

// The result of a formula.
class QDCardFormule : public ElementOf<QDCardFormule, QDCardLabel> {
 public:
  static constexpr wchar_t kTag[] = L"formule";
  static constexpr int kAutomatic = -1;  // digits
  static constexpr auto ParseFormat = &::ParseFormat;

  QDWString Formatted(double result) const;

  void Exchange(ElementFields& fields) override;
  void CollectFormulas(std::vector<QDWString>& formulas) const override;
  void AppendValue(std::string& out, ElementValues& values) const override;
  void Check(ElementCheck& check) const override;

  QDWString value;  // the formula
  int integers = kAutomatic;
  int decimals = 3;
  bool left_padding = false;
  bool right_padding = false;
  bool thousands = false;
  bool default_value = false;  // a variable without a stored value counts as 0
};
