// The real program with those that ask it from outside: a second copy of it, and a DDE client.
#include <gtest/gtest.h>

#include "driversupport/history/virtual_file.h"
#include "testing/dde_client.h"
#include "testing/installed_program.h"
#include "tools/dates/date_text.h"

namespace {

const std::string kFolder = "root/drive_c/ProgramData/Halvorn/Meridane/";

struct Installation : InstalledProgram {
  Installation()
      : InstalledProgram(std::filesystem::path(MERIDANE_SOURCES) / "samples/smallest",
                         MERIDANE_TREE) {
    Replace(kConfiguration, "<Authentication>F", "<Authentication>T");
  }
  // "ana" may read and force these devices.
  void Allow(std::initializer_list<const char*> ids) const {
    std::string rights;
    for (const char* id : ids) {
      for (const char* type : {"Device", "DeviceForce"}) {
        AppendFormat(rights, "<Resource><Type>%s</Type><Id>%s</Id></Resource>", type, id);
      }
    }
    Replace(kFolder + "Cfg/Security.xcfg", "<Resources>", "<Resources>" + rights);
  }
  std::string AskAsAna(const std::string& path, const std::string& more = "") const {
    return Ask("/services/user/" + path, "-g --anyauth -u ana:pw " + more);
  }
  bool Says(const std::string& path, const std::string& text) const {
    const auto says = [&] { return AskAsAna(path).find(text) != std::string::npos; };
    return WaitFor(says);
  }
  // A record with one value, of the code 1.
  void Store(const char* device, const QDDateTime& date, double value) const {
    const std::wstring path =
        StoredPath(Path(Format("%sData/%04d/%02d/%s %02d-%04d.std", kFolder, date.Year(),
                               date.Month(), device, date.Month(), date.Year()))
                       .string());
    QDVirtualFile::CNewFileTemplate header(L"1.0");
    header.AddHeaderVariable(60);
    header.AddHeaderVariable(Utf8ToWide(device).c_str());
    QDVirtualFile file;
    ASSERT_TRUE(OpenToAdd(file, path.c_str(),
                          [&] { return QDVirtualFile::Create(path.c_str(), header); }) &&
                file.NewRecord());
    file.SetDateRecord(date.OleDateTime());
    file.SetValue(1, value);
    ASSERT_TRUE(file.Update());
  }
};

std::string RemoteDevice(const char* name, int port, const char* password) {
  return Format(
      "<Device><Driver>MERDAN</Driver><Id>%s</Id><Name>%s</Name><Address>127.0.0.1</Address>"
      "<Socket>%d</Socket><User>ana</User><Password>%s</Password><variables>"
      "<variable><id>T</id><idMerdan>Plc1.T1</idMerdan><wr>READ</wr><save>T</save>"
      "<varCode>1</varCode><hasScada>T</hasScada><hasReport>T</hasReport><hasGSTD>T</hasGSTD>"
      "</variable><variable><id>O</id><idMerdan>Plc1.Out</idMerdan><wr>READ_WRITE</wr>"
      "<hasScada>T</hasScada><hasForced>T</hasForced></variable></variables></Device>",
      name, name, port, password);
}

TEST(TwoInstallations, TheSecondShowsForcesAndStoresWhatTheFirstHas) {
  Installation first, second;
  first.Allow({"3"});
  first.Replace(first.kConfiguration, "</variables>",
                "<variable><id>Out</id><name>Out</name><type>BINARY</type><wr>READ_WRITE</wr>"
                "<initAddress>5</initAddress><registers>1</registers></variable></variables>");
  first.Replace("plant.txt", "input 0 is 215", "coil 5 is 0\ninput 0 is 215");
  second.Allow({"Far", "Refused"});
  second.Replace(second.kConfiguration, "</CommSystem>",
                 RemoteDevice("Far", first.http_port, "pw") +
                     RemoteDevice("Refused", first.http_port, "wrong") + "</CommSystem>");

  // The second one has been away for more than a day.
  const QDDateTimeSpan minute(0, 0, 1, 0, 0, 0), hour(0, 1, 0, 0, 0, 0);
  QDDateTime begin = QDDateTime::UTC() - QDDateTimeSpan(0, 30, 0, 0, 0, 0);
  begin.AdjustToPeriod(hour);
  second.Store("Far", begin, 0);
  QDDateTime date = begin;
  std::string records;
  for (int i = 0; i < 28; ++i, date += hour) {
    first.Store("Plc1", date + minute, i);  // at the end of its period
    AppendFormat(records,
                 "<record><dateTime>%s</dateTime><field><id>Far.T</id><value>%d.000000</value>"
                 "</field></record>",
                 DateText(date), i);
  }
  ASSERT_TRUE(first.StartPlant());
  first.Start("RELOAD");
  second.Start("RELOAD");

  EXPECT_TRUE(second.Says("values.xml?var=Far.T", ">21.5"));
  EXPECT_TRUE(second.Says("values.xml?var=Refused.STATUS", ">34.0"));
  second.AskAsAna("forceVariables.xml?id=Far",
                  "-X PUT -d '<forceVariables><forceVar><forceName>Far.O</forceName>"
                  "<forceValue>1</forceValue></forceVar></forceVariables>'");
  EXPECT_TRUE(first.Says("values.xml?var=Plc1.Out", ">1.0"));
  EXPECT_TRUE(second.Says("values.xml?var=Far.O", ">1.0"));
  const std::string history =
      "records.xml?var=Far.T?period=FILE?begin=" + DateText(begin) + "?end=" + DateText(date);
  EXPECT_TRUE(second.Says(history, "</period>" + records + "</recordGroup>"))
      << second.AskAsAna(history);
  EXPECT_EQ(second.End(SIGTERM), 0);
}

TEST(DdeClient, FollowsAValueOfTheProgram) {
  Installation program;
  ASSERT_TRUE(program.StartPlant());
  program.Start("RELOAD");
  ASSERT_TRUE(program.Says("values.xml?var=Meter1.VI1", ">230.0"));
  setenv("MERIDANE_ROOT", program.Path("root").c_str(), 1);
  DdeClient client;
  ASSERT_TRUE(client.Connect(L"RNSTDValues", L"Plc1") && client.Ask(XTYP_ADVSTART, L"t1"));
  EXPECT_TRUE(WaitFor([&] {
    const std::optional<DdeMessage> message = client.TakeData();
    return message && message->data.starts_with("21.5\r\n");
  }));
  EXPECT_EQ(program.End(SIGTERM), 0);
}

}  // namespace
