#pragma once

#include <cmath>
#include <map>
#include <vector>

#include "driversupport/formulas/program.h"
#include "driversupport/formulas/value_range.h"
#include "driversupport/logged/logger_data.h"
#include "tools/dates/date_time.h"
#include "tools/xml/xml_document.h"

class QDDriverVariable;

// Named formulas may use each other so deep.
constexpr size_t kDeepestFormulas = 500;

// A formula in Polish notation: operands first, then what is done with them. A QDEvaluator builds
// it of the tokens of a text; it is evaluated any number of times, by one thread at a time.
class QDPolaca {
 public:
  QDPolaca() = default;
  // A copy has the formula, the named formulas and the kinds of variables; the rest is to be set.
  QDPolaca(const QDPolaca& other) { *this = other; }
  QDPolaca& operator=(const QDPolaca& other);

  // No formula, and all settings but the times as at first.
  void Clear();
  // No formula; the settings stay.
  void Restart();
  // Takes the formula's next token, its end included. Always true.
  bool AddToken(const QDToken& token);
  // 1 for a condition, 0 for a number, -1 for no formula.
  int GetType() const;

  // Gives a value and its QDTokenValueType. Returns 0, or a code that QDEvaluator::ErrorMsg
  // explains. With 62 (provisional) and 40 (undefined names) there is a value, in which 1 stands
  // for whatever is missing; also with 1, when only a named formula needs the unusable variable.
  // With any other code `value` is kNoFormulaValue, `type` as it was.
  //
  // What is missing or cannot be computed does no harm where the rest decides: of "a || b" one that
  // holds is enough.
  int Evaluate(double& value, int& type) {
    const int code = Check(value, type);
    return code == 0 ? 0 : Decide(code, value, type);
  }
  // Evaluates it for who has written the formula: all of it must make sense, also what would not
  // count now.
  int Check(double& value, int& type) {
    lacks_value_ = false;
    return program_.IsConstant(value, type) && std::isfinite(value) ? 0 : Compute(value, type);
  }
  // Whether the value always is the same.
  bool IsConstant() const {
    double value = 0;
    int type = 0;
    return program_.IsConstant(value, type);
  }
  // Whether a variable had no value in the last evaluation. Its code was 62, which a function of
  // the period gives too when there is no period.
  bool LacksValue() const { return lacks_value_; }

  // What the formula is evaluated with. The caller keeps it alive meanwhile; null takes it away
  // again. Always true.

  // Elements "formule" with a "name" and a "text", below the root.
  bool SetFormules(const XmlDocument* formulas);
  // Times in UTC.
  bool SetPeriod(const QDDateTime& from, const QDDateTime& to);
  // What "hour" and its like tell, in UTC; an invalid one, as at first, stands for the present.
  void SetTime(const QDDateTime& time) { time_ = time; }
  // The variables have the values of this record, whose places `info` tells, not the present ones.
  bool SetRecordData(const QDLoggerData::CDataRecord* record, const QDLoggerInfo* info);
  // Each variable must have one of these QDDriverFlags.
  bool SetFlags(int flags);
  // Whether the names of variables may have a tariff filter.
  void EnableDiscriminators(bool enable) { discriminators_ = enable; }

  // The names that the last evaluation could not resolve, each once. Belongs to this object.
  const std::vector<QDToken>* GetUndefinedTokens() const { return &undefined_; }
  // The device variables as they come, repeated ones too.
  void GetDeviceVariables(std::vector<QDToken>& variables) const;
  // Whether the formula is one device variable and nothing else.
  bool IsOnlyOneDeviceVariable() const;
  // Whether a device that the formula needs, also by way of calculated variables, has yet to say
  // its first word since it was started.
  bool ReachesStartingDevice() const;
  // Whether the formula itself asks for the hour, the weekday or the like.
  bool AsksForTime() const;
  // The names of other formulas, each once. Always true.
  bool GetFormules(std::vector<QDWString>* names) const;

 private:
  friend class FormulaProgram;  // asks for what it can't compute
  // What a named formula came to.
  struct Answer {
    int code = 0;
    double value = kNoFormulaValue;
    bool lacks_value = false;
    std::vector<QDToken> undefined = {};
    ValueRange range = {};
  };
  // The evaluation of a name, with all the names that it leads to.
  struct Calls {
    std::vector<const wchar_t*> open;      // one needed by the other
    std::map<QDWString, Answer> answered;  // none is evaluated twice
  };

  void MoveOperators(int lowest_priority);
  void Translate(const QDToken& token);
  int Compute(double& value, int& type);
  int Decide(int code, double& value, int& type);
  // Where the value lies, whatever those are that are missing or cannot be computed.
  ValueRange Range();
  ValueRange RangeOf(const QDToken& token);

  // What the program asks for.
  int Operand(int place, double& number);
  double Function(int type);
  int OutsideDomain(int code, int place);
  int PassOver(int place);

  // kNoFormulaValue for a function of the period while the formula has none. An optional number
  // would take as long as the rest.
  double FunctionValue(int type) const;
  int IsValidFormule(const QDWString& name, double& value);
  Answer AnswerOf(const QDWString& name) const;
  Answer Answered(const QDWString& name, Calls& calls) const;
  bool IsUsable(QDDriverVariable& variable, const QDWString& name) const;
  int IsValidVariableDevice(const QDWString& name, double& value) const;
  void Remember(int code);
  void AddUndefined(const QDToken& name);

  std::vector<QDToken> translation_;
  std::vector<QDToken> operators_;  // waiting for their operands while the formula is built
  FormulaProgram program_;          // what the translation comes to

  std::vector<QDToken> undefined_;
  int status_ = 0;  // the code of the present evaluation, so far
  bool lacks_value_ = false;
  const XmlDocument* formulas_ = nullptr;
  const QDLoggerInfo* info_ = nullptr;
  const QDLoggerData::CDataRecord* record_ = nullptr;
  QDDateTime from_;
  QDDateTime to_;
  QDDateTime time_;
  bool discriminators_ = true;
  int flags_ = -1;
  Calls* calls_ = nullptr;  // set for the evaluation of a named formula
};
