#include <sys/stat.h>

#include "migration/migration_testing.h"

using namespace old_installations;

namespace {

std::string Device(const std::string& id, const std::string& driver = "Arvel",
                   const std::string& connection = "COM1", const std::string& more = "") {
  return "<D><Id>" + id + "</Id><Driver>" + driver + "</Driver><Connection>" + connection +
         "</Connection>" + more + "</D>";
}

class Release25 : public testing::Test, protected Plant {
 protected:
  // Its first connection is "COM1".
  void Convert(const std::string& devices, const std::string& connections = "",
               const std::string& more = "") {
    Put(Cfg(L"default.xcfg"),
        "<main><Information><Version>2.5</Version></Information><CommSystem><Connections>"
        "<C><Name>COM1</Name></C>" +
            connections + "</Connections><Devices>" + devices + "</Devices></CommSystem>" + more +
            "</main>");
    ASSERT_TRUE(Start());
  }
  std::string Main(const wchar_t* path) { return ids(TextsOfFile(L"default.xcfg", path)); }

  IdNumbers ids;
};

TEST_F(Release25, HangsItsDevicesOnTheirConnections) {
  Convert(Device("A/1") + Device("A_1") + Device("a.1") + Device("Net") +
              Device("Lost", "Arvel", "?") +
              Device("First", "FalkoTCP", "Lan", "<StNum>1</StNum>") +
              Device("Last?", "EskelTCP", "Lan", "<StNum>2</StNum><Description>mine</Description>"),
          "<C><Name>Lan</Name><Type>TCP</Type><Description>its</Description></C>"
          "<C><Name>Net</Name><Type>UDP</Type></C><C><Name>COM1</Name><Type>TCP</Type></C>",
          "<DeviceGroups><Groups><G><Id>Net</Id><Groups><G><Devices><D><Id>Last?</Id></D>"
          "<D><Id>Lost</Id></D></Devices></G></Groups></G></Groups><Devices><D><Id>A/1</Id></D>"
          "<D><Id>A_1</Id></D><D><Id>Net</Id></D></Devices></DeviceGroups>"
          "<UnitSetups><UnitSetup><DriverId>a.1</DriverId></UnitSetup></UnitSetups>");
  EXPECT_EQ(
      Main(L"CommSystem"),
      "Name=C_O_M_1 Id=#1 Driver=COM_RS Id=#2 Driver=Arvel Name=A_1_2 Id=#3 Driver=Arvel "
      "Name=A_1 Id=#4 Driver=Arvel Name=a_1_3 Id=#5 Driver=Arvel Name=Net "
      "Name=Last_ Type=TCP Description=mine Id=#6 Driver=EskelTCP StNum=2 "
      "Name=Net_2 Type=UDP Id=#7 Driver=COM_UDP Name=C_O_M_1_2 Type=TCP Id=#8 Driver=COM_TCP ");
  EXPECT_EQ(Main(L"DeviceGroups"), "Id=Net Id=#6 Id=Lost Id=#2 Id=#3 Id=#5 ");
  EXPECT_EQ(Main(L"UnitSetups"), "DriverId=#4 ");
  EXPECT_TRUE(Logs("\"Lost\" has no connection") && Logs("\"First\" is left out"));
}

TEST_F(Release25, MakesEachDeviceWithALineOfItsOwnAConnection) {
  Convert(Device("A", "MorvathRS") + Device("B", "KESTROM", "Lan") + Device("C", "Jandorin", "Raw"),
          "<C><Name>Lan</Name><Type>TCP</Type></C><C><Name>Raw</Name></C>");
  EXPECT_EQ(Main(L"CommSystem"),
            "Name=A Id=#1 Driver=MorvathRS Name=B Type=TCP Id=#2 Driver=KESTROM "
            "Name=Raw Id=#3 Driver=COM_RS Id=#4 Driver=Jandorin Name=C ");
}

TEST_F(Release25, SortsTheInputsOfItsPulseCounters) {
  Put(Cfg(L"default.xeve"),
      "<main><c>[Z.1.C3]+[Z.1.C31]+[Z.1.C1]+[Lan.C3]+[XZ.1.C3]</c><v>P.C4</v></main>");
  Convert(Device("P", "Abrel", "COM1",
                 "<Inputs><Input><Type>Caudal</Type><Num>4</Num></Input></Inputs>") +
              Device("Z.1", "Zephan", "Lan",
                     "<Inputs><Input><Type>Caudal</Type><Num>3</Num><Time>5</Time><Unit>l</Unit>"
                     "</Input><Input><Type>Digital</Type><Num>2</Num><Unit>x</Unit></Input>"
                     "<Input><Type>Counter</Type><Num>1</Num><Factor>9</Factor></Input>"
                     "<Input><Type>Other</Type><Num>8</Num></Input></Inputs>"),
          "<C><Name>Lan</Name></C>",
          "<ViewSetups><ViewSetup><DriverId>Z.1</DriverId><Check><Var>C3</Var></Check><Check/>"
          "</ViewSetup></ViewSetups>");
  EXPECT_EQ(Main(L"CommSystem"),
            "Name=C_O_M_1 Id=#1 Driver=COM_RS Id=#2 Driver=Abrel Name=P Enabled=T Num=4 Time=60 "
            "Window=30 Name=Z_1 Id=#3 Driver=Zephan Num=1 Factor=9 Num=2 Enabled=T Num=3 Unit=l "
            "Time=300 Window=30 ");
  EXPECT_EQ(Main(L"ViewSetups"), "DriverId=#3 Var=F3 Var=F ");
  EXPECT_EQ(TextsOfFile(L"default.xeve"),
            "c=[Z_1.F3]+[Z_1.C31]+[Z_1.C1]+[Lan.C3]+[XZ.1.C3] v=P.F4 ");
}

TEST_F(Release25, HasCalculatedVariablesAndRightsForItsVirtualDevices) {
  std::string rights;
  for (const char* right :
       {"DeviceForce</Type><Name>V?", "Device</Type><Name>Con", "Force</Type><Name>S",
        "Report</Type><Name>Gone", "View</Type><Name>x"}) {
    rights += std::string("<Resource><Type>") + right + "</Name></Resource>";
  }
  Put(Cfg(L"Security.xcfg"), "<main><Security><Profiles><Profile><Resources>" + rights +
                                 "<Resource><Type>Event</Type><Id>Logger</Id></Resource>"
                                 "</Resources></Profile></Profiles></Security></main>");
  Put(Cfg(L"S.xscn"), "<s><page><showDevice><device>V?</device></showDevice></page></s>");
  Put(Cfg(L"default.xcal"), "<damaged");
  Convert(Device("Con") +
              Device("V?", "VIRTUAL", "",
                     "<Description>d</Description><Variables><V><Id>A</Id><Name>t</Name>"
                     "<Units>W</Units><SampleMode>MAX</SampleMode><Value>[Con.AP]</Value></V>"
                     "<V><Id>B?</Id><Value>[V?.A]+[Day.XDCT@P:V?.A]</Value></V></Variables>"),
          "",
          "<ViewSetups><ViewSetup><DriverId>V?</DriverId></ViewSetup></ViewSetups><UnitSetups>"
          "<UnitSetup><DriverId>V?</DriverId><Unit><Name>B?</Name><Decimals>1</Decimals></Unit>"
          "</UnitSetup></UnitSetups>");
  EXPECT_EQ(Main(L""),
            "Version=2.7.2a Name=C_O_M_1 Id=#1 Driver=COM_RS Id=#2 Driver=Arvel Name=C_O_N ");
  EXPECT_EQ(ids(TextsOfFile(L"default.xcal")),
            "id=#3 name=V_ description=d id=#4 name=A title=t units=W sampleMode=MAX "
            "value=[C_O_N.AP] id=#5 name=B? value=[R$CAL_V_.A]+[Day.XDCT@P:R$CAL_V_.A] "
            "userDecimals=1 ");
  EXPECT_EQ(root.Read(Cfg(L"default.xcal.1").c_str()), "<damaged");
  EXPECT_EQ(ids(TextsOfFile(L"*.S.xscn")), "device=R$CAL_V_ version=2.7 name=S id=#6 ");
  EXPECT_EQ(ids(TextsOfFile(L"Security.xcfg")),
            "Type=Device Id=#2 Type=Force Id=#6 Type=Report Type=View Name=x Type=Event Id=Logger "
            "Type=CalculatedVariables Id=#3 version=2.7 ");
}

TEST_F(Release25, GivesItsDocumentsIdsAndTheNewNames) {
  Put(Cfg(L"Title.xsty"), "<style><id>Title</id><version>2.5</version></style>");
  Put(Cfg(L"Bad.xscn"), "<cut");
  Put(Cfg(L"A.B.XRPT"),
      "<r><version>2.8</version><page><label><style>Title</style><x>2.10</x></label>"
      "<date><style>None</style></date><formule><value>[2.10.V]+[2.10.5.V]+[12.10.V]</value></"
      "formule>"
      "<conditioned><label><style>Title</style></label><control><date><style>Title</style></date>"
      "</control></conditioned><showDevice><device>2.10</device></showDevice>"
      "<showScada><scada>2.10.5</scada></showScada></page></r>");
  const std::wstring recent = std::wstring(kEventId) + L".Recent.xscn";
  Put(Cfg(recent), "<s><id>" + WideToUtf8(kEventId) + "</id></s>");
  Convert(Device("2.10") + Device("2.10.5"));
  EXPECT_EQ(ids(TextsOfFile(L"*.Title.xsty")), "id=#1 version=2.7 name=Title ");
  EXPECT_EQ(ids(TextsOfFile(L"*.A.B.xrpt")),
            "version=2.8 style=#1 x=2.10 style=None value=[2_10.V]+[2_10_5.V]+[12.10.V] "
            "style=Title style=#1 device=2_10 scada=2.10.5 name=A.B id=#2 ");
  const std::string files = ids(Listing(Cfg(L"")));
  for (const char* name : {"#1.Title.xsty|", "#2.A.B.XRPT|", "Bad.xscn|", "#3.Recent.xscn|"}) {
    EXPECT_NE(("|" + files).find(std::string("|") + name), std::string::npos) << files;
  }
  EXPECT_EQ(std::ranges::count(files, '|'), 5);
  EXPECT_TRUE(Logs("Bad.xscn"));
}

TEST_F(Release25, MovesItsHistoryIntoMonths) {
  for (const wchar_t* name :
       {L"Con 03-2008.std", L"Con 03-2008.istd", L"Con 03-2008.eve", L"Contador 03-2008.std",
        L"Con b 03-2008.std", L"Taken 03-2008.std", L"2008\\03\\Taken 03-2008.std",
        L"Odd 00-2008.std", L"notes.txt", L"Events 03-2008.eve", L"Annotations 03-2008.dat"}) {
    Put(Data(name), WideToUtf8(name));
  }
  Put(L"C:\\Own\\Lost 04-2008.std", "");
  for (const wchar_t* path : {L"C:\\Own\\Lost 04-2008.std", L"C:\\Own"}) {  // from a medium
    chmod(NativePath(path).c_str(), S_IRUSR | S_IXUSR | S_IRGRP);
  }
  Convert(Device("Con") + Device("Lost", "Arvel", "", "<STDPath>C:\\Own</STDPath>"));
  EXPECT_EQ(Listing(Data(L"2008\\03\\")),
            "Con b 03-2008.std|Contador 03-2008.std|C_O_N 03-2008.eve|C_O_N 03-2008.istd|"
            "C_O_N 03-2008.std|Taken 03-2008.std|");
  EXPECT_EQ(
      Listing(Data(L"")),
      "Annotations 03-2008.dat|Events 03-2008.eve|notes.txt|Odd 00-2008.std|Taken 03-2008.std|");
  EXPECT_EQ(Listing(L"C:\\Own\\2008\\04\\"), "Lost 04-2008.std|");
  for (const wchar_t* path : {L"C:\\Own", L"C:\\Own\\2008\\04\\Lost 04-2008.std"}) {
    struct stat status;
    ASSERT_EQ(stat(NativePath(path).c_str(), &status), 0);
    EXPECT_TRUE(status.st_mode & S_IWUSR) << path << ": its device may store there";
  }
  EXPECT_EQ(root.Read(Data(L"2008\\03\\Taken 03-2008.std").c_str()), "2008\\03\\Taken 03-2008.std");
  EXPECT_TRUE(Logs("notes.txt") && Logs("Taken 03-2008.std") && Logs("Events 03-2008.eve"));
}

TEST_F(Release25, GivesEventsThatDifferInCaseALogEach) {
  const GUID first{1}, second{2};
  Put(Cfg(L"default.xeve"), Format("<main><events><event><id>%s</id><name>Pump</name></event>"
                                   "<event><id>%s</id><name>PUMP</name></event></events></main>",
                                   guidtoc(first).Text(), guidtoc(second).Text()));
  Put(Data(L"Events 03-2009.eve"), EventFile({{{7}, 0, first, 1}, {{8}, 60, second, 1}}));
  Convert("");
  EXPECT_EQ(ids(RecordsOf(Data(L"2009\\03\\Pump 03-2009.suc"))), "#1 1 00:00 1 |");
  EXPECT_EQ(ids(RecordsOf(Data(L"2009\\03\\PUMP_2 03-2009.suc"))), "#2 1 00:01 1 |");
}

TEST_F(Release25, AddsToEachEventsLogWhatItLacks) {
  const GUID pump = wtoguid(kEventId), other{2}, gone{3};
  Put(Cfg(L"default.xeve"), Format("<main><events><event><id>%s</id><name>..\\P</name></event>"
                                   "<event><id>%s</id><name>___P</name></event></events></main>",
                                   guidtoc(other).Text(), guidtoc(pump).Text()));
  Put(Data(L"Events 03-2009.eve"), EventFile({{{7}, 86400, pump, 1, 11},
                                              {{8}, 60, other, 1, 18},
                                              {{7}, 86460, pump, 2, 9999},
                                              {{9}, 0, pump, 1}}) +
                                       "cut");
  Put(Data(L"Events 04-2009.eve"), EventFile({{{7}, 0, pump, 4}, {{6}, 0, gone, 1}}));
  for (const wchar_t* month : {L"03", L"04"}) {
    Put(Data(Format(L"Annotations %s-2009.dat", month)), kAnnotations);
  }
  const std::wstring log = Data(L"2009\\03\\___P 03-2009.suc");
  {
    QDEventFile file;
    ASSERT_TRUE(file.OpenToAppend(log.c_str()) && file.NewRecord());
    file.SetEventId({7});
    file.SetDateValue(QDDateTime(2009, 3, 2, 0, 1, 0, 0, 0));
    file.SetEventValue(kEventDeactivated);
    ASSERT_TRUE(file.Update());
  }
  Convert("");
  EXPECT_EQ(ids(RecordsOf(log)), "#1 1 00:00 1 |#2 2 00:00 1 high|#2 2 00:01 2 |");
  EXPECT_EQ(ids(RecordsOf(Data(L"2009\\03\\___P_2 03-2009.suc"))), "#3 1 00:01 1 \xC3\xA1rd|");
  EXPECT_EQ(ids(RecordsOf(Data(L"2009\\04\\___P 04-2009.suc"))), "#2 1 00:00 4 |");
  EXPECT_EQ(Listing(Data(L"")), "Annotations 04-2009.dat|Events 04-2009.eve|");
}

}  // namespace
