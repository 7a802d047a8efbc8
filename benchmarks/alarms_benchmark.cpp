// Checking, logging and reading alarms, each beside the least that it could cost.
#include <sqlite3.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "events/event_logger_data.h"
#include "events/event_server.h"
#include "measure.h"
#include "platform/system/storage/many_files.h"
#include "support/meridane_setup.h"
#include "testing/idle_driver.h"
#include "testing/temporary_folder.h"

namespace {

constexpr size_t kLeastRuns = 15;
constexpr double kEnoughMs = 3000;
constexpr int kLogged = 200;
constexpr char kAnnotation[] = "The flow is at 73.2 degrees";

std::atomic<int> flush_ms = 0;  // so long each wait for the disk takes, and what that takes itself

int Flush(long call, int file) {
  std::this_thread::sleep_for(std::chrono::milliseconds(flush_ms));
  return static_cast<int>(syscall(call, file));
}

class Meter : public IdleDriver {
 public:
  Meter() : IdleDriver(3) {
    const auto add = [this]<typename Kind>(int index, const wchar_t* name) {
      SetVariable(index,
                  std::make_unique<Kind>(name, nullptr, kSampleLast, 0, 0, 0, kNotStored, 0, 0));
      Set(0, index);
    };
    add.operator()<CVariable>(0, L"V");
    add.operator()<CVariable>(1, L"Leak");
    add.operator()<COutputVariable>(2, L"Trip");
    SetName(L"Meter");
  }
  void Set(double value, int index = 0) {
    const CSingleLock lock(&mutex_, TRUE);
    Variable(index)->SetValue(value);
  }
  bool SetValue(unsigned, const QDValue&) override { return has_tripped = true; }
  std::atomic<bool> has_tripped = false;
};

std::wstring Condition(int event) { return Format(L"[Meter.V]>%d", event + 1); }

void LoadEvents(int count) {
  XmlDocument document;
  document.Create(L"main");
  XmlNode& events = *document.Root()->NewChild(L"events");
  for (int i = 0; i < count; ++i) {
    XmlNode& event = *events.NewChild(L"event");
    event.SetValue(L"id", Format(L"%08X-0000-0000-0000-000000000000", i + 1).c_str());
    event.SetValue(L"name", Format(L"Alarm %d", i).c_str());
    event.SetValue(L"condition", Condition(i).c_str());
    event.SetValue(L"annotation", kAnnotation);
    event.SetValue(L"record", L"T");
  }
  document.SaveAs(QDMeridaneSetup::Get().CfgFile(L"default.xeve"));
  QDEventServer::Get().LoadCfg();
}

// In turn for some seconds, as the machine's speed changes meanwhile: what counts is the middle of
// the ratios of two neighbours.
template <typename Ours, typename Peer>
void Compare(const char* what, const char* peer_name, double goal, Ours ours, Peer peer) {
  std::vector<double> our_times, peer_times, ratios;
  double all = 0;
  while (all < kEnoughMs || ratios.size() < kLeastRuns) {
    our_times.push_back(Milliseconds(ours));
    peer_times.push_back(Milliseconds(peer));
    ratios.push_back(our_times.back() / peer_times.back());
    all += our_times.back() + peer_times.back();
  }
  std::printf("%s: %.2f ms; %s: %.2f ms; ratio %.2f (goal: at most %.1f)\n", what,
              Median(our_times), peer_name, Median(peer_times), Median(ratios), goal);
}

void MeasureChecks() {
  constexpr int kEvents = 10000;
  LoadEvents(kEvents);
  std::vector<std::unique_ptr<QDEvaluator>> formulas;
  for (int i = 0; i < kEvents; ++i) {
    formulas.push_back(std::make_unique<QDEvaluator>(Condition(i).c_str()));
    formulas.back()->AnalizeExpression();
  }
  Compare(
      "A check of 10,000 events", "their formulas", 1.5,
      [] { QDEventServer::Get().CheckEvents(QDDateTime::LTC()); },
      [&] {
        double value;
        int type;
        for (const auto& formula : formulas) formula->Evaluate(value, type);
      });
}

void MeasureLogging(Meter& meter, const std::string& folder) {
  LoadEvents(kLogged);
  const std::string record(26, 'r');
  bool is_raised = false;
  Compare(
      "200 alarms in one check", "text and record, each with fsync", 3,
      [&] {
        is_raised = !is_raised;
        meter.Set(is_raised ? kLogged + 1 : 0);
        QDEventServer::Get().CheckEvents(QDDateTime::LTC());
      },
      [&] {
        for (int i = 0; i < 2 * kLogged; ++i) {
          const std::string path = Format("%s/bare%d", folder, i);
          const ScopedFile file(
              open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0666));
          if (_write(file, record.data(), record.size()) < 0 || fsync(file) != 0) std::abort();
        }
      });
}

void MeasureTrip(Meter& meter) {
  XmlDocument& events = *QDEventServer::Get().Cfg();
  for (XmlNode* event : events.Node(L"events")->Childs()) {
    event->SetValue(L"actions/activate/mail/address", L"a@plant");
  }
  XmlNode& trip = *events.Node(L"events")->NewChild(L"event");
  trip.SetValue(L"id", L"FFFFFFFF-0000-0000-0000-000000000000");
  trip.SetValue(L"name", L"Trip");
  trip.SetValue(L"condition", L"[Meter.Leak]==1");
  trip.SetValue(L"actions/activate/force/variable", L"[Meter.Trip]");
  trip.SetValue(L"actions/activate/force/value", L"1");
  events.Save();
  QDEventServer& server = QDEventServer::Get();
  server.LoadCfg();
  flush_ms = 20;
  server.Start();
  meter.Set(kLogged + 1);
  while (server.ActiveEventsCount() < kLogged) std::this_thread::yield();
  meter.Set(1, 1);
  const double seconds = Milliseconds([&] {
                           while (!meter.has_tripped) std::this_thread::yield();
                         }) /
                         1000;
  server.Stop();
  server.MailQueue().Stop();
  flush_ms = 0;
  std::printf(
      "A relay beside 200 alarms with mails and logs, each flush 20 ms: tripped after %.2f s "
      "(goal: at most 2)\n",
      seconds);
}

void MeasureReading(const std::string& folder) {
  constexpr int kActivations = 50;  // of each event, each with its end
  const QDDateTime start(2024, 3, 1, 0, 0, 0, 0, 0), end(2024, 3, 31, 0, 0, 0, 0, 0);
  sqlite3* base = nullptr;
  const std::string path = folder + "/log.db";
  sqlite3_open(path.c_str(), &base);
  std::string sql =
      "BEGIN; CREATE TABLE log(event, id, time, kind, text); CREATE INDEX by_time ON log(time);";
  QDEventLoggerInfo all;
  const CommitTogether no_waits;
  uint32_t number = 0;
  for (const auto& event : QDEventSystem::Get().AllEvents()) {
    all.AddVariable(event->Id());
    for (int i = 0; i < kActivations; ++i) {
      const GUID id{++number};
      for (const EventStatus status : {kEventActivated, kEventDeactivated}) {
        const QDDateTime time = start + QDDateTimeSpan(0, 12 * i, status, number % 997, 0, 0);
        event->Log().Append(id, time, status, kAnnotation);
        AppendFormat(sql, "INSERT INTO log VALUES(%d, randomblob(16), %d, %d, '%s');",
                     event->Id().Data1, time.Seconds(), status, kAnnotation);
      }
    }
  }
  sqlite3_exec(base, (sql + "COMMIT;").c_str(), nullptr, nullptr, nullptr);
  sqlite3_close(base);

  const size_t activations = kLogged * kActivations;
  Compare(
      "Reading 20,000 records of 200 events", "SQLite by an index", 1,
      [&] {
        QDEventLoggerData data;
        data.Setup(all);
        data.SelectData(start, end, false);
        if (data.RecordGroup().Size() != activations) std::abort();
      },
      [&] {
        sqlite3_stmt* query = nullptr;
        sqlite3_open(path.c_str(), &base);
        sqlite3_prepare_v2(base, "SELECT * FROM log WHERE time > 0 ORDER BY time", -1, &query,
                           nullptr);
        std::vector<QDEventLoggerData::CDataRecord> records;
        while (sqlite3_step(query) == SQLITE_ROW) {
          GUID id;
          std::copy_n(static_cast<const char*>(sqlite3_column_blob(query, 1)), sizeof id,
                      reinterpret_cast<char*>(&id));
          records.emplace_back(GUID{static_cast<uint32_t>(sqlite3_column_int(query, 0))}, id,
                               QDDateTime::FromSeconds(sqlite3_column_int(query, 2)),
                               reinterpret_cast<const char*>(sqlite3_column_text(query, 4)), false);
        }
        sqlite3_finalize(query);
        sqlite3_close(base);
        if (records.size() != 2 * activations) std::abort();
      });
}

}  // namespace

extern "C" {
int fsync(int file) { return Flush(SYS_fsync, file); }
int fdatasync(int file) { return Flush(SYS_fdatasync, file); }
int syncfs(int file) noexcept { return Flush(SYS_syncfs, file); }
}

int main() {
  const TemporaryFolder folder;
  setenv("MERIDANE_ROOT", folder.Path().c_str(), 1);
  QDMeridaneSetup setup;
  setup.SetCfgPath(L"C:\\Cfg\\");
  setup.SetDataPath(L"C:\\Data\\");
  Meter meter;
  QDEventServer server;
  MeasureChecks();
  MeasureLogging(meter, folder.Path());
  MeasureReading(folder.Path());
  MeasureTrip(meter);
}
