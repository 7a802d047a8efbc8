#pragma once

#include <chrono>

#include "driversupport/connections/driver_connection.h"
#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/korvex_station.h"
#include "driversupport/devices/common/model_device.h"

// A model that is polled in Modbus, and identified and set up in Korvex. Between two pieces of work
// the instrument is in Modbus; one that a failure has left in Korvex is called back before it is
// given up. Over Modbus/TCP it can only be polled.
template <typename Base>
class QDTwoProtocols : public Base {
 public:
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override {
    if (baud != 0 && !this->CanBaudRateCommunicate(baud)) return false;
    KorvexStation korvex = Korvex(connection);
    bool restarted = false;
    if (!korvex.Enter() || !korvex.WriteLineSettings(station, baud, restarted)) return false;
    if (restarted) korvex.SelectModbus();
    return true;
  }

 protected:
  // One attempt to read or write the set-up.
  using SetupAttempt = std::function<bool(KorvexStation&, QDProgress&)>;

  // How often each question of an identification is put: one lost reply is no silence.
  static constexpr int kTries = 3;

  using Base::Base;

  KorvexStation Korvex(QDDriverConnection& connection) const { return {connection, this->StNum()}; }

  // Brings the instrument to Korvex to be identified; its version is then the last answer. A silent
  // one is asked in Korvex only now and then, and in Modbus otherwise. One that is being polled is
  // in Modbus, and need not keep silent in Korvex first.
  bool EnterAndAskVersion(QDDriverConnection& connection, KorvexStation& korvex) {
    const bool is_polled = this->Status() == kStatusCommunicating && this->silence_.IsOver();
    called_ = this->Answers() || Clock::now() >= next_in_korvex_;
    // One whose line was cut is still in Modbus. Called in Korvex, it would let the others wait.
    const bool is_awake = !this->Answers() && WakeInKorvex(connection);
    if (!is_awake && called_ && !is_polled && korvex.AskVersion()) return answered_ = true;
    answered_ = is_awake || (this->Answers() && korvex.SelectKorvex());
    return answered_ && Attempt(kTries, [&] { return korvex.AskVersion(); });
  }
  // Where the connection carries no Korvex, the instrument cannot tell what it is.
  bool TellsItsIdentity() const { return answered_; }
  void GiveUp(QDDriverConnection& connection) override {
    CallBack(connection);
    Base::GiveUp(connection);
  }

  // How long a silent instrument is not asked in Korvex: its silence takes some seconds there, for
  // which the whole line waits.
  std::chrono::milliseconds korvex_pause_ = std::chrono::seconds(30);

  // RequestRead and RequestWrite, in Korvex and in `request_tries_` attempts.
  bool ReadInKorvex(QDCfgRecord& record, int steps, const SetupAttempt& attempt) {
    return this->RequestRead(steps, [&](auto& connection, auto& progress) {
      record.SetStNum(this->StNum());
      record.SetId(this->Name());
      return Converse(connection, progress, attempt);
    });
  }
  bool WriteInKorvex(int steps, const SetupAttempt& attempt) {
    return this->RequestWrite(steps, [&](auto& connection, auto& progress) {
      return Converse(connection, progress, attempt);
    });
  }

 private:
  using Clock = std::chrono::steady_clock;

  // Brings an instrument back to Modbus that a failure may have left in Korvex.
  void CallBack(QDDriverConnection& connection) {
    if (!KorvexStation::CarriesKorvex(connection)) return;
    // It has answered, or was being polled, and only the rest of its identification got lost: it is
    // in Korvex.
    const bool is_there = this->version_pending_ && (answered_ || this->IsHeard());
    if (this->version_pending_ && !is_there && !called_) return;
    // Where nobody answers, it would hold up the next one's turn for seconds.
    const bool is_line_silent = connection.SilenceOfAll().silent_since != Silence::Time::max();
    if (!this->version_pending_ && !is_line_silent) Korvex(connection).Ask("MBS", 3);
    next_in_korvex_ = is_there ? Clock::time_point() : Clock::now() + korvex_pause_;
  }

  // Brings a silent instrument to Korvex. It is read first: a switch that only gets no answer would
  // leave it there. One that answers the first and not the second has switched. Its first two
  // registers alone could have all bits set, as if a gateway answered for it.
  bool WakeInKorvex(QDDriverConnection& connection) {
    ModbusStation modbus = this->Station(connection);
    return modbus.ReadIdentity(0, 4) &&
           (Attempt(kTries, [&] { return modbus.WriteRegister(0, 0); }) ||
            !modbus.AnsweredWithError());
  }

  bool Converse(QDDriverConnection& connection, QDProgress& progress, const SetupAttempt& attempt) {
    KorvexStation korvex = Korvex(connection);
    const auto once = [&] { return Reach(progress, 0) && attempt(korvex, progress); };
    if (!korvex.Enter() || !Attempt(this->request_tries_, once)) return false;
    korvex.SelectModbus();
    return true;
  }

  Clock::time_point next_in_korvex_;
  bool called_ = false;    // it was asked in Korvex at the last identification
  bool answered_ = false;  // it has answered there
};
