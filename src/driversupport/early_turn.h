#pragma once

class QDDriverConnection;

// A device that its line asks between the turns of two others whether it can wait for its own.
class TakesEarlyTurns {
 public:
  // On the polling thread.
  virtual bool NeedsTurn(const QDDriverConnection& line) const = 0;
  // Asked between two turns that are far apart. False when it leaves that unanswered.
  virtual bool IsThere(QDDriverConnection& line) = 0;

 protected:
  ~TakesEarlyTurns() = default;
};
