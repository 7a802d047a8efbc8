#include "driversupport/own_line.h"

#include "driversupport/connections/driver_connection_rs.h"
#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/registry.h"
#include "platform/system/threads.h"

namespace {

struct LineKind {
  const wchar_t* word;
  const CRuntimeClass* (*runtime_class)();
  QDDriverConnection* (*make)();
};

template <typename Connection>
constexpr LineKind Kind(const wchar_t* word) {
  return {word, &Connection::GetThisClass, []() -> QDDriverConnection* { return new Connection; }};
}

constexpr LineKind kKinds[] = {
    Kind<QDDriverConnectionUDP>(L"UDP"),
    Kind<QDDriverConnectionTCP>(L"TCP"),
    Kind<QDDriverConnectionModbusTCP>(L"ModbusTCP"),
    Kind<QDDriverConnectionRS>(L"RS"),
};

}  // namespace

bool QDOwnLine::Load(const XmlNode& node, QDDriver& device) {
  Close();
  const QDWString word = node.Value(L"Type");
  for (const LineKind& kind : kKinds) {
    if (word != kind.word) continue;
    std::unique_ptr<QDDriverConnection> connection(kind.make());
    QDDriverRegistry::Get().Remove(connection.get());
    if (!connection->LoadCfg(node)) return false;
    connection->Add(&device);
    Exchange(std::move(connection));
    return true;
  }
  return false;
}

bool QDOwnLine::Save(XmlNode& node, QDDriver& owner) const {
  if (!connection_ || !connection_->SaveCfg(node)) return false;
  for (const LineKind& kind : kKinds) {
    if (connection_->GetRuntimeClass() == kind.runtime_class()) node.SetValue(L"Type", kind.word);
  }
  // The connection has written the name that it was loaded with; the owner's may be newer.
  return owner.QDDriver::SaveCfg(node);
}

void QDOwnLine::StopAndWait() {
  if (!connection_) return;
  connection_->Stop();
  while (!connection_->Stopped()) Sleep(0);
}

void QDOwnLine::Close() {
  StopAndWait();
  Exchange(nullptr);
}

// The old one is deleted without the lock: that takes the registry's, under which With may run.
void QDOwnLine::Exchange(std::unique_ptr<QDDriverConnection> connection) {
  std::unique_lock lock(mutex_);
  connection_.swap(connection);
  lock.unlock();
}
