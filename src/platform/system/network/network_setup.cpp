#include "platform/system/network/network_setup.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <net/if_arp.h>
#include <netinet/in.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

namespace {

// A socket that is only asked.
class Asker {
 public:
  ~Asker() {
    if (socket_ >= 0) close(socket_);
  }
  operator int() const { return socket_; }

 private:
  const int socket_ = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
};

sockaddr_in Native(uint32_t address) {
  sockaddr_in native{};
  native.sin_family = AF_INET;
  native.sin_addr.s_addr = address;
  return native;
}

// The address that this machine would have as the sender.
bool FindSender(uint32_t address, uint32_t& sender) {
  const Asker asker;
  sockaddr_in native = Native(address);
  native.sin_port = htons(1);
  socklen_t size = sizeof native;
  auto* const any = reinterpret_cast<sockaddr*>(&native);
  // Sends nothing: it only chooses the way.
  if (connect(asker, any, size) != 0 || getsockname(asker, any, &size) != 0) return false;
  sender = native.sin_addr.s_addr;
  return true;
}

bool MakeEntry(unsigned interface_index, uint32_t address, arpreq& entry) {
  entry = {};
  const sockaddr_in native = Native(address);
  std::copy_n(reinterpret_cast<const char*>(&native), sizeof native,
              reinterpret_cast<char*>(&entry.arp_pa));
  return if_indextoname(interface_index, entry.arp_dev) != nullptr;
}

}  // namespace

bool IsOnLocalNetwork(uint32_t address) {
  ifaddrs* interfaces = nullptr;
  if (getifaddrs(&interfaces) != 0) return false;
  const auto number = [](const sockaddr* any) {
    return reinterpret_cast<const sockaddr_in*>(any)->sin_addr.s_addr;
  };
  bool local = false;
  for (const ifaddrs* each = interfaces; each != nullptr && !local; each = each->ifa_next) {
    if (!each->ifa_addr || !each->ifa_netmask || each->ifa_addr->sa_family != AF_INET) continue;
    local = ((number(each->ifa_addr) ^ address) & number(each->ifa_netmask)) == 0;
  }
  freeifaddrs(interfaces);
  return local;
}

bool GetBestInterface(uint32_t address, unsigned& interface_index) {
  uint32_t sender = 0;
  ifaddrs* interfaces = nullptr;
  if (!FindSender(address, sender) || getifaddrs(&interfaces) != 0) return false;
  unsigned found = 0;
  for (const ifaddrs* each = interfaces; each != nullptr && found == 0; each = each->ifa_next) {
    if (each->ifa_addr == nullptr || each->ifa_addr->sa_family != AF_INET) continue;
    const auto* const own = reinterpret_cast<const sockaddr_in*>(each->ifa_addr);
    if (own->sin_addr.s_addr == sender) found = if_nametoindex(each->ifa_name);
  }
  freeifaddrs(interfaces);
  if (found == 0) return false;
  interface_index = found;
  return true;
}

bool CreateIpNetEntry(unsigned interface_index, const uint8_t* hardware_address, uint32_t address) {
  arpreq entry;
  if (!MakeEntry(interface_index, address, entry)) return false;
  entry.arp_flags = ATF_PERM | ATF_COM;
  entry.arp_ha.sa_family = ARPHRD_ETHER;
  std::copy_n(hardware_address, 6, reinterpret_cast<uint8_t*>(entry.arp_ha.sa_data));
  return ioctl(Asker(), SIOCSARP, &entry) == 0;
}

bool DeleteIpNetEntry(unsigned interface_index, uint32_t address) {
  arpreq entry;
  return MakeEntry(interface_index, address, entry) && ioctl(Asker(), SIOCDARP, &entry) == 0;
}
