#pragma once

#include <span>
#include <vector>

#include "driversupport/devices/common/modbus_station.h"

// How fields of an instrument's set-up lie in its registers: a table of fields for each block that
// the instrument wants read and written whole.

enum class CfgWidth { kWord, kPair, kHighByte };

template <typename Cfg>
struct CfgField {
  int address;
  CfgWidth width;
  int32_t (*get)(const Cfg&);
  void (*set)(Cfg&, int32_t);
};

// A field by its accessors: MakeCfgField<&CDeviceCfg::AlarmMax, &CDeviceCfg::SetAlarmMax>(...).
template <auto kGet, auto kSet, typename Cfg>
constexpr CfgField<Cfg> MakeCfgField(int address, CfgWidth width) {
  return {address, width, [](const Cfg& cfg) { return static_cast<int32_t>((cfg.*kGet)()); },
          [](Cfg& cfg, int32_t value) { (cfg.*kSet)(value); }};
}

template <typename Cfg>
struct CfgBlock {
  int start;
  int count;
  std::span<const CfgField<Cfg>> fields;
};

template <typename Cfg>
bool ReadCfgBlock(ModbusStation& station, const CfgBlock<Cfg>& block, Cfg& cfg) {
  if (!station.ReadRegisters(block.start, block.count)) return false;
  for (const CfgField<Cfg>& field : block.fields) {
    switch (field.width) {
      case CfgWidth::kWord:
        field.set(cfg, station.Register(field.address));
        break;
      case CfgWidth::kPair:
        field.set(cfg, static_cast<int32_t>(station.Pair(field.address)));
        break;
      case CfgWidth::kHighByte:
        field.set(cfg, station.Register(field.address) >> 8);
        break;
    }
  }
  return true;
}

// Registers without a field are written as 0.
template <typename Cfg>
bool WriteCfgBlock(ModbusStation& station, const CfgBlock<Cfg>& block, const Cfg& cfg) {
  std::vector<uint16_t> registers(block.count);
  for (const CfgField<Cfg>& field : block.fields) {
    uint16_t* at = &registers[field.address - block.start];
    const auto value = static_cast<uint32_t>(field.get(cfg));
    switch (field.width) {
      case CfgWidth::kWord:
        *at = static_cast<uint16_t>(value);
        break;
      case CfgWidth::kPair:
        at[0] = static_cast<uint16_t>(value >> 16);
        at[1] = static_cast<uint16_t>(value);
        break;
      case CfgWidth::kHighByte:
        *at = static_cast<uint16_t>(value << 8);
        break;
    }
  }
  return station.WriteRegisters(block.start, registers);
}
