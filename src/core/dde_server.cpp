#include "core/dde_server.h"

#include "platform/system/storage/registry.h"
#include "support/meridane_setup.h"

QDDDEServer* QDDDEServer::server_ = nullptr;

bool QDDDEServer::Start() {
  const RegistryKey settings(HKEY_LOCAL_MACHINE, QDMeridaneSetup::Get().RegisterKey().View());
  use_local_number_format_ = settings.ReadDword(L"DDE_UseLocalNumberFormat").value_or(1) != 0;
  instance_.emplace(std::bind_front(&QDDDEServer::CallBack, this));
  if (instance_->Descriptor() < 0) return false;
  server_ = this;
  return true;
}

bool QDDDEServer::AddService(const wchar_t* name, ConnectionTest can_connect,
                             ConversationFactory connect) {
  if (server_ != this || !instance_->DdeNameService({name})) return false;
  services_[{name}] = {can_connect, connect};
  return true;
}

void QDDDEServer::Stop() {
  if (server_ != this) return;
  conversations_.clear();
  server_ = nullptr;
  services_.clear();
  instance_.reset();
}

bool QDDDEServer::CallBack(const DdeName& service, DdeInstance::Conversation handle,
                           DdeMessage& message) {
  switch (message.type) {
    case XTYP_CONNECT:
      return services_.at(service).can_connect(message.topic);
    case XTYP_CONNECT_CONFIRM:
      conversations_[handle] = services_.at(service).connect();
      return true;
    case XTYP_ADVSTART:
      return conversations_.at(handle)->AdviseStart(message.topic, message.item);
    case XTYP_ADVREQ:
      return conversations_.at(handle)->AdviseRequest(message);
    case XTYP_ADVSTOP:
      conversations_.at(handle)->AdviseStop(message.topic, message.item);
      return true;
    case XTYP_DISCONNECT:
      conversations_.erase(handle);
      return true;
    default:
      return false;
  }
}
