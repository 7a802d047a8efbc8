#include "driversupport/devices/gmodbus.h"

#include <atomic>
#include <barrier>
#include <cmath>
#include <random>

#include "driversupport/devices/common/polling_testing.h"
#include "driversupport/history/virtual_file.h"
#include "driversupport/logged/logger_data.h"
#include "driversupport/save_failures.h"
#include "support/meridane_setup.h"
#include "testing/libmodbus_server.h"
#include "testing/temporary_root.h"
#include "testing/wait_for.h"

namespace {

constexpr auto kInput = SimulatedModbusUnit::kInputRegisters;
constexpr auto kHolding = SimulatedModbusUnit::kHoldingRegisters;

// One element of a map. What `more` says counts before the rest.
std::string Variable(const char* id, int address, int count, const std::string& more = "") {
  return std::string("<variable>") + more + "<id>" + id + "</id><name>" + id +
         "</name><type>NUMERIC</type><wr>READ</wr><initAddress>" + std::to_string(address) +
         "</initAddress><registers>" + std::to_string(count) + "</registers></variable>";
}

XmlDocument Map(const std::string& variables, const std::string& more = "") {
  XmlDocument document;
  EXPECT_TRUE(document.Parse(("<Device><Name>Line 1</Name><Id>1</Id><StNum>1</StNum>"
                              "<SavePeriod>900</SavePeriod><STDPath>C:\\data\\</STDPath>" +
                              more + "<variables>" + variables + "</variables></Device>")
                                 .c_str()));
  return document;
}

class GenericModbus : public testing::Test {
 protected:
  void Load(const std::string& variables, const std::string& more = "") {
    EXPECT_TRUE(device_.LoadCfg(*Map(variables, more).Root()));
    device_.Stop();
    EXPECT_TRUE(device_.Start());
  }
  void Set(int first, std::initializer_list<int> values) {
    for (const int value : values) meter_.Set(first++, value);
  }
  // A variable's value, or NaN when it has none.
  double Read(const wchar_t* name) {
    unsigned index = 0;
    QDValue value;
    EXPECT_TRUE(device_.LockVariable(name, index));
    return device_.ReadValue(index, value) ? value.Numeric() : NAN;
  }
  void Force(const wchar_t* name, double number) {
    unsigned index = 0;
    QDValue value;
    value.SetNumeric(number);
    EXPECT_TRUE(device_.LockVariable(name, index) && device_.SetValue(index, value));
  }

  QDMeridaneSetup setup_;
  TemporaryRoot root_;
  PolledInstrument meter_;
  QDDriverDeviceGMODBUS device_;
};

TEST_F(GenericModbus, ReadsNumbersOfEveryForm) {
  const std::string low_first = "<littleEndianData>T</littleEndianData>";
  const std::string sign = "<sign>T</sign>", tenths = "<precision>1</precision>";
  const std::string counter = "<incremental>T</incremental>";
  const std::string ieee754 = "<iee754>T</iee754><precision>3</precision><sign>T</sign>";
  const std::string analog =
      "<analog>T</analog><analogZero>0</analogZero><analogFullScale>100</analogFullScale>"
      "<analogPrecision>12</analogPrecision>";
  struct {
    std::string form, order;
    std::initializer_list<int> registers;
    double value;
  } cases[] = {
      {tenths, "", {0xFFFF}, 6553.5},
      {tenths + sign, "", {0xFFFF}, -0.1},
      {"", "", {1, 2}, 65538},
      {"", low_first, {1, 2}, 131073},
      {sign, "", {0xFFFF, 0xFFFE}, -2},
      {ieee754, "", {0x4048, 0xF5C3}, 3.14f},
      {ieee754, low_first, {0xF5C3, 0x4048}, 3.14f},
      {ieee754, "", {0x7FC0, 0}, NAN},
      {sign, "", {0x8000, 0}, -2147483648},
      {counter, "", {0xFFFF, 0xFFFF}, NAN},  // which converters say without a reading
      {counter, "", {0xFFFF, 0xFFFE}, 4294967294},
      {counter + sign, "", {0xFFFF, 0xFFFF}, NAN},
      {counter + sign, "", {0x7FFF, 0xFFFF}, NAN},
      {counter + sign, low_first, {0, 0x8000}, NAN},
      {counter, "", {0x7FFF, 0xFFFF}, NAN},
      {counter, "", {0x7FFF}, 32767},
      // So says a gateway of each two registers, whatever they hold.
      {counter, low_first, {0x7FFF, 0xFFFF}, NAN},
      {counter, "", {0x7FFF, 0xFFFF, 0x7FFF, 0xFFFF}, NAN},
      {counter + ieee754, "", {0x8000, 0, 0x8000, 0}, NAN},
      {counter + ieee754, "", {0x4048, 0xF5C3}, 3.14f},
      {"", "", {1, 0, 0, 2}, 281474976710658},
      {"", low_first, {2, 0, 0, 1}, 281474976710658},
      {sign + tenths, "", {0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF}, -0.1},
      {ieee754, "", {0x3FF8, 0, 0, 0}, 1.5},
      {ieee754, low_first, {0, 0, 0, 0x3FF8}, 1.5},
      {analog, "", {4096}, 100},
      {analog + "<analogType>1</analogType>", "", {4096}, 100},
      {analog + "<analogType>1</analogType>", "", {0}, -25},  // so 4 mA, a fifth of 4096, is 0
  };
  for (const auto& c : cases) {
    Load(Variable("X", 100, static_cast<int>(c.registers.size()), c.form), c.order);
    Set(100, c.registers);
    meter_.Pass(device_);
    const double value = Read(L"X");
    EXPECT_TRUE(value == c.value || (std::isnan(value) && std::isnan(c.value)))
        << c.form << c.order << value;
  }
}

TEST_F(GenericModbus, AsksForNeighboursInOneRequest) {
  const std::string coil = "<type>BINARY</type>", written = "<wr>WRITE</wr>";
  const std::string both = "<wr>READ_WRITE</wr>";
  const auto row = [](int count, int size) {
    std::string variables;
    for (int i = 0; i < count; ++i) variables += Variable("X", i * size, size);
    return variables;
  };
  struct {
    std::string variables;
    const char* limit;
    const char* requests;  // start + count
  } cases[] = {
      {Variable("C", 104, 2) + Variable("A", 100, 2) + Variable("B", 103, 1), "", "100+2 103+3 "},
      {Variable("A", 100, 2) + Variable("B", 102, 1) + Variable("C", 103, 2), "", "100+5 "},
      {Variable("A", 100, 1) + Variable("B", 100, 1, coil), "", "100+1 coils 100+1 "},
      {Variable("A", 100, 2) + Variable("B", 101, 2) + Variable("C", 103, 1), "", "100+2 101+3 "},
      {Variable("A", 100, 1) + Variable("B", 101, 1, written), "", "100+1 "},
      // Function 4 reads the first two, function 3 the others.
      {row(2, 1) + Variable("C", 2, 1, both) + Variable("D", 3, 2, both), "", "0+2 2+3 "},
      {row(2, 1), "1", "0+1 1+1 "},
      {row(9, 1), "7", "0+7 7+2 "},
      {row(3, 4), "6", "0+4 4+4 8+4 "},
      {row(121, 1), "121", "0+120 120+1 "},
      {Variable("A", 100, 3) + Variable("B", 65535, 2) + Variable("C", -1, 1), "", ""},
      {Variable("A", 100, 2001, coil) + Variable("B", 100, 0, coil), "", ""},
  };
  for (const auto& c : cases) {
    const std::string limit =
        *c.limit ? std::string("<maxRegisters>") + c.limit + "</maxRegisters>" : std::string();
    std::string requests;
    const RegisterMap map(*Map(c.variables, limit).Root());
    for (const auto& block : map.Blocks()) {
      if (block.function == kReadCoils) requests += "coils ";
      requests += std::to_string(block.start) + "+" + std::to_string(block.count) + " ";
    }
    EXPECT_EQ(requests, c.requests);
  }
}

// As a gateway answers for it. A few registers may be numbers just below 0.
TEST_F(GenericModbus, IsLostWhileAllBitsOfManyRegistersAreSet) {
  Load(Variable("V", 0, 1) + Variable("A", 1, 4, "<sign>T</sign>") + Variable("C", 500, 1));
  Set(0, {230, 0, 0, 0, 7});
  meter_.Pass(device_);
  EXPECT_EQ(Read(L"V"), 230);
  Set(0, {0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF});
  meter_.Pass(device_);
  EXPECT_TRUE(std::isnan(Read(L"V")) && std::isnan(Read(L"A")));
  EXPECT_EQ(device_.Status(), kStatusCommunicating) << "it has another register";
  Set(500, {0xFFFF});
  meter_.connection.patience = std::chrono::seconds(5);
  meter_.Pass(device_);
  EXPECT_EQ(device_.Status(), kStatusCommunicating) << "it may have lost a reply";
  meter_.connection.patience = {};
  meter_.Pass(device_);
  EXPECT_TRUE(std::isnan(Read(L"C")));
  EXPECT_EQ(device_.Status(), kStatusNoCommunication);
  Set(0, {231});
  meter_.Pass(device_);
  EXPECT_EQ(device_.Status(), kStatusCommunicating);
  EXPECT_EQ(Read(L"V"), 231);
  EXPECT_EQ(Read(L"A"), -1);
}

TEST_F(GenericModbus, IsLostWhileAllBitsOfItsScatteredRegistersAreSet) {
  constexpr int kRegisters = 5, kApart = 200;
  std::string variables = Variable("Runs", 0, 1, "<type>BINARY</type>");
  for (int i = 0; i < kRegisters; ++i) {
    variables += Variable(("V" + std::to_string(i)).c_str(), i * kApart, 1);
  }
  Load(variables);
  meter_.Pass(device_);
  EXPECT_EQ(device_.Status(), kStatusCommunicating);
  for (int i = 0; i < kRegisters; ++i) Set(i * kApart, {0xFFFF});
  meter_.unit.Set(SimulatedModbusUnit::kCoils, 0, 1);
  while (device_.Work(meter_.connection) == 1) EXPECT_EQ(Read(L"Runs"), 0);
  for (int step = 0; step < 2 * kRegisters; ++step) {
    EXPECT_EQ(device_.Status(), kStatusNoCommunication);
    EXPECT_TRUE(std::isnan(Read(L"Runs")) && std::isnan(Read(L"V0")));
    device_.Work(meter_.connection);
  }
  for (int i = 0; i < kRegisters; ++i) Set(i * kApart, {230});
  meter_.Pass(device_);
  EXPECT_EQ(Read(L"Runs"), 1);
}

TEST_F(GenericModbus, IsLostWhileAllBitsOfItsOnlyCounterAreSet) {
  const auto status = [this](int registers, const std::string& more = "") {
    Load(Variable("E", 0, registers, "<incremental>T</incremental>" + more));
    Set(0, {0xFFFF, 0xFFFF});
    meter_.Pass(device_);
    return device_.Status();
  };
  EXPECT_EQ(status(2), kStatusNoCommunication);
  EXPECT_EQ(status(2, "<iee754>T</iee754>"), kStatusNoCommunication);
  EXPECT_EQ(status(1), kStatusCommunicating) << "it may rest there";
}

// Also where it has few registers. The gateway sets all bits for a reply that was lost.
TEST_F(GenericModbus, ShowsItsValuesThoughAGatewayAnswersForALostReply) {
  SimulatedModbusUnit registers(1);
  int replies_until_loss = 0;
  ScriptedUnit unit(1, [&](const Bytes& request) -> Bytes {
    Bytes reply = registers.Answer(request);
    if (replies_until_loss-- == 0) std::fill(reply.begin() + 2, reply.end(), uint8_t{0xFF});
    return reply;
  });
  PolledInstrument meter(unit);
  registers.Set(kInput, 1, 230);
  Load(Variable("V", 0, 2) + Variable("F", 500, 1) + Variable("Runs", 0, 1, "<type>BINARY</type>"));
  meter.Pass(device_);
  for (int lost = 0; lost < 3; ++lost) {
    replies_until_loss = lost;
    meter.Pass(device_);
    EXPECT_EQ(Read(L"V"), 230) << lost;
    EXPECT_EQ(Read(L"F"), 0) << lost;
    EXPECT_EQ(Read(L"Runs"), 0) << lost;
  }
}

// Such as an inverter at night.
TEST_F(GenericModbus, IsThereWhileAllItsRegistersSayThatThereIsNoReading) {
  Load(Variable("V1", 0, 2) + Variable("V2", 2, 2) + Variable("V3", 4, 2) +
       Variable("P", 100, 2, "<sign>T</sign>"));
  Set(0, {0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF});
  Set(100, {0x8000, 0});
  meter_.Pass(device_);
  EXPECT_EQ(device_.Status(), kStatusCommunicating);
}

TEST_F(GenericModbus, IsAskedOnceForWhatRestsWithAllBitsSet) {
  Load(Variable("V1", 0, 1) + Variable("V2", 200, 1) + Variable("P", 400, 1));
  for (const int address : {0, 200}) Set(address, {0xFFFF});
  // Now and then it learns anew.
  EXPECT_TRUE(WaitFor([&] {
    const int asked = meter_.unit.Requests();
    meter_.Pass(device_);
    return meter_.unit.Requests() == asked + 3;
  })) << "the others on its line wait for each";
  EXPECT_EQ(Read(L"V1"), 0xFFFF);
}

TEST_F(GenericModbus, HasPowersOfMinusZeroAndStatesThatLookLikeTheLowestNumber) {
  Load(Variable("P", 0, 2, "<iee754>T</iee754>") + Variable("Ready", 2, 1) +
       Variable("Fault", 3, 1) + Variable("A", 4, 2, "<sign>T</sign>") +
       Variable("Pulses", 6, 1, "<incremental>T</incremental>"));
  Set(0, {0x8000, 0, 0x8000, 0, 0x8000, 0, 0x8000});
  meter_.Pass(device_);
  EXPECT_EQ(Read(L"P"), 0);
  EXPECT_EQ(Read(L"Ready"), 0x8000);
  EXPECT_EQ(Read(L"Fault"), 0);
  EXPECT_TRUE(std::isnan(Read(L"A")) && std::isnan(Read(L"Pulses")));
}

TEST_F(GenericModbus, OffersEachVariableForWhatItsUserSays) {
  const std::string saved = "<save>T</save>", counter = "<sampleMode>differential</sampleMode>";
  const std::string read_write = "<wr>READ_WRITE</wr>";
  struct {
    std::string says;
    int count;
    uint32_t flags;
    bool read, written, forced;
  } cases[] = {
      {"", 1, 0x14, true, false, false},
      {saved, 1, 0x74, true, false, false},
      {read_write + saved + counter, 1, 0x7E, true, true, true},
      {"<wr>WRITE</wr>" + saved, 1, 0x08, false, true, true},
      {"<wr></wr>", 1, 0x14, true, true, true},
      {read_write, 3, 0x14, true, true, false},  // three registers are no number
  };
  for (const auto& c : cases) {
    Load(Variable("X", 0, c.count, c.says));
    tagSVariableInfo info;
    ASSERT_TRUE(device_.VariableInfo(2, info));
    EXPECT_EQ(info.flags, c.flags) << c.says;
    EXPECT_EQ(device_.Flags(), c.flags) << c.says;
    EXPECT_EQ(device_.isRead(2), c.read) << c.says;
    EXPECT_EQ(device_.isWrite(2), c.written) << c.says;
    EXPECT_EQ(device_.SetValue(2, QDValue()), c.forced) << c.says;
  }
  EXPECT_TRUE(device_.isNumeric(2));
  EXPECT_FALSE(device_.isRead(1) || device_.isNumeric(3));
}

TEST_F(GenericModbus, ShowsDecimalsThatSuitTheNumberUntilTheUserChoosesOthers) {
  const std::string tenths = "<precision>1</precision>";
  Load(Variable("Whole", 0, 1) + Variable("Tenths", 1, 1, tenths) +
       Variable("Float", 2, 2, "<iee754>T</iee754>") +
       Variable("Input", 4, 1, "<analog>T</analog>"));
  const auto decimals = [this](auto kind) {
    std::string all;
    for (unsigned index = 2; index < 6; ++index) {
      tagSVariableInfo info;
      EXPECT_TRUE(device_.VariableInfo(index, info));
      all += std::to_string(info.*kind);
    }
    return all;
  };
  EXPECT_EQ(decimals(&tagSVariableInfo::user_decimals), "0133");
  EXPECT_EQ(decimals(&tagSVariableInfo::decimals), "0133") << "browsers take these";
  XmlDocument chosen;
  ASSERT_TRUE(
      chosen.Parse("<UnitSetup><Unit><Name>Float</Name><Decimals>0</Decimals></Unit></UnitSetup>"));
  device_.UpdateUserUnits(*chosen.Root());
  EXPECT_EQ(decimals(&tagSVariableInfo::user_decimals), "0103");
}

// Answers only some requests.
struct PartialUnit : SimulatedModbusUnit {
  PartialUnit() : SimulatedModbusUnit(1) {}
  Bytes Answer(const Bytes& request) override {
    const int fault = judge(request[0], request[1] << 8 | request[2]);
    if (fault == kNoReply) return {};
    if (fault > 0) return {static_cast<uint8_t>(request[0] | 0x80), static_cast<uint8_t>(fault)};
    return SimulatedModbusUnit::Answer(request);
  }
  static constexpr int kNoReply = -1;
  std::function<int(int function, int address)> judge;  // 0, the code of an exception, or no reply
};

// A and B are read only, C can be written too. Input registers hold 1, holding registers 2.
TEST_F(GenericModbus, ReadsTheRightRegistersOfInstrumentsThatRefuseSome) {
  constexpr int kIllegalFunction = 1, kIllegalAddress = 2, kFailure = 4;
  int request = 0;
  const struct {
    const char* instrument;
    std::function<int(int function, int address)> judge;
    double a, b, c;
  } cases[] = {
      {"healthy", [](int, int) { return 0; }, 1, 1, 2},
      {"whose first reply is lost",
       [&](int, int) { return ++request == 1 ? PartialUnit::kNoReply : 0; }, 1, 1, 2},
      {"without function 4", [](int f, int) { return f == 4 ? kIllegalFunction : 0; }, 2, 2, 2},
      {"without function 3", [](int f, int) { return f == 3 ? kIllegalFunction : 0; }, 1, 1, 1},
      {"silent at function 4", [](int f, int) { return f == 4 ? PartialUnit::kNoReply : 0; }, 2, 2,
       2},
      {"without the first address", [](int, int a) { return a == 0 ? kIllegalAddress : 0; }, NAN, 1,
       2},
      {"that fails at one address", [](int, int a) { return a == 10 ? kFailure : 0; }, 1, NAN, 2},
  };
  Load(Variable("A", 0, 1) + Variable("B", 10, 1) + Variable("C", 20, 1, "<wr>READ_WRITE</wr>"));
  for (const auto& c : cases) {
    PartialUnit unit;
    unit.judge = c.judge;
    for (const int address : {0, 10, 20}) {
      unit.Set(kInput, address, 1);
      unit.Set(kHolding, address, 2);
    }
    PolledInstrument meter(unit);
    EXPECT_TRUE(device_.Start());
    meter.Pass(device_);
    const auto reads = [this](const wchar_t* name, double wanted) {
      const double value = Read(name);
      return value == wanted || (std::isnan(value) && std::isnan(wanted));
    };
    EXPECT_TRUE(reads(L"A", c.a) && reads(L"B", c.b) && reads(L"C", c.c)) << c.instrument;
    EXPECT_EQ(device_.Status(), kStatusCommunicating) << c.instrument;
  }
}

// A lost reply, or a refusal while it starts, may have looked as if it had less than it has.
TEST_F(GenericModbus, MissesOneRefusedAddressAloneAndFindsOutWhenItsInstrumentHasMore) {
  constexpr int kLacking = 3;
  constexpr uint8_t kIllegalAddress = 2, kGatewayGotNoReply = 11;
  SimulatedModbusUnit registers(1);
  enum Instrument { kStarting, kWithoutOneInput, kWhole };
  std::atomic<Instrument> instrument = kStarting;
  std::atomic<int> lost_single_reads = 0;
  ScriptedUnit unit(1, [&](const Bytes& request) -> Bytes {
    const uint8_t function = request[0], refusal = function | 0x80;
    const int first = request[1] << 8 | request[2], count = request[3] << 8 | request[4];
    const bool is_input = function == kReadInputRegisters;
    const bool loses = count == 1 && lost_single_reads > 0 && lost_single_reads-- > 0;
    if (is_input && (instrument == kStarting || loses)) return {refusal, kGatewayGotNoReply};
    const bool lacks = instrument == kStarting || (is_input && instrument == kWithoutOneInput);
    return lacks && first <= kLacking && kLacking < first + count ? Bytes{refusal, kIllegalAddress}
                                                                  : registers.Answer(request);
  });
  std::string variables;
  for (int i = 0; i < 7; ++i) {
    variables += Variable(std::to_string(i).c_str(), i, 1);
    registers.Set(kInput, i, 10 + i);
    registers.Set(kHolding, i, 20 + i);
  }
  Load(variables);
  PolledInstrument meter(unit);
  const auto shown = [this] {
    std::string all;
    for (int i = 0; i < 7; ++i) {
      const double value = Read(std::to_wstring(i).c_str());
      all += std::isnan(value) ? "- " : Format("%.0f ", value);
    }
    return all;
  };
  instrument = kWithoutOneInput;
  meter.Pass(device_);
  EXPECT_EQ(shown(), "10 11 12 23 14 15 16 ");
  lost_single_reads = 7;
  device_.Start();
  meter.Pass(device_);
  EXPECT_EQ(shown(), "- - - - - - - ");
  lost_single_reads = 0;
  instrument = kStarting;
  device_.Start();
  meter.Pass(device_);
  EXPECT_EQ(shown(), "20 21 22 - 24 25 26 ");
  EXPECT_EQ(device_.Status(), kStatusCommunicating);
  instrument = kWhole;
  EXPECT_TRUE(WaitFor([&] {
    meter.Pass(device_);
    return shown() == "10 11 12 13 14 15 16 ";
  })) << shown();
}

TEST_F(GenericModbus, GoesAwayAndComesBackWithItsInstrument) {
  const std::string output = "<wr>WRITE</wr>";
  Load(Variable("A", 0, 1) + Variable("B", 10, 1) + Variable("C", 20, 1, output) +
       Variable("D", 21, 1, output));
  meter_.Pass(device_);
  EXPECT_EQ(Read(L"B"), 0);
  constexpr int kGatewayGotNoReply = 11;
  meter_.unit.Misbehave(SimulatedUnit::kException, kGatewayGotNoReply);
  meter_.Pass(device_);
  EXPECT_EQ(device_.Status(), kStatusNoCommunication);
  EXPECT_TRUE(std::isnan(Read(L"B")));
  Force(L"C", 7);
  Force(L"D", 8);
  const int asked = meter_.unit.Requests();
  for (int pass = 0; pass < 3; ++pass) meter_.Pass(device_);
  EXPECT_EQ(meter_.unit.Requests(), asked + 3) << "the others on its line wait for each";
  meter_.unit.Misbehave(SimulatedUnit::kHealthy);
  meter_.Pass(device_);
  EXPECT_EQ(device_.Status(), kStatusCommunicating);
  EXPECT_EQ(meter_.unit.Get(kHolding, 20), 7);
  EXPECT_EQ(Read(L"B"), 0);

  meter_.unit.Misbehave(SimulatedUnit::kException, kGatewayGotNoReply);
  device_.Start();
  meter_.Pass(device_);
  const int asked_at_start = meter_.unit.Requests();
  meter_.Pass(device_);
  EXPECT_EQ(meter_.unit.Requests(), asked_at_start + 1);
}

TEST_F(GenericModbus, IsToldWhatIsForcedAlsoWhenOneOfItsReadsIsNeverAnswered) {
  constexpr int kGatewayGotNoReply = 11;
  SimulatedModbusUnit registers(1);
  std::atomic<bool> is_silent = false;
  std::atomic<int> writes = 0;
  ScriptedUnit unit(1, [&](const Bytes& request) -> Bytes {
    const bool is_read = request[0] == kReadInputRegisters;
    writes += !is_read;
    const bool is_lost = is_silent || (is_read && request[2] == 10);
    if (!is_lost) return registers.Answer(request);
    return {static_cast<BYTE>(request[0] | 0x80), kGatewayGotNoReply};
  });
  PolledInstrument meter(unit);
  Load(Variable("A", 0, 1) + Variable("B", 10, 1) + Variable("C", 20, 1, "<wr>WRITE</wr>"));
  meter.Pass(device_);
  EXPECT_EQ(device_.Status(), kStatusNoCommunication);
  Force(L"C", 7);
  meter.Pass(device_);
  EXPECT_EQ(registers.Get(kHolding, 20), 7);

  is_silent = true;
  Force(L"C", 8);
  writes = 0;
  for (int pass = 0; pass < 5; ++pass) meter.Pass(device_);
  EXPECT_EQ(writes, 1) << "its line waits longer for another request than for the same again";
  is_silent = false;
  for (int pass = 0; pass < 10; ++pass) meter.Pass(device_);
  EXPECT_EQ(registers.Get(kHolding, 20), 8);
}

TEST_F(GenericModbus, WritesTheNewestForcedValue) {
  const std::string output = "<wr>READ_WRITE</wr>";
  Load(Variable("Word", 0, 1, output) + Variable("Pair", 10, 2, "<wr>WRITE</wr>") +
       Variable("Four", 20, 4, output) + Variable("Coil", 5, 1, output + "<type>BINARY</type>"));
  Force(L"Word", 12.7);
  Force(L"Pair", -1);
  Force(L"Four", 1e19);
  Force(L"Coil", 1);
  Force(L"Coil", 0);
  meter_.unit.Set(SimulatedModbusUnit::kCoils, 5, 1);
  meter_.Pass(device_);
  const auto written = [this](int address) { return meter_.unit.Get(kHolding, address); };
  EXPECT_EQ(written(0), 12);
  EXPECT_EQ(written(10), 0xFFFF);
  EXPECT_EQ(written(11), 0xFFFF);
  EXPECT_EQ(written(20), 0x8AC7);
  EXPECT_FALSE(meter_.Coil(5));

  // Of a write that failed and a request made meanwhile the request counts.
  Force(L"Word", 1);
  meter_.unit.Misbehave(SimulatedUnit::kException, 4, 1);
  device_.Work(meter_.connection);
  Force(L"Word", 2);
  meter_.Pass(device_);
  EXPECT_EQ(written(0), 2);

  const struct {
    double number;
    bool is_taken;
  } limits[] = {{-32769, false}, {-32768, true}, {65535.9, true}, {65536, false}, {1e300, false}};
  for (const auto& limit : limits) {
    QDValue value;
    value.SetNumeric(limit.number);
    EXPECT_EQ(device_.SetValue(2, value), limit.is_taken) << limit.number;
  }
}

TEST_F(GenericModbus, SendsAForcedValueAgainUntilItsInstrumentHasRefusedItForAWhile) {
  Load(Variable("Word", 0, 1, "<wr>WRITE</wr>"));
  meter_.Pass(device_);
  constexpr int kIllegalValue = 3;
  const std::pair<SimulatedUnit::Fault, int> faults[] = {
      {SimulatedUnit::kCutShort, 0}, {SimulatedUnit::kException, kIllegalValue}};
  for (const auto& [fault, value] : faults) {
    Force(L"Word", 7);
    meter_.unit.Misbehave(fault, value, 1);
    meter_.Pass(device_);
    meter_.unit.Set(kHolding, 0, 0);
    meter_.Pass(device_);
    EXPECT_EQ(meter_.unit.Get(kHolding, 0), 7);
  }
  root_.Write(L"C:\\log.txt", "");
  Force(L"Word", 8);
  meter_.unit.Misbehave(SimulatedUnit::kException, kIllegalValue);
  EXPECT_TRUE(WaitFor([&] {
    meter_.Pass(device_);
    return root_.Read(L"C:\\log.txt").find("\"Line 1\" refuses the value forced on Word\n") !=
           std::string::npos;
  }));
  meter_.unit.Misbehave(SimulatedUnit::kHealthy);
  meter_.unit.Set(kHolding, 0, 0);
  meter_.Pass(device_);
  EXPECT_EQ(meter_.unit.Get(kHolding, 0), 0);
  Force(L"Word", 8);
  meter_.Pass(device_);
  EXPECT_EQ(meter_.unit.Get(kHolding, 0), 8);
}

// `registers` show `shown`. What a form proposes, sent back, leaves them alone, whether users force
// the numbers that they see or raw ones.
TEST_F(GenericModbus, TakesBackWhatItProposesToForce) {
  const std::string low_first = "<littleEndianData>T</littleEndianData>";
  const std::string sign = "<sign>T</sign>", tenths = "<precision>1</precision>";
  const std::string real = "<iee754>T</iee754>";
  const std::string analog =
      "<analog>T</analog><analogType>1</analogType><analogZero>0</analogZero>"
      "<analogFullScale>10</analogFullScale><analogPrecision>12</analogPrecision>";
  const struct {
    std::string form, order;
    std::vector<int> registers;
    double shown, raw, lowest;  // the lowest number that can be forced; 0 also where nothing limits
  } cases[] = {
      {tenths, "", {215}, 21.5, 215, 0},
      {tenths + sign, "", {0xFFFF}, -0.1, -1, -3276.8},
      {"", low_first, {5, 1}, 65541, 327681, 0},
      {sign, low_first, {0xFFFE, 0xFFFF}, -2, -65537, -2147483648},
      {real, "", {0x41AC, 0xCCCD}, 21.6f, 1101843661, 0},
      {real, low_first, {0xCCCD, 0x41AC}, 21.6f, 3436003756, 0},
      {real, "", {0x4035, 0x9999, 0x9999, 0x999A}, 21.6, NAN, 0},
      {analog, "", {819}, -2.5 + 12.5 * 819 / 4096, 819, -2.5},
      {"<type>BINARY</type>", "", {1}, 1, 1, 0},
  };
  for (const std::string mark : {"<forcedAsShown>T</forcedAsShown>", ""}) {
    for (const auto& c : cases) {
      const int count = static_cast<int>(c.registers.size());
      const auto table = c.form.starts_with("<type>") ? SimulatedModbusUnit::kCoils : kHolding;
      const auto fill = [&](int value) {
        for (int i = 0; i < count; ++i)
          meter_.unit.Set(table, i, value < 0 ? c.registers[i] : value);
      };
      Load(Variable("X", 0, count, "<wr>READ_WRITE</wr>" + c.form), c.order + mark);
      fill(-1);
      meter_.Pass(device_);
      EXPECT_DOUBLE_EQ(Read(L"X"), c.shown) << c.form;

      QDDriverVariable output(L"Line 1.X");
      tagSVariableValueInfo info;
      ASSERT_TRUE(CanBeForced(output, info));
      const std::optional<double> proposed = PresentAsForced(output);
      const double expected = mark.empty() ? c.raw : c.shown;
      if (!proposed) {
        EXPECT_TRUE(std::isnan(expected)) << c.form;
        continue;
      }
      EXPECT_DOUBLE_EQ(*proposed, expected) << c.form << mark;
      EXPECT_TRUE(mark.empty() || info.minimum == c.lowest) << c.form << info.minimum;
      fill(0);
      const std::string text = Format(Format("%%.%df", info.user_decimals).c_str(), *proposed);
      Force(L"X", std::stod(text));
      meter_.Pass(device_);
      for (int i = 0; i < count; ++i) {
        EXPECT_EQ(meter_.unit.Get(table, i), c.registers[i]) << c.form << c.order << mark << i;
      }
    }
  }
}

TEST_F(GenericModbus, ShowsWhatWasForced) {
  const std::string output = "<wr>READ_WRITE</wr>", mark = "<forcedAsShown>T</forcedAsShown>";
  Load(Variable("Tenths", 0, 1, output + "<precision>1</precision>") +
           Variable("Real", 1, 2, output + "<iee754>T</iee754>"),
       mark + "<littleEndianData>T</littleEndianData>");
  const std::pair<double, double> cases[] = {{22, 22}, {21.46, 21.5}, {-3, 0}, {1e9, 6553.5}};
  for (const auto& [forced, shown] : cases) {
    Force(L"Tenths", forced);
    Force(L"Real", forced);
    meter_.Pass(device_);
    meter_.Pass(device_);
    EXPECT_DOUBLE_EQ(Read(L"Tenths"), shown);
    EXPECT_DOUBLE_EQ(Read(L"Real"), static_cast<float>(forced));
  }
}

TEST_F(GenericModbus, KeepsHandlesOnTheirVariablesInANewMap) {
  const std::string output = "<wr>READ_WRITE</wr>";
  Load(Variable("A", 0, 1, output) + Variable("B", 1, 1, output));
  QDDriverVariable a(L"Line 1.A"), b(L"Line 1.B");
  ASSERT_TRUE(a.Lock() && b.Lock());
  Load(Variable("New", 9, 1, output) + Variable("B", 1, 1, output));
  QDValue number;
  number.SetNumeric(5);
  a.SetValue(number);
  b.SetValue(number);
  meter_.Pass(device_);
  EXPECT_EQ(meter_.unit.Get(kHolding, 1), 5);
  EXPECT_EQ(meter_.unit.Get(kHolding, 9), 0);
  EXPECT_TRUE(b.HasValue());
  EXPECT_FALSE(a.HasValue());
}

TEST_F(GenericModbus, DropsTheReplyToAMapThatWasReplacedMeanwhile) {
  Load(Variable("Old", 0, 1, "<wr>READ_WRITE</wr>") + Variable("More", 1, 1));
  meter_.Pass(device_);
  bool replaced = false;
  meter_.unit.Compute(kHolding, 0, 1, [&](int) {
    if (!std::exchange(replaced, true)) Load(Variable("New", 7, 1));
    return 1;
  });
  meter_.Set(7, 77);
  device_.Work(meter_.connection);
  EXPECT_TRUE(replaced);
  EXPECT_TRUE(std::isnan(Read(L"New")));
  unsigned index = 0;
  EXPECT_FALSE(device_.LockVariable(L"Old", index));
  meter_.Pass(device_);
  EXPECT_EQ(Read(L"New"), 77);
}

TEST_F(GenericModbus, RunsOnWhileItsUserWorksWithIt) {
  Load(Variable("A", 0, 1, "<wr>READ_WRITE</wr>"));
  meter_.connection.Add(&device_);
  ASSERT_TRUE(meter_.connection.Start());
  for (int i = 0; i < 20; ++i) {
    const std::string filler = i % 2 ? Variable("B", 100, 2, "<wr>READ_WRITE</wr>") : "";
    Load(filler + Variable("A", 0, 1, "<wr>READ_WRITE</wr>"));
    Force(L"A", i);
    meter_.connection.OneHzCall(QDDateTime::UTC());
    QDDriverDeviceGMODBUS::CDeviceCfg cfg;
    EXPECT_TRUE(device_.GetDeviceCfg(cfg));
    EXPECT_EQ(cfg.VariablesSize(), 1 + i % 2);
    EXPECT_TRUE(meter_.unit.WaitForRequests(meter_.unit.Requests() + 1));
  }
  meter_.unit.WaitForRequests(meter_.unit.Requests() + 5);
  EXPECT_EQ(meter_.unit.Get(kHolding, 0), 19);
  EXPECT_EQ(device_.Status(), kStatusCommunicating);
  meter_.connection.Stop();
  while (!meter_.connection.Stopped()) std::this_thread::yield();
}

class GenericModbusHistory : public GenericModbus {
 protected:
  static constexpr QDDateTimeSpan kPeriod{0, 0, 15, 0, 0, 0};

  static std::string Saved(const char* id, int address, const char* mode, int code,
                           const std::string& more = "") {
    return Variable(id, address, 1,
                    more + "<save>T</save><sampleMode>" + mode + "</sampleMode><varCode>" +
                        std::to_string(code) + "</varCode>");
  }
  // The stored values of the variables, row by row; "-" where there is none.
  static std::string Stored(std::initializer_list<const wchar_t*> names, const QDDateTime& from,
                            const QDDateTime& to) {
    QDLoggerInfo info;
    for (const wchar_t* name : names) info.AddVariable(name);
    QDLoggerData data;
    data.Setup(info);
    data.SelectData(from, to);
    std::ostringstream out;
    for (const QDLoggerData::CDataRecord& record : data.RecordGroup(kPeriod)) {
      for (unsigned i = 0; i < data.Info().NVars(); ++i) {
        record.IsValid(i) ? out << record.Value(i) : out << "-";
        out << " ";
      }
      out << "| ";
    }
    return out.str();
  }
};

TEST_F(GenericModbusHistory, StoresEveryKindOfVariableOnceAPeriod) {
  Load(Saved("Mean", 0, "average", 1) + Saved("Top", 0, "max", 2) + Saved("Low", 0, "min", 3) +
       Saved("Last", 0, "last", 4, "<precision>1</precision>") +
       Saved("Count", 0, "differential", 5, "<incremental>T</incremental>") +
       Saved("CountOfMeans", 0, "average", 8, "<incremental>T</incremental>") +
       Saved("Coil", 0, "last", 6, "<type>BINARY</type>") +
       Saved("Sent", 0, "last", 7, "<wr>WRITE</wr>") + Variable("Live", 0, 1));
  meter_.unit.Set(SimulatedModbusUnit::kCoils, 0, 1);
  QDDateTime time = QDDateTime::UTC();
  time.AdjustToPeriod(kPeriod);
  const QDDateTime from = time;
  const auto store = [&](std::initializer_list<int> readings) {
    for (const int reading : readings) {
      meter_.Set(0, reading);
      meter_.Pass(device_);
    }
    time += kPeriod;
    device_.DoOneHzCall(time + QDDateTimeSpan(0, 0, 0, 2, 0, 0));
    device_.DoOneHzCall(time + QDDateTimeSpan(0, 0, 0, 3, 0, 0));
  };
  store({10, 40});
  store({50, 20});
  store({});  // the instrument was silent
  store({70});
  EXPECT_EQ(Stored({L"Line 1.Mean", L"Line 1.Top", L"Line 1.Low", L"Line 1.Last", L"Line 1.Count",
                    L"Line 1.CountOfMeans", L"Line 1.Coil", L"Line 1.Sent", L"Line 1.Live"},
                   from, time),
            "25 40 10 4 - - 1 - - | 35 50 20 2 - - 1 - - | 70 70 70 7 50 50 1 - - | ");
}

TEST_F(GenericModbusHistory, GoesOnAfterAFullDiskAndSaysSo) {
  Load(Saved("Top", 0, "max", 1));
  const QDDateTime from(2031, 5, 1, 0, 0, 0, 0, 0);
  QDDateTime time = from;
  const auto store = [&](int value) {
    device_.DoOneHzCall(time);  // sets the time of the next save
    Set(0, {value});
    meter_.Pass(device_);
    time += kPeriod;
    device_.DoOneHzCall(time);
  };
  store(5);
  std::filesystem::rename(NativePath(L"C:\\data"), NativePath(L"C:\\away"));
  root_.Write(L"C:\\data", "a file where the folder should be");
  store(7);
  store(6);
  EXPECT_TRUE(HistoryCannotBeStored());
  _wremove(L"C:\\data");
  std::filesystem::rename(NativePath(L"C:\\away"), NativePath(L"C:\\data"));
  store(4);
  EXPECT_FALSE(HistoryCannotBeStored());
  // What was measured meanwhile counts for the next record.
  EXPECT_EQ(Stored({L"Line 1.Top"}, from, time), "5 | 7 | ");
  const std::string log = root_.Read(L"C:\\log.txt");
  EXPECT_EQ(std::count(log.begin(), log.end(), '\n'), 2) << log;
  EXPECT_NE(log.find(" UTC: the history of \"Line 1\" cannot"), log.npos) << log;
}

TEST_F(GenericModbusHistory, CountsOnceWhatAClockThatWasAheadHasStoredToo) {
  Load(Saved("Energy", 0, "differential", 5, "<incremental>T</incremental>"));
  const QDDateTime from(2031, 5, 1, 0, 0, 0, 0, 0);
  int reading = 0;
  for (const int quarter : {4, 5, 1, 2, 3, 4, 5, 6}) {
    const QDDateTime time = from + QDDateTimeSpan(0, 0, 15 * quarter, 0, 0, 0);
    device_.DoOneHzCall(time - kPeriod);  // sets the time of the next save
    Set(0, {++reading});
    meter_.Pass(device_);
    device_.DoOneHzCall(time);
  }
  EXPECT_EQ(Stored({L"Line 1.Energy"}, from, from + QDDateTimeSpan(0, 2, 0, 0, 0, 0)),
            "- | 1 | 1 | 1 | 1 | 1 | ");
}

TEST_F(GenericModbusHistory, GainsNothingByBeingForcedToAnotherReading) {
  const std::string map =
      Saved("Energy", 0, "differential", 5, "<wr>READ_WRITE</wr><incremental>T</incremental>");
  const QDDateTime from(2031, 5, 1, 0, 0, 0, 0, 0);
  QDDateTime time = from;
  const auto store = [&](QDDriverDeviceGMODBUS& device, int reading) {
    device.DoOneHzCall(time);  // sets the time of the next save
    meter_.unit.Set(kHolding, 0, reading);
    meter_.Pass(device);
    time += kPeriod;
    device.DoOneHzCall(time);
  };
  Load(map);
  store(device_, 100);
  Force(L"Energy", 5000);
  store(device_, 5000);
  store(device_, 5003);
  Force(L"Energy", 9000);
  meter_.Pass(device_);
  QDDriverDeviceGMODBUS renewed;  // as another mode makes it
  ASSERT_TRUE(renewed.LoadCfg(*Map(map).Root()) && renewed.Start());
  store(renewed, 9000);
  store(renewed, 9004);
  EXPECT_EQ(Stored({L"Line 1.Energy"}, from, time), "- | - | 3 | - | 4 | ");

  // As at the end of each day: the next one may begin with hours at rest.
  const QDDateTime evening = time;
  Force(L"Energy", 0);
  for (const int reading : {0, 0, 0, 7, 9}) store(device_, reading);
  EXPECT_EQ(Stored({L"Line 1.Energy"}, evening, time), "- | - | 0 | 7 | 2 | ");
  EXPECT_EQ(Stored({L"Line 1.Energy"}, time - kPeriod - kPeriod, time), "7 | 2 | ");
}

// 7FFF is what some gateways say for none, and a state of 16 bits.
TEST_F(GenericModbusHistory, GainsNothingByAnotherRegisterWhoseFirstReadingIsNone) {
  const QDDateTime from(2031, 5, 1, 0, 0, 0, 0, 0);
  QDDateTime time = from;
  const auto store = [&](QDDriverDeviceGMODBUS& device, std::initializer_list<int> readings) {
    for (const int reading : readings) {
      device.DoOneHzCall(time);  // sets the time of the next save
      Set(0, {reading, reading});
      meter_.Pass(device);
      time += kPeriod;
      device.DoOneHzCall(time);
    }
  };
  const auto map = [](int address) {
    return Saved("Energy", address, "differential", 5, "<incremental>T</incremental>");
  };
  Load(map(0));
  store(device_, {100, 103});
  QDDriverDeviceGMODBUS corrected;
  ASSERT_TRUE(corrected.LoadCfg(*Map(map(1)).Root()) && corrected.Start());
  store(corrected, {0x7FFF, 9020, 9025});
  EXPECT_EQ(Stored({L"Line 1.Energy"}, from, time), "- | 3 | - | - | 5 | ");
}

TEST_F(GenericModbusHistory, HasNoValuesWhileAConverterSaysZero) {
  Load(Saved("Energy", 0, "differential", 5, "<incremental>T</incremental>") +
       Saved("Balance", 1, "differential", 6, "<sign>T</sign><incremental>T</incremental>"));
  const QDDateTime from(2031, 5, 31, 23, 0, 0, 0, 0);
  QDDateTime time = from;
  constexpr std::pair<int, int> kReadings[] = {{500, -520}, {0, 0}, {0, 0}, {0, 0},
                                               {520, -500}, {0, 0}, {0, 0}, {7, 7}};
  for (const auto& [energy, balance] : kReadings) {
    device_.DoOneHzCall(time);  // sets the time of the next save
    Set(0, {energy, balance});
    meter_.Pass(device_);
    time += kPeriod;
    device_.DoOneHzCall(time);
  }
  EXPECT_EQ(Stored({L"Line 1.Energy"}, from, time), "- | - | - | - | 20 | - | 0 | 7 | ");
  EXPECT_EQ(Stored({L"Line 1.Energy"}, from + kPeriod + kPeriod, time),
            "- | - | 20 | - | 0 | 7 | ");
  EXPECT_EQ(Stored({L"Line 1.Balance"}, from, time), "- | - | - | - | 20 | - | 0 | 507 | ");
}

TEST_F(GenericModbusHistory, GainsTheSameWhenABalancePassesZeroInARecord) {
  Load(Saved("Balance", 0, "differential", 5, "<sign>T</sign><incremental>T</incremental>"));
  const QDDateTime from(2031, 5, 1, 0, 0, 0, 0, 0);
  QDDateTime time = from;
  for (const int reading : {-7, 0, 0, 5}) {
    device_.DoOneHzCall(time);  // sets the time of the next save
    Set(0, {reading});
    meter_.Pass(device_);
    time += kPeriod;
    device_.DoOneHzCall(time);
  }
  EXPECT_EQ(Stored({L"Line 1.Balance"}, from, time), "- | - | 0 | 12 | ");
  EXPECT_EQ(Stored({L"Line 1.Balance"}, time - kPeriod, time), "12 | ");
}

TEST_F(GenericModbusHistory, GivesRecordsTheirTimeAlsoAfterItsPeriodHasChanged) {
  Load(Saved("Top", 0, "max", 1));
  QDDateTime time(2031, 5, 1, 0, 0, 0, 0, 0);
  int value = 0;
  std::vector<QDDateTime> begins;
  for (const int minutes : {15, 15, 1, 1, 1}) {
    const QDDateTimeSpan period(0, 0, minutes, 0, 0, 0);
    device_.SetPeriod(period);
    device_.DoOneHzCall(time);  // sets the time of the next save
    Set(0, {++value});
    meter_.Pass(device_);
    begins.push_back(time);
    time += period;
    device_.DoOneHzCall(time);
  }
  begins.push_back(time);
  for (int i = 0; i < value; ++i) {
    EXPECT_EQ(Stored({L"Line 1.Top"}, begins[i], begins[i + 1]), std::to_string(i + 1) + " | ");
  }
}

// A device whose first variable the test reads, without asking an instrument.
struct ReadByTest : QDDriverDeviceGMODBUS {
  void Read(double value) {
    Variable(kFirst)->SetValue(value);
    CompleteCycle();
  }
};

TEST_F(GenericModbusHistory, CountsEachUnitOnceHoweverItsPeriodChanges) {
  constexpr int kPeriods[] = {1, 5, 15, 60}, kMinutes = 600, kRounds = 12;
  std::minstd_rand random(7);
  ReadByTest device;
  ASSERT_TRUE(device.LoadCfg(
      *Map(Saved("Energy", 0, "differential", 5, "<incremental>T</incremental>")).Root()));
  ASSERT_TRUE(device.QDUserVariablesDevice::Start());
  for (int round = 0; round < kRounds; ++round) {
    // Over a month's end.
    const QDDateTime from(2031 + round, 4, 30, 18, 0, 0, 0, 0);
    const auto at = [&](int minute) { return from + QDDateTimeSpan(0, 0, minute, 0, 0, 0); };
    std::string changes;
    for (int minute = 0; minute <= kMinutes; ++minute) {
      const bool is_end = minute == 0 || minute == kMinutes - 1;
      if (is_end || random() % 40 == 0) {
        const int period = is_end ? 1 : kPeriods[random() % std::size(kPeriods)];
        device.SetPeriod({0, 0, period, 0, 0, 0});
        AppendFormat(changes, "%d: %d, ", minute, period);
      }
      device.Read(minute);
      device.QDUserVariablesDevice::DoOneHzCall(at(minute));
    }
    QDLoggerInfo info;
    info.AddVariable(L"Line 1.Energy");
    QDLoggerData data;
    data.Setup(info);
    data.SelectData(at(-60), at(kMinutes));
    double sum = 0;
    for (const QDLoggerData::CDataRecord& record : data.RecordGroup({})) sum += record.Value(0);
    EXPECT_EQ(sum, kMinutes) << changes;
  }
}

// All of them find the new month's folder missing at the same moment.
TEST_F(GenericModbusHistory, LosesNothingWhenManyLinesCrossAMonthsEnd) {
  constexpr int kLines = 50, kMonths = 20;
  const auto month = [](int i) { return QDDateTime(2031 + i / 12, i % 12 + 1, 1, 0, 0, 0, 0, 0); };
  std::barrier midnight(kLines);
  std::vector<std::jthread> lines;
  for (int line = 0; line < kLines; ++line) {
    lines.emplace_back([&, line] {
      XmlDocument map = Map(Saved("Top", 0, "max", 1));
      map.Root()->SetValue(L"Id", 100 + line);
      map.Root()->SetValue(L"Name", 100 + line);
      PolledInstrument meter;
      meter.Set(0, line);
      QDDriverDeviceGMODBUS device;
      EXPECT_TRUE(device.LoadCfg(*map.Root()) && device.Start());
      for (int i = 0; i < kMonths; ++i) {
        device.DoOneHzCall(month(i) - kPeriod);  // sets the time of the next save
        meter.Pass(device);
        midnight.arrive_and_wait();
        device.DoOneHzCall(month(i));
        QDWString path;
        device.FileName(path, month(i), QDDriverDevice::kFileStd);
        QDVirtualFile file;
        EXPECT_TRUE(file.Open(path, true) && file.GoFirst() && file.VarValue(1) == line) << i;
      }
    });
  }
}

TEST_F(GenericModbusHistory, CountsAcrossWrapsResetsAndMonths) {
  Load(Saved("Energy", 0, "differential", 5,
             "<incremental>T</incremental><precision>1</precision>") +
       Saved("New", 0, "last", 9));
  const auto write = [this](const QDDateTime& first, std::initializer_list<double> readings) {
    QDWString path;
    device_.FileName(path, first, QDDriverDevice::kFileStd);
    QDVirtualFile::CNewFileTemplate header(L"1.0");
    header.AddHeaderVariable(kPeriod.TotalSeconds());
    header.AddHeaderVariable(L"Line 1");
    EXPECT_TRUE(QDVirtualFile::Create(path, header));
    QDVirtualFile file;
    ASSERT_TRUE(file.Open(path, false));
    QDDateTime time = first;
    for (const double reading : readings) {
      ASSERT_TRUE(file.NewRecord());
      file.SetDateRecord(time.OleDateTime());
      file.SetValue(reading < 0 ? 6 : 5, reading);
      EXPECT_TRUE(file.Update());
      time += kPeriod;
    }
  };
  const QDDateTime february(2020, 2, 1, 0, 0, 0, 0, 0);
  write(QDDateTime(2020, 1, 31, 23, 30, 0, 0, 0), {6000, 6500});
  // Wrapped at 6553.5; without the variable; reset; 0 for a moment, as a converter that starts.
  write(february, {6552.5, 0.5, -1, 100.5, 5, 7, 0, 8});
  const std::string expected = "52.5 - | 1.6 - | - - | 100 - | - - | 2 - | - - | 1 - | ";
  const auto stored = [](const QDDateTime& from) {
    return Stored({L"Line 1.Energy", L"Line 1.New"}, from, QDDateTime(2020, 2, 2, 0, 0, 0, 0, 0));
  };
  EXPECT_EQ(stored(february - kPeriod), expected);
  EXPECT_EQ(stored(february), expected.substr(expected.find("1.6")));

  // Nothing in front: the first reading only begins the count.
  QDWString january;
  device_.FileName(january, QDDateTime(2020, 1, 1, 0, 0, 0, 0, 0), QDDriverDevice::kFileStd);
  EXPECT_TRUE(QDVirtualFile::DeleteFileW(january));
  EXPECT_EQ(stored(february - kPeriod), "- - " + expected.substr(7));
}

TEST_F(GenericModbus, UnderstandsLibmodbus) {
  LibmodbusServer server;
  uint16_t* const tab = server.Values().tab_input_registers;
  int32_t real = std::bit_cast<int32_t>(-12.25f);
  int32_t pair = -70000;
  int64_t four = 1234567890123;
  MODBUS_SET_INT32_TO_INT16(tab, 0, real);
  MODBUS_SET_INT32_TO_INT16(tab, 2, pair);
  MODBUS_SET_INT64_TO_INT16(tab, 4, four);
  server.Values().tab_bits[3] = 1;
  const std::string output = "<wr>READ_WRITE</wr>";
  Load(Variable("F", 0, 2, "<iee754>T</iee754>") + Variable("I", 2, 2, "<sign>T</sign>") +
       Variable("L", 4, 4) + Variable("B", 3, 1, "<type>BINARY</type>") +
       Variable("Out", 8, 2, output) + Variable("On", 4, 1, output + "<type>BINARY</type>"));
  Force(L"Out", -5);
  Force(L"On", 1);

  XmlDocument cfg;
  cfg.Create(L"Device");
  cfg.Root()->SetValue(L"Address", L"127.0.0.1");
  cfg.Root()->SetValue(L"Socket", server.Port());
  QDDriverConnectionModbusTCP connection;
  ASSERT_TRUE(connection.LoadCfg(*cfg.Root()) && connection.Open());
  while (device_.Work(connection) == 1) {
  }
  ExpectReadings(device_,
                 {{L"F", -12.25}, {L"I", -70000}, {L"L", 1234567890123}, {L"B", 1}, {L"On", 1}});
  EXPECT_EQ(MODBUS_GET_INT32_FROM_INT16(server.Values().tab_registers, 8), -5);
}

}  // namespace
