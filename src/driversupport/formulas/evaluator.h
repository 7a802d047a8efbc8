#pragma once

#include "driversupport/formulas/polaca.h"
#include "driversupport/formulas/token_producer.h"

// Checks a formula and evaluates it:
//
//   QDEvaluator evaluator(L"2*[Meter1.VI1] > limit");
//   if (evaluator.AnalizeExpression() == 1) code = evaluator.Evaluate(value, type);
//
// A formula computes with numbers, functions, device variables in brackets and the names of other
// formulas. "^" binds most, then * and /, + and -, comparisons, && and ||; what binds alike goes
// from left to right, and a minus sign binds more than all: -2^2 is 4.
// Used by one thread at a time.
class QDEvaluator {
 public:
  QDEvaluator() = default;
  explicit QDEvaluator(const wchar_t* text) : lexer_(text) {}

  // Takes another formula, to be analysed; the settings stay.
  void Set(const wchar_t* text) { lexer_.Set(text); }
  // No formula, no documents and records, and variables of any kind.
  void Clear();
  const wchar_t* Expr() const { return lexer_.Text(); }

  // Whether the names of variables may have a tariff filter. At first they may.
  void EnableDiscriminators(bool enable);
  // Each variable must have one of these QDDriverFlags; -1, as at first, for any. Always true.
  bool SetFlags(int flags) { return translation_.SetFlags(flags); }

  // Gives 0 for a formula of a number, 1 for a condition, -1 for a syntax error.
  int AnalizeExpression();
  // Where the analysis ended: of a wrong formula the place of the first word that doesn't fit.
  int ErrorPosition() const { return token_.GetPosition(); }

  // The formula alone, without the text and the words that it was made of.
  const QDPolaca& Translation() const { return translation_; }

  // See QDPolaca.
  int Evaluate(double& value, int& type) { return translation_.Evaluate(value, type); }
  int Check(double& value, int& type) { return translation_.Check(value, type); }
  bool IsConstant() const { return translation_.IsConstant(); }
  bool LacksValue() const { return translation_.LacksValue(); }
  bool SetPeriod(const QDDateTime& from, const QDDateTime& to) {
    return translation_.SetPeriod(from, to);
  }
  void SetTime(const QDDateTime& time) { translation_.SetTime(time); }
  bool SetFormules(const XmlDocument* formulas) { return translation_.SetFormules(formulas); }
  bool SetRecordData(const QDLoggerData::CDataRecord* record, const QDLoggerInfo* info) {
    return translation_.SetRecordData(record, info);
  }
  bool GetFormules(std::vector<QDWString>* names) const { return translation_.GetFormules(names); }
  const std::vector<QDToken>* GetUndefinedTokens() const {
    return translation_.GetUndefinedTokens();
  }
  bool IsOnlyOneDeviceVariable() const { return translation_.IsOnlyOneDeviceVariable(); }
  void GetDeviceVariables(std::vector<QDToken>& variables) const {
    translation_.GetDeviceVariables(variables);
  }
  bool ReachesStartingDevice() const { return translation_.ReachesStartingDevice(); }

  // Whether formulas that use each other by name can be evaluated. Of the first `count` names, or
  // of all: 0 yes; 1 no, a formula needs itself; 2 no, a name is unknown; 3 no, a syntax error.
  static int CheckBucles(const std::vector<QDWString>& names, const std::vector<QDWString>& texts,
                         int count = -1);
  // The number of the user's text for a formula that has no sound form. Many write decimals behind
  // a comma.
  static int SyntaxErrorText(const QDWString& formula);
  // The user's text for a code of Evaluate. Always true: other codes have a general text.
  static bool ErrorMsg(int code, QDWString& text);
  // Whether the name of a device variable has no tariff filter.
  static bool IsPlainVariable(const QDWString& name);

 private:
  friend class QDPolaca;  // evaluates named formulas

  void AnalizeOperations();
  void AnalizeTerm();
  void AnalizeFactor();
  void AnalizeFunction();
  void AnalizeArguments(int count);
  void Read() { lexer_.GetToken(token_); }
  void Next();
  void Negate();
  void Fail();

  QDPolaca translation_;  // first: an evaluation needs nothing else
  QDTokenProducer lexer_;
  QDToken token_;
  bool discriminators_ = true;
  int depth_ = 0;  // of parentheses and signs in each other
};
