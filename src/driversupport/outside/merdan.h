#pragma once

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
// events are polled; of those for reports its history is downloaded every two hours.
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

  int ServerStatus() const { return LinkStatus(); }
  // False for VDTTM and STATUS.
  bool isScada(unsigned index) const { return HasFlag(index, kFlagScreen); }
  bool isEvent(unsigned index) const { return HasFlag(index, kFlagEvent); }

  // False, and `cfg` as it was, unless the other installation is reached.
  bool GetDeviceCfg(CDeviceCfg& cfg, bool = true);
  // Changes nothing: the variables come from the configuration.
  bool SetDeviceCfg(const CDeviceCfg&) { return true; }

 protected:
  const RemoteVariable* Definition(unsigned index) const override;
  Counter CounterOf(const UserVariable&) const override { return {}; }  // it has none
  void LoadSetup(const XmlNode& node) override;
  void Prepare() override { PrepareDownloads(); }
  void Close() override { peer_.Interrupt(); }
  void Interrupt() override { peer_.Interrupt(); }
  void DoWork() override;
  bool Write(unsigned index, double value) override;

  // One request of a cycle, or its end.
  void TakeStep();

 private:
  // Variables that are asked for together.
  struct Choice {
    std::vector<unsigned> indexes;
    std::vector<QDWString> names;
  };
  struct Setup {
    HttpLogin login;
    std::vector<RemoteVariable> variables;
    std::vector<Choice> windows;  // the polled ones of each thirty variables
    Choice reported;
  };

  bool HasFlag(unsigned index, uint32_t flag) const;
  // A failure means that the other installation is lost.
  bool Ask(const QDString& request, std::string& answer, size_t limit);
  bool ReadWindow(const Choice& window);
  void EndCycle();

  // merdan_history.cpp
  void PrepareDownloads();
  void DownloadWhenDue();
  // True once the history has caught up with the present.
  bool DownloadDataFile();
  QDDateTime LastStoredDate(const QDDateTime& present) const;
  bool FetchRecords(const RecordRange& range, RemoteRecords& records);
  bool StoreRecords(const RemoteRecords& records);

  KeptSetup<Setup> setup_;
  // The thread's own. Times are UTC.
  HttpPeer peer_;
  QDDateTime next_download_;
  QDDateTime continuation_;  // what lies before it is stored; invalid until that is known
  int range_multiplier_ = 1;
};
