#pragma once

#include <mutex>

#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/model_device.h"
#include "driversupport/devices/quality/analyser_passwords.h"
#include "driversupport/devices/quality/event_indicator.h"
#include "driversupport/devices/quality/file_download.h"
#include "driversupport/devices/quality/setup_file.h"

class AnalyserStation;
struct HistoryRun;
struct QualityModel;

// A power-quality analyser. It keeps its own records, events and waveforms; we store none of what
// is polled, but fetch its files. A turn reads all values of the moment, and at most one piece of a
// file.
class QDQualityAnalyser : public QDModelDevice {
  RUNTIME_CLASS_OF(QDQualityAnalyser, QDModelDevice)

  using QDJandorSetupFile = ::QDJandorSetupFile;

  // STATUS while it hands over a file.
  static constexpr int kStatusFetching = 17;

  // The set-up on its way between the driver and a dialog, which marks what it has changed.
  class CDeviceCfg : public QDCfgRecord {
   public:
    const char* ReadPwd() const { return passwords_.read.c_str(); }
    const char* WritePwd() const { return passwords_.write.c_str(); }
    // See AnalyserPasswords::FromText.
    void SetReadPwd(const char* text) { passwords_.read = AnalyserPasswords::FromText(text); }
    void SetWritePwd(const char* text) { passwords_.write = AnalyserPasswords::FromText(text); }
    bool PasswordChanged() const { return password_changed_; }
    void PasswordChanged(bool changed) { password_changed_ = changed; }

    QDJandorSetupFile& SetupFile() { return setup_file_; }
    const QDJandorSetupFile& SetupFile() const { return setup_file_; }
    bool SetupFileChanged() const { return setup_file_changed_; }
    void SetupFileChanged(bool changed) { setup_file_changed_ = changed; }

   private:
    friend QDQualityAnalyser;

    AnalyserPasswords passwords_;
    QDJandorSetupFile setup_file_;
    bool password_changed_ = false;
    bool setup_file_changed_ = false;
  };

  QDQualityAnalyser(const QualityModel& model, QDJandorSetupFile::Model setup);

  // From any thread but the polling one: they wait behind a progress dialog. A record without a
  // mark is not written, which counts as success.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);

  // What identification has found. Any thread.
  AnalyserOptions Options() const;
  int MaxArmonic() const { return Options().max_harmonic; }
  bool HasVoltageUnbalance() const { return Options().voltage_unbalance; }
  bool HasCurrentUnbalance() const { return Options().current_unbalance; }
  bool HasVnom690() const { return Options().vnom_690; }
  std::string ReadPwd() const { return Passwords().read; }
  std::string WritePwd() const { return Passwords().write; }

  bool VariableInfo(unsigned index, tagSVariableInfo& info) override;
  // The bit of the kind of file that has its history.
  uint16_t VariableFileInfo(unsigned index) override;

  bool Start() override;
  // Both end a transfer that is under way. StopWork waits until the analyser has been told, or some
  // seconds.
  void Stop() override;
  void StopWork() override;
  bool Stopped() override { return !running_; }
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  int Work(QDDriverConnection& connection) override;
  void DoOneHzCall(const QDDateTime& now) override;

  using QDModelDevice::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;
  bool DatesCapturesAsStored() const override { return true; }
  bool HoldsCaptures(const QDStdFile& file, unsigned index) const override;

 protected:
  // What the models differ in. On the polling thread.

  // Adds what only this model reads in the answer that tells the options. False when that is too
  // short, or another model's (RefuseModel).
  virtual bool Recognise(const AnalyserStation& reply, AnalyserOptions& options) = 0;
  // The variables and flags that follow from the options; then those that follow from the set-up.
  virtual void UseOptions(const AnalyserOptions& options);
  virtual void UseSetup(const QDJandorSetupFile& setup);
  // From the answer with the values of the moment; under the driver's mutex.
  virtual void DecodeValues(const AnalyserStation& reply);
  // Stores the records of a file that has come.
  virtual DownloadedFile::Result Save(DownloadedFile& file);

  // Where the answer with the options has its bytes.
  enum OptionByte { kOptionsA = 3, kOptionsB = 5, kOptionsC = 7, kOptionsD = 9, kOptionsE = 11 };
  static bool OptionBit(const AnalyserStation& reply, OptionByte byte, int bit);

  AnalyserStation Analyser(QDDriverConnection& connection);
  // Of each phase, the orders up to `highest`; a pattern such as "ARM#V*".
  void EnableOrders(const wchar_t* pattern, int highest);
  void SetUnitsText(std::wstring_view patterns, const wchar_t* unit);
  // Ten to the power that stands there in the answer.
  static double Scale(const AnalyserStation& reply, int at);

 private:
  class History;

  // Seconds between two records, and the mains frequency in tenths of a hertz.
  struct Timing {
    int measurements = 600;
    int energies = 900;
    int frequency = 500;
  };

  AnalyserPasswords Passwords() const;
  void KeepPasswords(const AnalyserStation& analyser);
  Timing Timings() const;
  bool ReadOptions(AnalyserStation& analyser);
  bool CheckSetup(AnalyserStation& analyser);
  bool ReadDeviceCfg(QDDriverConnection& connection, CDeviceCfg& cfg);
  bool WriteDeviceCfg(QDDriverConnection& connection, CDeviceCfg& cfg);

  void DecodePhase(const AnalyserStation& reply, int phase);
  void DecodeCounters(const AnalyserStation& reply);
  CVariable& OfPhase(const wchar_t* first, int phase) const;
  CVariable& IndicatorVariable(int indicator) const { return OfPhase(L"ALEVEI1", indicator); }

  void DownloadTurn(AnalyserStation& analyser);

  const HistoryRun& RunOf(int index) const;
  int FileOf(int index) const;

  const QualityModel& model_;
  const QDJandorSetupFile::Model setup_model_;
  std::atomic<bool> running_{false};
  TransferState transfer_;

  mutable std::mutex found_mutex_;  // guards the next three
  AnalyserPasswords passwords_;
  AnalyserOptions options_;
  Timing timing_;

  // The rest is the polling thread's. Interruptions, sags and over-voltages, each of three phases.
  std::array<EventIndicator, 9> indicators_;
  std::vector<FileDownload> downloads_;
  size_t turn_ = 0;  // among them
};
