#include "driversupport/devices/learned_map.h"

#include <algorithm>
#include <ranges>

namespace {

// Between two looks for what the instrument seems to lack: they may cost its line some seconds.
constexpr std::chrono::seconds kFirstPause(5), kLongestPause(3600);

int OtherFunction(int function) {
  return function == kReadInputRegisters ? kReadHoldingRegisters : kReadInputRegisters;
}

// The first request that reads with this function; null when none does.
const RegisterMap::Block* FirstBlock(const RegisterMap& map, int function) {
  const auto block = std::ranges::find(map.Blocks(), function, &RegisterMap::Block::function);
  return block == map.Blocks().end() ? nullptr : &*block;
}

// A refusal is an answer too.
bool Answers(ModbusStation& station, const RegisterMap::Block& block, int function) {
  return station.ReadRegisters(block.start, block.count, function) || station.AnsweredWithError();
}

bool SetsAllBits(const ModbusStation& reply, const RegisterMap::Block& block) {
  const int bytes = block.function == kReadCoils ? (block.count + 7) / 8 : 2 * block.count;
  return std::ranges::all_of(std::views::iota(0, bytes),
                             [&](int i) { return reply.Byte(i) == 0xFF; });
}

}  // namespace

bool LearnedMap::IsThere(ModbusStation& station, const RegisterMap& map) {
  const RegisterMap::Block* block = FirstBlock(map, kReadInputRegisters);
  if (!block) block = FirstBlock(map, kReadHoldingRegisters);
  return !block || Answers(station, *block, block->function) ||
         Answers(station, *block, OtherFunction(block->function));
}

bool LearnedMap::Identify(ModbusStation& station, const RegisterMap& map) {
  map_ = nullptr;
  silent_function_ = 0;
  for (const int function : {kReadInputRegisters, kReadHoldingRegisters}) {
    const Block* const block = FirstBlock(map, function);
    if (!block) continue;
    // After an attempt that this function has ended, the other one tells whether anybody is there.
    const bool by_other = missed_function_ == function;
    if (!Answers(station, *block, by_other ? OtherFunction(function) : function)) {
      missed_function_ = by_other ? 0 : function;
      return false;
    }
    if (!by_other) continue;
    missed_function_ = 0;
    // A reply may get lost; but some instruments answer no function that they lack.
    constexpr int kTimes = 2;
    if (!Attempt(kTimes, [&] { return Answers(station, *block, function); })) {
      silent_function_ = function;
    }
  }
  AwaitNextLook(kFirstPause);
  return true;
}

void LearnedMap::AwaitNextLook(std::chrono::seconds pause) {
  pause_ = std::min(pause, kLongestPause);
  learn_at_ = Clock::now() + pause_;
}

void LearnedMap::BeginPass(ModbusStation& station, const RegisterMap& map) {
  const bool learn_anew = Clock::now() >= learn_at_;
  if (learn_anew) {
    const Block* const unanswered = FirstBlock(map, silent_function_);
    if (unanswered && Answers(station, *unanswered, silent_function_)) silent_function_ = 0;
    AwaitNextLook(2 * pause_);
  }
  if (learn_anew || !IsOf(map)) blocks_ = map.Blocks();
  map_ = &map;
}

LearnedMap::Answer LearnedMap::Read(ModbusStation& station, size_t place) {
  Block& block = blocks_[place];
  bool lacks_address = false, read = false;
  // Some gateways set all bits for a lost reply. What had told something else is asked for again.
  constexpr int kTimes = 3;
  const int first = block.variables.front();
  const bool tells = Attempt(telling_.contains(first) ? kTimes : 1, [&] {
    read = Ask(station, block, lacks_address);
    return !read || !SetsAllBits(station, block);
  });
  if (read) tells ? void(telling_.insert(first)) : void(telling_.erase(first));
  if (!read && !station.AnsweredWithError()) return kSilent;
  if (!lacks_address || block.variables.size() < 2) return read ? kRead : kRefused;
  // An instrument that refuses some addresses still has the others. Where it has these as they
  // should be, what the other function has read is something else.
  if (read && LacksEach(station, block)) {
    block.function = OtherFunction(block.function);
  } else {
    Block rest = map_->SplitOff(block);
    blocks_.insert(blocks_.begin() + static_cast<ptrdiff_t>(place) + 1, std::move(rest));
  }
  return kLearned;
}

// Asks by the other function only if the instrument lacks the one that the block names. A refusal
// may also be for some address in the block.
bool LearnedMap::Ask(ModbusStation& station, const Block& block, bool& lacks_address) const {
  const auto ask = [&](int function) {
    const bool read = function == kReadCoils
                          ? station.ReadCoils(block.start, block.count)
                          : station.ReadRegisters(block.start, block.count, function);
    lacks_address |= station.LacksAddress();
    return read;
  };
  if (block.function != silent_function_) {
    if (ask(block.function)) return true;
    if (block.function == kReadCoils || !station.Lacks()) return false;
  }
  return ask(OtherFunction(block.function));
}

// Whether it refuses each variable of the block by itself. A lost reply tells nothing.
bool LearnedMap::LacksEach(ModbusStation& station, const Block& block) const {
  return std::ranges::all_of(block.variables, [&](int place) {
    const RegisterVariable& variable = map_->Variables()[place];
    return !station.ReadRegisters(variable.address, variable.count, block.function) &&
           station.AnsweredWithError();
  });
}
