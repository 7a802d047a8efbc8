#include "platform/system/network/network_setup.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <net/if.h>

TEST(NetworkSetup, FindsTheInterfaceOfAnAddress) {
  unsigned index = 0;
  ASSERT_TRUE(GetBestInterface(inet_addr("127.0.0.1"), index));
  char name[IF_NAMESIZE];
  EXPECT_STREQ(if_indextoname(index, name), "lo");
}

TEST(NetworkSetup, RefusesAnInterfaceThatIsNotThere) {
  const uint8_t hardware_address[6] = {2, 0, 0, 0, 0, 1};
  EXPECT_FALSE(CreateIpNetEntry(0xFFFFFF, hardware_address, inet_addr("10.1.2.3")));
  EXPECT_FALSE(DeleteIpNetEntry(0xFFFFFF, inet_addr("10.1.2.3")));
}
