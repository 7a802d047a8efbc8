#pragma once

#include <arpa/inet.h>

#include <functional>
#include <list>
#include <mutex>
#include <thread>

#include "remote/http_head.h"

// A web server of this process that says whatever a test makes it say, byte by byte: a camera, or a
// host that has gone wrong.
class ScriptedHost {
 public:
  struct Request {
    std::string head, target, body;
    QDTcpSocket& socket;

    // False once the client has gone.
    bool Send(std::string_view bytes) const {
      const int length = static_cast<int>(bytes.size());
      return socket.Send(bytes.data(), length) == length;
    }
    bool Reply(int status, std::string_view text = "", const char* type = "text/xml") const {
      return Send(Format("HTTP/1.1 %d X\r\ncontent-type: %s\r\nContent-Length: %d\r\n\r\n%s",
                         status, type, text.size(), text));
    }
  };
  // Called for each request, on a thread of its connection; false closes that.
  using Script = std::function<bool(const Request&)>;

  explicit ScriptedHost(Script script) : script_(std::move(script)) {
    SocketAddress local;
    listener_.Listen(0, htonl(INADDR_LOOPBACK));
    GetLocalAddress(listener_, local);
    port_ = local.port;
    acceptor_ = std::thread([this] {
      while (connections_.emplace_back().socket.AcceptFrom(listener_, 0)) {
        Connection& connection = connections_.back();
        connection.thread = std::jthread([this, &connection] { Serve(connection.socket); });
      }
    });
  }
  ~ScriptedHost() {
    listener_.Close();
    acceptor_.join();
    for (Connection& connection : connections_) connection.socket.Close();
    connections_.clear();
  }

  int Port() const { return port_; }
  // Of all requests so far: the target, and behind a blank the body if there was one.
  std::vector<std::string> Requests() const {
    const std::lock_guard lock(mutex_);
    return requests_;
  }

 private:
  struct Connection {
    QDTcpSocket socket;
    std::jthread thread;
  };

  void Serve(QDTcpSocket& socket) {
    for (HttpHead head(kLongestRequestHead); head.ReceiveAll(socket) == HttpHead::kWhole;
         head.Clear()) {
      const std::string& text = head.Text();
      const size_t target = text.find(' ') + 1, length = text.find("Content-Length: ");
      Request request = {text, text.substr(target, text.find(' ', target) - target), "", socket};
      int missing = length == text.npos ? 0 : ReadInt(text.c_str() + length + 16);
      for (char byte; missing > 0 && socket.Receive(&byte, 1) == 1; --missing) request.body += byte;
      {
        const std::lock_guard lock(mutex_);
        requests_.push_back(request.target + (request.body.empty() ? "" : " " + request.body));
      }
      if (!script_(request)) break;
    }
    socket.Close();
  }

  const Script script_;
  QDTcpSocket listener_;
  int port_ = 0;
  std::list<Connection> connections_;  // the acceptor's while it runs
  std::thread acceptor_;
  mutable std::mutex mutex_;  // guards requests_
  std::vector<std::string> requests_;
};
