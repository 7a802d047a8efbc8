#include "app/plant.h"

#include <gtest/gtest.h>

#include "app/web_server.h"
#include "remote/tcp_socket.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"

namespace {

bool listens = false;
void FindOut() {
  listens = QDTcpSocket().Connect("127.0.0.1", QDMeridaneSetup::Get().HttpServerPort());
}

// Else the alarms would stop first, and then wait for what reports compute for viewers.
TEST(Plant, StopsItsWebServerBeforeWhatItServes) {
  QDMeridaneSetup setup;
  QDCommSystem system;
  const std::vector<RunModeService> services = {{FindOut, FindOut}};
  ASSERT_TRUE(StartHttpServer());
  services.front().start();
  EXPECT_TRUE(listens);
  Plant(services).StopAll();
  EXPECT_FALSE(listens);
}

}  // namespace
