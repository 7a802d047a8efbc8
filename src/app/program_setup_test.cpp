#include "app/program_setup.h"

#include <gtest/gtest.h>

#include "platform/system/storage/registry.h"
#include "platform/ui/testing/script.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

namespace {

constexpr std::string_view kEmptyTable("\0\0", 2);

std::string SetupFile(const char* base) {
  return std::string("<main>") + base +
         "<Drivers><Driver><Id>Arvel</Id><Name>Arvel</Name></Driver>"
         "<Driver><Id>COM_RS</Id><Name></Name></Driver></Drivers></main>";
}

TEST(ProgramSetup, IsReadFromTheProgramsFolderOrTheOneAbove) {
  TemporaryRoot root;
  root.Write(L"C:\\plant\\program.xcfg",
             SetupFile("<Base><SplashBmp>above.bmp</SplashBmp></Base>"));
  {
    QDMeridaneSetup setup;
    EXPECT_TRUE(InitProgramSetup());
    EXPECT_EQ(setup.SplashBmpName(), L"above.bmp");
    EXPECT_EQ(setup.ClientIconName(), L"ClientIco.bmp");
    EXPECT_TRUE(setup.IsDriverEnabled(L"Arvel"));
    EXPECT_FALSE(setup.IsDriverEnabled(L"COM_RS"));
    EXPECT_EQ(setup.CfgPath(), L"C:\\ProgramData\\Halvorn\\Meridane\\Cfg\\");
    EXPECT_EQ(_waccess(setup.ImagesPath(), 0), 0);
    EXPECT_FALSE(setup.HasParking());
  }
  root.Write(L"program.xcfg", SetupFile("<Base><ProgramCode>Oxbel Scada</ProgramCode></Base>"));
  QDMeridaneSetup setup;
  InitProgramSetup();
  EXPECT_EQ(setup.SplashBmpName(), L"Merdan.bmp");
  EXPECT_TRUE(setup.HasParking());
}

TEST(ProgramSetup, KeepsTheDefaultsWithoutAUsableFile) {
  TemporaryRoot root;
  for (const std::string& file : {std::string(), SetupFile("")}) {
    if (!file.empty()) root.Write(L"program.xcfg", file);
    QDMeridaneSetup setup;
    EXPECT_FALSE(InitProgramSetup());
    EXPECT_EQ(setup.CfgPath(), L"..\\Cfg\\");
    EXPECT_FALSE(setup.IsDriverEnabled(L"Arvel"));
  }
}

TEST(ProgramSetup, IsConvertedOnceFromTheOldFile) {
  TemporaryRoot root;
  root.Write(L"program.cfg", "ASCII\r\nBase { SplashBmp = \"old.bmp\" }");
  QDMeridaneSetup setup;
  InitProgramSetup();
  EXPECT_EQ(setup.SplashBmpName(), L"old.bmp");
  EXPECT_NE(root.Read(L"program.xcfg").find("<SplashBmp>old.bmp</SplashBmp>"), std::string::npos);
}

TEST(Language, IsTheUsersElseTheSystemsElseEnglishOrSpanish) {
  TemporaryRoot root;
  QDMeridaneSetup setup;
  const RegistryKey key(HKEY_CURRENT_USER, setup.RegisterKey().View());
  ui::Script script;
  script.OnMessage(L"No language file (stc) found.");
  EXPECT_FALSE(InitLanguage());
  const struct {
    const wchar_t* new_table;
    const wchar_t* chosen;
    const wchar_t* language;
  } cases[] = {
      {L"C:\\plant\\lng\\Merdan.es.stc", L"de", L"es"},
      {L"C:\\plant\\lng\\Merdan.en.stc", L"de", L"en"},
      {L"C:\\plant\\lng\\Merdan.de.stc", L"de", L"de"},
      {L"C:\\plant\\lng\\Merdan.fr.stc", L"a code of more than thirty-one characters", L"en"},
      {L"C:\\plant\\lng\\Merdan.it.stc", L"", L"en"},
  };
  setenv("LANG", "C", 1);
  for (const auto& c : cases) {
    root.Write(c.new_table, kEmptyTable);
    key.WriteString(L"Language", c.chosen);
    EXPECT_TRUE(InitLanguage());
    EXPECT_EQ(setup.CurrentLanguage(), c.language);
  }
}

}  // namespace
