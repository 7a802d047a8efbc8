#pragma once

#include "driversupport/devices/common/polling_testing.h"
#include "driversupport/devices/quality/analyser_bench_testing.h"
#include "driversupport/devices/quality/jandor.h"
#include "driversupport/devices/quality/kestrom.h"
#include "driversupport/logged/month_files.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

// A device named "PQ" that stores in C:\data\, and its analyser. The test polls it.
template <typename Bench = AnalyserBench>
class BenchedAnalyser {
 public:
  explicit BenchedAnalyser(SimulatedAnalyser::Model model) : bench(model), model_(model) {
    Restart();
  }

  // As the program does when it is started again.
  void Restart() {
    device.reset();
    if (model_ == SimulatedAnalyser::kKestrom) {
      device = std::make_unique<QDDriverTCPDeviceKestrom>();
    } else {
      device = std::make_unique<QDDriverDeviceJandor>(model_);
    }
    XmlDocument cfg;
    cfg.Parse("<D><Name>PQ</Name><Id>1</Id><StNum>1</StNum><STDPath>C:\\data\\</STDPath></D>");
    device->QDDriverDevice::LoadCfg(*cfg.Root());
    device->QDQualityAnalyser::Start();
  }

  void Pass(int times = 1) {
    while (times > 0) times -= device->Work(bench) == 2;
  }
  // Until all its files are fetched: a whole round of turns has asked for none.
  void CatchUp() {
    for (int asked = -1; asked != state.Count("DIF"); Pass(6)) asked = state.Count("DIF");
  }
  // What the request answers, while the device is polled.
  template <typename Request>
  bool Serve(Request request) {
    const std::jthread polling([this](const std::stop_token& stop) {
      while (!stop.stop_requested()) Pass();
    });
    return request();
  }

  bool Offers(const wchar_t* name) const {
    unsigned index = 0;
    return device->LockVariable(name, index);
  }
  unsigned Index(const wchar_t* name) const {
    unsigned index = 0;
    EXPECT_TRUE(device->LockVariable(name, index)) << WideToUtf8(name);
    return index;
  }
  tagSVariableInfo Info(const wchar_t* name) const {
    tagSVariableInfo info;
    EXPECT_TRUE(device->VariableInfo(Index(name), info));
    return info;
  }

  Bench bench;
  SimulatedAnalyser::State& state = bench.state;
  std::unique_ptr<QDQualityAnalyser> device;

 private:
  const SimulatedAnalyser::Model model_;
};

// The first instant of a month, counted from the present one.
inline QDDateTime MonthStart(int months_ago) { return MonthAway(QDDateTime::UTC(), -months_ago); }

class QualityTest : public testing::Test {
 protected:
  using Analyser = BenchedAnalyser<>;
  using enum SimulatedAnalyser::Model;

  // So many seconds after a month's border in the past: as we count, and as the analyser does.
  QDDateTime At(int seconds, int milliseconds = 0) const {
    return border_ + QDDateTimeSpan(0, 0, 0, seconds, milliseconds, 0);
  }
  int64_t Unix(int seconds) const { return At(seconds).Seconds() + QDDateTime::kEpoch; }
  QDWString Path(const QDDriverDevice& device, int seconds, int type) const {
    QDWString path;
    device.FileName(path, At(seconds), type);
    return path;
  }

  const QDDateTime border_ = MonthStart(2);
  TemporaryRoot root_;
  QDMeridaneSetup setup_;
};
