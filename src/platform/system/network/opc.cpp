#include "platform/system/network/opc.h"

#include <algorithm>
#include <mutex>

#include "platform/system/text/text.h"

namespace {

struct Directory {
  std::mutex mutex;  // guards the rest
  bool initialized = false;
  std::vector<const OpcServerListing*> listings;
};

Directory& TheDirectory() {
  static Directory directory;
  return directory;
}

void SetInitialized(bool initialized) {
  const std::lock_guard lock(TheDirectory().mutex);
  TheDirectory().initialized = initialized;
}

// Calls `use` with each server that can be reached.
template <typename Use>
void ForEachListing(Use use) {
  Directory& directory = TheDirectory();
  const std::lock_guard lock(directory.mutex);
  if (!directory.initialized) return;
  for (const OpcServerListing* listing : directory.listings) use(*listing);
}

}  // namespace

OpcServerListing::OpcServerListing(std::wstring its_computer, ServerBrowserData its_data,
                                   std::shared_ptr<OpcServer> its_server)
    : computer(std::move(its_computer)), data(std::move(its_data)), server(std::move(its_server)) {
  const std::lock_guard lock(TheDirectory().mutex);
  TheDirectory().listings.push_back(this);
}

OpcServerListing::~OpcServerListing() {
  const std::lock_guard lock(TheDirectory().mutex);
  std::erase(TheDirectory().listings, this);
}

int OpcApplication::initialize() {
  SetInitialized(true);
  return kOpcOk;
}

void OpcApplication::terminate() { SetInitialized(false); }

std::vector<ServerBrowserData> BrowseOpcServers(const std::wstring& computer, int specification) {
  std::vector<ServerBrowserData> found;
  ForEachListing([&](const OpcServerListing& listing) {
    if (CompareNoCase(listing.computer.c_str(), computer.c_str()) == 0 &&
        listing.server->Specification() >= specification) {
      found.push_back(listing.data);
    }
  });
  return found;
}

int DaSession::connect(bool active) {
  disconnect();
  std::shared_ptr<OpcServer> server;
  ForEachListing([&](const OpcServerListing& listing) {
    if (listing.data.url == url_) server = listing.server;
  });
  if (!server || server->State() < 0 || server->Specification() < forced_specification_) {
    return kOpcFailed;
  }
  server_ = server;
  active_ = active;
  return kOpcOk;
}

int DaSession::getSupportedOpcSpecification() const {
  const auto server = Server();
  return server ? server->Specification() : kOpcFailed;
}

int DaSession::getStatus(int& state) const {
  const auto server = Server();
  state = server ? server->State() : kOpcFailed;
  return std::min(state, kOpcOk);
}

std::vector<DaAddressSpaceElement> DaSession::browse(const DaAddressSpaceElement& parent,
                                                     int kind) const {
  const auto server = Server();
  return server ? server->Browse(parent.item_id, kind) : std::vector<DaAddressSpaceElement>();
}

int DaSubscription::read(std::vector<OpcVariant>& values, std::vector<int>& results) const {
  values.assign(item_ids_.size(), {});
  results.assign(item_ids_.size(), kOpcFailed);
  const auto server = session_.Server();
  return server && session_.active_ && server->Read(item_ids_, values, results) ? kOpcOk
                                                                                : kOpcFailed;
}

int DaSubscription::write(double value) const {
  const auto server = session_.Server();
  if (!server) return kOpcFailed;
  int result = kOpcOk;
  for (const std::wstring& id : item_ids_) result = std::min(result, server->Write(id, value));
  return result;
}
