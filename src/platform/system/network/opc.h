#pragma once

#include <memory>
#include <string>
#include <vector>

// The client's side of OPC Data Access. This system has no transport for it: what can be reached
// are the servers of this very process, which say so with an OpcServerListing. Every other address
// is like a server that does not answer.
//
// Calls that answer a number fail with a negative one. An object belongs to one thread at a time.

constexpr int kOpcOk = 0;
constexpr int kOpcFailed = static_cast<int>(0x80004005);

enum OpcSpecification : int { kOpcDa1 = 3, kOpcDa2 = 4, kOpcDa3 = 16 };
constexpr int kOpcRunning = 1;  // the state of a server that works

// An item's value: a number of one of three types, or any other value as its text.
struct OpcVariant {
  enum Type { kSingle = 4, kDouble = 5, kText = 8, kUnsigned32 = 19 };

  int type = kText;
  double number = 0;
  std::wstring text = {};
};

// A branch or a leaf of a server's address space. The root has an empty id.
struct DaAddressSpaceElement {
  enum Kind { kBranch = 1, kLeaf = 2 };

  std::wstring item_id;
  std::wstring name;
};

// What stands behind an address. Any thread calls it.
class OpcServer {
 public:
  virtual ~OpcServer() = default;

  // The newest one that it speaks.
  virtual int Specification() = 0;
  // Negative while it does not answer.
  virtual int State() = 0;
  // False when the whole call fails; else there is a value and a result for each item.
  virtual bool Read(const std::vector<std::wstring>& item_ids, std::vector<OpcVariant>& values,
                    std::vector<int>& results) = 0;
  virtual int Write(const std::wstring& item_id, double value) = 0;
  virtual std::vector<DaAddressSpaceElement> Browse(const std::wstring& item_id, int kind) = 0;
};

struct ServerBrowserData {
  std::wstring description;
  std::wstring url;
};

// While it lives, the server is found on that computer and reached at its address.
class OpcServerListing {
 public:
  OpcServerListing(std::wstring computer, ServerBrowserData data,
                   std::shared_ptr<OpcServer> server);
  OpcServerListing(const OpcServerListing&) = delete;
  OpcServerListing& operator=(const OpcServerListing&) = delete;
  ~OpcServerListing();

  const std::wstring computer;
  const ServerBrowserData data;
  const std::shared_ptr<OpcServer> server;
};

// No server is reached before initialize, or after terminate. Any thread.
class OpcApplication {
 public:
  static int initialize();
  static void terminate();
};

// The servers of a computer ("localhost" is this one) that speak a specification.
std::vector<ServerBrowserData> BrowseOpcServers(const std::wstring& computer, int specification);

// A connection to the server at an address.
class DaSession {
 public:
  explicit DaSession(std::wstring url) : url_(std::move(url)) {}

  // Only an active session reads.
  int connect(bool active);
  void disconnect() { server_.reset(); }

  int getSupportedOpcSpecification() const;
  // What the next connection speaks; it fails when the server does not.
  void setForcedOpcSpecification(int specification) { forced_specification_ = specification; }
  int getStatus(int& state) const;
  // What lies right below an element, of one kind; nothing after a failure.
  std::vector<DaAddressSpaceElement> browse(const DaAddressSpaceElement& parent, int kind) const;

 private:
  friend class DaSubscription;

  // Null unless it is connected and the server is still there.
  std::shared_ptr<OpcServer> Server() const { return server_.lock(); }

  const std::wstring url_;
  std::weak_ptr<OpcServer> server_;
  bool active_ = false;
  int forced_specification_ = 0;
};

// Items of a session that are read or written together. The session outlives it.
class DaSubscription {
 public:
  DaSubscription(const DaSession& session, std::vector<std::wstring> item_ids)
      : session_(session), item_ids_(std::move(item_ids)) {}

  // Fresh from their source: a value and a result for each item, in their order.
  int read(std::vector<OpcVariant>& values, std::vector<int>& results) const;
  // Writes one number to each item; fails when any refuses it.
  int write(double value) const;

 private:
  const DaSession& session_;
  const std::vector<std::wstring> item_ids_;
};
