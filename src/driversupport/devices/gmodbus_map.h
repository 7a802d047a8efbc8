#pragma once

#include <vector>

#include "driversupport/devices/common/modbus_station.h"
#include "driversupport/devices/common/user_variable.h"

// A user's variable and the registers, or the coil, that hold it.
struct RegisterVariable : UserVariable {
  explicit RegisterVariable(const XmlNode& node);

  bool binary;  // a coil; any further ones only fill the gap to the next variable
  int address;  // as it is sent
  int count;
  bool ieee754;
  bool has_sign;
  AnalogInput analog;

  // Coils have one. What can be written is a holding register, anything else an input register,
  // unless the instrument refuses that.
  int ReadFunction() const;
  // The lowest and the highest whole number that its registers hold.
  std::pair<double, double> Range() const;
  // The lowest and the highest number that users can force; twice 0 where nothing limits them.
  std::pair<double, double> ForcedRange(bool as_shown) const;
  // Whether the protocol can ask for it, and its count means a number: 1, 2 or 4 registers.
  bool IsSound() const;
};

// What the configuration of a generic Modbus device says: its variables, and the requests that
// bring their values. It does not change.
class RegisterMap {
 public:
  // One request of the polling cycle: variables of one kind side by side.
  struct Block {
    int function;  // 1 for coils; for registers the one that is tried first
    int start;
    int count;
    std::vector<int> variables;  // by their places in Variables()
  };

  RegisterMap() = default;
  explicit RegisterMap(const XmlNode& node);

  const std::vector<RegisterVariable>& Variables() const { return variables_; }
  const std::vector<Block>& Blocks() const { return blocks_; }
  // Takes the second half of its variables, of at least two, off a block.
  Block SplitOff(Block& block) const;
  // The registers, in the order of their addresses, with which the variable shows that value, or
  // the nearest that it can show; empty when there are none.
  std::vector<uint16_t> Encode(const RegisterVariable& variable, double value) const;
  // How many decimals, from so many on, write that value exactly enough to leave its registers
  // alone.
  int ExactDecimals(const RegisterVariable& variable, double value, int decimals) const;
  // Its registers and what kind of number they hold, as a text without blanks.
  std::wstring HowRead(const RegisterVariable& variable) const;
  // The variable's value in the reply to its block. It may be no finite number.
  double Decode(const RegisterVariable& variable, const ModbusStation& reply) const;

 private:
  void MakeBlocks(int limit);

  std::vector<RegisterVariable> variables_;
  std::vector<Block> blocks_;
  bool low_word_first_ = false;
};
