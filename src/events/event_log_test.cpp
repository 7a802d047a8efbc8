#include "events/event_logger_data.h"
#include "events/events_testing.h"

namespace {

using namespace std::string_literals;

constexpr wchar_t kMarch[] = L"C:\\Data\\2009\\03\\A 03-2009.suc";

QDDateTime At(int month, int day, int hour = 0, int minute = 0, int second = 0) {
  return {2009, month, day, hour, minute, second, 0, 0};
}

class EventLog : public testing::Test {
 protected:
  EventLog() { plant_.Load(EventXml(1, "A", "<notify>T</notify>") + EventXml(2, "B", "")); }

  bool Write(int event, int activation, const QDDateTime& time, EventStatus status,
             const char* text = "") {
    const QDEventLog log = QDEventSystem::Get().LockEvent(TestGuid(event))->Log();
    return log.Append(TestGuid(activation), time, status, text);
  }
  // For each activation: its number, its text, and the seconds to its end and its acknowledgement.
  std::string Read(const QDDateTime& start, const QDDateTime& end, bool look_back = false) {
    QDEventLoggerInfo info;
    for (const int event : {1, 2, 1, 99}) info.AddVariable(TestGuid(event));
    data_.Setup(info);
    data_.SelectData(start, end, look_back);
    std::string out;
    for (auto r = data_.RecordGroup().Begin(); r != data_.RecordGroup().End(); ++r) {
      AppendFormat(out, "%d%s(%d %d) ", r->RecordId().Data1, r->Annotation().Text(),
                   r->DisableOffset(), r->AckOffset());
    }
    return out;
  }

  EventsPlant plant_;
  QDEventLoggerData data_;
};

TEST_F(EventLog, HasTheBytesThatOtherReadersKnow) {
  const QDEventLog log(TestGuid(1), L"A", true);
  const GUID id{0x01020304, 0x0506, 0x0708, {9, 10, 11, 12, 13, 14, 15, 16}};
  ASSERT_TRUE(log.Append(id, At(3, 15, 10, 20, 30), kEventActivated, "abc"));
  EXPECT_EQ(
      plant_.root.Read(kMarch),
      "EVENTv2.70\x07\xD0\x00\x69\x24\xDE\xA5\x1E\x01\x02\x03\x04\x05\x06\x07\x08\x09\x0A\x0B\x0C"
      "\x0D\x0E\x0F\x10\x01\x00\x00\x00\x10\xA1"s);
  EXPECT_EQ(plant_.root.Read(L"C:\\Data\\2009\\03\\A 03-2009.dat"),
            "ANNOTATIONv2.70\x00\x00\x04"
            "abc\x00"s);
}

TEST_F(EventLog, RefusesWhatWouldDoHarm) {
  EXPECT_TRUE(Write(1, 1, At(3, 1), kEventActivated));
  EXPECT_FALSE(Write(1, 1, QDDateTime(2064, 1, 1, 0, 0, 0, 0, 0), kEventActivated));
  EXPECT_FALSE(QDEventLog(TestGuid(1), L"..\\x", true).Append({}, At(3, 1), kEventActivated, ""));
}

TEST_F(EventLog, BeginsAnewBesideAFileThatIsDamaged) {
  const std::string damaged = "EVENTv2.70 and what was a month of alarms";
  plant_.root.Write(kMarch, damaged);
  EXPECT_TRUE(Write(1, 1, At(3, 1), kEventActivated, "x"));
  EXPECT_EQ(plant_.root.Read(L"C:\\Data\\2009\\03\\A 03-2009.su1"), damaged);
  for (const char* rest : {"", "ANNOTAT"}) {
    plant_.root.Write(L"C:\\Data\\2009\\03\\A 03-2009.dat", rest);
    const int day = *rest ? 2 : 3;
    EXPECT_TRUE(Write(1, day, At(3, day), kEventActivated, "y"));
    EXPECT_EQ(Read(At(3, day), At(3, day + 1)), Format("%dy(-1 -1) ", day));
  }
}

TEST_F(EventLog, GivesTheActivationsOfAPeriodWithTheirEnds) {
  Write(1, 1, At(2, 28), kEventActivated);
  Write(1, 1, At(3, 10), kEventDeactivated);
  Write(1, 2, At(3, 10), kEventActivated, "x");
  Write(1, 2, At(3, 10, 0, 0, 45), kEventAcknowledged);
  Write(1, 2, At(3, 10, 0, 1, 30), kEventDeactivated);
  Write(1, 3, At(4, 30), kEventActivated);
  Write(1, 3, At(6, 1), kEventDeactivated);
  Write(1, 3, At(7, 1), kEventAcknowledged);
  Write(2, 4, At(3, 10), kEventActivated);
  Write(2, 4, At(3, 10, 0, 0, 5), kEventDeactivated);
  Write(2, 4, At(3, 10, 0, 0, 6), kEventAcknowledged);
  Write(2, 5, At(5, 1), kEventActivated);
  EXPECT_EQ(Read(At(3, 10), At(5, 1)), "4(5 6) 2x(90 45) 3(2764800 -1) ");

  std::string totals;
  for (auto t = data_.RecordGroupTotalized().Begin(); t != data_.RecordGroupTotalized().End();
       ++t) {
    AppendFormat(totals, "%d: %d %d %d %d; ", t->EventId().Data1, t->EnableCount(),
                 t->DisableCount(), t->AckCount(), t->Duration());
  }
  EXPECT_EQ(totals, "2: 1 1 0 5; 1: 2 2 1 2764890; ");

  EXPECT_EQ(Read(At(3, 1), At(3, 2)), "");
  EXPECT_EQ(Read(At(3, 1), At(3, 2), true), "1(864000 -1) ");
  EXPECT_EQ(Read(At(3, 11), At(3, 12), true), "");
}

TEST_F(EventLog, LosesNothingWhenTheClockIsSetBack) {
  Write(1, 1, At(3, 5, 12), kEventActivated, "late");
  ASSERT_TRUE(Write(1, 1, At(3, 5, 10), kEventDeactivated));
  ASSERT_TRUE(Write(1, 2, At(3, 5, 11), kEventActivated, "early"));
  Write(1, 1, At(2, 27), kEventAcknowledged);
  Write(1, 2, At(3, 5, 13), kEventDeactivated);
  EXPECT_EQ(Read(At(3, 5), At(3, 6)), "2early(7200 -1) 1late(0 0) ");
  EXPECT_EQ(Read(At(3, 5, 12), At(3, 6)), "1late(0 0) ");
}

TEST_F(EventLog, PassesOverDamagedRecords) {
  for (int i = 1; i <= 4; ++i) Write(1, i, At(3, i), kEventActivated);
  std::string bytes = plant_.root.Read(kMarch);
  bytes[14 + 26] ^= 1;
  plant_.root.Write(kMarch, bytes.substr(0, bytes.size() - 5));
  Write(1, 5, At(3, 5), kEventActivated);
  EXPECT_EQ(Read(At(3, 1), At(4, 1)), "1(-1 -1) 3(-1 -1) 5(-1 -1) ");
}

TEST_F(EventLog, GivesNoRecordTheTextOfAnotherAfterAPowerCut) {
  const wchar_t* const texts = L"C:\\Data\\2009\\03\\A 03-2009.dat";
  for (const int day : {1, 2}) Write(1, day, At(3, day), kEventActivated, "lost");
  plant_.root.Write(texts, plant_.root.Read(texts).substr(0, 16));
  Write(1, 3, At(3, 3), kEventActivated, "new");
  EXPECT_EQ(Read(At(3, 1), At(4, 1)), "1(-1 -1) 2(-1 -1) 3new(-1 -1) ");
}

}  // namespace
