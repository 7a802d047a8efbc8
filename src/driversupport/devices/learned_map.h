#pragma once

#include <chrono>
#include <set>

#include "driversupport/devices/gmodbus_map.h"

// How the registers of a map are read from one instrument, as its answers have taught: it may lack
// a function, which some never answer and others refuse, or some of the addresses.
//
// What one seemed to lack may have been a lost reply, or be there later. So all is forgotten after
// a while, and learned anew. Used by the polling thread.
class LearnedMap {
 public:
  using Block = RegisterMap::Block;
  enum Answer {
    kSilent,
    kRefused,
    kRead,     // its registers are in the station
    kLearned,  // the place holds another request now: ask again
  };

  // Whether the instrument answers any function.
  static bool IsThere(ModbusStation& station, const RegisterMap& map);
  // Finds out which functions it answers; false when none. A silent one is asked one thing an
  // attempt, as its line waits for each.
  bool Identify(ModbusStation& station, const RegisterMap& map);

  // Before each pass over the blocks, and in the middle of one when the map is another.
  void BeginPass(ModbusStation& station, const RegisterMap& map);
  bool IsOf(const RegisterMap& map) const { return map_ == &map; }
  // The requests that bring all values.
  const std::vector<Block>& Blocks() const { return blocks_; }
  Answer Read(ModbusStation& station, size_t place);

 private:
  using Clock = std::chrono::steady_clock;

  bool Ask(ModbusStation& station, const Block& block, bool& lacks_address) const;
  bool LacksEach(ModbusStation& station, const Block& block) const;
  void AwaitNextLook(std::chrono::seconds pause);

  const RegisterMap* map_ = nullptr;  // that the blocks are of; null: to be taken anew
  std::vector<Block> blocks_;         // in smaller pieces where it lacks an address
  std::set<int> telling_;             // first variables of blocks whose last reply set not all bits
  int missed_function_ = 0;           // one that was unanswered in the last attempt to identify it
  int silent_function_ = 0;           // one that it leaves unanswered, for want of it
  std::chrono::seconds pause_{0};     // until all is learned anew
  Clock::time_point learn_at_;
};
