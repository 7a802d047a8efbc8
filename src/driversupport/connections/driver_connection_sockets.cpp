#include "driversupport/connections/driver_connection_sockets.h"

#include "platform/system/text/text.h"

bool QDSocketConnection::LoadCfg(const XmlNode& node) {
  if (!QDDriverConnection::LoadCfg(node)) return false;
  const auto port = [&](const wchar_t* key) { return static_cast<WORD>(ReadInt(node.Value(key))); };
  address_ = WideToUtf8(node.Value(L"Address").View());
  peer_port_ = port(L"Socket");
  if (keeps_setup_port_) setup_port_ = port(L"SocketCfg");
  port_.SetPeer(address_, peer_port_);
  return true;
}

bool QDSocketConnection::SaveCfg(XmlNode& node) {
  const bool saved = QDDriverConnection::SaveCfg(node);
  node.SetValue(L"Address", address_.c_str());
  node.SetValue(L"Socket", int{peer_port_});
  if (keeps_setup_port_) node.SetValue(L"SocketCfg", int{setup_port_});
  return saved;
}
