#include "driversupport/virtual/system_variables.h"

#include "driversupport/logged/eve_logger_data.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "systemevents/system_event_file.h"
#include "systemevents/system_events_server.h"
#include "testing/temporary_root.h"

namespace {

QDDateTime Day(int month, int day) { return {2024, month, day, 10, 0, 0, 0, 0}; }

void Write(const QDDateTime& time, int event) {
  QDWString path;
  QDSystemEventsServer::systemEventFileName(path, time);
  QDSystemEventFile file;
  if (!file.Open(path, false)) {
    ASSERT_TRUE(QDSystemEventFile::Create(path) && file.Open(path, false));
  }
  ASSERT_TRUE(file.NewRecord());
  file.SetDateValue(time);
  file.SetEvent(event, "");
  EXPECT_TRUE(file.Update());
}

TEST(SystemVariables, ShowTheDiary) {
  const TemporaryRoot root;
  QDMeridaneSetup setup;
  setup.SetDataPath(L"C:\\Data\\");
  Write(Day(3, 14), kProgramStarted);
  Write(Day(3, 15), kProgramClosed);
  Write(Day(5, 1), kUsersChanged);
  Write(Day(5, 2), kEventsChanged);
  Write(Day(12, 31), kProgramStarted);

  QDDriverVirtualSystemVariables driver;
  EXPECT_EQ(driver.Status(), kStatusStarting);
  EXPECT_TRUE(driver.Start());
  EXPECT_EQ(driver.Status(), kStatusCommunicating);
  EXPECT_EQ(driver.Flags(), 0x1000u);
  EXPECT_TRUE(driver.CanLockDriver(L"R$SYSTEM"));
  tagSVariableInfo variable;
  EXPECT_TRUE(driver.VariableInfo(0, variable));
  EXPECT_STREQ(variable.title_xml, "<textId>IDS_34250</textId>");
  EXPECT_EQ(variable.period, 60);

  struct {
    QDDateTime from, to;
    bool found;
    const char* events;
  } cases[] = {{Day(3, 15), Day(5, 2), true, "3-15 IDS_34252 5-1 IDS_34265 "},
               {Day(4, 1), Day(4, 30), false, ""},
               {Day(5, 3), Day(5, 9), true, ""},
               {Day(12, 1), QDDateTime(2025, 2, 1, 0, 0, 0, 0, 0), true, "12-31 IDS_34251 "}};
  for (const auto& c : cases) {
    QDEveLoggerInfo info;
    info.AddVariable(L"R$SYS.TEVE");
    QDEveLoggerData data;
    data.Setup(info);
    EXPECT_EQ(data.SelectData(c.from, c.to), c.found);
    std::string events;
    for (const QDEveLoggerData::CDataRecord& record : data.RecordGroup()) {
      QDValue text;
      record.Value(0, 0, text);
      const std::string xml(text.XmlString().View());
      AppendFormat(events, "%d-%d %s ", record.Time().Month(), record.Time().Day(),
                   xml.substr(xml.find("IDS"), 9));
    }
    EXPECT_EQ(events, c.events);
  }

  QDEveLoggerData nobody_asks;
  EXPECT_FALSE(driver.Load(nobody_asks, Day(3, 1), Day(3, 31)));
}

}  // namespace
