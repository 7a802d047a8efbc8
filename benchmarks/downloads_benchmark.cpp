// A month of a quality analyser's records, fetched and stored, beside rz receiving the same files
// with one fsync each. Both get them from sz over a local socket. The time that an analyser needs
// between its messages is left out.
#include <fcntl.h>
#include <sys/wait.h>

#include <cstdio>

#include "driversupport/devices/quality/analyser_bench_testing.h"
#include "driversupport/devices/quality/jandor.h"
#include "driversupport/history/std_file.h"
#include "measure.h"
#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"

namespace {

constexpr int kPeriod = 600, kRecords = 28 * 144;
constexpr double kGoal = 1.5;

// As an analyser with fifty harmonics records them.
AnalyserFile Month(const QDDateTime& start) {
  std::vector<uint16_t> columns;
  for (uint16_t code = 4; code < 46; ++code) columns.push_back(code);
  for (uint16_t code = 500; code < 800; ++code) columns.push_back(0x4000 + code);
  AnalyserFile file({{0x5000 + 310, kPeriod}}, columns);
  std::vector<double> numbers(columns.size());
  for (int i = 0; i < kRecords; ++i) {
    for (double& number : numbers) number = rand() % 30'000;
    file.Add(start.Seconds() + QDDateTime::kEpoch + i * kPeriod, numbers);
  }
  return file;
}

bool ReceiveWithRz(const std::string& file, const TemporaryFolder& from,
                   const TemporaryFolder& to) {
  std::ofstream(from.Path() + "/records", std::ios::binary) << file;
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return false;
  const auto start = [](const std::vector<std::string>& words, const TemporaryFolder& folder,
                        int end) {
    const pid_t process = StartProcess(
        words,
        {.folder = folder.Path(), .errors = "/dev/null", .descriptors = {{end, 0}, {end, 1}}});
    close(end);
    return process;
  };
  const pid_t sz = start({"sz", "-q", "records"}, from, ends[0]);
  const pid_t rz = start({"rz", "-q", "-y"}, to, ends[1]);
  int status = -1;
  waitpid(rz, &status, 0);
  const ScopedFile received(open((to.Path() + "/records").c_str(), O_RDONLY));
  const bool whole =
      status == 0 && fsync(received) == 0 && _filelength(received) == std::ssize(file);
  EndProcess(sz);
  return whole;
}

}  // namespace

int main() {
  const TemporaryFolder root, from, to;
  setenv("MERIDANE_ROOT", root.Path().c_str(), 1);
  std::filesystem::create_directories(root.Path() + "/drive_c");
  const QDMeridaneSetup setup;
  QDDateTime start = QDDateTime::UTC() - QDDateTimeSpan(70, 0, 0, 0, 0, 0);
  start.SetDate(start.Year(), start.Month(), 1);

  LrzszBench bench(SimulatedAnalyser::kJandoral);
  bench.state.files["STD"] = Month(start);
  QDDriverDeviceJandor device;
  XmlDocument cfg;
  cfg.Parse("<D><Name>PQ</Name><Id>1</Id><StNum>1</StNum><STDPath>C:\\data\\</STDPath></D>");
  device.LoadCfg(*cfg.Root());
  device.Start();

  std::vector<std::string> files;
  bench.state.spoil_file = [&](const std::string& file) { files.push_back(file); };
  const double ours = Milliseconds([&] {
    for (size_t before = SIZE_MAX; before != files.size();) {
      before = files.size();
      for (int turn = 0; turn < 6; ++turn) device.Work(bench);
    }
  });
  bool sound = true;
  const double theirs = Milliseconds([&] {
    for (const std::string& file : files) sound = ReceiveWithRz(file, from, to) && sound;
  });

  QDWString path;
  device.FileName(path, start, QDDriverDevice::kFileStd);
  if (QDStdFile stored; !sound || !stored.Open(path, true) || stored.NRecords() != kRecords) {
    std::puts("Not all records have arrived");
    return 1;
  }
  std::printf("%d records in %zu files: %.0f ms, rz and fsync %.0f ms: %.2f times (goal %.1f)\n",
              kRecords, files.size(), ours, theirs, ours / theirs, kGoal);
}
