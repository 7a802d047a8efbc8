#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "testing/simulated_analyser.h"
#include "testing/simulated_car_park.h"

// Lines and units that a text describes, with values that move like a plant's. An entry a line, "#"
// begins a comment:
//
//   tcp 5020 modbus-tcp            a line: tcp, udp or terminal; its port, or COM3; its framing
//   unit 1                         a unit on that line, by its station
//   input 0 is 500                 input registers; also holding, coil and discrete
//   input 20 are 50 1 3            as "is", for the registers from there on
//   input 1*2 wave 2300 40 60      two registers for one value: middle, swing, seconds a turn
//   input 3*2 wave 2300 40 60 20   the same, 20 seconds later
//   input 5*2 count 100000 3.5     a counter: where it begins, and what it gains a second
//   discrete 0 steps 30 0 1        every 30 seconds the next of these values
//   input 7 day 20 80 60 + wave 0 5 47   the day's values at 0, 8 and 16 o'clock, with a ripple
//   input 10060 clock              six registers: day, month, year, hour, minute and second, in UTC
//   unit 2 card 7                  a unit with an Arvel's memory card, which holds seven days
//   record 1004 0 0.1              a word of its list, in hex: input 0 (named before), times 0.1
//   since 1767225600               seconds count from then (UTC, since 1970), not from the start
//   analyser kestrom 2             all that a line has: a quality analyser with two days of records
//
// Framings are modbus-tcp, modbus-rtu, quality (for a jandoral, jandorin or kestrom) and car-park.
// A line of the last has these in place of units:
//
//   sensor 257 steps 20 0 1        a sensor, by its address: it sees a car while the value is not 0
//   display 7                      also multi-display
//   module 9 1 count 0 0.1         a module, and the pulses at one of its channels
class SimulatedPlant {
 public:
  // The time that the values follow, in seconds since 1970: the machine's, or any other that a
  // history is to be made of. Called by the threads of the lines.
  using Clock = std::function<double()>;
  explicit SimulatedPlant(Clock clock = &Now);

  // Reads the text and opens all lines. False with what is wrong, and in which line of the text.
  bool Start(std::string_view text, std::string& error);
  // Only reads the text: its units answer to Ask.
  bool Load(std::string_view text, std::string& error);
  // What a unit on that line ("5020", "COM3") replies to a request, both in Modbus/RTU frames.
  // Empty when there is none. It takes no time.
  Bytes Ask(const std::string& place, Bytes request) const;
  bool HasUnits(const std::string& place) const;

 private:
  using Curve = std::function<double(double seconds)>;
  struct Line {
    std::string kind;
    std::string place;
    std::vector<std::unique_ptr<SimulatedModbusUnit>> units;
    std::unique_ptr<SimulatedAnalyser> analyser;
    std::unique_ptr<SimulatedParkingBus> car_park;
    std::unique_ptr<SimulatedLine> line;
  };

  static double Now();
  bool Read(const std::vector<std::string>& words);
  bool ReadLine(const std::vector<std::string>& words);
  bool ReadBusDevice(const std::vector<std::string>& words);
  bool ReadValue(const std::vector<std::string>& words);
  bool ReadConstants(const std::vector<std::string>& words, int address, int registers);
  bool ReadUnit(const std::vector<std::string>& words);
  bool ReadAnalyser(const std::vector<std::string>& words);
  bool ReadRecord(const std::vector<std::string>& words);
  static bool Open(Line& line);

  const Clock clock_;
  double since_;
  // Of the unit that is being read: its input registers, and the words of its card.
  std::map<int, Curve> inputs_;
  std::shared_ptr<std::map<int, Curve>> recorded_;
  std::vector<Line> lines_;
};
