#include "tools/identifiers.h"

#include <gtest/gtest.h>

#include "tools/guid.h"
#include "tools/hex.h"
#include "tools/stored_password.h"

TEST(Guid, TravelsAsText) {
  const GUID guid = {0x12345678, 0x9ABC, 0xDEF0, {1, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF}};
  EXPECT_STREQ(guidtow(guid), L"12345678-9ABC-DEF0-0123-456789ABCDEF");
  EXPECT_STREQ(guidtoc(guid), "12345678-9ABC-DEF0-0123-456789ABCDEF");
  EXPECT_EQ(wtoguid(L"12345678-9abc-def0-0123-456789abcdef more"), guid);
  for (const wchar_t* other :
       {L"{12345678-9ABC-DEF0-0123-456789ABCDEF}", L"123456789ABC-DEF0-0123-456789ABCDEF",
        L"12345678-9ABC-DEF0-0123-456789ABCDEF0", L"12345678-9ABC", L""}) {
    EXPECT_EQ(wtoguid(other), GUID{}) << other;
  }
}

TEST(Identifiers, NumbersGrowEvenWithinASecond) {
  uint32_t last = GetNewId();
  for (int i = 0; i < 1000; ++i) {
    const uint32_t id = GetNewId();
    EXPECT_GT(id, last);
    last = id;
  }
}

TEST(Identifiers, NamesMustServeAsFileNames) {
  const struct {
    const wchar_t* name;
    bool valid, valid_with_spaces;
  } cases[] = {{L"Line 1", false, true}, {L"Meter_\xE9-2", true, true}, {L"Meter.1", false, false},
               {L" A", false, false},    {L"A ", false, false},         {L"com3", false, false},
               {L"COM0", true, true},    {L"COM10", true, true},        {L"nul", false, false},
               {L"a/b", false, false},   {L"\xBFQ", false, false},      {L"", false, false}};
  for (const auto& c : cases) {
    EXPECT_EQ(IsValidId(c.name, false), c.valid) << c.name;
    EXPECT_EQ(IsValidId(c.name, true), c.valid_with_spaces) << c.name;
  }
  for (const wchar_t* paired : {L"M[1]", L"M [1[a]][]"}) {
    EXPECT_TRUE(IsValidVariablePart(paired, true)) << paired;
  }
  for (const wchar_t* unpaired : {L"M[1", L"M]1[", L"M 1]", L"M/1"}) {
    EXPECT_FALSE(IsValidVariablePart(unpaired, true)) << unpaired;
  }
  const wchar_t* mended[][2] = {{L"a/b:c", L"a_b_c"}, {L"lpt2", L"L_P_T_2"}, {L"con", L"C_O_N"}};
  for (const auto& c : mended) {
    QDWString name = c[0];
    EXPECT_TRUE(NormalizeId(name));
    EXPECT_STREQ(name, c[1]);
  }
}

TEST(Identifiers, TextIdsHaveFiveDigitsAtLeast) {
  EXPECT_STREQ(StringId2String(436), "IDS_00436");
  QDWString wide;
  EXPECT_STREQ(StringId2String(123456, wide), L"IDS_123456");
}

TEST(Hex, WritesAndReadsDigitFields) {
  wchar_t out[9];
  LtoH(out, 0x1A2B);
  EXPECT_STREQ(out, L"00001A2B");
  EXPECT_EQ(HtoL(L"00FF", 4), 255);
  EXPECT_EQ(HtoL("FFFFFFFE", 8), -2);
  EXPECT_EQ(HtoL(L"F", 8), 15);  // ends early
  EXPECT_EQ(DtoL("0042", 4), 42);
  EXPECT_EQ(HtoB("F07"), 0xF0);
}

TEST(StoredPassword, ComesBackWhateverItsCharacters) {
  for (const wchar_t* password : {L"secret", L"ma\xF1\x61na \x20AC", L""}) {
    QDWString text = password;
    EXPECT_TRUE(EncodePassword(text));
    EXPECT_EQ(text.Find(L"secret"), -1);
    EXPECT_TRUE(DecodePassword(text));
    EXPECT_STREQ(text, password);
  }
  // Two digits a character, by the value that existing configurations were written with.
  QDWString stored = L"29";
  EXPECT_TRUE(DecodePassword(stored));
  EXPECT_STREQ(stored, L"s");
  for (const wchar_t* other : {L"292", L"plain", L"2g"}) {
    stored = other;
    EXPECT_FALSE(DecodePassword(stored));
    EXPECT_STREQ(stored, other);
  }
}
