#include "system/setup_comm_system.h"

#include <algorithm>
#include <atomic>
#include <future>

#include "driversupport/connections/driver_connection_rs.h"
#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/converter_setup.h"
#include "driversupport/devices/common/modbus_station.h"
#include "platform/system/threads.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "system/device_nodes.h"
#include "system/trial_drivers.h"
#include "tools/format.h"
#include "tools/log_file.h"

namespace {

using Reason = QDSetupCommSystem::QDSetupConnectionWarning::Reason;

constexpr int kRatesDownwards[] = {115200, 57600, 38400, 19200, 9600, 4800};
constexpr int kRatesByLikelihood[] = {19200, 9600, 115200, 57600, 38400, 4800};
constexpr int kUsualRate = 19200;
constexpr int kRounds = 3;
constexpr int kMostTries = kRounds * std::size(kRatesByLikelihood) + 1;

// Milliseconds.
constexpr DWORD kBeforeTry = 100;
constexpr DWORD kConverterSettles = 1000;
constexpr int kConverterTimeOut = 1500;

template <typename Takes>
int HighestRate(Takes takes) {
  const int* rate = std::ranges::find_if(kRatesDownwards, takes);
  return rate == std::end(kRatesDownwards) ? 0 : *rate;
}

// True when the converter had another speed, and has taken this one.
bool SetConverterRate(const QDCarvix& converter, int rate) {
  QDCarvix::Cfg setup;
  if (!converter.GetCfg(setup, kConverterTimeOut) || setup.baudRate == rate) return false;
  setup.baudRate = rate;
  if (!converter.PutCfg(setup, true, kConverterTimeOut)) return false;
  converter.AwaitRestart(kConverterTimeOut);
  return true;
}

bool IsQualityAnalyserLine(const XmlNode& node) {
  const QDWString type = node.Value(L"Driver");
  return type == driver_type::kJandoralRS || type == driver_type::kJandorinRS;
}

// Whether it may have any speed: nobody here knows which.
bool MayHaveAnySpeed(const QDDriverDevice& device) {
  const std::wstring_view type = device.Class();
  return type == driver_type::kGenericModbus || type == driver_type::kCO;
}

// Whether its speed is set on the device itself, and never from here.
bool IsFixed(const QDDriverDevice* device) {
  return MayHaveAnySpeed(*device) || !device->CanSetBaudRate();
}

}  // namespace

// One line and the devices on it. Work runs on a thread of its own, and touches no node.
class QDSetupCommSystem::QDSetupConnection {
 public:
  QDSetupConnection(QDSetupCommSystem& owner, XmlNode& node) : owner_(owner), node_(node) {}

  // False for what is left out of the check.
  bool LoadCfg() {
    parent_ = NewTrialParent(node_);
    if (auto* device = dynamic_cast<QDDriverDevice*>(parent_.get())) {
      if (!IsQualityAnalyserLine(node_)) return false;
      has_own_line_ = true;
      line_ = LineBelow(device);
      missing_.push_back(device);
    } else if (dynamic_cast<QDDriverConnectionRS*>(parent_.get()) ||
               dynamic_cast<QDDriverConnectionUDP*>(parent_.get())) {
      line_ = static_cast<QDDriverConnection*>(parent_.get());
      LoadDevices();
    }
    if (!line_ || missing_.empty()) return false;
    converter_.Setup(WideToUtf8(node_.Value(L"Address").View()).c_str(),
                     static_cast<WORD>(ReadInt(node_.Value(L"SocketCfg", L"30718"))));
    steps_ = kMostTries * static_cast<int>(missing_.size());
    return true;
  }

  // What is still to do, in tries of one device. Any thread.
  int Steps() const { return steps_; }

  // After a cancel it only tells those that work the new speed of their line, if others have it.
  void Work(const QDProgress& progress) {
    progress_ = &progress;
    ReadPresentRate();
    if (!line_->Open()) {
      WarnOfSharedStations();
      for (QDDriverDevice* device : missing_) Warn(Reason::kNoLine, *device, true);
    } else if (has_own_line_ && !missing_.front()->CanSetBaudRate()) {
      Warn(Reason::kSilent, *missing_.front(), false);
    } else {
      SettleRate();
      WarnOfSharedStations();
      DropFixedDevices();
      ProbeDevices();
      checked_ = !progress.Cancelled() || must_follow_;
      if (!checked_) rate_ = former_rate_;
      SetRate(rate_, 0);
    }
    line_->Close();
    steps_ = 0;
  }

  // After Work; true when the node has changed.
  bool WriteRate() {
    if (!checked_ || !IsSerial() || HasNumber(node_, L"ComBaudRate", rate_)) return false;
    node_.SetValue(L"ComBaudRate", rate_);
    return true;
  }

 private:
  // Each sensor of a car park's group is looked for by itself, as it may have a speed of its own.
  void LoadDevices() {
    for (const XmlNode* child : ChildrenAt(&node_, L"ChildDevices")) {
      XmlDocument single(*child);
      single.Root()->EraseTag(L"Addresses");
      LoadDevice(*single.Root());
      for (const XmlNode* address : ChildrenAt(child, L"Addresses")) {
        single.Root()->SetValue(L"StNum", address->Value());
        LoadDevice(*single.Root());
      }
    }
  }

  void LoadDevice(const XmlNode& node) {
    TrialDriver<QDDriverDevice> device = NewTrialDevice(node);
    if (!device) return;
    missing_.push_back(device.get());
    devices_.push_back(std::move(device));
  }

  bool IsSerial() const { return dynamic_cast<QDDriverConnectionRS*>(line_) != nullptr; }

  int StoredRate(const wchar_t* key) const {
    const QDWString stored = node_.Value(key);
    return HighestRate([&](int rate) { return stored == QDFormat(L"%d", rate); });
  }

  // The configured speed, else the one that the line has now.
  void ReadPresentRate() {
    rate_ = StoredRate(L"BaudRate");
    former_rate_ = StoredRate(L"ComBaudRate");
    if (!IsSerial()) {
      QDCarvix::Cfg setup;
      has_fixed_rate_ = !converter_.GetCfg(setup, kConverterTimeOut);
      former_rate_ = setup.baudRate;
    }
    if (former_rate_ == 0) former_rate_ = rate_ != 0 ? rate_ : kUsualRate;
    if (rate_ == 0) rate_ = former_rate_;
    must_follow_ = rate_ != former_rate_;
  }

  bool CanHave(QDDriverDevice& device, int rate) const {
    if (has_fixed_rate_) return rate == rate_;
    return MayHaveAnySpeed(device) || device.CanBaudRateCommunicate(rate);
  }

  // Such a module gives a serial line its own speed for each of its turns.
  bool BringsItsSpeed(const QDDriverDevice& device) const {
    return IsSerial() && std::wstring_view(device.Class()) == driver_type::kFennick;
  }
  static int OnlyRate(QDDriverDevice& device) {
    return HighestRate([&](int rate) { return device.CanBaudRateCommunicate(rate); });
  }

  // "Automatic" is the highest speed that all can have. But nobody can tell a fixed device another
  // one: where such a one answers, the line stays, at the present speed before all others. Without
  // a speed for all, the line is left as it is.
  void SettleRate() {
    if (StoredRate(L"BaudRate") != 0) return;
    const auto suits_all = [this](int rate) {
      return std::ranges::all_of(missing_, [&](QDDriverDevice* device) {
        return BringsItsSpeed(*device) || CanHave(*device, rate);
      });
    };
    const int highest = HighestRate(suits_all);
    if (std::ranges::any_of(missing_, IsFixed)) {
      std::vector<int> tries(kRounds, rate_);
      for (const int rate : kRatesByLikelihood) {
        constexpr int kQuestions = 2;  // a reply may get lost
        if (rate != rate_ && suits_all(rate)) tries.insert(tries.end(), kQuestions, rate);
      }
      for (const int rate : tries) {
        if (progress_->Cancelled()) return;  // a converter restarts with each speed
        SetRate(rate, kConverterSettles);
        const auto answers = [&](QDDriverDevice* device) {
          return IsFixed(device) && !BringsItsSpeed(*device) && CanHave(*device, rate) &&
                 Answers(*device);
        };
        if (std::ranges::any_of(missing_, answers)) {
          rate_ = rate;
          return;
        }
      }
      fixed_are_silent_ = true;
      if (suits_all(rate_)) return;
    }
    if (highest != 0) rate_ = highest;
  }

  void SetRate(int rate, DWORD pause_after_change) {
    if (IsSerial()) {
      line_->SetOutput(rate, 8, 0, 0);
    } else if (!has_fixed_rate_ && SetConverterRate(converter_, rate)) {
      Sleep(pause_after_change);
    }
  }

  void Warn(Reason reason, QDDriverDevice& device, bool can_set_rate) {
    const int own_rate = BringsItsSpeed(device) ? OnlyRate(device) : 0;
    owner_.AddWarning({reason, device.Id(), device.Name(),
                       QDMeridaneSetup::DriverIndex(device.Class()), parent_->Name(),
                       own_rate != 0 ? own_rate : rate_, own_rate != 0 ? own_rate : former_rate_,
                       can_set_rate});
  }

  // One instrument would answer for both, so the search cannot tell.
  void WarnOfSharedStations() {
    for (QDDriverDevice* device : missing_) {
      const auto shares = [device](const QDDriverDevice* other) {
        return other != device && other->StNum() == device->StNum() &&
               !MayShareStation(other->Class()) && !MayShareStation(device->Class());
      };
      if (std::ranges::any_of(missing_, shares)) Warn(Reason::kSharedStation, *device, false);
    }
  }

  bool Answers(QDDriverDevice& device) const {
    return !progress_->Cancelled() && device.ReadVersion(*line_, true);
  }

  // Those whose speed is not set from here, and those that cannot have that of the line.
  void DropFixedDevices() {
    if (!IsSerial()) SetRate(rate_, kConverterSettles);
    std::erase_if(missing_, [this](QDDriverDevice* device) {
      const bool brings_its_speed = BringsItsSpeed(*device);
      const int rate = brings_its_speed ? OnlyRate(*device) : rate_;
      const bool can_have = CanHave(*device, rate);
      if (can_have && !IsFixed(device)) return false;
      if (IsSerial()) SetRate(rate, 0);
      if (!can_have) {
        Warn(Reason::kOtherSpeed, *device, false);
      } else if ((fixed_are_silent_ && !brings_its_speed) ||
                 !Attempt(kRounds, [&] { return Answers(*device); })) {
        Warn(Reason::kSilent, *device, false);
      }
      steps_ -= kMostTries;
      return true;
    });
  }

  // The speeds to try: the settled one before and after each round through the others, of which the
  // former one is the first.
  std::vector<int> Tries() const {
    std::vector<int> others;
    for (const int rate : kRatesByLikelihood) {
      const auto takes = [&](QDDriverDevice* device) { return CanHave(*device, rate); };
      if (rate == rate_ || std::ranges::none_of(missing_, takes)) continue;
      others.insert(rate == former_rate_ ? others.begin() : others.end(), rate);
    }
    std::vector<int> tries{rate_};
    for (int round = 0; round < kRounds; ++round) {
      tries.insert(tries.end(), others.begin(), others.end());
      tries.push_back(rate_);
    }
    return tries;
  }

  // Each model keeps its speed in its own way: another one that has the station must not be told.
  // That one gives itself away at the first question, while the right one may not answer all of
  // them on a bad line.
  bool IsAnotherModel(QDDriverDevice& device) {
    constexpr int kTries = 3;
    return !Attempt(kTries, [&] { return device.ReadVersion(*line_, false); }) &&
           device.Status() == kStatusWrongModel;
  }

  bool FindAndSwitch(QDDriverDevice& device, int rate) {
    if (!CanHave(device, rate) || !device.ReadVersion(*line_, true)) return false;
    if (rate == rate_) return true;
    if (IsAnotherModel(device) || !device.SetupDeviceCommunications(*line_, -1, rate_))
      return false;
    return must_follow_ = true;
  }

  void ProbeDevices() {
    const std::vector<int> tries = Tries();
    const int round = (static_cast<int>(tries.size()) - 1) / kRounds;
    int tried = 0;
    // Nobody is left behind at the former speed, where a reply may get lost: it begins two rounds.
    const auto may_skip = [&](int rate) {
      const bool follows = must_follow_ && rate == former_rate_ && rate != rate_;
      return progress_->Cancelled() && !(follows && tried <= 1 + round);
    };
    for (const int rate : tries) {
      if (missing_.empty()) break;
      if (!may_skip(rate)) {
        Sleep(kBeforeTry);
        SetRate(rate, kConverterSettles);
        std::erase_if(missing_, [&](QDDriverDevice* device) {
          const bool found = !may_skip(rate) && FindAndSwitch(*device, rate);
          steps_ -= found ? kMostTries - tried : 1;
          return found;
        });
      }
      ++tried;
    }
    for (QDDriverDevice* device : missing_) Warn(Reason::kSilent, *device, !has_own_line_);
  }

  QDSetupCommSystem& owner_;
  XmlNode& node_;
  TrialDriver<QDDriver> parent_;
  std::vector<TrialDriver<QDDriverDevice>> devices_;
  bool has_own_line_ = false;  // the parent is the device
  QDDriverConnection* line_ = nullptr;
  QDCarvix converter_;                    // of a line that is not serial
  bool has_fixed_rate_ = false;           // nobody reaches the converter's set-up
  std::vector<QDDriverDevice*> missing_;  // still to be found
  int rate_ = 0, former_rate_ = 0;        // of the line
  bool fixed_are_silent_ = false;         // at any speed that the line may have
  bool must_follow_ = false;              // the line has left its former speed
  const QDProgress* progress_ = nullptr;  // tells of a cancel
  bool checked_ = false;
  std::atomic<int> steps_{0};
};

QDSetupCommSystem::QDSetupCommSystem() = default;
QDSetupCommSystem::~QDSetupCommSystem() = default;

bool QDSetupCommSystem::LoadCfg(XmlNode* node, const std::set<QDWString>* ids) {
  for (XmlNode* driver : ChildrenAt(node, L"", L"Device")) {
    if (ids && !ids->contains(driver->Value(L"Id"))) continue;
    auto line = std::make_unique<QDSetupConnection>(*this, *driver);
    if (line->LoadCfg()) connections_.push_back(std::move(line));
  }
  return true;
}

void QDSetupCommSystem::Start(QDProgress* progress) {
  constexpr std::chrono::milliseconds kGlance(50);
  const auto steps_left = [this] {
    int steps = 0;
    for (const auto& line : connections_) steps += line->Steps();
    return steps;
  };
  const int steps = steps_left();
  if (steps == 0) return;
  progress->SetRange(0, steps);
  progress->SetPos(0);
  std::vector<std::future<void>> workers;
  for (const auto& line : connections_) {
    try {
      workers.push_back(std::async(std::launch::async, &QDSetupConnection::Work, line.get(),
                                   std::cref(*progress)));
    } catch (const std::system_error&) {
      LogLine(L"A line has not been checked: the system has no thread left\n");
    }
  }
  for (const std::future<void>& worker : workers) {
    while (worker.wait_for(kGlance) != std::future_status::ready) {
      progress->SetPos(steps - steps_left());
    }
  }
  for (const auto& line : connections_) has_new_rates_ |= line->WriteRate();
}

void QDSetupCommSystem::Reset() {
  connections_.clear();
  warnings_.clear();
}

void QDSetupCommSystem::AddWarning(QDSetupConnectionWarning warning) {
  const std::lock_guard lock(mutex_);
  const bool is_told = std::ranges::any_of(warnings_, [&warning](const auto& other) {
    return other.deviceName == warning.deviceName && other.reason == warning.reason;
  });
  if (!is_told) warnings_.push_back(std::move(warning));
}
