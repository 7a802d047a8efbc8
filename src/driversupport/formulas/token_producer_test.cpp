#include "driversupport/formulas/token_producer.h"

#include <gtest/gtest.h>

#include "platform/system/text/text.h"

namespace {

// "21 Meter 1.VI1@1": type, text or number, and place of each token.
std::string Tokens(const wchar_t* text) {
  QDTokenProducer producer(text);
  QDToken token;
  std::string tokens;
  do {
    producer.GetToken(token);
    if (!tokens.empty()) tokens += "; ";
    AppendFormat(tokens, "%d ", token.GetType());
    if (token.GetType() == kTokenNumber) AppendFormat(tokens, "%.4f", token.GetDoubleValue());
    AppendFormat(tokens, "%s@%d", WideToUtf8(token.GetValue().View()), token.GetPosition());
  } while (token.GetType() > kTokenEnd);
  return tokens;
}

TEST(QDTokenProducer, CutsFormulas) {
  struct {
    const wchar_t* text;
    const char* tokens;
  } cases[] = {
      {L"", "0 @0"},
      {L"  2.5e-3", "1 0.0025@2; 0 @8"},
      {L".5 5. 5.e2 1.5E+2", "1 0.5000@0; 1 5.0000@3; 1 500.0000@6; 1 150.0000@11; 0 @17"},
      {L".", "-2 @0"},
      {L".e3", "-2 @0"},
      {L"1e", "-2 @0"},
      {L"1e+", "-2 @0"},
      {L"1.5E", "-2 @0"},
      {L"[Meter 1.VI1]+1", "21 Meter 1.VI1@1; 3 +@13; 1 1.0000@14; 0 @15"},
      {L"[M[1].VI1]/[M[2].V[a]]", "21 M[1].VI1@1; 6 /@10; 21 M[2].V[a]@12; 0 @22"},
      {L"[M[1.VI1]+[A.B]", "21 M[1.VI1@1; 3 +@9; 21 A.B@11; 0 @15"},
      {L"[]", "-2 @0"},
      {L"2*[abc", "1 2.0000@0; 5 *@1; -2 @2"},
      {L"sqrt Sqrt log10 x_1", "11 sqrt@0; 2 Sqrt@5; 20 log10@10; 2 x_1@16; 0 @19"},
      {L"a<=b a<b", "2 a@0; 24 <=@1; 2 b@3; 2 a@5; 22 <@6; 2 b@7; 0 @8"},
      {L">=> ==!=!", "25 >=@0; 23 >@2; 26 ==@4; 27 !=@6; 30 !@8; 0 @9"},
      {L"&& || ,()^/*", "28 &&@0; 29 ||@3; 32 ,@6; 9 (@7; 10 )@8; 7 ^@9; 6 /@10; 5 *@11; 0 @12"},
      {L"+++--+---", "33 ++@0; 34 +-@2; 35 -+@4; 36 --@6; 4 -@8; 0 @9"},
      {L"a=b", "2 a@0; -2 @1"},
      {L"|", "-2 @0"},
      {L"2\t", "1 2.0000@0; -2 @1"},
  };
  for (const auto& c : cases) EXPECT_EQ(Tokens(c.text), c.tokens) << WideToUtf8(c.text);
}

TEST(QDTokenProducer, ReadsThePointWhateverTheUsersNumbers) {
  const UserDecimalSign comma(L',');
  EXPECT_EQ(Tokens(L"2.5,3"), "1 2.5000@0; 32 ,@3; 1 3.0000@4; 0 @5");
}

TEST(QDTokenProducer, GoesOnBehindAWrongSign) {
  QDTokenProducer producer(L"=b\t");
  QDToken token;
  producer.GetToken(token);
  producer.GetToken(token);
  EXPECT_STREQ(token.GetValue(), L"b");
  for (int i = 0; i < 2; ++i) {
    producer.GetToken(token);
    EXPECT_EQ(token.GetType(), kTokenInvalid);
    EXPECT_EQ(token.GetPosition(), 2);
  }
  producer.Set(L"a=c");
  producer.GetToken(token);
  EXPECT_STREQ(token.GetValue(), L"c") << "reads on where it stood";
}

TEST(QDTokenProducer, OffersTheFunctionsInTheirOrder) {
  constexpr wchar_t kNames[] =
      L"sqrt log exp sin cos tan asin acos atan atan2 log10 pi e second minute hour day month year "
      L"round trunc if mod max min abs rand secondsinperiod minutesinperiod hoursinperiod "
      L"daysinperiod beginsecond beginminute beginhour beginday beginmonth beginyear endsecond "
      L"endminute endhour endday endmonth endyear dayofweek ";
  QDTokenProducer producer;
  std::wstring names;
  for (int i = 0; i < producer.NumberOfFunctions(); ++i) {
    QDWString name;
    producer.GetFunction(i, name);
    (names += name) += L' ';
  }
  EXPECT_EQ(producer.NumberOfFunctions(), 44);
  EXPECT_EQ(names, kNames);
  EXPECT_EQ(producer.GetFunctionId(9), kTokenAtan2);
  EXPECT_EQ(producer.GetFunctionId(43), kTokenDayOfWeek);

  QDWString untouched = L"as it was";
  for (const int none : {-1, 44}) {
    producer.GetFunction(none, untouched);
    EXPECT_EQ(producer.GetFunctionId(none), kTokenInvalid);
  }
  EXPECT_STREQ(untouched, L"as it was");
  producer.Clear();
  EXPECT_EQ(producer.NumberOfFunctions(), 0);
}

}  // namespace
