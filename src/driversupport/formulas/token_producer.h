#pragma once

#include <string_view>
#include <vector>

#include "driversupport/formulas/token.h"

// Cuts a formula into tokens:
//
//   QDTokenProducer producer(L"2*[Meter1.VI1]");
//   QDToken token;
//   for (producer.GetToken(token); token.GetType() > kTokenEnd; producer.GetToken(token)) ...
//
// Numbers have a decimal point, whatever the user's settings. Upper and lower case differ: "Sqrt"
// is the name of another formula.
class QDTokenProducer {
 public:
  QDTokenProducer() { InitFunctions(); }
  explicit QDTokenProducer(const wchar_t* text) { Set(text); }

  // Takes a text, and the functions that every formula has. Reading goes on where it stood.
  void Set(const wchar_t* text);
  // Reads from the beginning again.
  void Reset() { position_ = 0; }
  // Neither text nor functions.
  void Clear();

  // The next token: kTokenEnd behind the last one, kTokenInvalid for what no formula has.
  void GetToken(QDToken& token);

  const QDWString& Text() const { return text_; }

  int NumberOfFunctions() const { return static_cast<int>(functions_.size()); }
  // Leaves `name` alone when there is no such function.
  void GetFunction(int index, QDWString& name) const;
  // A QDTokenType; kTokenInvalid when there is no such function.
  int GetFunctionId(int index) const;
  // The name must outlive this object and its copies.
  void AddFunction(const wchar_t* name, int id) { functions_.push_back({name, id}); }

 private:
  struct Function {
    std::wstring_view name;
    int id;
  };

  void InitFunctions();
  void GetVariableDevice(QDToken& token);
  int ClosingBracket() const;
  void GetVarOrFunction(QDToken& token);
  void GetConstant(QDToken& token);

  // 0 at the end of the text.
  wchar_t At(int position) const { return position < text_.GetLength() ? text_[position] : 0; }
  QDWString TextFrom(int start) const { return text_.Mid(start, position_ - start); }

  QDWString text_;
  int position_ = 0;
  std::vector<Function> functions_;
};
