// What users read from an Ostrak or a Pelmar and write to it: its set-up, its line and its clock.
#include <map>

#include "driversupport/devices/protection/ostrak.h"
#include "driversupport/devices/protection/ostrak_registers.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

using namespace ostrak_register;

namespace {

using Cfg = QDLoggingRelay::CDeviceCfg;
using Image = std::map<int, int>;  // registers by their addresses

constexpr int kCount = QDLoggingRelay::kChannels;

struct Run {
  int first;
  int count = 1;
  bool single = false;  // written with function 6
};
constexpr Run kChannelRun = {kTypes, 4 * kCount}, kWholeRun = {kWorkHz, 3 + 4 * kCount};
constexpr Run kReconnectionRun = {kReconnection, kReconnectionSize};
constexpr Run kModeRun = {kWorkModes, 3 * kCount}, kModeDelayRun = {kModeDelays, 2 * kCount};
constexpr Run kCurrentRun = {kUserCurrent, 1, true}, kDelayRun = {kUserDelay, 1, true};
constexpr Run kRelayRun = {kRelayThreshold, 1, true};

constexpr Run kOstrakReads[] = {{kVersion},       {kWorkHz},   {kPreAlarmThreshold},
                                {kPreAlarmRelay}, kChannelRun, kReconnectionRun,
                                kModeRun,         kCurrentRun, kDelayRun,
                                kModeDelayRun,    kRelayRun};
constexpr Run kOstrakWrites[] = {kCurrentRun,      kDelayRun,     {kPreAlarmThreshold},
                                 {kPreAlarmRelay}, kChannelRun,   kReconnectionRun,
                                 kModeRun,         kModeDelayRun, kRelayRun};
constexpr Run kPelmarReads[] = {{kVersion}, kWholeRun, kReconnectionRun, kCurrentRun, kDelayRun};
constexpr Run kPelmarWrites[] = {kCurrentRun, kDelayRun, kWholeRun, kReconnectionRun};

// The fields that stand in their registers as they are, or as 0 and 1.
constexpr struct {
  int first;
  int (Cfg::*get)(int) const;
  void (Cfg::*set)(int, int);
  bool flag = false;
} kChannelFields[] = {
    {kTypes, &Cfg::ChannelType, &Cfg::SetChannelType},
    {kThresholdValues, &Cfg::ChannelThreshold, &Cfg::SetChannelThreshold},
    {kRelays, &Cfg::ChannelRelay, &Cfg::SetChannelRelay},
    {kReconnectionTimes, &Cfg::ChannelReconnectionTime, &Cfg::SetChannelReconnectionTime},
    {kReconnectionTypes, &Cfg::ChannelReconnectionType, &Cfg::SetChannelReconnectionType},
    {kReconnectionNumbers, &Cfg::ChannelReconnectionNumber, &Cfg::SetChannelReconnectionNumber},
    {kOffDelays, &Cfg::ChannelDelayOFF, &Cfg::SetChannelDelayOFF},
    {kDelayValues, &Cfg::ChannelFirstModeDelay, &Cfg::SetChannelFirstModeDelay},
    {kModeDelays, &Cfg::ChannelSecondModeDelay, &Cfg::SetChannelSecondModeDelay},
    {kWorkModes, &Cfg::ChannelWorkMode, &Cfg::SetChannelWorkMode, true},
    {kLatches, &Cfg::ChannelLatch, &Cfg::SetChannelLatch, true},
    {kDetections, &Cfg::ChannelRelayDetection, &Cfg::SetChannelRelayDetection, true},
};

int DelayAddress(int i, int work_mode) { return (work_mode != 0 ? kModeDelays : kDelayValues) + i; }

bool Read(ModbusStation& station, const Run& run, Image& image) {
  if (!station.ReadToWriteBack(run.first, run.count)) return false;
  for (int i = run.first; i < run.first + run.count; ++i) image[i] = station.Register(i);
  return true;
}

bool Write(ModbusStation& station, const Run& run, Image& image) {
  std::vector<uint16_t> values;
  for (int i = 0; i < run.count; ++i) values.push_back(LowWord(image[run.first + i]));
  return run.single ? station.WriteRegister(run.first, values[0])
                    : station.WriteRegisters(run.first, values);
}

// A register that was not read counts as 0.
void TakeImage(Image& image, Cfg& cfg) {
  cfg.SetVersion(image[kVersion]);
  cfg.SetWorkHz(static_cast<uint8_t>(image[kWorkHz]));
  cfg.SetPreAlarmThreshold(image[kPreAlarmThreshold]);
  cfg.SetPreAlarmRelay(static_cast<uint8_t>(image[kPreAlarmRelay]));
  cfg.SetReconnectionEnabled(image[kReconnection] == kReconnectionOn);
  cfg.SetUserCurrent(image[kUserCurrent]);
  cfg.SetUserDelay(image[kUserDelay]);
  cfg.SetRelayThreshold(image[kRelayThreshold]);
  for (int i = 0; i < kCount; ++i) {
    for (const auto& field : kChannelFields) {
      const int value = image[field.first + i];
      (cfg.*field.set)(i, field.flag ? value != 0 : value);
    }
    cfg.SetChannelDelay(i, image[DelayAddress(i, cfg.ChannelWorkMode(i))]);
  }
}

Image ImageOf(const Cfg& cfg, bool has_work_modes) {
  Image image = {{kWorkHz, cfg.WorkHz()},
                 {kPreAlarmThreshold, cfg.PreAlarmThreshold()},
                 {kPreAlarmRelay, cfg.PreAlarmRelay()},
                 {kReconnection, cfg.ReconnectionEnabled() ? kReconnectionOn : kReconnectionOff},
                 {kUserCurrent, cfg.UserCurrent()},
                 {kUserDelay, cfg.UserDelay()},
                 {kRelayThreshold, cfg.RelayThreshold()}};
  for (int i = 0; i < kCount; ++i) {
    for (const auto& field : kChannelFields) image[field.first + i] = (cfg.*field.get)(i);
    image[DelayAddress(i, has_work_modes ? cfg.ChannelWorkMode(i) : 0)] = cfg.ChannelDelay(i);
  }
  return image;
}

bool Holds(std::span<const int> table, int value) { return std::ranges::count(table, value) > 0; }

}  // namespace

bool QDLoggingRelay::Edit(QDDriverConnection& connection, int tries,
                          const std::function<bool(ModbusStation&)>& writes, bool moves) {
  ModbusStation station = Station(connection);
  bool refused = false;
  const auto command = [&](int address, int times) {
    return Attempt(times, station, refused,
                   [&] { return station.WriteRegister(address, kCommand); });
  };
  edit_refused_ = false;
  if (!command(kOpenEdit, kTries)) {
    edit_refused_ = refused;
    return false;
  }
  if (Attempt(tries, [&] { return writes(station); })) {
    if (command(kCommitEdit, moves ? 1 : kTries) || moves) return true;
    edit_refused_ = refused;
    version_pending_ = true;  // only the answer may have been lost
  }
  command(kAbandonEdit, kTries);
  return false;
}

bool QDLoggingRelay::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                               int baud) {
  if (baud != 0 && RateCode(baud) < 0) return false;
  ModbusStation relay = Station(connection);
  if (!Attempt(kTries, [&] { return relay.ReadToWriteBack(kBaud, 1); })) return false;
  const int present = relay.Register(kBaud);
  if (baud == 0) baud = present;
  if (station < 1 && baud == present) return true;
  if (RateCode(baud) < 0) baud = Model().rates.back();
  const uint16_t settings[] = {TwoBytes(0, station < 1 ? StNum() : station), LowWord(baud), 8, 0,
                               1};
  return Edit(
      connection, kTries, [&](auto& edited) { return edited.WriteRegisters(kLine, settings); },
      true);
}

bool QDLoggingRelay::SendDeviceClock() {
  return Request([this](QDDriverConnection& connection, QDProgress&) {
    return Edit(connection, kTries, [](ModbusStation& station) {
      const uint32_t now = PackRelayTime(QDDateTime::LTC());
      return station.WriteRegisters(kClock, {HighWord(now), LowWord(now)});
    });
  });
}

bool QDLoggingRelay::GetDeviceCfg(CDeviceCfg& cfg) {
  const auto runs = variant_.has_work_modes ? std::span<const Run>(kOstrakReads) : kPelmarReads;
  return RequestRecord(cfg, std::ssize(runs), [&](auto& connection, QDProgress& progress) {
    ModbusStation station = Station(connection);
    Image image;
    int done = 0;
    for (const Run& run : runs) {
      if (!Read(station, run, image) || !Reach(progress, ++done)) return false;
    }
    TakeImage(image, cfg);
    return true;
  });
}

bool QDLoggingRelay::SetDeviceCfg(CDeviceCfg& cfg) {
  const auto runs = variant_.has_work_modes ? std::span<const Run>(kOstrakWrites) : kPelmarWrites;
  Image image = ImageOf(cfg, variant_.has_work_modes);
  return RequestWrite(std::ssize(runs), [&](QDDriverConnection& connection, QDProgress& progress) {
    const auto writes = [&](ModbusStation& station) {
      int done = 0;
      // When a write fails, the relay keeps those before it. So the delay of a channel that
      // protects people is taken away before anything else, in the second work mode too, whose
      // delays are otherwise written after the thresholds.
      for (int i = 0; i < kCount; ++i) {
        if (variant_.has_work_modes && ProtectsPeople(cfg.ChannelThreshold(i)) &&
            image[kModeDelays + i] == kDelays[0] &&
            !station.WriteRegister(kModeDelays + i, kDelays[0])) {
          return false;
        }
      }
      for (Run run : runs) {
        progress.SetPos(done++);
        if (run.first == kReconnection && !cfg.NeedSendReconnection()) continue;
        if (run.first == kReconnection && !cfg.ReconnectionEnabled()) run.count = 1;
        if (!Write(station, run, image)) return false;
      }
      return true;
    };
    if (!Edit(connection, request_tries_, writes)) return false;
    IdentifyAgain();
    if (user_current_ != cfg.UserCurrent()) user_current_ = -1;
    if (user_delay_ != cfg.UserDelay()) user_delay_ = -1;
    return true;
  });
}

// All but the user's current and delay.
bool QDLoggingRelay::ReadChannelCfg(ModbusStation& station, CChannelCfg& cfg) const {
  const int i = cfg.Channel() - 1;
  const bool modes = variant_.has_work_modes;
  Image image;
  if (!Read(station, modes ? kChannelRun : kWholeRun, image) ||
      (image[kTypes + i] != 0 && !Read(station, kReconnectionRun, image)) ||
      (modes && !(Read(station, kModeRun, image) && Read(station, kModeDelayRun, image)))) {
    return false;
  }
  Cfg all;
  TakeImage(image, all);
  cfg.SetType(all.ChannelType(i));
  cfg.SetThreshold(all.ChannelThreshold(i));
  cfg.SetDelay(all.ChannelDelay(i));
  cfg.SetRelay(all.ChannelRelay(i));
  cfg.SetReconnectionTime(all.ChannelReconnectionTime(i));
  cfg.SetReconnectionNumber(all.ChannelReconnectionNumber(i));
  cfg.SetReconnectionType(all.ChannelReconnectionType(i));
  cfg.SetDelayOFF(all.ChannelDelayOFF(i));
  cfg.SetWorkMode(all.ChannelWorkMode(i));
  cfg.SetLatch(all.ChannelLatch(i));
  cfg.SetRelayDetection(all.ChannelRelayDetection(i));
  return true;
}

bool QDLoggingRelay::WriteChannelCfg(QDDriverConnection& connection, const CChannelCfg& cfg,
                                     int work_mode) {
  const int i = cfg.Channel() - 1;
  const bool people = ProtectsPeople(cfg.Threshold());
  const bool written = Edit(connection, request_tries_, [&](ModbusStation& station) {
    const auto write_threshold = [&] {
      return station.WriteRegister(kThresholdValues + i, LowWord(cfg.Threshold()));
    };
    // When a write fails, the relay keeps those before it. So a current that protects people is
    // written only after the delays of both work modes are gone: somebody may change the mode at
    // the relay.
    return (people || write_threshold()) &&
           station.WriteRegister(DelayAddress(i, work_mode), LowWord(cfg.Delay())) &&
           (!people || !variant_.has_work_modes ||
            station.WriteRegister(DelayAddress(i, work_mode == 0), kDelays[0])) &&
           (!people || write_threshold()) &&
           (work_mode == 0 || station.WriteRegister(kOffDelays + i, LowWord(cfg.DelayOFF())));
  });
  if (written) IdentifyAgain();
  return written;
}

bool QDLoggingRelay::GetChannelCfg(CChannelCfg& cfg) {
  if (!IsChannel(cfg.Channel())) return false;
  const auto job = [&](QDDriverConnection& connection, QDProgress& progress) {
    progress.SetRange(0, 2);
    ModbusStation station = Station(connection);
    Image image;
    if (!Attempt(request_tries_, [&] {
          return Reach(progress, 0) && ReadChannelCfg(station, cfg) && Reach(progress, 1) &&
                 Read(station, kCurrentRun, image) && Read(station, kDelayRun, image) &&
                 Reach(progress, 2);
        })) {
      return false;
    }
    cfg.SetUserCurrent(image[kUserCurrent]);
    cfg.SetUserDelay(image[kUserDelay]);
    return true;
  };
  const QDWString caption = QDFormat(QDLoadString(32186_text).Text(), cfg.Channel());
  return CanRequest() &&
         QDRunJob({.caption = caption,
                   .text = QDLoadString(601_text),
                   .cancel_text = QDLoadString(32037_text),
                   .button = QDLoadString(312_text),
                   .can_cancel = true},
                  [&](QDProgress& progress) { return request_.Run(job, progress); });
}

bool QDLoggingRelay::SetChannelCfg(CChannelCfg& cfg) {
  return IsChannel(cfg.Channel()) && RequestWrite(1, [&](auto& connection, auto&) {
           return WriteChannelCfg(connection, cfg, variant_.has_work_modes && cfg.WorkMode() == 1);
         });
}

bool QDLoggingRelay::ServiceReadChannel(CChannelCfg& cfg) {
  if (!IsChannel(cfg.Channel())) return false;
  return Request([&](QDDriverConnection& connection, QDProgress&) {
    cfg.SetUserCurrent(user_current_);
    cfg.SetUserDelay(user_delay_);
    ModbusStation station = Station(connection);
    return Attempt(request_tries_, [&] { return ReadChannelCfg(station, cfg); });
  });
}

bool QDLoggingRelay::ServiceWriteChannel(CChannelCfg& cfg) {
  if (!IsChannel(cfg.Channel())) return false;
  return Request([&](QDDriverConnection& connection, QDProgress&) {
    // A write just before this one, or somebody at the relay, may have changed what it offers.
    if (version_pending_ && !ReadVersion(connection, false)) return false;
    ModbusStation station = Station(connection);
    CChannelCfg present(cfg.Channel());
    if (!Attempt(request_tries_, [&] { return ReadChannelCfg(station, present); }) ||
        !Offers(cfg, present) || !WriteChannelCfg(connection, cfg, present.WorkMode())) {
      return false;
    }
    InvalidateDriverGUID();
    return true;
  });
}

bool QDLoggingRelay::Offers(const CChannelCfg& cfg, const CChannelCfg& present) const {
  const int times = present.Type() == 1 ? 1 : 10;
  const bool second_mode = present.WorkMode() != 0;
  const int threshold = cfg.Threshold();
  if (ProtectsPeople(threshold) && cfg.Delay() != kDelays[0]) return false;
  const bool listed = threshold % times == 0 && Holds(kThresholds, threshold / times);
  const bool users = threshold == user_current_ && threshold > times * kThresholds[0] &&
                     threshold <= times * std::span(kThresholds).back();
  const auto delays = std::span(kDelays).first(std::size(kDelays) - (second_mode ? 0 : 1));
  const auto stays = [&](int (CChannelCfg::*value)() const) {
    return (cfg.*value)() == (present.*value)();
  };
  return (listed || users || stays(&CChannelCfg::Threshold)) &&
         (Holds(delays, cfg.Delay()) || (cfg.Delay() == user_delay_ && cfg.Delay() > 0) ||
          stays(&CChannelCfg::Delay)) &&
         (!second_mode || Holds(kDelaysOff, cfg.DelayOFF()) ||
          (cfg.DelayOFF() == user_delay_ && cfg.DelayOFF() > 0) || stays(&CChannelCfg::DelayOFF));
}
