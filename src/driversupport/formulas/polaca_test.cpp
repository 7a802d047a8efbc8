
#include <gtest/gtest.h>

#include <cmath>

#include "driversupport/formulas/evaluator.h"
#include "support/meridane_setup.h"
#include "testing/stored_driver.h"

namespace {

struct Formulas {
  Formulas(std::initializer_list<std::pair<const wchar_t*, const wchar_t*>> all) {
    document.Create(L"formules");
    for (const auto& [name, text] : all) {
      XmlNode* node = document.Root()->NewChild(L"formule");
      node->SetValue(L"name", name);
      node->SetValue(L"text", text);
    }
  }
  XmlDocument document;
};

struct Result {
  int code = 0;
  double value = 0;
  std::wstring undefined;
};

using Evaluation = int (QDEvaluator::*)(double& value, int& type);

Result Evaluate(const wchar_t* text, const XmlDocument* formulas = nullptr,
                Evaluation evaluation = &QDEvaluator::Evaluate) {
  QDEvaluator formula(text);
  EXPECT_GE(formula.AnalizeExpression(), 0);
  formula.SetFormules(formulas);
  Result result;
  int type = 0;
  result.code = (formula.*evaluation)(result.value, type);
  for (const QDToken& token : *formula.GetUndefinedTokens()) {
    (result.undefined += token.GetValue()) += L' ';
  }
  return result;
}

TEST(QDPolaca, UsesNamedFormulas) {
  const Formulas formulas = {{L"price", L"0.25"},         {L"cost", L"price*100"},
                             {L"broken", L"2+"},          {L"root", L"sqrt(-1)"},
                             {L"half", L"lost/2"},        {L"hours", L"hoursinperiod"},
                             {L"round_trip", L"there+1"}, {L"there", L"back"},
                             {L"back", L"round_trip"},    {L"gone", L"[Nowhere.VI1]"}};
  const double none = kNoFormulaValue;
  struct {
    const wchar_t* text;
    int code;
    double value;
    const wchar_t* undefined = L"";
  } cases[] = {
      {L"cost+price", 0, 25.25},
      {L"broken", 43, none},
      {L"1+root", 17, none},
      {L"x+x+1", 40, 3, L"x "},
      {L"half+1", 40, 2, L"lost half "},
      {L"gone+1", 1, 2, L"gone "},
      {L"gone+price", 1, 1.25, L"gone "},
      {L"hours+price", 62, 1.25},
      {L"x+hours+price", 40, 2.25, L"x "},
      {L"gone+hours", 1, 2, L"gone "},
      {L"sqrt(-1)+x", 40, none, L"x "},
      {L"sqrt(-1)+price", 17, none},
      {L"1/(x-1)", 40, none, L"x "},
      {L"round_trip", 43, none},
  };
  for (const auto& c : cases) {
    const Result result = Evaluate(c.text, &formulas.document);
    EXPECT_EQ(result.code, c.code) << WideToUtf8(c.text);
    EXPECT_EQ(result.value, c.value) << WideToUtf8(c.text);
    EXPECT_EQ(result.undefined, c.undefined) << WideToUtf8(c.text);
  }
  const Result alone = Evaluate(L"x+1");
  EXPECT_EQ(alone.code, 40);
  EXPECT_EQ(alone.value, 2);
}

TEST(QDPolaca, EndsFormulasThatGrowWithoutEnd) {
  Formulas formulas = {};
  const auto add = [&formulas](const std::wstring& name, const std::wstring& text) {
    XmlNode* node = formulas.document.Root()->NewChild(L"formule");
    node->SetValue(L"name", name.c_str());
    node->SetValue(L"text", text.c_str());
  };
  for (int i = 0; i < 2000; ++i) add(Format(L"long%d", i), Format(L"long%d+1", i + 1));
  for (int i = 0; i < 60; ++i) add(Format(L"wide%d", i), Format(L"wide%d+wide%d", i + 1, i + 1));
  add(L"long2000", L"1");
  add(L"wide60", L"1");
  EXPECT_EQ(Evaluate(L"long1600", &formulas.document).value, 401);
  EXPECT_EQ(Evaluate(L"long0", &formulas.document).code, 43);
  // Each uses the next one twice: one by one this would take years.
  EXPECT_EQ(Evaluate(L"wide0", &formulas.document).value, std::pow(2, 60));
}

class Meter : public StoredDriver {
 public:
  Meter() : StoredDriver(L"Meter", {{L"VI1"}, {L"VI2"}, {L"AE"}}) {
    Variable(0)->SetFlags(kFlagScreen | kFlagReport);
    Variable(1)->SetFlags(kFlagScreen);
    Variable(2)->SetFlags(kFlagReport);
    Variable(0)->SetValue(230);
    Variable(2)->SetValue(7);
  }
};

TEST(QDPolaca, ReadsDevices) {
  QDMeridaneSetup setup;
  const Meter meter;
  struct {
    const wchar_t* text;
    int flags;
    int code;
    double value;
  } cases[] = {
      {L"[Meter.VI1]*2", -1, 0, 460},
      {L"[Meter.VI1]+[Meter.AE]", kFlagReport, 0, 237},
      {L"[Meter.VI1]+[Meter.AE]", kFlagScreen, 1, kNoFormulaValue},
      {L"[Meter.VI2]", -1, 62, 1},  // has no value
      {L"[Meter.VI2]+[Meter.VI1]", -1, 62, 231},
      {L"[Meter.VI2]+x", -1, 40, 2},
      {L"[Meter.VI3]", -1, 1, kNoFormulaValue},
      {L"[Nowhere.VI1]+1", -1, 1, kNoFormulaValue},
      {L"[VI1]", -1, 1, kNoFormulaValue},
  };
  for (const auto& c : cases) {
    QDEvaluator formula(c.text);
    formula.SetFlags(c.flags);
    EXPECT_EQ(formula.AnalizeExpression(), 0);
    double value = 0;
    int type = 0;
    EXPECT_EQ(formula.Evaluate(value, type), c.code) << WideToUtf8(c.text);
    EXPECT_EQ(value, c.value) << WideToUtf8(c.text);
  }
  EXPECT_FALSE(meter.Locked());
}

TEST(QDPolaca, ComputesOnlyTheBranchThatIsChosen) {
  QDMeridaneSetup setup;
  const Meter meter;
  const Formulas formulas = {{L"mean", L"100/([Meter.AE]-7)"}, {L"loop", L"loop"}};
  struct {
    const wchar_t* text;
    int code;
    double value;
  } cases[] = {
      {L"if([Meter.AE]!=7,100/([Meter.AE]-7),5)", 0, 5},
      {L"if([Meter.AE]==7,5,log([Meter.AE]-7))+1", 0, 6},
      {L"if([Meter.AE]==7,100/([Meter.AE]-7),5)", 10, kNoFormulaValue},
      {L"if([Meter.AE]!=7,mean,5)", 0, 5},
      {L"if([Meter.AE]==7,mean,5)", 10, kNoFormulaValue},
      {L"if([Meter.AE]!=7,if([Meter.AE]>0,1/0,2),if([Meter.AE]>0,3,1/0))*2", 0, 6},
      // A variable that is first asked for in the other branch.
      {L"if([Meter.AE]!=7,[Meter.VI1],1)+[Meter.VI1]", 0, 231},
      {L"if([Meter.AE]!=7,[Meter.VI1],[Meter.VI1]+1)", 0, 231},
      // One without a value, and what can never be computed.
      {L"if([Meter.AE]!=7,[Meter.VI2],5)", 0, 5},
      {L"if([Meter.AE]==7,[Meter.VI2],5)", 62, 1},
      {L"if([Meter.AE]!=7,[Nowhere.VI1],5)", 1, kNoFormulaValue},
      {L"if([Meter.AE]!=7,x,5)", 40, 5},
      {L"if([Meter.AE]!=7,loop,5)", 43, kNoFormulaValue},
      {L"if([Meter.AE]!=7,1+(1>0),5)", 3, kNoFormulaValue},
  };
  for (const auto& c : cases) {
    const Result result = Evaluate(c.text, &formulas.document, &QDEvaluator::Check);
    EXPECT_EQ(result.code, c.code) << WideToUtf8(c.text);
    EXPECT_EQ(result.value, c.value) << WideToUtf8(c.text);
  }
}

TEST(QDPolaca, IsDecidedWhereNoMissingValueCanChangeIt) {
  QDMeridaneSetup setup;
  const Meter meter;  // VI1 is 230, AE 7, and VI2 has no value
  const Formulas formulas = {{L"warmest", L"max([Meter.VI1],[Meter.VI2])"}, {L"loop", L"loop"}};
  struct {
    const wchar_t* text;
    int check;  // the code for who has written it
    std::optional<double> value;
  } cases[] = {
      {L"[Meter.VI1]>5 || [Meter.VI2]>5", 62, 1},
      {L"[Meter.VI2]>5 || [Meter.VI1]>5", 62, 1},
      {L"[Meter.VI2]>5 || [Meter.VI1]<5", 62, {}},
      {L"[Meter.VI2]>5 && [Meter.VI1]<5", 62, 0},
      {L"[Meter.VI2]>5 && [Meter.VI1]>5", 62, {}},
      {L"!([Meter.VI2]>5 && [Meter.VI1]<5)", 62, 1},
      {L"([Meter.VI2]>5)==([Meter.VI1]>5)", 62, {}},
      {L"max([Meter.VI1],[Meter.VI2])>5", 62, 1},
      {L"max([Meter.VI1],[Meter.VI2])>=230", 62, 1},
      {L"max([Meter.VI1],[Meter.VI2])>230", 62, {}},
      {L"max([Meter.VI1],[Meter.VI2])<230", 62, 0},
      {L"max([Meter.VI1],[Meter.VI2])==5", 62, 0},
      {L"max([Meter.VI1],[Meter.VI2])!=5", 62, 1},
      {L"min([Meter.VI1],[Meter.VI2])<=230", 62, 1},
      {L"-max([Meter.VI1],[Meter.VI2])/10+3<0", 62, 1},
      {L"abs(max([Meter.VI1],[Meter.VI2]))>5", 62, {}},
      {L"max([Meter.VI1],[Meter.VI2])*[Meter.VI2]>5", 62, {}},
      {L"max([Meter.VI1],[Meter.VI2])", 62, {}},
      {L"if([Meter.AE]==7,[Meter.VI1],[Meter.VI2])", 0, 230},
      {L"if([Meter.VI2]>5,3,4)>2", 62, 1},
      {L"if([Meter.VI2]>5,3,4)>3", 62, {}},
      {L"[Meter.AE]==7 || 100/([Meter.AE]-7)>5", 10, 1},
      {L"[Meter.VI1]>5 || [Nowhere.VI1]>5", 1, 1},
      {L"[Meter.VI1]>5 || hoursinperiod>5", 62, 1},
      {L"[Meter.VI1]>5 || loop>5", 43, 1},
      {L"warmest>5", 62, 1},
      {L"warmest>500", 62, {}},
      {L"[Meter.VI1]>5 || 1 && 1", 61, {}},
  };
  for (const auto& c : cases) {
    const Result checked = Evaluate(c.text, &formulas.document, &QDEvaluator::Check);
    EXPECT_EQ(checked.code, c.check) << WideToUtf8(c.text);
    const Result result = Evaluate(c.text, &formulas.document);
    EXPECT_EQ(result.code, c.value ? 0 : c.check) << WideToUtf8(c.text);
    EXPECT_EQ(result.value, c.value.value_or(checked.value)) << WideToUtf8(c.text);
  }
}

TEST(QDPolaca, ReadsRecords) {
  QDMeridaneSetup setup;
  const Meter meter;
  QDLoggerInfo info;
  info.AddVariable(L"Meter.VI2");
  info.AddVariable(L"Meter.VI1");
  QDLoggerData data;
  data.Setup(info);
  QDLoggerData::CDataRecord record = data.NewRecord(QDDateTime(2024, 1, 1, 0, 0, 0, 0, 0));
  record.SetValue(1, 100);

  QDEvaluator formula;
  const auto evaluate = [&](const wchar_t* text, const QDLoggerInfo* places) {
    formula.Set(text);
    formula.AnalizeExpression();
    formula.SetRecordData(&record, places);
    double value = 0;
    int type = 0;
    const int code = formula.Evaluate(value, type);
    return std::pair(code, value);
  };
  EXPECT_EQ(evaluate(L"[Meter.VI1]*2", &info), std::pair(0, 200.0));
  EXPECT_EQ(evaluate(L"[Meter.VI2]", &info), std::pair(1, kNoFormulaValue)) << "not in the record";
  EXPECT_EQ(evaluate(L"[Meter.AE]+1", &info), std::pair(62, 2.0)) << "not asked for";
  EXPECT_EQ(evaluate(L"[Meter.VI1]+1", nullptr), std::pair(62, 2.0));
  QDValueComplex flicker;
  flicker.SetValue(1.5);
  QDValue marked;
  marked.SetComplex(flicker);
  record.SetValue(1, marked);
  EXPECT_EQ(evaluate(L"[Meter.VI1]*2", &info), std::pair(0, 3.0)) << "a number with marks";
  info.EnableVariablesDefaultValue(true);
  EXPECT_EQ(evaluate(L"[Meter.VI2]+1", &info), std::pair(0, 1.0));
  formula.SetRecordData(nullptr, nullptr);
  double value = 0;
  int type = 0;
  formula.Set(L"[Meter.VI1]");
  formula.AnalizeExpression();
  EXPECT_EQ(formula.Evaluate(value, type), 0);
  EXPECT_EQ(value, 230);
}

}  // namespace
