#include "driversupport/devices/arvel/arvel_testing.h"
#include "driversupport/devices/common/instrument_file.h"
#include "driversupport/devices/common/polling_testing.h"
#include "fuzz/fuzz.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

// A file of an instrument, fetched from its middle on and stored, as events and as a day's records.
TEST(Fuzz, InstrumentFile) {
  constexpr int kEvents = 200, kDamaged = 1;
  QDMeridaneSetup setup;
  TemporaryRoot root;
  ArvelBench bench;
  QDDriverDeviceArvel device;
  Configure(device);
  ModbusStation station(bench, 1);
  const auto stopped = [] { return false; };
  for (int i = 0; i < 3; ++i) bench.unit.AddEvent(1'715'000'000 + i, 0, i);
  std::string sample;
  FetchedBlocks fetched;
  ASSERT_TRUE(station.ReadRegisters(11202, 3));
  ASSERT_TRUE(FileTransfer(station, 1, stopped, fetched)
                  .DownloadModbusFile({kEvents, station.Pair(11203)}, sample));

  ThrowAt(
      [&](std::string_view bytes) {
        std::vector<uint16_t> words;
        for (size_t i = 1; i < bytes.size() && i < 2000; i += 2) {
          words.push_back(TwoBytes(bytes[i - 1], bytes[i]));
        }
        bench.unit.SetFileRecord(kDamaged, 0, words);
        const InstrumentFile file = {kDamaged, std::ssize(words)};
        std::string image;
        fetched.clear();
        FileTransfer transfer(station, 1, stopped, fetched);
        EXPECT_EQ(transfer.DownloadModbusPartialFile(file, file.words / 2, image), !words.empty());
        EXPECT_LE(image.size(), bytes.size());
        const QDDateTime since = QDDateTime::FromSeconds(0), now(2024, 5, 6, 13, 0, 0, 0, 0);
        SaveStdFileDownloaded(device, QDDriverDevice::kFileEvq, image, since, {});
        SaveStdFileDownloaded(device, QDDriverDevice::kFileStd, image, since, now);
      },
      {sample});
}
