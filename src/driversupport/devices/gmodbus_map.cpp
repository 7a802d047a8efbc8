#include "driversupport/devices/gmodbus_map.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

#include "driversupport/counters/counter_readings.h"
#include "platform/system/text/text.h"
#include "tools/xml/xml_nodes.h"

namespace {

constexpr int kAddresses = 65536;
constexpr int kMostRegisters = 120;
constexpr int kMostCoils = 2000;  // in one reply

// How many registers, or coils, one request asks for; a longer variable has one of its own.
int BlockLimit(const XmlNode& node) {
  return std::clamp(ReadInt(node.Value(L"maxRegisters", L"120")), 1, kMostRegisters);
}

}  // namespace

RegisterVariable::RegisterVariable(const XmlNode& node)
    : UserVariable(node),
      binary(node.Value(L"type") != L"NUMERIC"),
      address(ReadInt(node.Value(L"initAddress"))),
      count(ReadInt(node.Value(L"registers"))),
      ieee754(IsTrue(node, L"iee754")),
      has_sign(!ieee754 && IsTrue(node, L"sign")),
      analog(node) {
  if (ieee754) decimals = 0;
  shown_decimals = !binary && (ieee754 || analog.used) ? kDecimalsOfReals : decimals;
}

int RegisterVariable::ReadFunction() const {
  if (binary) return kReadCoils;
  return IsWritten() ? kReadHoldingRegisters : kReadInputRegisters;
}

std::pair<double, double> RegisterVariable::ForcedRange(bool as_shown) const {
  if (binary) return {0, 1};
  if (count > 2 || (ieee754 && as_shown)) return {0, 0};
  const auto [lowest, highest] = Range();
  if (!as_shown) return {lowest, highest};
  const double unit = std::pow(10.0, -decimals);
  return std::minmax({analog.Scale(lowest * unit), analog.Scale(highest * unit)});
}

std::pair<double, double> RegisterVariable::Range() const {
  const double top = std::ldexp(1.0, 16 * count - has_sign);
  return {has_sign ? -top : 0, top - 1};
}

bool RegisterVariable::IsSound() const {
  if (address < 0 || address >= kAddresses || count > kAddresses - address) return false;
  return binary ? count >= 1 && count <= kMostCoils : count == 1 || count == 2 || count == 4;
}

RegisterMap::RegisterMap(const XmlNode& node) : low_word_first_(IsTrue(node, L"littleEndianData")) {
  if (const XmlNode* variables = node.Node(L"variables")) {
    for (const XmlNode* child : variables->Childs()) {
      if (child->Tag() == L"variable") variables_.emplace_back(*child);
    }
  }
  MakeBlocks(BlockLimit(node));
}

void RegisterMap::MakeBlocks(int limit) {
  std::vector<int> polled;
  for (int i = 0; i < static_cast<int>(variables_.size()); ++i) {
    if (variables_[i].IsRead() && variables_[i].IsSound()) polled.push_back(i);
  }
  // Coils come last: the registers tell before whether a gateway answers for the instrument.
  std::ranges::stable_sort(polled, {}, [this](int place) {
    return std::pair(variables_[place].binary, variables_[place].address);
  });
  for (int place : polled) {
    const RegisterVariable& variable = variables_[place];
    // Variables that overlap lie in blocks of their own.
    auto block = std::find_if(blocks_.begin(), blocks_.end(), [&](const Block& b) {
      return b.function == variable.ReadFunction() && b.count + variable.count <= limit &&
             b.start + b.count == variable.address;
    });
    if (block == blocks_.end()) {
      block = blocks_.insert(block, {variable.ReadFunction(), variable.address, 0, {}});
    }
    block->count += variable.count;
    block->variables.push_back(place);
  }
}

RegisterMap::Block RegisterMap::SplitOff(Block& block) const {
  const auto middle = block.variables.begin() + block.variables.size() / 2;
  const int start = variables_[*middle].address;
  Block rest{
      block.function, start, block.start + block.count - start, {middle, block.variables.end()}};
  block.count -= rest.count;
  block.variables.erase(middle, block.variables.end());
  return rest;
}

std::vector<uint16_t> RegisterMap::Encode(const RegisterVariable& variable, double value) const {
  const double number = variable.analog.Unscale(value) * std::pow(10.0, variable.decimals);
  if (!std::isfinite(number)) return {};
  uint64_t bits = 0;
  if (variable.ieee754 && variable.count == 2) {
    constexpr double kMost = std::numeric_limits<float>::max();
    bits = std::bit_cast<uint32_t>(static_cast<float>(std::clamp(number, -kMost, kMost)));
  } else if (variable.ieee754 && variable.count == 4) {
    bits = std::bit_cast<uint64_t>(number);
  } else if (const auto [lowest, highest] = variable.Range(); number >= highest) {
    bits = UINT64_MAX >> (64 - 16 * variable.count + variable.has_sign);
  } else {
    const double whole = std::round(std::max(number, lowest));
    bits = whole < 0 ? static_cast<uint64_t>(static_cast<int64_t>(whole))
                     : static_cast<uint64_t>(whole);
  }
  std::vector<uint16_t> registers;
  for (int i = 0; i < variable.count; ++i) {
    const int place = low_word_first_ ? i : variable.count - 1 - i;
    registers.push_back(static_cast<uint16_t>(bits >> 16 * place));
  }
  return registers;
}

int RegisterMap::ExactDecimals(const RegisterVariable& variable, double value, int decimals) const {
  constexpr int kMost = 12;
  const auto changes = [&] {
    const double unit = std::pow(10.0, decimals);
    return Encode(variable, std::round(value * unit) / unit) != Encode(variable, value);
  };
  while (!variable.binary && decimals < kMost && changes()) ++decimals;
  return decimals;
}

std::wstring RegisterMap::HowRead(const RegisterVariable& variable) const {
  const bool swapped = low_word_first_ && variable.count > 1;
  return Format(L"%d:%d+%d%s%s%s/%d*%s", variable.ReadFunction(), variable.address, variable.count,
                swapped ? L"L" : L"", variable.ieee754 ? L"F" : L"", variable.has_sign ? L"S" : L"",
                variable.decimals, variable.analog.HowScaled());
}

double RegisterMap::Decode(const RegisterVariable& variable, const ModbusStation& reply) const {
  if (variable.binary) return variable.analog.Scale(reply.Coil(variable.address) ? 1 : 0);

  uint64_t bits = 0;
  for (int i = 0; i < variable.count; ++i) {
    const int offset = low_word_first_ ? variable.count - 1 - i : i;
    bits = bits << 16 | reply.Register(variable.address + offset);
  }
  if (variable.incremental && !variable.ieee754 &&
      IsNoReading(bits, 16 * variable.count, variable.has_sign)) {
    return NAN;
  }
  const auto number = [&]() -> double {
    if (variable.ieee754 && variable.count == 2) {
      return std::bit_cast<float>(static_cast<uint32_t>(bits));
    }
    if (variable.ieee754 && variable.count == 4) return std::bit_cast<double>(bits);
    if (!variable.has_sign) return static_cast<double>(bits);
    const int unused = 64 - 16 * variable.count;
    return static_cast<double>(static_cast<int64_t>(bits << unused) >> unused);
  };
  return variable.analog.Scale(number() / std::pow(10.0, variable.decimals));
}
