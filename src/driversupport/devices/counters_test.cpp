// What becomes of a counter when its next reading is one of something else: for a model of each
// family, and over whatever may lie between two records.
#include <sstream>

#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/devices/analysers/eskel.h"
#include "driversupport/devices/arvel/arvel_testing.h"
#include "driversupport/devices/gmodbus.h"
#include "driversupport/devices/meters/energy_meter.h"
#include "driversupport/devices/meters/tamrik.h"
#include "driversupport/devices/modules/pulse_concentrator.h"
#include "driversupport/logged/logger_data.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

namespace {

using Fill = std::vector<std::pair<int, uint32_t>>;  // addresses and pairs of registers

struct Change {
  const char* what;
  std::unique_ptr<QDDriverDevice> (*make)();
  std::string elements;  // of the configuration, and after the change
  std::string elements_then;
  Fill before, then;  // the instrument's registers
  const wchar_t* counter;
  const char* gains;        // of the four records, the third of which follows the change
  bool added_anew = false;  // under the name of the former one
};

template <typename Device>
std::unique_ptr<QDDriverDevice> Make() {
  return std::make_unique<Device>();
}

// What lies between two records: an instrument that is silent, or is so once more when the next
// record is due, or whose line is closed; another mode; or an end of the program that came before
// it had noted the last one. Where it is lost after silence, or in another mode, a gateway says 0
// for it when one more record is due.
enum class Between {
  kLostAfterSilence,
  kSilence,
  kSilenceAgain,
  kClosedLine,
  kAnotherMode,
  kKilled,
  kLostInAnotherMode,
};

class Life {
 public:
  Life(const Change& change, Between between) : change_(change), between_(between) {}

  static bool IsLost(Between between) {
    return between == Between::kLostAfterSilence || between == Between::kLostInAnotherMode;
  }

  std::string Gains() {
    for (const int coil :
         {10048, 10088}) {  // by which a Tamrik and an Eskel tell that they are one
      instrument_.unit.Set(SimulatedModbusUnit::kCoils, coil, 1);
    }
    Set(change_.before);
    Begin(change_.elements);
    Store(1000);
    Store(1010);
    if (between_ <= Between::kSilenceAgain) FallSilent();
    if (between_ == Between::kClosedLine) device_->Work(closed_line_);
    Set(change_.then);
    if (change_.added_anew) CounterSources::BeginAnew(L"1", L"1");
    Begin(change_.elements_then);
    if (IsLost(between_)) Store(699'999, true);
    Store(700'000);
    Begin(change_.elements_then);
    Store(700'010);
    return Loaded();
  }

 private:
  void Set(const Fill& registers) {
    for (const auto& [address, value] : registers) {
      instrument_.unit.Set32(ArvelBench::kInput, address, value);
    }
  }
  void Begin(const std::string& elements) {
    const bool goes_on = device_ && between_ <= Between::kClosedLine;
    if (goes_on && elements == elements_) return;
    if (!goes_on) {
      device_.reset();
      device_ = change_.make();
    }
    elements_ = elements;
    XmlDocument cfg;
    ASSERT_TRUE(cfg.Parse(("<Device><Name>Line 1</Name><Id>1</Id>"
                           "<STDPath>C:\\data\\</STDPath>" +
                           elements + "</Device>")
                              .c_str()));
    ASSERT_TRUE(device_->LoadCfg(*cfg.Root()));
    device_->Stop();
    ASSERT_TRUE(device_->Start());
  }
  void FallSilent() {
    instrument_.drops = [](int, int) { return true; };
    while (device_->Status() != 34) instrument_.Pass(*device_);
    instrument_.drops = {};
  }
  // Where one of the models has its counter.
  void Count(uint32_t count) {
    for (const int address : {0, 8, 20, 30, 60, 3200}) Set({{address, count}});
  }
  // Polls, and stores the record of the next quarter of an hour.
  void Store(uint32_t count, bool is_lost_then = false) {
    Count(count);
    const RegistryKey notes = UserSettings().Subkey(L"CounterSources");
    const auto noted = notes.ReadString(L"1", 10'000);
    device_->DoOneHzCall(time_);  // sets the time of the next save
    instrument_.Pass(*device_);
    if (is_lost_then) {
      Count(0);
      instrument_.Pass(*device_);
    }
    if (between_ == Between::kSilenceAgain) FallSilent();
    time_ += QDDateTimeSpan(0, 0, 15, 0, 0, 0);
    device_->DoOneHzCall(time_);
    if (between_ == Between::kKilled && noted) notes.WriteString(L"1", noted->c_str());
  }
  std::string Loaded() const {
    QDLoggerInfo info;
    info.AddVariable((std::wstring(L"Line 1.") + change_.counter).c_str());
    QDLoggerData data;
    data.Setup(info);
    data.SelectData(begin_, time_);
    std::ostringstream gains;
    for (const QDLoggerData::CDataRecord& record : data.RecordGroup({})) {
      record.IsValid(0) ? gains << record.Value(0) << ' ' : gains << "- ";
    }
    return gains.str();
  }

  const QDDateTime begin_{2031, 5, 1, 0, 0, 0, 0, 0};

  const Change& change_;
  const Between between_;
  const QDMeridaneSetup setup_;
  const TemporaryRoot root_;
  ArvelBench instrument_;
  QDDriverConnectionModbusTCP closed_line_;
  std::unique_ptr<QDDriverDevice> device_;
  std::string elements_;
  QDDateTime time_ = begin_;
};

// The configuration of a generic device with one counter.
std::string Energy(const std::string& more, int address = 20, int station = 1,
                   const char* incremental = "T") {
  return "<StNum>" + std::to_string(station) + "</StNum>" + more +
         "<variables><variable><id>E</id><type>NUMERIC</type><wr>READ</wr><initAddress>" +
         std::to_string(address) +
         "</initAddress><registers>2</registers><save>T</save><incremental>" + incremental +
         "</incremental>"
         "<sampleMode>differential</sampleMode><varCode>5</varCode></variable></variables>";
}

TEST(Counters, BeginAnewWhenTheirReadingIsOfSomethingElse) {
  const std::string station = "<StNum>1</StNum>", other_station = "<StNum>2</StNum>";
  const Fill eskel = {{10000, 297'000'001}}, ulvane = {{10000, 4'260'000'001}};
  const Change changes[] = {
      {"another Eskel",
       Make<QDDriverDeviceEskel>,
       station,
       station,
       eskel,
       {{10000, 297'000'002}},
       L"AE",
       "- 0.01 - 0.01 "},
      {"an Eskel with another number",
       Make<QDDriverDeviceEskel>,
       station,
       other_station,
       eskel,
       {},
       L"AE",
       "- 0.01 698.99 0.01 "},
      {"another Ulvane",
       Make<QDDriverDeviceUlvane>,
       station,
       station,
       ulvane,
       {{10000, 4'260'000'002}},
       L"AE",
       "- 0.1 - 0.1 "},
      {"another Tamrik",
       Make<QDDriverDeviceTamrik>,
       station,
       station,
       {{10000, 326'000'001}},
       {{10000, 326'000'002}},
       L"AE",
       "- 0.01 - 0.01 "},
      {"another Yalden",
       Make<QDDriverDeviceYalden>,
       station,
       station,
       {{0x3503, 903'000'001}},
       {{0x3503, 903'000'002}},
       L"C1",
       "- 10 - 10 "},
      {"other decimals of a Sorvan",
       Make<QDDriverDeviceSorvan>,
       station,
       station,
       {{10000, 1'010'000'001}, {1120, 2}},
       {{1120, 0}},
       L"C1",
       "- 0.1 - 10 "},
      {"another factor of an Arvel",
       Make<QDDriverDeviceArvel>,
       station,
       station,
       {{12004, 0x10100}, {20400, 0x10001}},
       {{20400, 0x10000}},
       L"C1",
       "- 1 - 10 "},
      {"another station",
       Make<QDDriverDeviceGMODBUS>,
       Energy(""),
       Energy("", 20, 2),
       {},
       {},
       L"E",
       "- 10 - 10 "},
      {"another register",
       Make<QDDriverDeviceGMODBUS>,
       Energy(""),
       Energy("", 30),
       {},
       {},
       L"E",
       "- 10 - 10 "},
      {"another register, and that it counts",
       Make<QDDriverDeviceGMODBUS>,
       Energy("", 20, 1, "F"),
       Energy("", 30),
       {},
       {},
       L"E",
       "- 10 - 10 "},
      {"another order",
       Make<QDDriverDeviceGMODBUS>,
       Energy(""),
       Energy("<littleEndianData>T</littleEndianData>"),
       {},
       {},
       L"E",
       "- 10 - 655360 "},
      {"the same, described again",
       Make<QDDriverDeviceGMODBUS>,
       Energy(""),
       Energy("<Description>Hall</Description>"),
       {},
       {},
       L"E",
       "- 10 698990 10 "},
      {"a generic device, added anew",
       Make<QDDriverDeviceGMODBUS>,
       Energy(""),
       Energy("<Description>Hall</Description>"),
       {},
       {},
       L"E",
       "- 10 - 10 ",
       true},
      {"the same Eskel, added anew",
       Make<QDDriverDeviceEskel>,
       station,
       station + "<Description>Hall</Description>",
       eskel,
       {},
       L"AE",
       "- 0.01 698.99 0.01 ",
       true},
  };
  for (const Change& change : changes) {
    std::string with_a_lost_one = change.gains;
    with_a_lost_one.insert(with_a_lost_one.find(' ', 2) + 1, "- ");
    for (const Between between :
         {Between::kLostAfterSilence, Between::kSilence, Between::kSilenceAgain,
          Between::kClosedLine, Between::kAnotherMode, Between::kKilled,
          Between::kLostInAnotherMode}) {
      EXPECT_EQ(Life(change, between).Gains(),
                Life::IsLost(between) ? with_a_lost_one : change.gains)
          << change.what << ", " << static_cast<int>(between);
    }
  }
}

}  // namespace
