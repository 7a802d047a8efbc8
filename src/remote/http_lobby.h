#pragma once

#include <list>
#include <string>

#include "remote/http_head.h"
#include "remote/tcp_socket.h"

// Where the web server keeps the connections that it has accepted, until they have said what they
// want and a worker is free: who is silent or slow costs no worker. Used by one thread.
class HttpLobby {
 public:
  static constexpr size_t kPlaces = 256;

  // Accepts connections and reads their heads; waits at most so long for either. When the places
  // run out, the oldest connection without a whole head is closed. So is one that takes too long.
  void Attend(QDTcpSocket& listener, int milliseconds);

  // Whether a connection has a whole head.
  bool HasRequest() const { return !ready_.empty(); }
  // Gives up the one that has had it longest, to an empty socket. Only while HasRequest().
  void TakeRequest(QDTcpSocket& socket, std::string& head);

 private:
  struct Visitor {
    // Nothing was sent to it, so it needs no farewell.
    ~Visitor();

    QDTcpSocket socket;
    HttpHead head{kLongestRequestHead};
    uint32_t arrival = 0;  // ticks
  };

  void Admit(QDTcpSocket& listener);

  // Both in order of time.
  std::list<Visitor> speaking_;
  std::list<Visitor> ready_;
};
