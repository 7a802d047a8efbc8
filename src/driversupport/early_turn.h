#pragma once

class QDDriverConnection;

// A device that its line asks between the turns of two others whether it can wait for its own.
class TakesEarlyTurns {
 public:
  // On the polling thread.
  virtual bool NeedsTurn(const QDDriverConnection& line) const = 0;

 protected:
  ~TakesEarlyTurns() = default;
};
