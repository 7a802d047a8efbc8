#include "driversupport/devices/common/instrument_file.h"

#include "driversupport/devices/common/model_testing.h"
#include "driversupport/devices/meters/energy_meter.h"

namespace {

using InstrumentFileTest = ModelTest<QDDriverDeviceUlvane>;

// Each record holds how many have been written before it.
TEST_F(InstrumentFileTest, StoresWhatAClockThatWasRightHasWritten) {
  const QDDateTime day(2024, 5, 3, 0, 0, 0, 0, 0);
  const auto at = [&](int quarter) { return day + QDDateTimeSpan(0, 0, 15 * quarter, 0, 0, 0); };
  struct {
    const char* what;
    int now;                   // quarters of an hour since the day began
    std::vector<int> written;  // the same
    Saved saved;
    const char* stored;
  } cases[] = {
      {"always right", 4, {0, 1, 2, 4}, Saved::kAll, "0=0 1=1 2=2 4=3 "},
      {"is ahead still", 7, {0, 6, 7, 8, 2, 3}, Saved::kTooEarly, ""},
      {"was ahead", 8, {0, 6, 7, 8, 2, 3, 4, 5, 6, 7}, Saved::kAll, "0=0 2=4 3=5 4=6 5=7 6=8 7=9 "},
      {"was behind", 9, {5, 6, 2, 3, 9}, Saved::kAll, "5=0 6=1 9=4 "},
      {"was behind until now", 9, {2, 5, 6, 2, 3}, Saved::kAll, "2=0 5=1 6=2 "},
      {"is right again since a moment", 9, {2, 3, 5, 6, 2, 3}, Saved::kAll, "2=0 3=1 5=2 6=3 "},
  };
  const QDWString image_path = L"C:\\image.std";
  const QDWString month = device_.FilePath(day, QDDriverDevice::kFileStd);
  for (const auto& c : cases) {
    StdFileTemplate header("Drv", "Alpha", 1);
    header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, 900);
    header.AddRecordVariable(kStdDouble, 46);
    std::string image;
    for (int i = 0; i < std::ssize(c.written); ++i) {
      // Files of ours have each date once: this puts the bytes of several together.
      QDStdFile file;
      ASSERT_TRUE(QDStdFile::Create(image_path, header));
      const size_t header_length = root_.Read(image_path).size();
      ASSERT_TRUE(file.Open(image_path, false) && file.NewRecord());
      file.SetValue(0, at(c.written[i]).OleDateTime());
      file.SetValue(1, i);
      ASSERT_TRUE(file.Update());
      image += root_.Read(image_path).substr(i == 0 ? 0 : header_length);
    }
    QDStdFile::DeleteFileW(month);
    EXPECT_EQ(SaveStdFileDownloaded(device_, QDDriverDevice::kFileStd, image, day, at(c.now)),
              c.saved)
        << c.what;
    std::string stored;
    QDStdFile file;
    file.Open(month, true);
    for (int i = 0; file.GoRecord(i); ++i) {
      QDDateTime date;
      file.RecordDate(date);
      AppendFormat(stored, "%d=%.0f ", (date - day).TotalSeconds() / 900, file.VarValue(1));
    }
    EXPECT_EQ(stored, c.stored) << c.what;
  }
}

}  // namespace
