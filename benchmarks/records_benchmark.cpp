// An analyser's stored history over HTTP: how long records.xml takes for a year of 30 s records, in
// terms of a month of them. And what it takes to give the month's files of many devices further
// columns at once, as the first save after an upgrade does.
#include <cstdio>
#include <thread>

#include "driversupport/history/continued_file.h"
#include "measure.h"
#include "platform/system/memory.h"
#include "stored_year.h"
#include "testing/processes.h"

namespace {

double Seconds(int port, const char* end) {
  const std::string command =
      "curl -sg -o /dev/null -w '%{size_download}' 'http://127.0.0.1:" + std::to_string(port) +
      "/services/user/records.xml?begin=01012023?period=FILE?var=Line.VI1?end=" + end + "'";
  return Milliseconds([&] {
           if (std::atof(RunCommand(command).c_str()) < 1e6) std::abort();
         }) /
         1000;
}

double UpgradeMegabytes(const QDDriverDevice& device) {
  constexpr int kDevices = 48, kColumns = 20;
  std::vector<uint16_t> codes;
  for (int i = 0; i < kColumns; ++i) codes.push_back(static_cast<uint16_t>(4 + i));
  const auto number = [](const QDDateTime& time, size_t) { return 2300 + time.Minute(); };
  if (!WriteMonthFile(device, 2024, 1, codes, number)) std::abort();
  const QDDateTime end(2024, 2, 1, 0, 0, 0, 0, 0);
  QDWString path;
  device.FileName(path, end - QDDateTimeSpan(1, 0, 0, 0, 0, 0), QDDriverDevice::kFileStd);
  StdLayout further;
  {
    QDStdFile file;
    if (!file.Open(path, true)) std::abort();
    StdFileTemplate header(file.Layout());
    header.AddRecordVariable(kStdUnsigned32, 59);
    if (!further.Take(header)) std::abort();
  }
  const auto path_of = [&](int i) { return QDFormat(L"%s.%d.std", path.Text(), i); };
  for (int i = 0; i < kDevices; ++i) {
    if (!CopyFileW(path, path_of(i)) || !QDStdFile().Open(path_of(i), false)) std::abort();
  }
  return PeakMegabytes([&] {
    std::vector<std::jthread> lines;
    for (int i = 0; i < kDevices; ++i) {
      lines.emplace_back([&, i] {
        QDStdFile file;
        if (!OpenToContinue(file, path_of(i), further, end) || file.StdCode2VarIndex(59) < 0) {
          std::abort();
        }
      });
    }
  });
}

}  // namespace

int main() {
  ShareHeapsAmongThreads();  // as the program does
  const auto number = [](const QDDateTime& time, size_t) { return 2300 + time.Minute(); };
  const StoredYear plant(30, {4, 5, 6, 7, 8, 9, 10, 11, 12, 13}, number);
  const int port = plant.Port();
  // The first reading makes the files' indices.
  Seconds(port, "01012024");
  double month = 1e9, year = 1e9;
  for (int round = 0; round < 5; ++round) {
    month = std::min(month, Seconds(port, "01022023"));
    year = std::min(year, Seconds(port, "01012024"));
  }
  std::printf("records.xml of a month %.3f s, of a year %.3f s: %.1f times (at most 13)\n", month,
              year, year / month);
  std::printf("further columns for the files of 48 devices: %.0f MB more (at most 100)\n",
              UpgradeMegabytes(plant.Device()));
}
