#pragma once

#include <functional>
#include <set>

#include "driversupport/devices/common/kept_number.h"
#include "driversupport/devices/common/once_per_period.h"
#include "driversupport/history/virtual_file.h"
#include "driversupport/outside/merdan_replies.h"
#include "driversupport/outside/outside_device.h"
#include "remote/http_peer.h"

// A variable of another installation. Its flags say what it is used for in this one.
struct RemoteVariable : UserVariable {
  explicit RemoteVariable(const XmlNode& node);

  QDWString remote_id;  // its full name there
};

// The elements of a remote variable that hold its flags, "T" or "F"; varInfo.xml has the same.
struct RemoteFlag {
  const wchar_t* element;
  uint32_t flag;
};
constexpr RemoteFlag kRemoteFlags[] = {
    {L"hasScada", kFlagScreen},    {L"hasReport", kFlagReport},
    {L"hasEvent", kFlagEvent},     {L"hasDiscriminable", kFlagDiscriminable},
    {L"hasForced", kFlagForcible}, {L"hasGSTD", kFlagStandard},
};

// Another installation of this program, reached through its web services. Variables for screens and
// events are polled; of those for reports its history is downloaded every two hours. What it has no
// value for, or refuses, has no value here.
class QDDriverMerdan : public QDOutsideDevice {
  RUNTIME_CLASS_OF(QDDriverMerdan, QDOutsideDevice)

  class CDeviceCfg : public VariablesCfg<RemoteVariable> {
   public:
    const HttpLogin& Login() const { return login_; }

   private:
    friend QDDriverMerdan;
    HttpLogin login_ = {.host = {}, .port = -1, .user = {}, .password = {}};
  };

  ~QDDriverMerdan() override { Halt(); }

  const wchar_t* Class() const override;
  // A minute, whatever is set: its records come as the other installation has stored them.
  QDDateTimeSpan Period() const override { return {0, 0, 1, 0, 0, 0}; }
  // Records are loaded as they are: at their own dates, and counters as what they have added.
  using QDOutsideDevice::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
            const wchar_t* path) override;

  // Unknown: a device there may take other numbers than it shows.
  std::optional<double> PresentAsForced(unsigned) override { return {}; }

  // A Link.
  int ServerStatus() const { return link_; }
  // False for VDTTM and STATUS.
  bool isScada(unsigned index) const { return HasFlag(index, kFlagScreen); }
  bool isEvent(unsigned index) const { return HasFlag(index, kFlagEvent); }

  // False, and `cfg` as it was, unless the other installation is reached.
  bool GetDeviceCfg(CDeviceCfg& cfg, bool = true);
  // Changes nothing: the variables come from the configuration.
  bool SetDeviceCfg(const CDeviceCfg&) { return true; }

 protected:
  const RemoteVariable* Definition(unsigned index) const override;
  // It has no counters.
  CounterRange CounterOf(const UserVariable&) const override { return {}; }
  std::wstring HowRead(const UserVariable&) const override { return {}; }
  void LoadSetup(const XmlNode& node) override;
  void Prepare() override { PrepareDownloads(); }
  void Close() override { peer_.Interrupt(); }
  void Interrupt() override { peer_.Interrupt(); }
  void DoWork() override;
  bool Write(unsigned index, double value) override;
  bool Refused() const override { return peer_.Refused(); }

  // One request of a cycle, or its end.
  void TakeStep();

 private:
  // Variables that are asked for, device by device.
  struct Choice {
    std::vector<unsigned> indexes;
    std::vector<QDWString> names;
  };
  struct Setup {
    HttpLogin login;
    std::vector<RemoteVariable> variables;
    Choice all, polled, reported;
    std::vector<RemoteNames> windows;  // of the polled ones, for one step each
  };

  bool HasFlag(unsigned index, uint32_t flag) const;
  template <typename IsWanted>
  static Choice Choose(const std::vector<RemoteVariable>& variables, IsWanted is_wanted);
  // Sends one request. A failure means that the other installation is lost, unless it has refused
  // the request.
  bool Ask(const QDString& request, std::string& answer, size_t limit);
  // Calls `take(names, answer)` for what the other installation gives of these variables; false
  // when that or an answer fails. It refuses a request for one device that it does not give, so
  // each is then asked for alone.
  using Request = const std::function<QDString(RemoteNames names)>&;
  using Take = std::function<bool(RemoteNames names, const std::string& answer)>;
  bool AskFor(RemoteNames names, Request request, size_t limit, const Take& take);
  // The other installation refuses to tell of the device; without one, it refuses the login.
  void NoteRefusal(const QDWString& device);
  void NoteAnswer(const QDWString& device);
  bool ReadWindow(RemoteNames window);
  void EndCycle();

  // merdan_history.cpp
  void PrepareDownloads();
  void KeepUnfinished(const QDDateTime& until);
  void DownloadWhenDue();
  // True once the history has caught up with the present, or has to be compared before it goes on.
  bool DownloadDataFile();
  // True once the history was compared with the present one there, or while that is not due.
  bool LookBack();
  // False when the other installation is lost.
  bool CheckVariables();
  QDDateTime LastStoredDate(const QDDateTime& present) const;
  QDDateTime HistoryBegin(const QDDateTime& end) const;
  bool OpenMonth(QDVirtualFile& file, const QDDateTime& month) const;
  bool FetchRecords(const RecordRange& range, RemoteRecords& records);
  // Whether what has failed again is to be left out.
  bool PassesOver();
  // Notes what is to be stored.
  bool Compare(const RecordRange& range, const RemoteRecords& records);
  // True while something that is stored here may have to be taken back first.
  bool IsOpen() const;
  // False when the comparison has to go on.
  bool StoreNews();
  bool StoreRecords(const RemoteRecords& records);
  bool StoreRecord(QDVirtualFile& file, const QDDateTime& date, std::vector<double> values);

  KeptSetup<Setup> setup_;
  // The thread's own. Times are UTC.
  HttpPeer peer_;
  std::set<QDWString> refused_;  // devices there that it does not give
  std::set<QDWString> changed_;  // variables there that are gone or changed, as the log tells
  bool is_given_ = false;        // anything in this cycle
  OncePerPeriod downloads_{{0, 2, 0, 0, 0, 0}}, looks_back_{{1, 0, 0, 0, 0, 0}};
  QDDateTime begin_;         // of a history that has no record yet
  QDDateTime continuation_;  // behind the newest record that is stored; invalid until that is known
  int range_multiplier_ = 1;
  // The continuation when it was last compared, and the time before; at a start, that of before.
  QDDateTime stored_until_, compared_until_;
  QDDateTime look_back_until_;
  std::optional<KeptNumber> unfinished_;  // the day that it reaches back to, since 1999
  QDDateTime looked_back_to_;             // invalid while it doesn't
  int untold_ = 0;                        // requests for records in a row that have failed
  // Of a counter there: the oldest record that was compared.
  struct Compared {
    QDDateTime time;                  // invalid without one
    double gain = 0;                  // less what is stored here under the times that it lacks
    std::vector<QDDateTime> lacking;  // those before it
    bool is_new = false;              // or has another value there than here
    bool is_ahead = false;            // the newest one here is not there
  };
  std::vector<Compared> compared_;  // by places among the reported variables
  RecordRange newest_range_;        // of the last download, with which a comparison begins
  RemoteRecords newest_;
  RemoteRecords news_, taken_back_;  // to be stored once no counter is open
  bool was_restored_ = false;        // the other one, as far as is known since the start
};
