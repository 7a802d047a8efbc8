// A car park of 1,000 sensors on 8 buses: how long a pass takes beside what the simulated buses
// need, and how soon the counter of all places follows a car.
#include <cstdio>
#include <cstdlib>

#include "driversupport/driver_variable.h"
#include "measure.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "system/comm_system.h"
#include "testing/simulated_car_park.h"
#include "testing/temporary_folder.h"
#include "testing/wait_for.h"

namespace {

constexpr int kBuses = 8, kSensors = 125;  // on each
constexpr int kSendDelay = 10;             // milliseconds of silence before a request
constexpr int kSensorDelay = 5;            // a request and its reply at 19200 baud
constexpr int kCars = 7;

struct Bus {
  SimulatedParkingBus devices;
  SimulatedLine line{kUnframed};
};

double Read(const std::wstring& name) {
  QDDriverVariable variable(name.c_str());
  QDValue value;
  return variable.Lock() && variable.ReadValue(value) ? value.Numeric() : -1;
}

void Configure(QDCommSystem& system, std::array<Bus, kBuses>& buses) {
  XmlDocument tree, car_park;
  tree.Create(L"CommSystem");
  car_park.Create(L"oxbel");
  car_park.Root()->SetValue(L"counters/counter/name", L"All");
  XmlNode& counted = *car_park.Node(L"counters/counter")->NewChild(L"sensors");
  const auto add = [](XmlNode& parent, const wchar_t* type, const std::wstring& name) -> XmlNode& {
    XmlNode& node = *parent.NewChild(L"Device");
    node.SetValue(L"Driver", type);
    for (const wchar_t* key : {L"Id", L"Name"}) node.SetValue(key, name.c_str());
    return node;
  };
  for (int number = 0; number < kBuses; ++number) {
    Bus& bus = buses[number];
    bus.devices.SetDelay(kSensorDelay);
    bus.line.Add(bus.devices);
    bus.line.OpenTcp();
    XmlNode& line = add(*tree.Root(), L"COM_GTCP", Format(L"Bus %d", number));
    line.SetValue(L"Address", L"127.0.0.1");
    line.SetValue(L"Socket", bus.line.Port());
    XmlNode& children = *line.NewChild(L"ChildDevices");
    for (int address = 1; address <= kSensors; ++address) {
      const std::wstring name = Format(L"Place %d-%d", number, address);
      bus.devices.Add(SimulatedParkingBus::kSensor, address);
      add(children, L"Cadwel", name).SetValue(L"StNum", address);
      counted.NewChild(L"sensor")->SetValue(name.c_str());
    }
  }
  car_park.SaveAs(QDMeridaneSetup::Get().CfgFile(L"default.xpark"));
  system.LoadCfg(*tree.Root());
  system.LoadParkingCfg();
}

}  // namespace

int main() {
  constexpr DWORD kCarParkProduct = 0x11;
  const TemporaryFolder root;
  setenv("MERIDANE_ROOT", root.Path().c_str(), 1);
  QDMeridaneSetup setup;
  setup.SetVersion(kCarParkProduct);
  setup.SetCfgPath(L"C:\\Cfg\\");
  setup.SetDataPath(L"C:\\Data\\");
  std::array<Bus, kBuses> buses;
  QDCommSystem system;
  Configure(system, buses);
  system.Start();

  int free = kBuses * kSensors;
  const auto counted = [&] { return Read(L"R$PKC_All.EMPTY") == free; };
  if (!WaitFor(counted)) return 1;
  // Each car comes when its sensor has just been asked.
  std::vector<double> passes;
  double slowest = 0;
  for (int car = 0; car < kCars; ++car) {
    SimulatedParkingBus& bus = buses[car].devices;
    const int address = 1 + car * kSensors / kCars, asked = bus.Sensor(address)->heard[16];
    WaitFor([&] { return bus.Sensor(address)->heard[16] > asked; });
    bus.Sensor(address)->occupied = true;
    --free;
    slowest = std::max(slowest, Milliseconds([&] { WaitFor(counted); }));
    for (int i = 0; i < kBuses; ++i) passes.push_back(Read(Format(L"Bus %d.PTIME", i)));
  }

  const double pass = Median(passes), needed = kSensors * (kSendDelay + kSensorDelay);
  std::printf(
      "a pass of %d sensors on each of %d buses: %.0f ms, they need %.0f ms: ratio %.3f (at most "
      "1.1)\n",
      kSensors, kBuses, pass, needed, pass / needed);
  std::printf(
      "the counter follows a car after %.0f ms at worst (at most a pass and a second: %.0f ms)\n",
      slowest, pass + 1000);
}
