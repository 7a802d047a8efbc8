#pragma once

#include "reports/text_elements.h"
#include "reports/ui/font_controls.h"

// What the pages of label, date and formula share: field, text style, font and alignment. A change
// of the font or its colour takes the element off its style.
class TextPropertyPage : public PropertyPage {
 public:
  enum { kFieldLabel = 1350, kField = 1351, kAlignLabel = 1358, kAlign = 1359 };
  enum { kValueLabel = 1362, kValue = 1363 };

 protected:
  struct Look {
    int style_list, family_list;  // ids
    int own_text;                 // of FieldList
    const wchar_t* field_type;
  };

  TextPropertyPage(const PageContext& context, const Look& look, const PageControls& own);
  void InitializeFields() override;
  ui::Cell TextRows() const;

 private:
  void TakeChosenStyle(QDCardLabel& label);

  StyleControls styles_;
  FontControls font_;
};

class QDCardLabelProperties : public TextPropertyPage {
 public:
  explicit QDCardLabelProperties(const PageContext& context);

 private:
  void InitializeFields() override;
  void ChangeVisibility() override;
  void OnFieldChosen(const QDWString& name) override;
  ui::Cell Rows() const override;
};

class QDCardDateProperties : public TextPropertyPage {
 public:
  enum { kPatternLabel = 1366, kPattern = 1367, kDate = kValue, kTime = 1368 };
  explicit QDCardDateProperties(const PageContext& context);

 private:
  void InitializeFields() override;
  void ChangeVisibility() override;
  void OnFieldChosen(const QDWString& name) override;
  ui::Cell Rows() const override;
  void TakeMoment(QDCardDate& date, int picker);
};

// Stores even a wrong formula; the label above it says what it gives now, or what is wrong.
class QDCardFormuleProperties : public TextPropertyPage {
 public:
  enum { kFormatLabel = 1366, kIntegersLabel, kIntegers, kDecimalsLabel, kDecimals };
  enum { kPadLeft = 1371, kPadRight, kWizard, kThousands, kDefaultValue = 1379 };
  explicit QDCardFormuleProperties(const PageContext& context);

 private:
  void InitializeFields() override;
  void ChangeVisibility() override;
  void OnFieldChosen(const QDWString& name) override;
  ui::Cell Rows() const override;
  void OnWizzard();
};

// "Caption (what the trial came to)", and a star when that is provisional. `result` is its text
// when it has one.
QDWString TrialCaption(int caption_text, const FormulaTrial& trial, const QDWString& result);
