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
constexpr int kRounds = 3;
constexpr int kMostTries = kRounds * std::size(kRatesByLikelihood) + 1;

// Milliseconds.
constexpr DWORD kBeforeTry = 100;
constexpr DWORD kConverterRestart = 500;
constexpr DWORD kConverterSettles = 1000;
constexpr int kConverterTimeOut = 1500;

template <typename Takes>
int HighestRate(Takes takes) {
  const int* rate = std::ranges::find_if(kRatesDownwards, takes);
  return rate == std::end(kRatesDownwards) ? 0 : *rate;
}

// True when the converter had another speed, and has taken this one.
bool SetConverterRate(const QDCarvix& converter, int rate) {
  constexpr int kMostReads = 10;
  QDCarvix::Cfg setup;
  if (!converter.GetCfg(setup, kConverterTimeOut) || setup.baudRate == rate) return false;
  setup.baudRate = rate;
  if (!converter.PutCfg(setup, true, kConverterTimeOut)) return false;
  for (int reads = 0; reads <= kMostReads; ++reads) {
    Sleep(kConverterRestart);
    if (reads < kMostReads && converter.GetCfg(setup, kConverterTimeOut)) break;
  }
  return true;
}

bool IsQualityAnalyserLine(const XmlNode& node) {
  const QDWString type = node.Value(L"Driver");
  return type == driver_type::kJandoralRS || type == driver_type::kJandorinRS;
}

// Whether its speed is set on the device itself, and nobody here knows it.
bool HasOwnSpeed(const QDDriverDevice* device) {
  return std::wstring_view(device->Class()) == driver_type::kGenericModbus;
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
    rate_ = ChooseBaudRate();
    steps_ = kMostTries * static_cast<int>(missing_.size());
    return rate_ != 0;
  }

  // What is still to do, in tries of one device. Any thread.
  int Steps() const { return steps_; }

  void Work() {
    WarnOfSharedStations();
    if (!line_->Open()) {
      for (QDDriverDevice* device : missing_) Warn(Reason::kNoLine, *device, true);
    } else if (has_own_line_ && !missing_.front()->CanSetBaudRate()) {
      Warn(Reason::kSilent, *missing_.front(), false);
    } else {
      QDCarvix::Cfg setup;
      has_fixed_rate_ = !IsSerial() && !converter_.GetCfg(setup, kConverterTimeOut);
      ProbeFixedDevices();
      ProbeDevices();
      SetRate(rate_, 0);
      checked_ = true;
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

  // The configured speed; else that of the devices which cannot change theirs; else the highest
  // that all can have. 0 when there is none. Generic devices alone leave the line as it is.
  int ChooseBaudRate() const {
    constexpr int kUsual = 19200;
    int chosen = StoredRate(L"BaudRate");
    if (chosen) return chosen;
    if (std::ranges::all_of(missing_, HasOwnSpeed)) {
      chosen = StoredRate(L"ComBaudRate");
      return chosen ? chosen : kUsual;
    }
    for (QDDriverDevice* device : missing_) {
      if (device->CanSetBaudRate()) continue;
      chosen = std::max(
          chosen, HighestRate([&](int rate) { return device->CanBaudRateCommunicate(rate); }));
    }
    if (chosen) return chosen;
    return HighestRate([&](int rate) {
      return std::ranges::all_of(
          missing_, [&](auto* device) { return device->CanBaudRateCommunicate(rate); });
    });
  }

  void SetRate(int rate, DWORD pause_after_change) {
    if (IsSerial()) {
      line_->SetOutput(rate, 8, 0, 0);
    } else if (!has_fixed_rate_ && SetConverterRate(converter_, rate)) {
      Sleep(pause_after_change);
    }
  }

  void Warn(Reason reason, const QDDriverDevice& device, bool can_set_rate) {
    owner_.AddWarning({reason, device.Id(), device.Name(),
                       QDMeridaneSetup::DriverIndex(device.Class()), parent_->Name(), rate_,
                       can_set_rate});
  }

  // One instrument would answer for both, so the search cannot tell.
  void WarnOfSharedStations() {
    for (const QDDriverDevice* device : missing_) {
      const auto shares = [device](const QDDriverDevice* other) {
        return other != device && other->StNum() == device->StNum() &&
               !MayShareStation(other->Class()) && !MayShareStation(device->Class());
      };
      if (std::ranges::any_of(missing_, shares)) Warn(Reason::kSharedStation, *device, false);
    }
  }

  // Those that cannot change their speed are asked once, at that which the line is to have.
  void ProbeFixedDevices() {
    if (std::ranges::all_of(missing_, &QDDriverDevice::CanSetBaudRate)) return;
    SetRate(rate_, kConverterSettles);
    std::erase_if(missing_, [this](QDDriverDevice* device) {
      if (device->CanSetBaudRate()) return false;
      if (!device->ReadVersion(*line_, true)) Warn(Reason::kSilent, *device, false);
      steps_ -= kMostTries;
      return true;
    });
  }

  // The speeds to try: the settled one before and after each round through the others.
  std::vector<int> Tries() const {
    std::vector<int> tries;
    for (int round = 0; round < kRounds; ++round) {
      tries.push_back(rate_);
      for (const int rate : kRatesByLikelihood) {
        const auto takes = [&](QDDriverDevice* device) { return CanHave(*device, rate); };
        if (rate != rate_ && std::ranges::any_of(missing_, takes)) tries.push_back(rate);
      }
    }
    tries.push_back(rate_);
    return tries;
  }

  bool CanHave(QDDriverDevice& device, int rate) const {
    return has_fixed_rate_ || HasOwnSpeed(&device) ? rate == rate_
                                                   : device.CanBaudRateCommunicate(rate);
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
    return rate == rate_ ||
           (!IsAnotherModel(device) && device.SetupDeviceCommunications(*line_, -1, rate_));
  }

  void ProbeDevices() {
    int tried = 0;
    for (const int rate : Tries()) {
      if (missing_.empty()) break;
      Sleep(kBeforeTry);
      SetRate(rate, kConverterSettles);
      std::erase_if(missing_, [&](QDDriverDevice* device) {
        const bool found = FindAndSwitch(*device, rate);
        steps_ -= found ? kMostTries - tried : 1;
        return found;
      });
      ++tried;
    }
    for (const QDDriverDevice* device : missing_) {
      Warn(Reason::kSilent, *device, !has_own_line_ && !HasOwnSpeed(device));
    }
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
  int rate_ = 0;
  bool checked_ = false;
  std::atomic<int> steps_{0};
};

QDSetupCommSystem::QDSetupCommSystem() = default;
QDSetupCommSystem::~QDSetupCommSystem() = default;

bool QDSetupCommSystem::LoadCfg(XmlNode* node) {
  for (XmlNode* driver : ChildrenAt(node, L"", L"Device")) {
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
      workers.push_back(std::async(std::launch::async, &QDSetupConnection::Work, line.get()));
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
