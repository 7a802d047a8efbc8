#include "platform/system/network/dde.h"

#include <sys/epoll.h>
#include <sys/socket.h>

#include <array>
#include <cstring>

#include "platform/system/network/local_socket.h"
#include "platform/system/text/text.h"

namespace {

using Head = std::array<uint32_t, 5>;
constexpr uint32_t kLongestPiece = 4096;  // of a topic, an item or the data
constexpr size_t kMostClients = 256;

// Never waits. After a failure the socket reads as ended.
void Send(int socket, const DdeMessage& message) {
  const std::string bytes = message.Bytes();
  const ssize_t sent = send(socket, bytes.data(), bytes.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
  if (sent != static_cast<ssize_t>(bytes.size())) shutdown(socket, SHUT_RDWR);
}

}  // namespace

std::weak_ordering DdeName::operator<=>(const DdeName& other) const {
  return CompareNoCase(text.c_str(), other.text.c_str()) <=> 0;
}

std::string DdeMessage::Bytes() const {
  const std::string topic_bytes = WideToUtf8(topic.text), item_bytes = WideToUtf8(item.text);
  const auto length = [](const std::string& text) { return static_cast<uint32_t>(text.size()); };
  const Head head = {type, format, length(topic_bytes), length(item_bytes), length(data)};
  return std::string(reinterpret_cast<const char*>(head.data()), sizeof head) + topic_bytes +
         item_bytes + data;
}

DdeMessage::Found DdeMessage::Take(std::string& bytes) {
  Head head;
  if (bytes.size() < sizeof head) return kPartial;
  std::memcpy(head.data(), bytes.data(), sizeof head);
  const auto [its_type, its_format, topic_length, item_length, data_length] = head;
  if (std::max({topic_length, item_length, data_length}) > kLongestPiece) return kTooLong;
  const size_t length = sizeof head + topic_length + item_length + data_length;
  if (bytes.size() < length) return kPartial;

  const std::string_view rest = std::string_view(bytes).substr(sizeof head);
  *this = {its_type,
           its_format,
           {Utf8ToWide(rest.substr(0, topic_length))},
           {Utf8ToWide(rest.substr(topic_length, item_length))},
           std::string(rest.substr(topic_length + item_length, data_length))};
  bytes.erase(0, length);
  return kWhole;
}

std::string DdeSocketName(const DdeName& service) {
  std::wstring name = service.text;
  for (wchar_t& unit : name) unit = ToLowerUnit(unit);
  return WideToUtf8(name) + ".dde";
}

DdeInstance::DdeInstance(Callback callback)
    : callback_(std::move(callback)), events_(epoll_create1(EPOLL_CLOEXEC)) {}

bool DdeInstance::Watch(int descriptor) {
  epoll_event event = {.events = EPOLLIN, .data = {.fd = descriptor}};
  return epoll_ctl(events_, EPOLL_CTL_ADD, descriptor, &event) == 0;
}

bool DdeInstance::DdeNameService(const DdeName& service) {
  ScopedFile listener = ListenLocal(DdeSocketName(service));
  const int descriptor = listener;
  if (!Watch(descriptor)) return false;
  services_[descriptor] = {std::move(listener), service};
  return true;
}

// One event a call: whoever keeps sending cannot keep the thread from its other work.
void DdeInstance::Dispatch() {
  epoll_event event{};
  if (epoll_wait(events_, &event, 1, 0) != 1) return;
  const int descriptor = event.data.fd;
  if (const auto service = services_.find(descriptor); service != services_.end()) {
    Accept(service->second);
  } else if (!Receive(clients_.at(descriptor))) {
    Drop(descriptor);
  }
}

void DdeInstance::Accept(const Service& service) {
  ScopedFile socket = AcceptLocal(service.listener);
  const int descriptor = socket;
  if (clients_.size() >= kMostClients || !Watch(descriptor)) return;
  clients_.emplace(descriptor, Client{std::move(socket), service.name});
}

// False when the client has gone, or does not speak our language.
bool DdeInstance::Receive(Client& client) {
  char piece[kLongestPiece];
  const ssize_t got = recv(client.socket, piece, sizeof piece, MSG_DONTWAIT);
  if (got <= 0) return false;
  client.received.append(piece, got);
  for (;;) {
    DdeMessage message;
    const DdeMessage::Found found = message.Take(client.received);
    if (found != DdeMessage::kWhole) return found == DdeMessage::kPartial;
    if (message.type == XTYP_DISCONNECT) return false;
    const bool accepted = Accepts(client, message);
    Send(client.socket,
         {accepted ? kDdeAccepted : kDdeRefused, message.format, message.topic, message.item});
  }
}

bool DdeInstance::Accepts(Client& client, DdeMessage& message) {
  const auto ask = [&] { return callback_(client.service, client.socket, message); };
  if (!client.topic) {
    if (message.type != XTYP_CONNECT || !ask()) return false;
    client.topic = message.topic;
    message.type = XTYP_CONNECT_CONFIRM;
    ask();
    return true;
  }
  message.topic = *client.topic;
  switch (message.type) {
    case XTYP_ADVSTART:
      if (!ask()) return false;
      client.formats[message.item] = message.format;
      return true;
    case XTYP_ADVSTOP:
      if (client.formats.erase(message.item) == 0) return false;
      ask();
      return true;
    case XTYP_REQUEST:
    case XTYP_POKE:
    case XTYP_EXECUTE:
      return ask();
    default:
      return false;
  }
}

void DdeInstance::Drop(Conversation conversation) {
  const Client& client = clients_.at(conversation);
  DdeMessage message = {.type = XTYP_DISCONNECT};
  if (client.topic) callback_(client.service, conversation, message);
  epoll_ctl(events_, EPOLL_CTL_DEL, conversation, nullptr);
  clients_.erase(conversation);
}

void DdeInstance::DdePostAdvise(const DdeName& topic, const DdeName& item) {
  for (const auto& [conversation, client] : clients_) {
    const auto followed = client.formats.find(item);
    if (client.topic != topic || followed == client.formats.end()) continue;
    DdeMessage message = {XTYP_ADVREQ, followed->second, *client.topic, followed->first};
    if (!callback_(client.service, conversation, message)) continue;
    message.type = XTYP_ADVDATA;
    Send(client.socket, message);
  }
}
