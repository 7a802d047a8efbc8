#pragma once

#include <optional>

#include "driversupport/counters/counter_sources.h"
#include "driversupport/device_request.h"
#include "driversupport/driver.h"
#include "driversupport/save_clock.h"
#include "driversupport/silence.h"

class QDStdFile;

// An instrument: it has a station on its connection's line, is asked step by step by the polling
// thread, and stores a record of its variables each save period.
class QDDriverDevice : public QDDriver {
  RUNTIME_CLASS_OF(QDDriverDevice, QDDriver)

  // A set-up on its way between dialog and instrument: a document with the root "main".
  class QDDeviceCfg {
   public:
    QDDeviceCfg() { Create(); }
    virtual ~QDDeviceCfg() = default;
    QDDeviceCfg(const QDDeviceCfg&) = default;
    QDDeviceCfg& operator=(const QDDeviceCfg&) = default;

    void Create();
    XmlDocument& Document() { return document_; }
    const XmlDocument& Document() const { return document_; }

   private:
    XmlDocument document_;
  };

  explicit QDDriverDevice(int variable_count);
  // Logs the forced values that have not reached the instrument.
  ~QDDriverDevice() override;

  bool VariableInfo(unsigned index, tagSVariableInfo& info) override;
  // False for a configuration without a device name. A device that runs may load it again: what did
  // not change is not touched.
  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  // Ready to be polled from the start; runs before the polling thread does.
  bool Start() override;
  void Stop() override;
  bool Stopped() override { return true; }
  void StopWork() override;
  void DeviceInfoXml(QDString& out) override;
  // A user waits for an answer, or it is to be found out whether the instrument is lost.
  bool NeedsTurn(const QDDriverConnection& connection) const override;

  // The device's stored history of that time, month by month: true when any of its files was read.
  // How a model's file of values is read, it says itself by overriding the one with a path.
  using QDDriver::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;
  bool Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;
  // The events of one file, from `from` on and before `to`, as the values of TEVE.
  virtual bool Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                    const wchar_t* path);

  // Whether Load gives harmonics and waveforms the date of their record, which ends its save
  // period, rather than that period's begin as all other values have it.
  virtual bool DatesCapturesAsStored() const { return false; }
  // Whether a file of the device has columns for those of the variable. Any thread.
  virtual bool HoldsCaptures(const QDStdFile&, unsigned /*index*/) const { return true; }

  // Folder, discriminator and period may be changed while the device is polled and read.
  // The folder of the history files; it ends in a backslash.
  void SetSTDPath(const wchar_t* path);
  const wchar_t* STDPath() const { return std_path_; }
  void SetDefaultDiscriminator(const wchar_t* name);
  const wchar_t* DefaultDiscriminator() const { return discriminator_; }
  int StNum() const { return st_num_; }
  // The kinds of history files, each with its extension.
  enum FileType {
    kFileStd = 0,
    kFileEvq = 1,
    kFileH24 = 2,
    kFileStp = 3,
    kFileEve = 4,
    kFileZab = 5,
    kFileHst = 7,
    kFileVop = 8,
    kFileEva = 9,
  };
  // The device's file of that kind for the date's month.
  virtual void FileName(QDWString& out, const QDDateTime& date, int type) const;
  QDWString FilePath(const QDDateTime& date, int type) const {
    QDWString path;
    FileName(path, date, type);
    return path;
  }
  // Whole seconds; 0 stores nothing.
  void SetPeriod(const QDDateTimeSpan& period);
  virtual QDDateTimeSpan Period() const { return {0, 0, 0, period_, 0, 0}; }

  // Returns once no request runs. After a set-up the instrument is identified first, and refuses
  // the next one until then. Any thread but the polling one and the window's.
  void AwaitRequest() { request_.Await(); }
  // Refuses all requests until the next start, also those that wait; one that runs still ends.
  void RefuseRequests() { request_.Refuse(); }
  // How many requests users have cancelled behind a progress dialog. Any thread.
  int CancelledRequests() const { return cancelled_requests_; }

  // After a new set-up, such as other ratios: forgets all values, and stores nothing until they
  // were all read again. From any thread but the polling one, which it waits for.
  bool RestartValues();

  // Communicates, and was not given up since: its status tells of a silence only some seconds
  // later. Any thread.
  bool IsHeard() { return Status() == kStatusCommunicating && Answers(); }

  // Asks the instrument what it is; a probe only asks whether one answers. A wrong model leaves
  // status 66.
  virtual bool ReadVersion(QDDriverConnection& connection, bool probe) = 0;
  // Writes a station number (below 1: the present one) and a line speed (0: the present one) into
  // the instrument.
  virtual bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud);
  virtual bool CanBaudRateCommunicate(int baud);
  virtual bool CanSetBaudRate() const = 0;
  // Whether users may change the station number of devices of that type.
  static bool CanModifyStNum(const wchar_t* type);

 protected:
  // Steps of Work that instruments share. On the polling thread.

  // What Work answers.
  static constexpr int kCallAgain = 1;
  static constexpr int kTurnOver = 2;

  // What comes before the instrument can be asked for values: the connection transacts, no user
  // waits for a request, the instrument is not given up, and it was identified. Empty when all of
  // that holds; else Work answers what this gives.
  std::optional<int> PrepareWork(QDDriverConnection& connection);
  // False from when it is given up until it answers again. Such an instrument is told nothing, as
  // its line would wait for each word of it. One that misses a single request is told all the same.
  bool Answers() const { return !silence_.IsGivenUp(); }
  // An attempt got no answer. Gives what Work answers.
  int CountFailure();
  // It is given up: a last word to the instrument, whose status may become 34.
  virtual void GiveUp(QDDriverConnection& connection);
  // Its line was closed, or has an exchanged instrument: it may lead to another one since.
  virtual void LineHasChanged() {}
  // It has turned out to be another instrument, so the others of its line may be, too.
  void NoteExchange(QDDriverConnection& connection);
  // Has the instrument identified before its next values: it may have been replaced or set anew.
  void CheckIdentity();
  // Whether somebody at the instrument may change what its readings mean, or what views show of its
  // settings. Its identity is then checked every few minutes.
  virtual bool IsSetAtItsKeys() const { return false; }
  // A number for what views show beside the values: they ask the device anew when it has changed.
  virtual size_t Offer() const;
  // Another model answers, or one that cannot be polled: it keeps that status and is identified
  // again at each pass. Gives false, for ReadVersion to return.
  bool RefuseModel(int status = kStatusWrongModel);
  // All values were read: notes the time, and that there is something to store. The next step is
  // the first one.
  void CompleteCycle();

  // Requests and records.

  // The connection is open, the device has started, and no other model has its station.
  virtual bool CanRequest();
  // A user's request, from any thread: the polling thread runs the job, the caller waits for its
  // result. False at once unless CanRequest.
  bool Request(QDDeviceRequest::Job job);
  // Such a request behind a progress dialog; the caption is the id of a text.
  bool RequestWithProgress(int caption, bool can_cancel, QDDeviceRequest::Job job);

  // A forced value could not be written, and is tried again. An instrument that goes on refusing
  // it, or leaves only this unanswered, is not asked for ever: the value is given up and logged.
  void NotForced(const ForcedValue& forced, bool refused);

  // After a record was stored, or all values were forgotten: the save period begins anew.
  virtual void RecordStored() {}

  // The kind of file that keeps the device's events.
  virtual FileType EventFile() const { return kFileEve; }

  // Notes how the save that was due went, and logs a failure (TellSave). Returns `stored`.
  bool SaveDone(bool stored);

  int st_num_ = 0;
  CounterSources counter_sources_;  // guarded by the driver's mutex where another thread notes, too
  // The rest belongs to the polling thread.
  Silence silence_;
  int request_tries_ = 2;                    // how often each step of a user's request is tried
  std::atomic<bool> version_pending_{true};  // any thread may ask to identify it again
  std::chrono::milliseconds identity_lasts_ = std::chrono::minutes(4);
  int step_ = 0;
  SaveClock save_clock_;
  // Values were read since the last record. Cleared only once the record is stored.
  bool fresh_values_ = false;
  QDDeviceRequest request_;

 private:
  // Whether any values were read: a gateway may answer for an instrument that is away.
  bool HasReadings();
  void TellNotForced(const ForcedValue& forced, const wchar_t* how) const;

  std::optional<int> Identify(QDDriverConnection& connection);

  bool wrong_model_ = false;
  int changes_ = 0;  // of its line, until its last turn
  // Its identity was known, and is only checked.
  bool is_checked_ = false;
  std::chrono::steady_clock::time_point check_at_;
  size_t offer_ = 0;
  std::atomic<int> cancelled_requests_{0};
  std::atomic<int> period_{0};  // seconds
  // Shared texts, which stay readable after a change.
  std::atomic<const wchar_t*> std_path_;
  std::atomic<const wchar_t*> discriminator_{L""};
};
