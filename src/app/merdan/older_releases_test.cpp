// The real process, started on what older releases have left.
#include "migration/old_installations_testing.h"
#include "testing/installed_program.h"
#include "testing/wait_for.h"

using namespace old_installations;

namespace {

class OlderRelease : public testing::Test {
 protected:
  OlderRelease() {
    setenv("MERIDANE_ROOT", program.Path("root").c_str(), 1);
    SetCurrentFolder(StoredPath(program.Path("bin").string()).c_str());
    setup.SetCfgPath(L"C:\\ProgramData\\Halvorn\\Meridane\\Cfg\\");
    setup.SetDataPath(L"C:\\ProgramData\\Halvorn\\Meridane\\Data\\");
    XmlDocument sample;
    sample.Load(Cfg(L"default.xcfg").c_str());
    link_port = WideToUtf8(sample.Value(L"CommSystem/Device/Socket").View());
    for (const wchar_t* name : {L"default.xcfg", L"Security.xcfg"}) DeleteFileW(Cfg(name).c_str());
  }
  ~OlderRelease() override { SetCurrentFolder(L"Z:\\"); }

  // Whether ana comes to see the text in the answer.
  testing::AssertionResult Shows(const std::string& service, const std::string& text) {
    std::string answer;
    const bool shown = WaitFor([&] {
      answer = program.Ask("/services/" + service, "-g --compressed --digest -u ana:secret");
      return answer.find(text) != std::string::npos;
    });
    return testing::AssertionResult(shown) << answer << program.Read("root/drive_c/log.txt");
  }
  static std::string Energy(const std::string& device) {
    return "user/records.xml?begin=01032009?end=03032009?period=ALL?var=" + device + ".AE";
  }

  InstalledProgram program{std::filesystem::path(MERIDANE_SOURCES) / "samples/smallest",
                           MERIDANE_TREE};
  QDMeridaneSetup setup;
  std::string link_port;
  const std::string http_port = std::to_string(program.http_port);
};

TEST_F(OlderRelease, InBracesGoesOnWithAllThatItHad) {
  PutBraceInstallation(link_port, http_port);
  ASSERT_TRUE(program.StartPlant());
  program.Start("RELOAD");
  ASSERT_TRUE(Shows("user/values.xml?var=Meter1.VI1", "<value>230.0"));
  EXPECT_EQ(
      program.Ask("/services/user/values.xml?var=Meter1.VI1", "-o /dev/null -w '%{http_code}'"),
      "401");
  EXPECT_TRUE(Shows("scadas/scadaLayout.xml?id=Main", "<imageId>Hall</imageId>"));
  EXPECT_TRUE(Shows("scadas/scadaState.xml?id=Main", ">230"));
  EXPECT_TRUE(Shows(Energy("Meter1"), "<value>2.0"));
  EXPECT_TRUE(Shows("events/logger.xml?begin=30122008?end=02012009",
                    "<dateTime>31122008120000</dateTime><disabledDelay>86400<"));
}

TEST_F(OlderRelease, OfVersion25FollowsItsNewNames) {
  Put25Installation(link_port, http_port);
  std::string meters_file, moved;
  ASSERT_TRUE(ReadFileBytes(L"C:\\Own\\Bill 03-2009.std", meters_file));
  ASSERT_TRUE(program.StartPlant());
  program.Start("RELOAD");
  ASSERT_TRUE(Shows("user/values.xml?var=Line_1.VI1", "<value>230.0"));
  EXPECT_TRUE(Shows("user/values.xml?var=R$CAL_Sum_A.Twice", "<value>460.0"));
  EXPECT_TRUE(Shows("scadas/scadaState.xml?id=Hall", ">690"));
  EXPECT_TRUE(Shows(Energy("Line_1"), "<value>2.0"));
  EXPECT_TRUE(Shows(Energy("Bill"), "<value>2.0"));
  EXPECT_TRUE(ReadFileBytes(L"C:\\Own\\2009\\03\\Bill 03-2009.std", moved));
  EXPECT_EQ(moved, meters_file);
}

TEST_F(OlderRelease, ThatCannotBeConvertedEndsTheStartWithAMessage) {
  Put25Installation(link_port, http_port);
  Put(L"C:\\Own\\2009", "in the way of the year's folder");
  std::filesystem::copy(std::filesystem::path(MERIDANE_TREE) / "lng/Merdan.en.stc",
                        program.Path("lng/Merdan.en.stc"),
                        std::filesystem::copy_options::overwrite_existing);
  const std::string before = program.Read(InstalledProgram::kConfiguration);
  program.Start("RELOAD");
  EXPECT_TRUE(WaitFor([&] {
    return program.Read("output").find("C:\\Own\\2009\\03\\Bill") != std::string::npos;
  })) << program.Read("output");
  EXPECT_EQ(program.Read(InstalledProgram::kConfiguration), before);
}

}  // namespace
