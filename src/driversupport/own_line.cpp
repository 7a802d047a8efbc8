#include "driversupport/own_line.h"

#include <algorithm>

#include "driversupport/connections/driver_connection_rs.h"
#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/registry.h"
#include "platform/system/threads.h"
#include "support/driver_catalogue.h"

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

QDOwnLine::QDOwnLine(QDDriver& polled) : polled_(polled) {
  QDDriverRegistry::Get().Remove(&polled);
}

bool QDOwnLine::Load(const XmlNode& node) {
  Close();
  const QDWString word = node.Value(L"Type");
  for (const LineKind& kind : kKinds) {
    if (word != kind.word) continue;
    std::unique_ptr<QDDriverConnection> connection(kind.make());
    QDDriverRegistry::Get().Remove(connection.get());
    if (!connection->LoadCfg(node)) return false;
    connection->Add(&polled_);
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
  // Writes the owner's name over the one that the connection was loaded with.
  return owner.QDDriver::SaveCfg(node);
}

void QDOwnLine::Close() {
  if (!connection_) return;
  connection_->Stop();
  while (!connection_->Stopped()) Sleep(0);
  Exchange(nullptr);
}

void QDOwnLine::End(QDDriver& owner) {
  QDDriverRegistry::Get().Remove(&owner);
  Close();
}

// The old connection is deleted without the lock: deleting takes the registry's lock, under which
// With may run.
void QDOwnLine::Exchange(std::unique_ptr<QDDriverConnection> connection) {
  std::unique_lock lock(mutex_);
  connection_.swap(connection);
  lock.unlock();
}

bool QDHasOwnLine::AllowsNetwork(const XmlNode& node) {
  const QDWString kind = node.Value(L"Type"), model = node.Value(L"Driver");
  std::vector<QDWString> allowed;
  return kind != L"RS" && QDDriver::HasConnection(CatalogueWord(model), allowed) &&
         std::find(allowed.begin(), allowed.end(), kind) != allowed.end();
}
