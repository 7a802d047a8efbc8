#include "tools/texts/string_table.h"

#include <gtest/gtest.h>

#include <cstdio>

#include "testing/processes.h"
#include "testing/temporary_root.h"
#include "tools/texts/languages.h"

namespace {

constexpr wchar_t kPath[] = L"C:\\plant\\lng\\Merdan.en.stc";

// Writes a table from the published format alone, so that we read what shares no code with us.
// Arguments: number, text, number, text...
constexpr char kScript[] = R"(
use strict;
binmode STDOUT;
my ($records, $texts) = ("", "");
my $start = 2 + 8 * (@ARGV / 2) + 2;
while (my ($id, $text) = splice(@ARGV, 0, 2)) {
  $records .= pack("n N n", $id, $start + length $texts, length $text);
  $texts .= $text;
}
my $head = pack("n", length($records) / 8) . $records;

my $crc = 0xFFFF;  # CRC-16/MODBUS, low byte first
for my $byte (unpack "C*", $head) {
  $crc ^= $byte;
  $crc = $crc & 1 ? ($crc >> 1) ^ 0xA001 : $crc >> 1 for 1 .. 8;
}
print $head, pack("v", $crc), $texts;
)";

std::string Table(const TemporaryRoot& root) {
  root.Write(L"C:\\table.pl", kScript);
  const std::string command =
      "perl " + NativePath(L"C:\\table.pl") + " 5 one 9 '' 12 'dos \xC3\xA9'";
  int status = -1;
  const std::string table = RunCommand(command, &status);
  EXPECT_EQ(status, 0);
  return table;
}

TEST(StringTable, GivesTheTextsOfItsNumbers) {
  const TemporaryRoot root;
  root.Write(kPath, Table(root));
  QDStringTableFile table;
  ASSERT_TRUE(table.SetFile(kPath));
  QDWString wide = L"default";
  for (const uint32_t missing : {4u, 6u, 13u, 65541u}) {
    EXPECT_FALSE(table.LoadString(wide, missing));
    EXPECT_STREQ(wide, L"default");
  }
  EXPECT_TRUE(table.LoadString(wide, 12));
  EXPECT_STREQ(wide, L"dos \xE9");
  EXPECT_TRUE(table.LoadString(wide, 9));
  EXPECT_STREQ(wide, L"");
  QDString narrow;
  EXPECT_TRUE(table.LoadString(narrow, 12));
  EXPECT_STREQ(narrow, "dos \xC3\xA9");
  ASSERT_EQ(table.Size(), 3);
  EXPECT_EQ(table[0].text, "one");
}

TEST(StringTable, RefusesADamagedFile) {
  const TemporaryRoot root;
  const std::string whole = Table(root);
  QDStringTableFile table;
  EXPECT_FALSE(table.SetFile(kPath));
  for (size_t at = 0; at < 28; ++at) {  // all but the texts
    std::string damaged = whole;
    damaged[at] = static_cast<char>(damaged[at] ^ 0x10);
    root.Write(kPath, damaged);
    EXPECT_FALSE(table.SetFile(kPath)) << at;
    EXPECT_EQ(table.Size(), 0);
  }
  // A text that the file has lost is missing; the others stay.
  root.Write(kPath, whole.substr(0, 34));
  ASSERT_TRUE(table.SetFile(kPath));
  QDString text;
  EXPECT_TRUE(table.LoadString(text, 5));
  EXPECT_FALSE(table.LoadString(text, 12));

  root.Write(kPath, std::string(2, '\0'));
  EXPECT_TRUE(table.SetFile(kPath));
  EXPECT_FALSE(table.LoadString(text, 5));
}

TEST(StringTable, ServesTheWholeProgram) {
  const TemporaryRoot root;
  root.Write(kPath, Table(root));
  ASSERT_TRUE(SetQDLoadStringTableFile(kPath));
  QDWString text = L"default";
  EXPECT_STREQ(QDLoadString(6, text), L"default");
  EXPECT_STREQ(QDLoadString(5, text), L"one");
  EXPECT_STREQ(QDLoadString(6), L"");
  EXPECT_FALSE(SetQDLoadStringTableFile(L"C:\\none.stc"));
  EXPECT_STREQ(QDLoadString(5), L"");
}

TEST(Languages, AreKnownByNumberAndCode) {
  EXPECT_STREQ(Win32LanguageIdToLanguageCode(0x0C0A), "es");
  EXPECT_STREQ(Win32LanguageIdToLanguageName(0x0C0A), "Espa\xC3\xB1ol");
  EXPECT_STREQ(Win32LanguageIdToLanguageCode(0x0412), "??");
  EXPECT_STREQ(Win32LanguageIdToLanguageCode(26), "hr");
  EXPECT_EQ(Win32LanguageCodeToLanguageId("en-GB"), 9);
  EXPECT_EQ(Win32LanguageCodeToLanguageId("SR"), 26);
  EXPECT_EQ(Win32LanguageCodeToLanguageId("xx"), -1);
  EXPECT_EQ(Win32LanguageCodeToLanguageId("e"), -1);
}

}  // namespace
