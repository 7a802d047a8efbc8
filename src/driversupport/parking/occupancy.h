#pragma once

#include <vector>

#include "tools/dates/date_time.h"

// What happened on one place since its last record was stored. Times are UTC.
class OccupancySums {
 public:
  // Forgets all stays: the sums cover the time from then on. The movements stay.
  void Restart(const QDDateTime& time);

  void Come(const QDDateTime& time);
  // The car came before the sums began, and its movement is stored.
  void GoOn(const QDDateTime& time) { since_ = time; }
  void Leave(const QDDateTime& time);
  // Nobody knows how long the present stay lasted: it does not count.
  void Lose() { since_.Invalidate(); }

  int Movements() const { return movements_; }
  // How much of the time until then the place was occupied, from 0 to 100.
  double Percent(const QDDateTime& end) const;
  // The sums until then are stored; what came later stays for the next record.
  void DropUntil(const QDDateTime& end);

 private:
  struct Stay {
    QDDateTime begin, end;
  };

  QDDateTime begin_;
  std::vector<Stay> stays_;  // those that have ended
  QDDateTime since_;         // of the present stay; invalid without one
  int movements_ = 0;
};
