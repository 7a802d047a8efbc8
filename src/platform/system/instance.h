#pragma once

#include "platform/system/storage/file_lock.h"

// Sees to it that a program runs once. It counts as running while it holds the lock file of its
// name, so a crash leaves nothing behind that would lock the user out.
class SingleInstance {
 public:
  explicit SingleInstance(const wchar_t* name);

  // Makes this process the one instance, until End or its end. False when another one runs; with
  // `wait`, waits for that to end. Any errno but EWOULDBLOCK then tells why the lock file cannot be
  // made.
  bool Begin(bool wait = false);
  void End();

  // For a second start: asks the running instance to bring its window to the front. False when
  // nobody listens.
  bool AskToShow() const;
  // For the running instance: a descriptor that becomes readable when such a request has come, and
  // what takes the request from it.
  int ShowRequests() const { return listener_; }
  bool TakeShowRequest();

 private:
  std::string name_;
  FileLock lock_;
  ScopedFile listener_;
};
