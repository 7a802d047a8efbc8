#include "driversupport/history/kvt_file.h"
#include "driversupport/history/std_file.h"
#include "fuzz/fuzz.h"
#include "testing/temporary_root.h"

namespace {

constexpr const wchar_t* kPath = L"C:\\month.std";

// A small file of every type of value, with blocks of that kind.
std::string Sample(int extra_kind) {
  QDStdFile::CNewFileTemplate header("DrvArvel", "Alpha", 1);
  header.AddHeaderVariable(kStdUnsigned8, kStdExtraKind, extra_kind);
  for (const uint16_t type : {kStdUnsigned8, kStdSigned16, kStdThousandths, kStdDouble}) {
    header.AddRecordVariable(type, 4);
  }
  header.AddRecordVariable(kStdText | 0x300, 1);
  header.AddRecordVariable(kStdSamples | 0x200, 2);
  header.AddRecordVariable(kStdUnsigned16, kStdExtraLength);
  EXPECT_TRUE(QDStdFile::Create(kPath, header));
  QDStdFile::QDStdExtraValueVoltage voltages;
  voltages.Values = {1, 2, 3};
  QDStdFile::QDStdExtraValueSamples samples;
  samples.SamplesPerChannel = samples.ValidSamples = 2;
  samples.Channels = {{1, {-1, 1}}, {2, {3, 4}}};
  QDStdFile file;
  EXPECT_TRUE(file.Open(kPath, false));
  for (int i = 0; i < 3; ++i) {
    file.NewRecord();
    file.SetValue(0, QDDateTime(2024, 3, 5, 14, i, 0, 0, 0).OleDateTime());
    if (extra_kind == 1) file.SetExtraValues(&voltages);
    if (extra_kind == 2) file.SetExtraValues(&samples);
    EXPECT_TRUE(file.Update());
  }
  std::string bytes;
  EXPECT_TRUE(ReadFileBytes(kPath, bytes));
  return bytes;
}

// Sound again after the damage, so that it gets past the header's check byte.
std::string WithSoundHeader(std::string_view damaged) {
  std::string bytes(damaged);
  if (bytes.size() < 20) return bytes;
  const size_t length = static_cast<uint8_t>(bytes[18]) * 256u + static_cast<uint8_t>(bytes[19]);
  if (length > 0 && length <= bytes.size()) {
    QDStdFile::SealRecord(0, reinterpret_cast<uint8_t*>(bytes.data()), static_cast<int>(length));
  }
  return bytes;
}

template <typename File>
void ReadAll(File& file) {
  QDDateTime time;
  QDValue value;
  for (int i = 0; i < file.NRecords(); ++i) {
    if (!file.GoRecord(i)) continue;
    file.RecordDate(time);
    for (int v = 0; v < file.NVars(); ++v) file.VarValue(v, value);
  }
  file.SearchByTime(time, kSearchNearest);
}

}  // namespace

TEST(Fuzz, StdFile) {
  const TemporaryRoot root;
  const std::vector<std::string> samples = {Sample(0), Sample(1), Sample(2)};
  ThrowAt(
      [&](std::string_view bytes) {
        root.Write(kPath, WithSoundHeader(bytes));
        DeleteFileW(IndexFile::PathOf(kPath));
        QDStdFile file;
        if (file.Open(kPath, true)) ReadAll(file);
        QDKvtFile closures;
        if (closures.Open(kPath, true)) ReadAll(closures);
        file.Close();
        // A writer goes on with whatever is there, and finds its own record again.
        if (!file.Open(kPath, false) || file.StdCode2VarIndex(kStdDate) != 0) return;
        const int count = file.NRecords();
        file.NewRecord();
        file.SetValue(0, QDDateTime(2024, 3, 9, 1, 2, 3, 0, 0).OleDateTime());
        const bool stored = file.Update();
        EXPECT_TRUE(!stored || file.NRecords() > count);
      },
      {samples[0], samples[1], samples[2]});
}
