#pragma once

#include <algorithm>
#include <functional>
#include <span>
#include <type_traits>
#include <vector>

#include "driversupport/devices/common/modbus_station.h"

// How an instrument's set-up lies in its registers, said once for reading and writing: a table of
// fields, and the blocks of registers that the instrument wants read and written whole.

struct CfgWidth {
  int bits;
  int shift = 0;  // within a register
};
constexpr CfgWidth kCfgWord{16}, kCfgPair{32}, kCfgHighByte{8, 8}, kCfgLowByte{8};

template <typename Cfg>
struct CfgField {
  int address;
  CfgWidth width;
  // The channel is for values that the record has more than once.
  int32_t (*get)(const Cfg& cfg, int channel);
  void (*set)(Cfg& cfg, int channel, int32_t value);
  int channels = 1;       // whose values follow each other
  bool inverted = false;  // a 0 says "yes"

  constexpr CfgField Inverted() const {
    CfgField field = *this;
    field.inverted = true;
    return field;
  }
};

// A field by its accessors, with or without a channel.
template <auto kGet, auto kSet, typename Cfg>
constexpr CfgField<Cfg> MakeCfgField(int address, CfgWidth width, int channels = 1) {
  constexpr bool kByChannel = std::is_invocable_v<decltype(kGet), const Cfg&, int>;
  return {address, width,
          [](const Cfg& cfg, int channel) {
            if constexpr (kByChannel)
              return static_cast<int32_t>(std::invoke(kGet, cfg, channel));
            else
              return static_cast<int32_t>(std::invoke(kGet, cfg));
          },
          [](Cfg& cfg, int channel, int32_t value) {
            if constexpr (kByChannel)
              std::invoke(kSet, cfg, channel, value);
            else
              std::invoke(kSet, cfg, value);
          },
          channels};
}
// Of a value that CFG_VALUE or CFG_FIELDS gave the record: CFG_REGISTER(Cfg, AlarmMax, 1150,
// kCfgPair), and the number of its channels, if it has any.
#define CFG_REGISTER(Cfg, Name, ...) MakeCfgField<&Cfg::Name, &Cfg::Set##Name, Cfg>(__VA_ARGS__)

template <typename Cfg>
struct CfgBlock {
  int start;
  int count;
  std::span<const CfgField<Cfg>> fields;  // those that begin in it count
  // Where each channel has such a block: from one to the next, how many there may be, and which the
  // instrument has.
  int step = 0;
  int channels = 1;
  bool (*has)(const Cfg& cfg, int channel) = nullptr;

  bool Holds(const CfgField<Cfg>& field) const {
    return field.address >= start && field.address < start + count;
  }
};

// From what the station has just read, which may be more than the block.
template <typename Cfg>
void TakeCfgBlock(const ModbusStation& station, const CfgBlock<Cfg>& block, Cfg& cfg,
                  int channel = 0) {
  for (const CfgField<Cfg>& field : block.fields) {
    int at = field.address + channel * block.step;
    for (int i = 0; block.Holds(field) && i < field.channels; ++i, ++at) {
      const auto [bits, shift] = field.width;
      const int32_t value =
          bits == 32 ? station.SignedPair(at++) : station.Register(at) >> shift & ((1 << bits) - 1);
      field.set(cfg, channel + i, field.inverted ? value == 0 : value);
    }
  }
}

// Registers without a field are 0.
template <typename Cfg>
std::vector<uint16_t> CfgRegisters(const CfgBlock<Cfg>& block, const Cfg& cfg, int channel = 0) {
  std::vector<uint16_t> registers(block.count);
  for (const CfgField<Cfg>& field : block.fields) {
    int at = field.address - block.start;
    for (int i = 0; block.Holds(field) && i < field.channels; ++i, ++at) {
      const auto [bits, shift] = field.width;
      const int32_t held = field.get(cfg, channel + i), value = field.inverted ? held == 0 : held;
      if (bits == 32) registers[at++] = HighWord(value);
      registers[at] |= (value & ((1 << std::min(bits, 16)) - 1)) << shift;
    }
  }
  return registers;
}

template <typename Cfg>
bool ReadCfgBlock(ModbusStation& station, const CfgBlock<Cfg>& block, Cfg& cfg, int channel = 0) {
  if (!station.ReadToWriteBack(block.start + channel * block.step, block.count)) return false;
  TakeCfgBlock(station, block, cfg, channel);
  return true;
}
template <typename Cfg>
bool WriteCfgBlock(ModbusStation& station, const CfgBlock<Cfg>& block, const Cfg& cfg,
                   int channel = 0) {
  return station.WriteRegisters(block.start + channel * block.step,
                                CfgRegisters(block, cfg, channel));
}

// One request for each channel that the instrument has.
template <typename Cfg>
bool ReadCfgChannels(ModbusStation& station, const CfgBlock<Cfg>& block, Cfg& cfg) {
  for (int i = 0; i < block.channels; ++i) {
    if (block.has(cfg, i) && !ReadCfgBlock(station, block, cfg, i)) return false;
  }
  return true;
}
template <typename Cfg>
bool WriteCfgChannels(ModbusStation& station, const CfgBlock<Cfg>& block, const Cfg& cfg) {
  for (int i = 0; i < block.channels; ++i) {
    if (block.has(cfg, i) && !WriteCfgBlock(station, block, cfg, i)) return false;
  }
  return true;
}
