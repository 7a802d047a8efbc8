#pragma once

#include <cstdint>

#include "remote/tcp_socket.h"

// The room in memory that all requests share for stored values. Its first part is anybody's; beyond
// that, one request at a time gets all that it needs, so that each comes to its end. It makes way
// for the next once it has loaded, however slow its viewer is to read, unless too little is left.
// Others load beside it while all together have little.
//
// One for each request, on its thread.
class ValueRoom {
 public:
  // Thrown by Take, and caught by nobody who loads.
  struct Full {};

  // The viewer outlives it.
  explicit ValueRoom(QDTcpSocket& viewer) : viewer_(viewer) {}
  ValueRoom(const ValueRoom&) = delete;
  ValueRoom& operator=(const ValueRoom&) = delete;
  // Gives back all that the request took. Its data are freed by then.
  ~ValueRoom();

  // For so many values more, or fewer.
  void Take(int64_t values);
  // After Take has failed, and all is given back: waits until the request can have what it was
  // refused, each further time twice as much, or all that it needs. False when others have needed
  // the room for too long in all. Who keeps more than anybody only because he is slow to read his
  // answer is closed.
  bool Await();

 private:
  bool FindRoom();
  // Whether anybody else than the privileged request can have so many values more.
  static bool HasRoomBeside(int64_t values);
  void GiveUpPrivilege();

  QDTcpSocket& viewer_;
  int64_t values_ = 0;
  int64_t most_ = 0;    // at a time
  int64_t wanted_ = 0;  // when Take failed
  uint32_t waited_ms_ = 0;
};
