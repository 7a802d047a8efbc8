#pragma once

#include <compare>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "platform/system/storage/files.h"

// Dynamic data exchange between the programs of one user: a client opens a conversation on a topic
// of a service, and is advised of the items that it follows. A service is a local socket
// (local_socket.h), and a conversation a connection to it.

enum DdeType : uint32_t {
  XTYP_CONNECT = 1,  // a client's first message, with the topic
  XTYP_CONNECT_CONFIRM,
  XTYP_ADVSTART,
  XTYP_ADVREQ,
  XTYP_ADVDATA,
  XTYP_ADVSTOP,
  XTYP_DISCONNECT,
  XTYP_REQUEST,
  XTYP_POKE,
  XTYP_EXECUTE,
  kDdeAccepted,  // one of these two answers each message of a client
  kDdeRefused,
};

enum DdeFormat : uint32_t { CF_TEXT = 1, CF_OEMTEXT = 7, CF_UNICODETEXT = 13, kXlTable = 0xC000 };

// A service, a topic or an item. Names are equal without regard to case.
struct DdeName {
  std::wstring text;

  std::weak_ordering operator<=>(const DdeName& other) const;
  bool operator==(const DdeName& other) const { return std::is_eq(*this <=> other); }
};

// What travels: five numbers of 32 bits, the lowest byte first (type, format, and the lengths of
// topic, item and data), then topic and item in UTF-8, and the data.
struct DdeMessage {
  enum Found { kWhole, kPartial, kTooLong };

  uint32_t type = 0;
  uint32_t format = 0;
  DdeName topic = {};
  DdeName item = {};
  std::string data = {};

  std::string Bytes() const;
  // Becomes the message that the bytes begin with, and takes it off them.
  Found Take(std::string& bytes);
};

// The name of a service's socket.
std::string DdeSocketName(const DdeName& service);

// The servers' side. It belongs to one thread, on which it calls back.
class DdeInstance {
 public:
  using Conversation = int;  // its number is given to no other while it lasts

  // Hears each message of a client, and XTYP_CONNECT_CONFIRM, XTYP_ADVREQ and XTYP_DISCONNECT.
  // True accepts it. For XTYP_ADVREQ it leaves the data and their format in the message.
  using Callback = std::function<bool(const DdeName& service, Conversation, DdeMessage&)>;

  explicit DdeInstance(Callback callback);

  // -1 when the instance is of no use. Whenever it can be read, call Dispatch.
  int Descriptor() const { return events_; }
  void Dispatch();

  // Offers a service, in place of whoever did before.
  bool DdeNameService(const DdeName& service);
  // Asks for the item's data for each conversation that follows it, and sends them. A client that
  // has stopped reading loses its conversation at the next Dispatch.
  void DdePostAdvise(const DdeName& topic, const DdeName& item);

 private:
  struct Service {
    ScopedFile listener;
    DdeName name;
  };
  struct Client {
    ScopedFile socket;
    DdeName service;
    std::optional<DdeName> topic = {};         // once its conversation is open
    std::map<DdeName, uint32_t> formats = {};  // of the items that it follows
    std::string received = {};
  };

  bool Watch(int descriptor);
  void Accept(const Service& service);
  bool Receive(Client& client);
  bool Accepts(Client& client, DdeMessage& message);
  void Drop(Conversation conversation);

  const Callback callback_;
  const ScopedFile events_;
  std::map<int, Service> services_;  // by their descriptors
  std::map<int, Client> clients_;
};
