#pragma once

#include "driversupport/driver.h"
#include "events/ui/event_elements.h"

// What can be wrong with the formulas and actions of an event, judged by the running drivers. The
// dialogs and the checker share it. A fault is a text for the user; an empty one means all is well.
// Any thread.

// A formula, analysed and evaluated once.
struct TriedFormula {
  // Its variables must be of one of these kinds of use.
  explicit TriedFormula(const QDWString& text, int flags = kFlagEvent, bool with_tariffs = true);

  // A variable that has no value yet is no failure.
  bool Fails() const { return code != 0 && !IsProvisional(); }
  bool IsProvisional() const;
  QDWString ErrorText() const;
  // What is wrong with a formula that is not `analysed` as the caller needs it.
  QDWString SyntaxErrorText() const;

  QDWString text;
  int analysed;  // see AnalizeExpression
  bool is_one_variable;
  bool is_constant;
  int code = 0;  // these three: see Evaluate
  int type = -1;
  double value = 0;
};

QDWString ConditionFault(const QDWString& text);
QDWString NumberFault(const QDWString& text);
// Of each argument of the event, with its number.
std::vector<QDWString> ArgumentFaults(const XmlNode& event);

// What an action is to force: one output, in square brackets.
struct ForcedVariable {
  explicit ForcedVariable(const QDWString& text);
  // Of a formula for its value.
  QDWString ValueFault(const TriedFormula& value) const;

  QDWString name;  // without its brackets
  QDWString fault;
  bool has_two_states = false;  // off and on
};

struct ActionFaults {
  // The question about one of them: in one line, or for a message box.
  QDWString ActionErrorMsg(const QDWString& fault, bool as_paragraphs) const;

  ActionSide side;
  EventMoment moment;
  const ActionElement* kind;
  std::vector<QDWString> faults;  // at least one
};
// Of the event's actions, in the order of sides and moments.
std::vector<ActionFaults> FindActionFaults(const XmlNode& event, bool is_acknowledged);

// A label with a note in brackets behind it, if there is one.
QDWString WithNote(int label_text, const QDWString& note, bool is_provisional = false);
