#include "platform/system/instance.h"

#include "platform/system/network/local_socket.h"
#include "platform/system/text/text.h"

SingleInstance::SingleInstance(const wchar_t* name)
    : name_(WideToUtf8(name)), lock_(name_ + ".lock") {}

bool SingleInstance::Begin(bool wait) {
  if (!lock_.Lock(wait)) return false;
  // The program also runs where the socket cannot be made; it only does not come forward.
  if (!listener_.IsOpen()) listener_ = ListenLocal(name_ + ".show");
  return true;
}

void SingleInstance::End() {
  listener_.Close();
  lock_.Unlock();
}

bool SingleInstance::AskToShow() const { return ConnectLocal(name_ + ".show").IsOpen(); }

bool SingleInstance::TakeShowRequest() { return AcceptLocal(listener_).IsOpen(); }
