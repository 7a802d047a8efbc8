#pragma once

#include <gtest/gtest.h>

#include "driversupport/history/std_file.h"
#include "migration/old_event_file.h"
#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "tools/base64.h"
#include "tools/guid.h"
#include "tools/paths.h"

// What old releases left. The current folder is the program's, and QDMeridaneSetup knows the
// others.
namespace old_installations {

inline void Put(const std::wstring& path, std::string_view bytes) {
  CreateDirectoryW(path.c_str());
  EXPECT_TRUE(ReplaceFile(path.c_str(), bytes)) << WideToUtf8(path);
}
inline std::wstring Cfg(const std::wstring& name) {
  return QDMeridaneSetup::Get().CfgPath().Text() + name;
}
inline std::wstring Data(const std::wstring& name) {
  return QDMeridaneSetup::Get().DataPath().Text() + name;
}

// A file in braces, written here with single quotes.
inline std::string Braces(std::string text) {
  std::ranges::replace(text, '\'', '"');
  return "ASCII\r\n" + text;
}

// A BMP of 40 x 20 pixels: white, with a black box from (8, 4) to (27, 11).
inline std::string BoxPicture() {
  constexpr int kWidth = 40, kHeight = 20, kHeader = 54;
  std::string file(kHeader, '\0');
  file.replace(0, 2, "BM");
  const std::pair<int, int> fields[] = {{10, kHeader}, {14, 40}, {18, kWidth},
                                        {22, kHeight}, {26, 1},  {28, 24}};
  for (const auto& [at, value] : fields) file[at] = static_cast<char>(value);
  for (int y = kHeight; y-- > 0;) {
    for (int x = 0; x < kWidth; ++x) {
      file.append(3, x >= 8 && x <= 27 && y >= 4 && y <= 11 ? '\0' : '\xFF');
    }
  }
  return file;
}
inline std::string BoxPictureText() {
  const std::string picture = BoxPicture();
  QDString text;
  EncodeBase64(text, picture.data(), static_cast<int>(picture.size()));
  return text.Text();
}

struct AlarmRecord {
  uint32_t key, seconds, alarm;
  uint8_t state;
};
inline std::string AlarmLog(std::initializer_list<AlarmRecord> records) {
  std::string file = std::string("ALARMv1.00") + '\0';
  for (const AlarmRecord& record : records) {
    for (const uint32_t number : {record.key, record.seconds, record.alarm}) {
      for (const int shift : {24, 16, 8, 0}) file += static_cast<char>(number >> shift);
    }
    file += static_cast<char>(record.state);
  }
  return file;
}

inline std::string EventFile(std::initializer_list<old_event_file::Record> records) {
  std::string file = std::string("EVENTv2.00") + '\0';
  for (const auto& record : records) record.AppendTo(file);
  return file;
}
// Its texts stand at 11 and at 18; the second is in the code page of old releases.
inline const std::string kAnnotations("ANNOTATIONS\0\5high\0\0\3\xE1rd", 23);
constexpr wchar_t kEventId[] = L"0A0B0C0D-1111-2222-3333-444444444444";

// Two quarters of an hour from noon of 2 March 2009, in which an energy grows from 5 to 7 kWh.
inline void PutHistory(const std::wstring& path, const char* tag, uint16_t code) {
  StdFileTemplate header(tag, "Alpha", 1);
  header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, 900);
  header.AddRecordVariable(kStdDouble, code);
  QDStdFile file;
  ASSERT_TRUE(QDStdFile::Create(path.c_str(), header) && file.Open(path.c_str(), false));
  for (int i = 0; i < 2; ++i) {
    ASSERT_TRUE(file.NewRecord());
    file.SetValue(0, QDDateTime(2009, 3, 2, 12, 15 * i, 0, 0, 0).OleDateTime());
    file.SetValue(1, 5 + 2 * i);
    ASSERT_TRUE(file.Update());
  }
}
constexpr uint16_t kArvelEnergy = 2072, kMorvathEnergy = 890;

constexpr char kTariff[] =
    "Info { Description='Two rates' }"
    "HourTypes { H { Name='Peak' Color='FF' } H { Name='Low' } H { Name='Peak' } }"
    "DayTypes { D { Name='A' Color='C0' Slot { Name='Gone' } Slot { Name='Peak' From='08:00' "
    "To='22:00' } } D { Name='B' } }"
    "Calendar { Y { Year='2009' Month2='' Month3='A,,B,X,A,' Note='A' } }";

constexpr char kBraceScreen[] =
    "Screen { Image { File='pictures/Hall.bmp' Width='30' } Controls {"
    "C { Type='LABEL' Left='100' Top='40' Width='80' Height='20' Var='Meter1.VI1' Decimal='2' "
    "Align='RIGHT' Style='Big' }"
    "C { Type='ACTION' Action { ShowScreen { Name='Main' } } }"
    "C { Type='ACTION' Action { ForceVariables { Vars { V { Name='Plc.O1' Value='1' } } } } }"
    "C { Type='ACTION' Action { ShowValues { Device='Meter1' } } }"
    "C { Type='ACTION' Action { ShowLogger { Vars { V { Name='Meter1.AE' } } } } }"
    "C { Type='ACTION' Action { ShowAlarms { AlarmGroup='7' } } }"
    "C { Type='ACTION' }"
    "C { Type='FLOODFILL' X='10' Y='6' Colors { C { RGB='FF8000' Expression { Type='VALUE' "
    "Value='1' } } } }"
    "C { Type='BITMAP' Width='4' Bitmaps { B { File='pictures/Hall.bmp' Expression { "
    "Type='VALUE' Value='1' } } } } } }";

// A user "ana", an analyser with history, an alarm with its log, a tariff and a screen.
inline void PutBraceInstallation(const std::string& link_port, const std::string& http_port) {
  Put(L"..\\cfg\\Default.cfg",
      Braces("CommSystem { Connections { C { Name='Link' Type='ModbusTCP' Address='127.0.0.1' "
             "Socket='" +
             link_port +
             "' } }"
             "Devices { D { Id='Meter1' Driver='Arvel' Connection='Link' StNum='1' "
             "STDPath='..\\\\data' } } }"
             "AlarmGroups { AlarmGroup { Id='7' Name='Mains' } }"
             "Alarms { Alarm { Id='1A' ShortText='Over/under' LongText='Look' SaveEvent='T' "
             "Delay='5' AlarmGroupId='7' Expression { Type='GT' Expressions { E { Type='VARIABLE' "
             "Variable='Meter1.VI1' } E { Type='VALUE' Value='250' } } } } }"
             "Preferences { HTTP { Authenticated='T' Port='" +
             http_port + "' } }"));
  Put(L"..\\cfg\\security.cfg",
      Braces("Security { Profiles { Profile { Name='All' Resources {"
             "Resource { Type='Device' Name='Meter1' } Resource { Type='Screen' Name='Main' }"
             "Resource { Type='Alarm' Name='Historic' } Resource { Type='Alarm' Name='View' } } } }"
             "Users { User { Name='ana' Password='secret' Profiles { P { Name='All' } } } } }"));
  Put(L"..\\cfg\\Tarifs\\Day.trf", Braces(kTariff));
  Put(L"..\\cfg\\scada\\default.apl",
      Braces("Screens { StartScreen='Main' S { File='Main.scr' } S { File='Gone.scr' } }"
             "Styles { S { File='Big.sty' } }"));
  Put(L"..\\cfg\\scada\\Big.sty", Braces("Style { Italic='T' Bold='T' Red='255' Green='128' }"));
  Put(L"..\\cfg\\scada\\Main.scr", Braces(kBraceScreen));
  Put(L"..\\cfg\\scada\\pictures\\Hall.bmp", BoxPicture());
  PutHistory(L"..\\DATA\\Meter1 03-2009.std", "DrvArvel", kArvelEnergy);
  // It comes at noon of 31 December and goes a day later.
  Put(L"..\\DATA\\Alarms 12-2008.alm", AlarmLog({{9, 30 * 86400 + 43200, 26, 2}}));
  Put(L"..\\DATA\\Alarms 01-2009.alm", AlarmLog({{9, 43200, 26, 1}}));
}

// An analyser "Line.1" with history, a virtual device "Sum/A" of it, a billing meter with a folder
// of its own, a screen, an event with its log, and a user "ana" who may see them.
inline void Put25Installation(const std::string& link_port, const std::string& http_port) {
  Put(Cfg(L"default.xcfg"),
      "<main><Information><Version>2.5.1</Version></Information><CommSystem><Connections>"
      "<C><Name>Link</Name><Type>ModbusTCP</Type><Address>127.0.0.1</Address><Socket>" +
          link_port +
          "</Socket></C><C><Name>Far</Name><Type>TCP</Type><Address>127.0.0.1</Address>"
          "<Socket>1</Socket></C></Connections><Devices>"
          "<D><Id>Line.1</Id><Driver>Arvel</Driver><Connection>Link</Connection><StNum>1</StNum></"
          "D>"
          "<D><Id>Bill</Id><Driver>MorvathTCP</Driver><Connection>Far</Connection><StNum>1</StNum>"
          "<STDPath>C:\\Own</STDPath></D>"
          "<D><Id>Sum/A</Id><Driver>VIRTUAL</Driver><Variables><V><Id>Twice</Id>"
          "<Value>2*[Line.1.VI1]</Value></V></Variables></D></Devices></CommSystem>"
          "<Preferences><Authentication>T</Authentication><HTTP><Port>" +
          http_port + "</Port></HTTP></Preferences></main>");
  Put(Cfg(L"Security.xcfg"),
      "<main><version>2.5</version><Security><Profiles><Profile><Name>All</Name><Resources>"
      "<Resource><Type>Device</Type><Name>Line.1</Name></Resource>"
      "<Resource><Type>Device</Type><Name>Sum/A</Name></Resource>"
      "<Resource><Type>Device</Type><Name>Bill</Name></Resource>"
      "<Resource><Type>Screen</Type><Name>Hall</Name></Resource></Resources></Profile></Profiles>"
      "<Users><User><Name>ana</Name><Password>secret</Password><Profiles><P><Name>All</Name></P>"
      "</Profiles></User></Users></Security></main>");
  Put(Cfg(L"Hall.xscn"),
      "<scadaLayout><version>2.5</version><page><id>p</id><formule><id>f</id>"
      "<value>[Sum/A.Twice]+[Line.1.VI1]</value></formule></page></scadaLayout>");
  Put(Cfg(L"default.xeve"), "<main><events><event><id>" + WideToUtf8(kEventId) +
                                "</id><name>Pump</name><condition>[Line.1.VI1]&gt;250</condition></"
                                "event></events></main>");
  PutHistory(Data(L"Line.1 03-2009.std"), "DrvArvel", kArvelEnergy);
  PutHistory(L"C:\\Own\\Bill 03-2009.std", "DrvMorvath", kMorvathEnergy);
  const GUID event = wtoguid(kEventId);
  Put(Data(L"Events 03-2009.eve"), EventFile({{{1}, 86400, event, 1, 11}, {{1}, 86460, event, 2}}));
  Put(Data(L"Annotations 03-2009.dat"), kAnnotations);
}

}  // namespace old_installations
