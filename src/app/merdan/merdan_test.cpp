// The program from outside: the real process on the smallest installation, asked with curl.
#include <gtest/gtest.h>

#include <regex>

#include "testing/installed_program.h"

namespace {

constexpr char kValues[] = "/services/user/values.xml?var=Meter1.VI1?var=Plc1.T1";

class Merdan : public testing::Test {
 protected:
  Merdan() : program(std::filesystem::path(MERIDANE_SOURCES) / "samples/smallest", MERIDANE_TREE) {}

  // Asks until the answer holds the text; the last answer.
  std::string AskFor(const std::string& text, const std::string& path,
                     const std::string& options = "-gi --raw") {
    std::string answer;
    for (int i = 0; i < 4000; ++i) {  // a record comes every half minute
      answer = program.Ask(path, options);
      if (answer.find(text) != std::string::npos) break;
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return answer;
  }

  // Dates differ from run to run.
  static std::string WithoutDates(const std::string& answer) {
    static const std::regex date("Date:\\w{3}, \\d+ \\w{3} \\d{4} \\d+:\\d+:\\d+ GMT");
    static const std::regex time("<dateTime>\\d{14}<");
    return std::regex_replace(std::regex_replace(answer, date, "Date:now"), time, "<dateTime>now<");
  }

  InstalledProgram program;
};

const std::string kHead =
    "HTTP/1.1 200 OK\r\nServer: Meridane v2.7.2a\r\nConnection: keep-alive\r\nDate:now\r\n"
    "Transfer-Encoding: chunked\r\n";
const std::string kXml = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>";

TEST_F(Merdan, ServesTheValuesAndRecordsOfItsDevices) {
  ASSERT_TRUE(program.StartPlant());
  program.Start("RELOAD");
  EXPECT_EQ(WithoutDates(AskFor(
                "230.000000</value></variable><variable><id>Plc1.T1</id><value>21.5", kValues)),
            kHead + "Cache-control: no-cache\r\nPragma: no-cache\r\n\r\nC6\r\n" + kXml +
                "<values><variable><id>Meter1.VI1</id><value>230.000000</value></variable>"
                "<variable><id>Plc1.T1</id><value>21.500000</value></variable></values>"
                "\r\n0\r\n\r\n");

  const std::string record =
      "<record><dateTime>now</dateTime><field><id>Meter1.VI1</id><value>230.000000</value></field>"
      "<field><id>Plc1.T1</id><value>21.500000</value></field></record>";
  const std::time_t now = std::time(nullptr);
  char today[9];
  std::strftime(today, sizeof today, "%d%m%Y", std::gmtime(&now));
  const std::string dates = std::string("begin=") + today + "?end=" + today;
  const std::string answer = WithoutDates(
      AskFor("</value></field><field>",
             "/services/user/records.xml?" + dates + "?var=Meter1.VI1?var=Plc1.T1?period=FILE"));
  EXPECT_TRUE(answer.starts_with(kHead + "\r\n")) << answer;
  EXPECT_NE(answer.find(kXml + "<recordGroup><period>30</period>"), std::string::npos) << answer;
  EXPECT_NE(answer.find(record), std::string::npos) << answer;
}

TEST_F(Merdan, GivesUsersWhatIsTheirs) {
  program.Replace(InstalledProgram::kConfiguration, "<Authentication>F<", "<Authentication>T<");
  ASSERT_TRUE(program.StartPlant());
  program.Start("RELOAD");
  const std::string ana = "-g --digest -u ana:pw -w '%{http_code}'";
  const std::string mine = "/services/user/values.xml?var=Meter1.VI1";
  const std::string not_mine = "/services/user/values.xml?var=Plc1.T1";
  EXPECT_EQ(AskFor("230.000000", mine, ana),
            kXml +
                "<values><variable><id>Meter1.VI1</id><value>230.000000</value></variable>"
                "</values>200");
  EXPECT_EQ(program.Ask(not_mine, ana),
            "<HTML>Acess to resource Plc1 not granted to user 'ana'.</HTML>\n401");
  for (const std::string& path : {mine, not_mine}) {
    EXPECT_EQ(program.Ask(path, "-g -o /dev/null -w '%{http_code}'"), "401");
  }
}

TEST_F(Merdan, RunsOnceAndSurvivesItsEnd) {
  const pid_t first = program.Start();  // with its splash
  AskFor("HTTP", "/");
  for (const int failed_write : {SIGPIPE, SIGXFSZ}) kill(first, failed_write);
  const pid_t second = program.Start();
  EXPECT_EQ(WaitForEnd(second), 0);
  EXPECT_EQ(kill(first, 0), 0);
  EXPECT_NE(program.Read("root/user.reg").find("HWindow"), std::string::npos);

  // The next one takes over once the first has gone, even by force.
  const pid_t waiting = program.Start("RELOAD");
  kill(first, SIGKILL);
  EXPECT_EQ(WaitForEnd(first), SIGKILL);
  EXPECT_NE(AskFor("HTTP", "/"), "");
  EXPECT_EQ(kill(waiting, 0), 0);

  EXPECT_EQ(program.End(SIGTERM), 0);
  EXPECT_EQ(program.Ask("/"), "");
  EXPECT_EQ(program.Read("root/user.reg").find("HWindow"), std::string::npos);
}

// The alarm comes once, and ends when the coil that it closes has been read back as closed.
TEST_F(Merdan, ActsOnAnAlarmWithNobodyLoggedInAndKeepsItOverAKill) {
  const std::string folder = "root/drive_c/ProgramData/Halvorn/Meridane/";
  const auto force = [](const char* value) {
    return std::string("<force><variable>[Plc1.Out]</variable><value>") + value +
           "</value></force>";
  };
  program.Write(
      folder + "Cfg/default.xeve",
      "<main><events><event><id>00000001-0000-0000-0000-000000000000</id><name>Full</name>"
      "<condition>[Plc1.T1]&gt;20 &amp;&amp; [R$EVE_Full.CACT]==0</condition>"
      "<conditionStop>[Plc1.Out]==1</conditionStop><annotation>%n tank</annotation>"
      "<notify>T</notify><record>T</record><actions><activate>" +
          force("1") + "</activate><deactivate>" + force("0") +
          "</deactivate></actions></event></events></main>");
  program.Replace(InstalledProgram::kConfiguration, "</variables>",
                  "<variable><id>Out</id><name>Out</name><type>BINARY</type><wr>READ_WRITE</wr>"
                  "<initAddress>5</initAddress><registers>1</registers></variable></variables>");
  program.Replace(InstalledProgram::kConfiguration, "<Authentication>F", "<Authentication>T");
  program.Replace(folder + "Cfg/Security.xcfg", "<Id>2</Id>",
                  "<Id>3</Id></Resource><Resource><Type>Event</Type><Id>Notified</Id>");
  program.Replace("plant.txt", "input 0 is 215", "coil 5 is 0\ninput 0 is 215");
  ASSERT_TRUE(program.StartPlant());
  program.Start("RELOAD");
  const std::string ana = "-g --digest -u ana:pw";
  const std::string listed = AskFor("<disableDateTime>", "/services/events/notified.xml", ana);
  ASSERT_NE(listed.find("<disableDateTime>"), listed.npos) << listed;
  EXPECT_NE(AskFor(">0.0", "/services/user/values.xml?var=Plc1.Out", ana).find(">0.0"),
            listed.npos);
  program.End(SIGKILL);

  // The kind, the id and the text of the first record.
  const std::string reader = R"(
import glob, struct, sys, uuid
path = sorted(glob.glob(sys.argv[1] + "/**/Full *.suc", recursive=True))[0]
record, texts = open(path, "rb").read()[14:40], open(path[:-3] + "dat", "rb").read()
time, id, kind, place, check = struct.unpack(">I16sBIB", record)
assert sum(record) % 256 == 255
print(kind, str(uuid.UUID(bytes=id)).upper(), texts[place + 2:].split(bytes(1))[0].decode()))";
  EXPECT_EQ(RunCommand("/usr/bin/python3 -c '" + reader + "' " + program.Path("root").string()),
            "1 " + listed.substr(listed.find("<id>") + 4, 36) + " Full tank\n");
}

TEST_F(Merdan, EndsWithAMessageWhenItCannotStart) {
  const char* const texts = "lng/Merdan.en.stc";
  std::filesystem::copy_file(std::filesystem::path(MERIDANE_TREE) / texts, program.Path(texts),
                             std::filesystem::copy_options::overwrite_existing);
  std::filesystem::rename(program.Path("root"), program.Path("away"));
  program.Write("root", "a file where the folder should be");
  EXPECT_NE(WaitForEnd(program.Start("RELOAD")), 0);
  EXPECT_NE(program.Read("output").find("cannot be used: Not a directory."), std::string::npos);

  std::filesystem::remove(program.Path(texts));
  EXPECT_NE(WaitForEnd(program.Start()), 0);
  EXPECT_NE(program.Read("output").find("No language file (stc) found."), std::string::npos);
}

TEST_F(Merdan, LeavesAReportOfACrash) {
  program.Start("RELOAD");
  AskFor("HTTP", "/");
  EXPECT_EQ(WEXITSTATUS(program.End(SIGSEGV)), 1);
  EXPECT_NE(program.Read("output").find("Critical Error: Access Violation"), std::string::npos);
  EXPECT_NE(program.Read("root/drive_c/Merdan.dmp").find("libmeridane_app.so"), std::string::npos);
}

}  // namespace
