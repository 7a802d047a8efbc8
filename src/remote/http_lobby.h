#pragma once

#include <atomic>
#include <list>
#include <memory>
#include <mutex>
#include <span>

#include "remote/http_arrival.h"
#include "remote/tcp_socket.h"

// A connection to the web server.
struct HttpVisitor {
  // Closes it without a farewell: what was sent to it has long arrived.
  ~HttpVisitor();

  QDTcpSocket socket;
  uint32_t address = 0;  // of the peer
  HttpArrival arrival;
};

// Where the web server keeps its connections until they have said what they want and a worker is
// free: who is silent or slow costs no worker. Used by the server's thread, but for the last three.
class HttpLobby {
 public:
  static constexpr size_t kPlaces = 256;
  // Of all bodies together, in bytes.
  static constexpr size_t kRoomForBodies = 32 << 20;

  // Before all else, and again after Close(), which closes every connection.
  bool Open();
  void Close();

  // Accepts connections and reads their requests; waits at most so long for either, or for Wake().
  // Who takes too long is closed. When the places or the room for bodies run out, so is the oldest
  // of the addresses that have taken most of them, best one without a whole request.
  void Attend(QDTcpSocket& listener, int milliseconds);

  // Whether a connection has sent a whole request.
  bool HasRequest() const { return !ready_.empty(); }
  // Gives up one of these: the one that has waited longest, of the address that has the fewest
  // among `served`, a list with an address for each worker at work. Only while HasRequest().
  std::unique_ptr<HttpVisitor> TakeRequest(std::span<const uint32_t> served);

  // Whether a request waits while no worker is free.
  std::atomic<bool> is_crowded = false;
  // Takes a connection back whose next request is not whole yet.
  void TakeBack(std::unique_ptr<HttpVisitor> visitor);
  // A worker has become free.
  void Wake();

 private:
  using Visitors = std::list<std::unique_ptr<HttpVisitor>>;

  void Admit(QDTcpSocket& listener);
  void MakeRoom();

  // Both in order of time.
  Visitors speaking_;
  Visitors ready_;

  std::mutex mutex_;  // guards returned_
  Visitors returned_;

  // Wake() sends into the one, and Attend waits for the other.
  QDTcpSocket bell_rope_;
  QDTcpSocket bell_;
  std::atomic<bool> has_rung_ = false;
};
