#pragma once

#include <map>
#include <memory>
#include <vector>

#include "platform/system/network/dde.h"

// What a service does for one client.
class QDDDEConversation {
 public:
  virtual ~QDDDEConversation() = default;

  // The client wants to follow an item; false refuses.
  virtual bool AdviseStart(const DdeName& topic, const DdeName& item) = 0;
  virtual void AdviseStop(const DdeName& topic, const DdeName& item) = 0;
  // Gives the message the data of its topic and item, in its format or in another that it names.
  virtual bool AdviseRequest(DdeMessage& message) = 0;
};

// Lets other programs of this machine follow items of the services that were added. Requests, pokes
// and commands are refused. A process has one, on the window thread.
class QDDDEServer {
 public:
  using ConnectionTest = bool (*)(const DdeName& topic);
  using ConversationFactory = std::unique_ptr<QDDDEConversation> (*)();

  ~QDDDEServer() { Stop(); }

  bool Start();
  // After Start.
  bool AddService(const wchar_t* name, ConnectionTest can_connect, ConversationFactory connect);
  // Ends all conversations. Does nothing unless it was started.
  void Stop();

  // The one that is started, or null.
  static QDDDEServer* Get() { return server_; }
  // While it is started. The owner's loop calls its Dispatch.
  DdeInstance& DDEInstance() { return *instance_; }
  // Whether numbers in texts are written as the user reads them: the machine's setting
  // DDE_UseLocalNumberFormat.
  bool UseLocalNumberFormat() const { return use_local_number_format_; }

 private:
  struct Service {
    ConnectionTest can_connect;
    ConversationFactory connect;
  };

  bool CallBack(const DdeName& service, DdeInstance::Conversation handle, DdeMessage& message);

  static QDDDEServer* server_;
  std::optional<DdeInstance> instance_;
  std::map<DdeName, Service> services_;
  std::map<DdeInstance::Conversation, std::unique_ptr<QDDDEConversation>> conversations_;
  bool use_local_number_format_ = true;
};
