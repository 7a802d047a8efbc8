#include "driversupport/formulas/evaluator.h"

#include <cmath>
#include <numbers>

#include "lng/texts.h"
#include "testing/temporary_root.h"
#include "tools/texts/string_table.h"

namespace {

struct Result {
  int code = 0;
  double value = 0;
  int type = -1;
};

Result Evaluate(QDEvaluator& formula) {
  Result result;
  result.code = formula.Evaluate(result.value, result.type);
  return result;
}

Result Evaluate(const wchar_t* text) {
  QDEvaluator formula(text);
  EXPECT_GE(formula.AnalizeExpression(), 0) << WideToUtf8(text);
  return Evaluate(formula);
}

TEST(QDEvaluator, TellsNumbersConditionsAndSyntaxErrors) {
  struct {
    const wchar_t* text;
    int type;
    int position;  // where the check ends
  } cases[] = {
      {L"2+3", 0, 3},       {L"-2", 0, 2},
      {L"+2", 0, 2},        {L"pi", 0, 2},
      {L"pi()", 0, 4},      {L"a>b && c<d", 1, 10},
      {L"!(x==1)", 1, 7},   {L"if(a>b,max(1,2),-3)", 0, 19},
      {L"2--3", -1, 1},     {L"2- -3", 0, 5},
      {L"", -1, 0},         {L"2 3", -1, 2},
      {L"a b", -1, 2},      {L"2+", -1, 2},
      {L"(2", -1, 2},       {L"2)", -1, 1},
      {L"()", -1, 1},       {L"sqrt 2", -1, 5},
      {L"sqrt(2", -1, 6},   {L"max(1)", -1, 5},
      {L"sin(1,2)", -1, 5}, {L"if(a,1)", -1, 6},
      {L"pi(1)", -1, 3},    {L"a && !b", -1, 5},
      {L"3^- -2", -1, 4},   {L"2 pi", -1, 2},
      {L"2+$", -1, 2},
  };
  for (const auto& c : cases) {
    QDEvaluator formula(c.text);
    EXPECT_EQ(formula.AnalizeExpression(), c.type) << WideToUtf8(c.text);
    EXPECT_EQ(formula.ErrorPosition(), c.position) << WideToUtf8(c.text);
    EXPECT_EQ(formula.AnalizeExpression(), c.type) << "again";
  }
}

TEST(QDEvaluator, RefusesTariffFiltersWhereTheyAreNotAllowed) {
  struct {
    const wchar_t* text;
    int allowed, refused;
  } cases[] = {{L"[Meter.VI1]", 0, 0}, {L"2*[Day.XDCT@Peak:Meter.AE]", 0, -1}, {L"[VI1]", 0, -1}};
  for (const auto& c : cases) {
    QDEvaluator formula(c.text);
    EXPECT_EQ(formula.AnalizeExpression(), c.allowed);
    formula.EnableDiscriminators(false);
    EXPECT_EQ(formula.AnalizeExpression(), c.refused);
  }
}

TEST(QDEvaluator, BearsNestingWithoutEnd) {
  const auto nested = [](int depth, const wchar_t* open, const wchar_t* close) {
    std::wstring text;
    for (int i = 0; i < depth; ++i) text += open;
    text += L"2";
    for (int i = 0; i < depth; ++i) text += close;
    return text;
  };
  EXPECT_EQ(Evaluate(nested(400, L"(", L")").c_str()).value, 2);
  QDEvaluator deep(nested(1'000'000, L"(", L")").c_str());
  EXPECT_EQ(deep.AnalizeExpression(), -1);
  QDEvaluator signs(nested(1'000'000, L"2^-", L"").c_str());
  EXPECT_EQ(signs.AnalizeExpression(), -1);
  QDEvaluator long_sum(nested(100'000, L"", L"+2").c_str());
  EXPECT_EQ(long_sum.AnalizeExpression(), 0);
  EXPECT_EQ(Evaluate(long_sum).value, 200'002);
}

TEST(QDEvaluator, TellsWhatAFormulaUses) {
  QDEvaluator formula(L"b+[M.VI1]*a-[M.VI2]/[M.VI1]+b");
  ASSERT_EQ(formula.AnalizeExpression(), 0);
  std::vector<QDToken> variables;
  formula.GetDeviceVariables(variables);
  std::wstring used;
  for (const QDToken& variable : variables) (used += variable.GetValue()) += L' ';
  std::vector<QDWString> names;
  EXPECT_TRUE(formula.GetFormules(&names));
  for (const QDWString& name : names) (used += name) += L' ';
  EXPECT_EQ(used, L"M.VI1 M.VI2 M.VI1 b a ");
  EXPECT_FALSE(formula.IsOnlyOneDeviceVariable());
  QDEvaluator one(L"[M.VI1]");
  one.AnalizeExpression();
  EXPECT_TRUE(one.IsOnlyOneDeviceVariable());
}

TEST(QDEvaluator, Computes) {
  struct {
    const wchar_t* text;
    double value;
    int type = 0;
  } cases[] = {
      {L"2+3*4", 14},
      {L"10/4", 2.5},
      {L"(2+3)*4-1", 19},
      {L"7-3-2", 2},
      {L"2^3^2", 64},
      {L"-2^2", 4},
      {L"2^-1", 0.5},
      {L"- -2", 2},
      {L"2*-3", -6},
      {L"-(-2)", 2},
      {L"sqrt(16)", 4},
      {L"log(e)", 1},
      {L"log10(1000)", 3},
      {L"exp(0)", 1},
      {L"sin(pi/2)", 1},
      {L"cos(0)", 1},
      {L"tan(pi/4)", 1},
      {L"asin(1)", std::numbers::pi / 2},
      {L"acos(-1)", std::numbers::pi},
      {L"atan(1)", std::numbers::pi / 4},
      {L"atan2(1,-1)", 3 * std::numbers::pi / 4},
      {L"pi", std::numbers::pi},
      {L"e()", std::numbers::e},
      {L"round(2.5)", 2},
      {L"round(-2.5)", -2},
      {L"round(-2.6)", -3},
      {L"round(3000000000.7)", 3000000001},
      {L"trunc(-2.6)", -2},
      {L"trunc(3000000000.7)", 3000000000},
      {L"mod(7,3)", 1},
      {L"mod(-7,3)", -1},
      {L"mod(7.9,2.5)", 1},
      {L"mod(-2147483648,-1)", 0},
      {L"mod(3000000000,7)", 4},
      {L"max(2,3)-min(2,3)", 1},
      {L"abs(-2.5)", 2.5},
      {L"if(1>0,5,6)", 5},
      {L"if(1<0,5,6)", 6},
      {L"if(1>0,max(1,2),3)+min(4,5)*2", 10},
      {L"3>2", 1, 1},
      {L"3<2", 0, 1},
      {L"2<=2", 1, 1},
      {L"2>=3", 0, 1},
      {L"2==2", 1, 1},
      {L"2!=2", 0, 1},
      {L"(3>2)==(1>0)", 1, 1},
      {L"(3>2)!=(1>0)", 0, 1},
      {L"1<2 && 2<1", 0, 1},
      {L"1<2 || 2<1", 1, 1},
      {L"!(2>1)", 0, 1},
      {L"1+1==2 && 2*2>3", 1, 1},
  };
  for (const auto& c : cases) {
    const Result result = Evaluate(c.text);
    EXPECT_EQ(result.code, 0) << WideToUtf8(c.text);
    EXPECT_NEAR(result.value, c.value, 1e-12) << WideToUtf8(c.text);
    EXPECT_EQ(result.type, c.type) << WideToUtf8(c.text);
  }
  for (const wchar_t* endless : {L"exp(1000)", L"1e400", L"1e400-1e400", L"second+1e400"}) {
    EXPECT_EQ(Evaluate(endless).code, 81) << WideToUtf8(endless);
    EXPECT_EQ(Evaluate(endless).value, kNoFormulaValue) << WideToUtf8(endless);
  }
  for (const wchar_t* zero : {L"round(-0.4)", L"trunc(-0.4)", L"mod(-4,2)"}) {
    EXPECT_FALSE(std::signbit(Evaluate(zero).value)) << WideToUtf8(zero);
  }
}

// The same formulas with an operand that only the evaluation knows.
TEST(QDEvaluator, ComputesTheSameOfWhatChanges) {
  QDEvaluator formula;
  const QDDateTime from(2024, 1, 1, 0, 0, 0, 0, 0);
  struct {
    const wchar_t* text;
    double value;
  } cases[] = {{L"hoursinperiod+1-0.5", 2.5},
               {L"(hoursinperiod*6-2)/4", 2.5},
               {L"1-hoursinperiod*3/(hoursinperiod+1)", -1},
               {L"if(hoursinperiod>1,hoursinperiod,9)^3", 8},
               {L"max(1,hoursinperiod)*max(hoursinperiod,7)", 14},
               {L"3+if(hoursinperiod>1,5,7)+1", 9},
               {L"if(hoursinperiod<1,5,7)*2+if(1>2,hoursinperiod,hoursinperiod+1)", 17}};
  for (const auto& c : cases) {
    formula.Set(c.text);
    ASSERT_EQ(formula.AnalizeExpression(), 0);
    formula.SetPeriod(from, from + QDDateTimeSpan(0, 2, 0, 0, 0, 0));
    const Result result = Evaluate(formula);
    EXPECT_EQ(result.code, 0);
    EXPECT_EQ(result.value, c.value) << WideToUtf8(c.text);
  }
  formula.Set(L"1/(hoursinperiod-2)");
  formula.AnalizeExpression();
  EXPECT_EQ(Evaluate(formula).code, 10);
}

TEST(QDEvaluator, KnowsTheClock) {
  std::wstring shown;
  QDDateTime now;
  do {  // again when the second ends meanwhile
    now = QDDateTime::LTC();
    shown.clear();
    for (const wchar_t* field :
         {L"year", L"month", L"day", L"hour", L"minute", L"second", L"dayofweek"}) {
      AppendFormat(shown, L"%.0f ", Evaluate(field).value);
    }
  } while (now != QDDateTime::LTC());
  EXPECT_EQ(shown, Format(L"%d %d %d %d %d %d %d ", now.Year(), now.Month(), now.Day(), now.Hour(),
                          now.Minute(), now.Second(), now.DayOfWeek() - 1));
  for (int i = 0; i < 100; ++i) {
    const double random = Evaluate(L"rand").value;
    EXPECT_GE(random, 0);
    EXPECT_LT(random, 1);
    EXPECT_EQ(random * 32768, std::trunc(random * 32768));
  }
}

TEST(QDEvaluator, KnowsItsPeriod) {
  const QDDateTime from(2024, 1, 31, 22, 30, 15, 0, 0);
  const QDDateTime to(2024, 3, 1, 23, 45, 10, 0, 0);
  const QDDateTime begin = from.UTC2LTC(), end = to.UTC2LTC();
  struct {
    const wchar_t* text;
    double value;
  } cases[] = {
      {L"secondsinperiod", 30 * 86400 + 3600 + 14 * 60 + 55},
      {L"minutesinperiod", 30 * 1440 + 74},
      {L"hoursinperiod", 721},
      {L"daysinperiod", 30},
      {L"beginsecond", 15},
      {L"beginminute", 1.0 * begin.Minute()},
      {L"beginhour", 1.0 * begin.Hour()},
      {L"beginday", 1.0 * begin.Day()},
      {L"beginmonth", 1.0 * begin.Month()},
      {L"beginyear", 2024},
      {L"endsecond", 10},
      {L"endminute", 1.0 * end.Minute()},
      {L"endhour", 1.0 * end.Hour()},
      {L"endday", 1.0 * end.Day()},
      {L"endmonth", 3},
      {L"endyear", 2024},
  };
  for (const auto& c : cases) {
    QDEvaluator formula(c.text);
    formula.AnalizeExpression();
    Result result = Evaluate(formula);
    EXPECT_EQ(result.code, 62) << "without a period";
    EXPECT_EQ(result.value, 1);
    formula.SetPeriod(from, to);
    result = Evaluate(formula);
    EXPECT_EQ(result.code, 0);
    EXPECT_EQ(result.value, c.value) << WideToUtf8(c.text);
  }
}

// The computer's time zone is read once, so another program tries them.
TEST(QDEvaluatorDeathTest, CountsTheDaysThatAChangeOfClockLiesIn) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto show_days = [] {
    setenv("TZ", "Europe/Madrid", 1);
    const struct {
      QDDateTime from, to;  // in UTC
    } periods[] = {
        {{2026, 10, 19, 0, 0, 0, 0, 0}, {2026, 10, 26, 0, 0, 0, 0, 0}},  // days of UTC
        {{2026, 10, 25, 0, 0, 0, 0, 0}, {2026, 10, 26, 0, 0, 0, 0, 0}},
        {{2026, 10, 18, 22, 0, 0, 0, 0}, {2026, 10, 25, 23, 0, 0, 0, 0}},  // days of Madrid
        {{2026, 3, 28, 23, 0, 0, 0, 0}, {2026, 3, 29, 22, 0, 0, 0, 0}},
    };
    for (const auto& period : periods) {
      QDEvaluator formula(L"daysinperiod");
      formula.AnalizeExpression();
      formula.SetPeriod(period.from, period.to);
      std::cerr << Evaluate(formula).value << ' ';
    }
    std::exit(0);
  };
  EXPECT_EXIT(show_days(), testing::ExitedWithCode(0), "7 1 7 1 ");
}

TEST(QDEvaluator, TellsWhatAnOperationCannotTake) {
  struct {
    const wchar_t* text;
    int code;
  } cases[] = {
      {L"(1>0)+1", 3},        {L"1-(1>0)", 5},        {L"(1>0)*1", 7},       {L"1/(1>0)", 9},
      {L"1/0", 10},           {L"1/(2-2)", 10},       {L"(1>0)^2", 12},      {L"-(1>0)", 14},
      {L"sqrt(1>0)", 16},     {L"sqrt(-1)", 17},      {L"(0-4)^0.5!=7", 17}, {L"log(1>0)", 19},
      {L"log(0)", 20},        {L"log10(-1)", 20},     {L"exp(1>0)", 22},     {L"sin(1>0)", 24},
      {L"cos(1>0)", 26},      {L"tan(1>0)", 28},      {L"asin(1>0)", 30},    {L"asin(2)", 31},
      {L"acos(1>0)", 33},     {L"acos(-1.5)", 34},    {L"atan(1>0)", 36},    {L"log10(1>0)", 38},
      {L"!(1+1)", 45},        {L"(1>0)<1", 47},       {L"(1>0)>1", 49},      {L"(1>0)<=1", 51},
      {L"(1>0)>=1", 53},      {L"3==(1>0)", 55},      {L"3!=(1>0)", 57},     {L"1 && 1", 59},
      {L"1 || (1>0)", 61},    {L"atan2(1,1>0)", 64},  {L"round(1>0)", 66},   {L"trunc(1>0)", 68},
      {L"if(1>0,1>0,1)", 70}, {L"if(1>0,1,1>0)", 70}, {L"if(1,5,6)", 71},    {L"mod(1,1>0)", 73},
      {L"mod(5,0)", 74},      {L"mod(5,0.5)", 74},    {L"max(1>0,1)", 76},   {L"min(1,1>0)", 78},
      {L"abs(1>0)", 80},      {L"2+1/0*(1>0)", 10},
  };
  for (const auto& c : cases) {
    const Result result = Evaluate(c.text);
    EXPECT_EQ(result.code, c.code) << WideToUtf8(c.text);
    EXPECT_EQ(result.value, kNoFormulaValue) << WideToUtf8(c.text);
    EXPECT_EQ(result.type, -1) << WideToUtf8(c.text);
  }
}

// The check lets no such formula pass; tokens may come from elsewhere.
TEST(QDPolaca, TellsMissingOperands) {
  struct {
    int type;
    int code;
  } cases[] = {
      {kTokenAdd, 2},           {kTokenSubtract, 4}, {kTokenMultiply, 6},  {kTokenDivide, 8},
      {kTokenPower, 11},        {kTokenNegate, 13},  {kTokenSqrt, 15},     {kTokenLog, 18},
      {kTokenExp, 21},          {kTokenSin, 23},     {kTokenCos, 25},      {kTokenTan, 27},
      {kTokenAsin, 29},         {kTokenAcos, 32},    {kTokenAtan, 35},     {kTokenLog10, 37},
      {kTokenNot, 44},          {kTokenLess, 46},    {kTokenGreater, 48},  {kTokenLessEqual, 50},
      {kTokenGreaterEqual, 52}, {kTokenEqual, 54},   {kTokenNotEqual, 56}, {kTokenAnd, 58},
      {kTokenOr, 60},           {kTokenAtan2, 63},   {kTokenRound, 65},    {kTokenTrunc, 67},
      {kTokenIf, 69},           {kTokenMod, 72},     {kTokenMax, 75},      {kTokenMin, 77},
      {kTokenAbs, 79},          {kTokenOpen, 41},    {kTokenInvalid, 41},
  };
  for (const auto& c : cases) {
    QDPolaca formula;
    for (const int type : {c.type, int{kTokenEnd}}) {
      QDToken token;
      token.Set(L"", 0, type, kNoOperand);
      formula.AddToken(token);
    }
    double value = 0;
    int type = -1;
    EXPECT_EQ(formula.Evaluate(value, type), c.code) << c.type;
  }
}

// Each error code's text, as its number in the language tables.
TEST(QDEvaluator, ExplainsItsErrorCodes) {
  const TemporaryRoot root;
  std::map<uint16_t, std::string> texts;
  for (int id = 32000; id < 35000; ++id) texts[static_cast<uint16_t>(id)] = std::to_string(id);
  root.Write(L"C:\\texts.stc", MakeTable(texts));
  ASSERT_TRUE(SetQDLoadStringTableFile(L"C:\\texts.stc"));
  const auto text = [](int code) {
    QDWString text;
    EXPECT_TRUE(QDEvaluator::ErrorMsg(code, text));
    return ReadInt(text);
  };
  for (int code = 1; code <= 61; ++code) EXPECT_EQ(text(code), 32555 + code);
  constexpr int kOthers[] = {32740, 32741, 32742, 33934, 33936, 33935, 33937, 33958, 33959, 33961,
                             34196, 34197, 34501, 34198, 34199, 34200, 34201, 34202, 34203};
  for (int code = 62; code <= 80; ++code) EXPECT_EQ(text(code), kOthers[code - 62]);
  for (const int unknown : {0, 82, -1, 1'000'000}) EXPECT_EQ(text(unknown), 32617);
}

TEST(QDEvaluator, FindsFormulasThatNeedThemselves) {
  struct {
    std::vector<QDWString> names, texts;
    int count, result;
  } cases[] = {
      {{L"A", L"B"}, {L"B+1", L"A+1"}, -1, 1},
      {{L"A"}, {L"A"}, -1, 1},
      {{L"A"}, {L"C+1"}, -1, 2},
      {{L"A"}, {L"A+"}, -1, 3},
      {{L"A", L"B"}, {L"B", L"2"}, -1, 0},
      {{L"A", L"B", L"C", L"D"}, {L"B+C", L"D", L"D", L"1"}, -1, 0},
      {{L"A", L"B"}, {L"2", L"B"}, 1, 0},
      {{}, {}, -1, 2},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(QDEvaluator::CheckBucles(c.names, c.texts, c.count), c.result);
  }
  // Each uses the next one twice: following every way would take years.
  std::vector<QDWString> names, texts;
  for (int i = 0; i < 60; ++i) {
    names.push_back((L"f" + std::to_wstring(i)).c_str());
    texts.push_back(i == 59 ? L"1" : Format(L"f%d+f%d", i + 1, i + 1).c_str());
  }
  EXPECT_EQ(QDEvaluator::CheckBucles(names, texts), 0);
}

}  // namespace
