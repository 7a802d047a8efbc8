#pragma once

#include <arpa/inet.h>

#include <cstdlib>

#include "core/main_cfg.h"
#include "driversupport/devices/arvel/arvel.h"
#include "remote/http_server.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "testing/month_file.h"
#include "testing/temporary_folder.h"
#include "tools/format.h"
#include "user/security_manager.h"
#include "web/process_http_request.h"

// An installation of one analyser, "Line", that has stored all of 2023, and its web server. The
// program ends when a part of it cannot be made.
class StoredYear {
 public:
  // A record each `period` seconds, with a number for each code: see WriteMonthFile.
  StoredYear(int period, const std::vector<uint16_t>& codes,
             const std::function<uint32_t(const QDDateTime&, size_t)>& number,
             int connections = 2) {
    configuration_.Create(L"main");
    configuration_.Publish();
    XmlDocument cfg;
    cfg.Parse(Format("<D><Name>Line</Name><SavePeriod>%d</SavePeriod>"
                     "<STDPath>C:\\data\\</STDPath></D>",
                     period)
                  .c_str());
    if (!device_.LoadCfg(*cfg.Root()) || !device_.Start()) std::abort();
    for (int month = 1; month <= 12; ++month) {
      if (!WriteMonthFile(device_, 2023, month, codes, number)) std::abort();
    }
    server_.Setup(&ProcessHttpRequest, "Meridane", 0, connections);
    if (!server_.Start(htonl(INADDR_LOOPBACK), true)) std::abort();
  }

  const QDDriverDevice& Device() const { return device_; }
  int Port() const { return server_.Port(); }

 private:
  const TemporaryFolder folder_;
  const int is_root_ = setenv("MERIDANE_ROOT", folder_.Path().c_str(), 1);  // before what uses it
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDCommSystem system_;
  QDSecurityManager security_;
  QDDriverDeviceArvel device_;
  QDHttpServer server_;
};
