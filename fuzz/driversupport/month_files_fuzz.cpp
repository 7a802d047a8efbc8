#include "driversupport/history/device_event_file.h"
#include "driversupport/history/parking_file.h"
#include "driversupport/history/virtual_file.h"
#include "fuzz/fuzz.h"
#include "support/data_bytes.h"
#include "testing/temporary_root.h"

namespace {

constexpr const wchar_t* kPath = L"C:\\month.bin";
const QDDateTime kLater(2024, 3, 9, 1, 2, 3, 0, 0);

QDDateTime Minute(int minute) { return {2024, 3, 5, 14, minute, 0, 0, 0}; }

std::string Bytes() {
  std::string bytes;
  EXPECT_TRUE(ReadFileBytes(kPath, bytes));
  return bytes;
}

std::string VirtualSample() {
  QDVirtualFile::CNewFileTemplate header(L"1.0");
  header.AddHeaderVariable(900);
  header.AddHeaderVariable(L"A");
  EXPECT_TRUE(QDVirtualFile::Create(kPath, header));
  QDVirtualFile file;
  EXPECT_TRUE(file.Open(kPath, false));
  for (int i = 0; i < 3; ++i) {
    file.NewRecord();
    file.SetDateRecord(Minute(i).OleDateTime());
    for (int code = 0; code <= i; ++code) file.SetValue(code, i);
    EXPECT_TRUE(file.Update());
  }
  file.Close();
  return Bytes();
}

std::string ParkingSample() {
  QDStdParkingFile::CNewFileTemplate header("DrvParking", "Alpha", 1);
  header.AddRecordVariable(kStdUnsigned16, 4010);
  EXPECT_TRUE(QDStdParkingFile::Create(kPath, header));
  for (int i = 0; i < 3; ++i) {
    QDStdParkingFile file;
    EXPECT_TRUE(file.Open(kPath, false));
    file.NewRecord();
    file.SetValue(0, Minute(i).OleDateTime());
    EXPECT_TRUE(file.Update());
  }
  return Bytes();
}

template <typename File>
std::string EventSample() {
  EXPECT_TRUE(File::Create(kPath, {"Jandor", "A", "B", 2000}));
  File file;
  EXPECT_TRUE(file.Open(kPath, false));
  for (int i = 0; i < 3; ++i) {
    file.NewRecord();
    file.SetDateValue(Minute(i));
    EXPECT_TRUE(file.Update());
  }
  file.Close();
  return Bytes();
}

// Makes the check byte of a damaged header right again, so that readers get past it.
std::string WithSoundHeader(std::string_view damaged, size_t length) {
  std::string bytes(damaged);
  if (length > 0 && length <= bytes.size()) {
    SealBlock(reinterpret_cast<uint8_t*>(bytes.data()), length);
  }
  return bytes;
}

template <typename File>
void ReadEvents() {
  File file;
  if (!file.Open(kPath, true)) return;
  for (int i = 0; i < file.NRecords(); ++i) {
    QDDateTime time;
    QDValue event;
    if (!file.GoRecord(i)) continue;
    EXPECT_TRUE(file.RecordDate(time) && time.Valid());
    file.EventStringXmlValue(event);
    file.SearchByTime(time, 1);
  }
}

}  // namespace

TEST(Fuzz, VirtualFile) {
  const TemporaryRoot root;
  ThrowAt(
      [&](std::string_view bytes) {
        root.Write(kPath, bytes);
        DeleteFileW(IndexFile::PathOf(kPath));
        QDVirtualFile file;
        if (!file.Open(kPath, true)) return;
        for (int i = 0; i < file.NRecords(); ++i) {
          if (file.GoRecord(i)) file.VarValue(2);
        }
        // A writer goes on with whatever is there, and finds its own record again.
        ASSERT_TRUE(file.Open(kPath, false));
        file.NewRecord();
        file.SetDateRecord(kLater.OleDateTime());
        file.SetValue(7, 77);
        if (!file.Update()) return;
        ASSERT_TRUE(file.Open(kPath, true));
        bool found = false;
        for (int i = 0; i < file.NRecords(); ++i) {
          found |= file.GoRecord(i) && file.VarValue(7) == 77;
        }
        EXPECT_TRUE(found);
      },
      {VirtualSample()});
}

TEST(Fuzz, ParkingFile) {
  const TemporaryRoot root;
  ThrowAt(
      [&](std::string_view bytes) {
        const size_t header = bytes.size() < 20 ? 0 : static_cast<uint8_t>(bytes[19]);
        root.Write(kPath, WithSoundHeader(bytes, header));
        QDStdParkingFile file;
        if (!file.Open(kPath, false)) return;
        QDDateTime time;
        for (int i = 0; i < file.NRecords(); ++i) {
          if (file.GoRecord(i) && file.RecordDate(time)) file.SearchByTime(time, 1);
        }
        file.NewRecord();
        file.SetValue(file.DateIndex(), kLater.OleDateTime());
        const int count = file.NRecords();
        if (!file.Update()) return;
        ASSERT_TRUE(file.Open(kPath, true));
        EXPECT_EQ(file.NRecords(), count + 1);
      },
      {ParkingSample()});
}

TEST(Fuzz, DeviceEventFile) {
  const TemporaryRoot root;
  ThrowAt(
      [&](std::string_view bytes) {
        root.Write(kPath, WithSoundHeader(bytes, 34));
        ReadEvents<QDEveFile>();
        ReadEvents<QDEvaFile>();
      },
      {EventSample<QDEveFile>(), EventSample<QDEvaFile>()});
}
