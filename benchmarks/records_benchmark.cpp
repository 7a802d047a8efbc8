// An analyser's stored history over HTTP: how long records.xml takes for a year of 30 s records, in
// terms of a month of them.
#include <arpa/inet.h>

#include <cstdio>

#include "core/main_cfg.h"
#include "driversupport/devices/arvel.h"
#include "driversupport/history/std_format.h"
#include "driversupport/history/std_layout.h"
#include "measure.h"
#include "platform/system/files.h"
#include "remote/http_server.h"
#include "support/data_bytes.h"
#include "support/meridane_setup.h"
#include "support/packed_date.h"
#include "system/comm_system.h"
#include "testing/processes.h"
#include "testing/temporary_folder.h"
#include "tools/paths.h"
#include "user/security_manager.h"
#include "web/process_http_request.h"

namespace {

constexpr int kVariables = 10;
constexpr QDDateTimeSpan kPeriod(0, 0, 0, 30, 0, 0);

void WriteMonth(const QDDriverDeviceArvel& device, int month) {
  StdFileTemplate header("DrvArvel", "Alpha", 1);
  header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, kPeriod.TotalSeconds());
  for (int i = 0; i < kVariables; ++i) {
    header.AddRecordVariable(kStdUnsigned32, static_cast<uint16_t>(4 + i));
  }
  const std::vector<uint8_t> bytes = header.Bytes();
  std::string file(bytes.begin(), bytes.end());
  std::vector<uint8_t> record(4 + 4 * kVariables + 2);
  // Each is dated at the end of its period.
  const QDDateTime begin(2023, month, 1, 0, 0, 0, 0, 0);
  for (QDDateTime time = begin; time.Month() == month; time += kPeriod) {
    PutBig32(record.data(), PackStdDate(time, 2000));
    for (int i = 1; i <= kVariables; ++i) PutBig32(&record[4 * i], 2300 + time.Minute());
    SealBlock(record.data(), record.size());
    file.append(record.begin(), record.end());
  }
  QDWString path;
  device.FileName(path, begin, QDDriverDevice::kFileStd);
  if (!CreateDirectoryW(path) || !ReplaceFile(path, file)) std::abort();
}

double Seconds(int port, const char* end) {
  const std::string command =
      "curl -sg -o /dev/null -w '%{size_download}' 'http://127.0.0.1:" + std::to_string(port) +
      "/services/user/records.xml?begin=01012023?period=FILE?var=Line.VI1?end=" + end + "'";
  return Milliseconds([&] {
           if (std::atof(RunCommand(command).c_str()) < 1e6) std::abort();
         }) /
         1000;
}

}  // namespace

int main() {
  const TemporaryFolder folder;
  setenv("MERIDANE_ROOT", folder.Path().c_str(), 1);
  QDMeridaneSetup setup;
  QDMainCfg configuration;
  configuration.Create(L"main");
  configuration.Publish();
  QDCommSystem system;
  QDSecurityManager security;
  QDDriverDeviceArvel device;
  XmlDocument cfg;
  cfg.Parse("<D><Name>Line</Name><SavePeriod>30</SavePeriod><STDPath>C:\\data\\</STDPath></D>");
  if (!device.LoadCfg(*cfg.Root()) || !device.Start()) return 1;
  for (int month = 1; month <= 12; ++month) WriteMonth(device, month);
  QDHttpServer server;
  server.Setup(&ProcessHttpRequest, "Meridane", 0, 2);
  if (!server.Start(htonl(INADDR_LOOPBACK), true)) return 1;
  const int port = server.Port();
  // The first reading makes the files' indices.
  Seconds(port, "01012024");
  double month = 1e9, year = 1e9;
  for (int round = 0; round < 5; ++round) {
    month = std::min(month, Seconds(port, "01022023"));
    year = std::min(year, Seconds(port, "01012024"));
  }
  std::printf("records.xml of a month %.3f s, of a year %.3f s: %.1f times\n", month, year,
              year / month);
}
