#pragma once

#include "driversupport/driver.h"

// What a calculated variable can be used for at most.
constexpr uint32_t kEveryCalculatedUse =
    kFlagDiscriminable | kFlagEvent | kFlagScreen | kFlagReport | kFlagStandard;

// The variable whose formula is being typed.
struct EditedVariable {
  const XmlNode& groups;   // the root of default.xcal, as it is being edited
  const XmlNode& element;  // below it, unless the variable is new
  QDWString group, name;   // the name as it is typed now
};

struct FormulaVerdict {
  enum Fault { kNone, kEmpty, kSyntax, kCircular, kEvaluation };

  Fault fault = kNone;
  // For the user. Without a fault: why the present values of the devices give no result.
  QDWString reason = {};
  // What all variables of devices that it reaches can be used for; nothing after a fault.
  uint32_t uses = 0;
  int sample_mode = kSampleAverage;  // that suits the first of them that has a particular one
};

// Follows other calculated variables through the document, and evaluates with the running drivers.
FormulaVerdict CheckFormula(const QDWString& formula, const EditedVariable& variable);

// The first child of that tag whose element `key` is exactly that text, whatever characters it has;
// null without one, or without a parent. `except` is passed over.
const XmlNode* FindChild(const XmlNode* parent, const wchar_t* tag, const wchar_t* key,
                         const QDWString& text, const XmlNode* except = nullptr);
