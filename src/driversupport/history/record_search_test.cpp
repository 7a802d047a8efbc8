#include "driversupport/history/record_search.h"

#include "driversupport/device.h"
#include "driversupport/history/std_file.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "tools/dates/date_text.h"

namespace {

class Meter : public QDDriverDevice {
 public:
  Meter() : QDDriverDevice(0) {
    SetSTDPath(L"C:\\Data\\");
    SetName(L"Meter");
  }
  const wchar_t* Class() const override { return L"Meter"; }
  bool ReadVersion(QDDriverConnection&, bool) override { return true; }
  bool CanSetBaudRate() const override { return false; }
  bool DatesCapturesAsStored() const override { return as_stored; }
  bool HoldsCaptures(const QDStdFile& file, unsigned index) const override {
    return file.Period() == QDDateTimeSpan(0, 0, 0, static_cast<int>(index), 0, 0);
  }

  bool as_stored = false;
};

class RecordSearch : public testing::Test {
 protected:
  // Stores an event of that phase, or the end of a period of 900 s when the phase is 0.
  void Store(const QDDateTime& time, int phase) {
    QDWString path;
    DriverFileName(&meter_, path, time, phase == 0 ? 0 : 1);
    QDStdFile file;
    if (!file.Open(path, false)) {
      QDStdFile::CNewFileTemplate header("Drv", "Alpha", 1);
      header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, 900);
      header.AddRecordVariable(kStdUnsigned16, kStdEvent);
      ASSERT_TRUE(QDStdFile::Create(path, header) && file.Open(path, false));
    }
    ASSERT_TRUE(file.NewRecord());
    file.SetValue(0, time.OleDateTime());
    file.SetValue(1, (phase - 1) * 4096 + 7);
    ASSERT_TRUE(file.Update());
  }

  static std::string Text(bool found, const QDDateTime& time) {
    return found == time.Valid() ? DateText(time) : "found and valid differ";
  }

  const TemporaryRoot root_;
  const QDMeridaneSetup setup_;
  Meter meter_;
};

QDDateTime At(int month, int day, int hour, int minute) {
  return QDDateTime(2010, month, day, hour, minute, 0, 0, 0);
}

}  // namespace

TEST_F(RecordSearch, FindsMeasuredValuesByTheBeginningOfTheirPeriod) {
  for (const QDDateTime& end :
       {At(3, 31, 23, 45), At(4, 1, 0, 0), At(4, 1, 0, 15), At(7, 5, 0, 0)}) {
    Store(end, 0);
  }
  struct {
    QDDateTime time;
    const char *previous, *nearest, *next;
  } cases[] = {
      {At(3, 31, 23, 30), "", "31032010233000", "31032010234500"},
      {At(3, 31, 23, 50), "31032010234500", "31032010234500", "01042010000000"},
      {At(4, 1, 0, 0), "31032010234500", "01042010000000", "04072010234500"},
      {At(5, 10, 0, 0), "01042010000000", "01042010000000", "04072010234500"},
      {At(6, 10, 0, 0), "01042010000000", "04072010234500", "04072010234500"},
      {At(12, 31, 0, 0), "04072010234500", "04072010234500", ""},
      {QDDateTime(2015, 1, 1, 0, 0, 0, 0, 0), "", "", ""},
  };
  for (const auto& c : cases) {
    QDDateTime out;
    const std::string at = Text(true, c.time);
    EXPECT_EQ(Text(PreviousDateSTDRecord(&meter_, c.time, out, 0), out), c.previous) << at;
    EXPECT_EQ(Text(NearestDateSTDRecord(&meter_, c.time, out, 0), out), c.nearest) << at;
    EXPECT_EQ(Text(NextDateSTDRecord(&meter_, c.time, out, 0), out), c.next) << at;
  }
}

TEST_F(RecordSearch, FindsCapturesByTheDateAtWhichTheyAreLoaded) {
  Store(At(3, 10, 12, 0) + QDDateTimeSpan(0, 0, 0, 7, 0, 0), 0);
  Store(At(5, 1, 0, 0), 0);
  const unsigned held[] = {60, 900}, missing[] = {60};
  QDDateTime first, out;
  ASSERT_TRUE(NearestDateCapture(&meter_, At(3, 1, 0, 0), first, 0, held));
  EXPECT_EQ(Text(true, first), "10032010114505");
  meter_.as_stored = true;
  ASSERT_TRUE(NearestDateCapture(&meter_, At(3, 1, 0, 0), first, 0, held));
  EXPECT_EQ(Text(true, first), "10032010120005");
  EXPECT_EQ(Text(PreviousDateCapture(&meter_, first, out, 0, held), out), "");
  EXPECT_EQ(Text(NextDateCapture(&meter_, first, out, 0, held), out), "01052010000000");
  EXPECT_FALSE(NearestDateCapture(&meter_, first, out, 0, missing)) << "no file has its columns";
}

TEST_F(RecordSearch, FindsEventsOfTheWantedPhases) {
  for (const int phase : {1, 2, 3}) Store(At(3, 10, 12, 0), phase);
  Store(At(3, 11, 12, 0), 1);
  Store(At(5, 11, 12, 0), 3);
  struct {
    QDDateTime time;
    int phases;
    const char *previous, *nearest, *next;
  } cases[] = {
      {At(3, 10, 12, 0), 4, "", "10032010120000", "11052010120000"},
      {At(3, 11, 11, 0), 1, "10032010120000", "11032010120000", "11032010120000"},
      {At(3, 11, 11, 0), 2, "10032010120000", "10032010120000", ""},
      {At(3, 11, 11, 0), 0, "", "", ""},
  };
  for (const auto& c : cases) {
    QDDateTime out;
    const auto phases = static_cast<uint8_t>(c.phases);
    EXPECT_EQ(Text(PreviousDateEVQRecord(&meter_, c.time, out, phases, 1), out), c.previous);
    EXPECT_EQ(Text(NearestDateEVQRecord(&meter_, c.time, out, phases, 1), out), c.nearest);
    EXPECT_EQ(Text(NextDateEVQRecord(&meter_, c.time, out, phases, 1), out), c.next);
  }
}
