// What instruments have counted over months of mishaps, in every form in which it is billed.
#include <random>

#include "app/every_type_testing.h"
#include "core/main_cfg.h"
#include "driversupport/virtual/calculated_variables.h"
#include "reports/element_values.h"
#include "system/comm_system.h"
#include "testing/temporary_root.h"
#include "tools/dates/date_text.h"
#include "web/server_testing.h"

namespace {

using namespace driver_type;
using every_type::Identity;
using every_type::Number;

constexpr QDDateTimeSpan kStep(1, 0, 0, 0, 0, 0);
const QDDateTime kBegin(2024, 1, 30, 0, 0, 0, 0, 0), kEnd(2024, 6, 3, 0, 0, 0, 0, 0),
    kYear(2024, 1, 1, 0, 0, 0, 0, 0);
// Without records: the whole of April, and some days around it.
const QDDateTime kOutage(2024, 3, 28, 0, 0, 0, 0, 0), kRepaired(2024, 5, 2, 0, 0, 0, 0, 0);

struct Description {
  const wchar_t* type;
  std::vector<Number> numbers;
  std::vector<int> options;  // coils
  const wchar_t* counter;
  int counter_at;
  double unit;        // of one count
  uint64_t wraps_at;  // counts
  uint64_t first_count;
  const char* elements = "";
};

// An instrument that knows what it has counted, and its device.
class Meter {
 public:
  explicit Meter(const Description& description)
      : description_(description), count_(description.first_count) {
    for (const auto& [address, value, registers] : description.numbers)
      Set(address, value, registers);
    for (const int coil : description.options) instrument_.Set(instrument_.kCoils, coil, 1);
    SetTo(count_);
    Begin();
  }
  ~Meter() { QDDriver::DeleteDriver(device_); }

  std::string Variable() const {
    return WideToUtf8(description_.type) + "." + WideToUtf8(description_.counter);
  }
  void Set(int address, uint32_t value, int registers = 1) {
    for (const auto table : {instrument_.kInputRegisters, instrument_.kHoldingRegisters}) {
      registers == 2 ? instrument_.Set32(table, address, value)
                     : instrument_.Set(table, address, static_cast<int>(value));
    }
  }
  void Count(uint32_t counts) {
    unread_ += counts * description_.unit;
    Show((count_ + counts) % description_.wraps_at);
  }
  // Nobody knows what it has counted since its last record.
  void SetTo(uint64_t count) {
    unknown_ = true;
    Show(count);
  }
  // The same by hand, with this program.
  void Force(uint32_t count) {
    unsigned index = 0;
    QDValue value;
    value.SetNumeric(count);
    EXPECT_TRUE(device_->LockVariable(description_.counter, index) &&
                device_->SetValue(index, value));
    SetTo(count);  // it obeys
  }
  void Store(const QDDateTime& time) {
    device_->FileName(written_, time, QDDriverDevice::kFileStd);
    Pass();
    device_->DoOneHzCall(time);
    if (!std::exchange(unknown_, false)) counted_ += unread_;
    unread_ = 0;
  }
  // The program is killed as it writes a record, and is started again.
  void Restart() {
    QDDriver::DeleteDriver(device_);
    std::ofstream(NativePath(written_), std::ios::app) << "half";
    Begin();
  }
  // It had no such counter until now.
  void BeginToCount() { unknown_ = true, counted_ = 0; }

  double Counted() const { return counted_; }

 private:
  void Show(uint64_t count) {
    count_ = count;
    Set(description_.counter_at, static_cast<uint32_t>(count), 2);
  }
  void Begin() {
    device_ = dynamic_cast<QDDriverDevice*>(QDCommSystem::NewChildDriver(description_.type));
    XmlDocument cfg;
    cfg.Parse(
        Format(
            "<Device>%s<StNum>1</StNum><SavePeriod>3600</SavePeriod><STDPath>C:\\data\\</STDPath>%s"
            "</Device>",
            every_type::Instruments::Named(description_.type), description_.elements)
            .c_str());
    ASSERT_TRUE(device_ && device_->LoadCfg(*cfg.Root()) && device_->Start());
    Pass();
    device_->DoOneHzCall(kYear);  // or it waits for a record of today
  }
  void Pass() {
    while (device_->Work(line_) == 1) {
    }
  }

  const Description description_;
  SimulatedModbusUnit instrument_{1};
  InstantLine line_{instrument_};
  QDDriverDevice* device_ = nullptr;
  QDWString written_;  // the path of its file
  uint64_t count_;
  double unread_ = 0, counted_ = 0;
  bool unknown_ = true;
};

const Description
    // Its watt-hours begin anew behind nine digits.
    kWrapping = {kEskel,
                 {Identity(297'000'000), {1400, 0x46312E30, 2}, {1402, 0x3420}, {1250, 16}},
                 {10088, 10005, 10004, 10001, 10072, 10083},
                 L"AE",
                 60,
                 0.001,
                 1'000'000'000,
                 999'900'000},
    kFourQuadrants =
        {kUlvane,  {Identity(4'260'000'000), {1106, 1}}, {}, L"NAE", 2, 0.01, 1'000'000'000,
         5'000'000},
    kPulses = {kYalden,      {Identity(903'000'000, 0x3503)}, {}, L"C1", 0, 1, uint64_t{1} << 32,
               4'294'900'000},
    kTariffs = {kArvel,
                {Identity(0x30343330, 11100), {10031, 1}, {10072, 1}, {12161, 1}},
                {},
                L"AET2",
                1304,
                1,
                1'000'000'000,
                70'000},
    kGeneric = {
        kGenericModbus,
        {},
        {},
        L"E",
        0,
        1,
        uint64_t{1} << 32,
        100,
        "<variables><variable><id>E</id><name>E</name><type>NUMERIC</type><wr>READ_WRITE</wr>"
        "<initAddress>0</initAddress><registers>2</registers><sampleMode>differential</sampleMode>"
        "<save>T</save><varCode>1</varCode><incremental>T</incremental></variable></variables>"};

class Ledger : public testing::Test {
 protected:
  Ledger() {
    configuration_.Create(L"main");
    configuration_.Publish();
  }

  // What each way of reading it gives for the whole time.
  std::map<std::string, double> Totals(const std::string& variable) const {
    const auto records = [&](const char* period) {
      return Sum(Ask("user/records.xml", variable, kBegin, kEnd, period), "value");
    };
    const auto tables = [&](const char* group, const QDDateTimeSpan& length) {
      double total = 0;
      for (QDDateTime begin = kYear; begin < kEnd; begin = begin.PeriodEnd(length)) {
        XmlDocument table;
        table.Parse(
            Ask("logger/table.xml", variable, begin, begin.PeriodEnd(length), group).c_str());
        const XmlNode* sum = table.Node(
            Utf8ToWide("tableInfo/header?id=" + variable + "?/text/textValue/value").c_str());
        if (sum) total += ReadDouble(sum->Value());
      }
      return total;
    };
    AnalysedFormulas formulas({kFlagReport, true});
    ElementValues report(formulas, {kBegin, kEnd});
    report.UseStored({Utf8ToWide(variable).c_str()});
    return {
        {"records", records("?period=FILE")},
        {"one record", records("?period=ALL")},
        {"graph", Sum(Ask("logger/graph.xml", variable, kBegin, kEnd, "?period=86400"), "y")},
        {"tables of days", tables("?groupBy=DAY", {1, 0, 0, 0, 0, 0})},
        {"tables of months", tables("?groupBy=MONTH", {31, 0, 0, 0, 0, 0})},
        {"table of the year", tables("?groupBy=YEAR", {365, 0, 0, 0, 0, 0})},
        {"report", report.Number(Utf8ToWide("[" + variable + "]").c_str()).value_or(-1)},
    };
  }

 private:
  std::string Ask(const std::string& service, const std::string& variable, const QDDateTime& begin,
                  const QDDateTime& end, const char* more) const {
    const std::string dates = "?begin=" + DateText(begin) + "?end=" + DateText(end);
    const auto answer = web_.Ask(service + "?var=" + variable + dates + more);
    EXPECT_EQ(answer.status, 200) << variable;
    return answer.body;
  }
  // Of all elements with that tag.
  static double Sum(const std::string& xml, const std::string& tag) {
    double sum = 0;
    for (size_t at = 0; (at = xml.find("<" + tag + ">", at)) != xml.npos; ++at) {
      sum += std::atof(xml.c_str() + at + tag.size() + 2);
    }
    return sum;
  }

  const TemporaryRoot root_;
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  const ServedWeb web_;
};

TEST_F(Ledger, CountsEachUnitOnceWhateverHappens) {
  Meter wrapping(kWrapping), quadrants(kFourQuadrants), pulses(kPulses), tariffs(kTariffs),
      generic(kGeneric);
  Meter* const meters[] = {&wrapping, &quadrants, &pulses, &tariffs, &generic};
  std::mt19937 random(1);
  int step = 0;
  for (QDDateTime time = kBegin; time < kEnd; time += kStep, ++step) {
    for (Meter* meter : meters) meter->Count(4000 + random() % 6000);
    if (time > kOutage && time < kRepaired) continue;
    if (step % 19 == 5) {
      for (Meter* meter : meters) meter->Restart();
    }
    if (step == 22) {  // in the middle of a month
      tariffs.Set(10072, 3);
      tariffs.Restart();
      tariffs.BeginToCount();
    }
    if (step == 30) wrapping.SetTo(500);
    if (step == 35) pulses.Force(5'000'000);
    if (step == 37) generic.Force(7'000'000);
    if (step == 40 || step == 50) {  // it does not show its counter meanwhile
      quadrants.Set(1106, step == 50);
      quadrants.Restart();
    }
    for (Meter* meter : meters) meter->Store(time);
  }

  constexpr double kRounding = 1;  // of the tenths that tables show; each record has counted more
  double all = 0;
  std::string formula;
  for (const Meter* meter : meters) {
    all += meter->Counted();
    formula += (formula.empty() ? "[" : "+[") + meter->Variable() + "]";
    for (const auto& [way, total] : Totals(meter->Variable())) {
      EXPECT_NEAR(total, meter->Counted(), kRounding) << meter->Variable() << " " << way;
    }
  }
  XmlDocument sums;
  sums.Parse(("<variablesGroup><name>Sums</name><variables><variable><name>All</name><sampleMode>"
              "DIFFERENTIAL</sampleMode><value>" +
              formula + "</value></variable></variables></variablesGroup>")
                 .c_str());
  QDDriverVirtualCalculatedVariables group;
  ASSERT_TRUE(group.LoadCfg(*sums.Root()) && group.Start());
  for (const auto& [way, total] : Totals("R$CAL_Sums.All")) {
    EXPECT_NEAR(total, all, std::size(meters) * kRounding) << way;
  }
}

}  // namespace
