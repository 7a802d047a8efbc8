#include "remote/http_server.h"

#include <algorithm>
#include <iterator>

#include "platform/system/threads.h"
#include "tools/dates/date_time.h"

namespace {

std::atomic<QDHttpServer::Processor> request_processor = nullptr;

QDString& Name() {
  static QDString name = "QDHttpServer 1.0";
  return name;
}

// A worker is taken back from a connection without a request for so long, whatever it does.
constexpr int kLongestExchangeSeconds = 1800;
// How long a peer may leave its answer untaken.
constexpr uint32_t kStuckMs = 20000;
// How long the end of the server waits for answers that are still computed.
constexpr uint32_t kPatienceAtEndMs = 3000;
constexpr int kLookEveryMs = 100;
constexpr int kLookWhileCrowdedMs = 10;
// Both those at work and those that rest.
constexpr size_t kMostWorkers = 256;

struct Reason {
  int status;
  const char* phrase;
};
constexpr Reason kReasons[] = {
    {100, "Continue"},
    {101, "Switching Protocols"},
    {200, "OK"},
    {201, "Created"},
    {202, "Accepted"},
    {203, "Non-Authoritative Information"},
    {204, "No Content"},
    {205, "Reset Content"},
    {206, "Partial Content"},
    {300, "Multiple Choices"},
    {301, "Moved Permanently"},
    {302, "Found"},
    {303, "See Other"},
    {304, "Not Modified"},
    {305, "Use Proxy"},
    {307, "Temporary Redirect"},
    {400, "Bad Request"},
    {401, "Unauthorized"},
    {402, "Payment Required"},
    {403, "Forbidden"},
    {404, "Not Found"},
    {405, "Method Not Allowed"},
    {406, "Not Acceptable"},
    {407, "Proxy Authentication Required"},
    {408, "Request Time-out"},
    {409, "Conflict"},
    {410, "Gone"},
    {411, "Length Required"},
    {412, "Precondition Failed"},
    {413, "Request Entity Too Large"},
    {414, "Request-URI Too Large"},
    {415, "Unsupported Media Type"},
    {416, "Requested range not satisfiable"},
    {417, "Expectation Failed"},
    {500, "Internal Server Error"},
    {501, "Not Implemented"},
    {502, "Bad Gateway"},
    {503, "Service Unavailable"},
    {504, "Gateway Time-out"},
    {505, "HTTP Version not supported"},
};

}  // namespace

QDHttpServer::~QDHttpServer() { Stop(); }

void QDHttpServer::Setup(Processor processor, const QDString& name, int port, int connections) {
  request_processor = processor;
  Name() = name;
  port_ = port;
  connections_ = connections;
}

bool QDHttpServer::Start(uint32_t address, bool own_thread) {
  if (state_ == kRunning) return true;
  SocketAddress local;
  if (!lobby_.Open() || !listener_.Listen(port_, address) || !GetLocalAddress(listener_, local)) {
    return false;
  }
  port_ = local.port;
  state_ = kStarting;
  if (!own_thread) {
    Work();
    listener_.Close();
    return true;
  }
  const auto work = [](void* self) { static_cast<QDHttpServer*>(self)->Work(); };
  if (_beginthread(work, 0, this) == -1) {
    listener_.Close();
    state_ = kStopped;
    return false;
  }
  while (state_ == kStarting) Sleep(0);
  return true;
}

void QDHttpServer::Stop() {
  int running = kRunning;
  if (!state_.compare_exchange_strong(running, kStopping)) return;
  listener_.Close();
  lobby_.Wake();
  while (state_ != kStopped) Sleep(0);
  const auto is_at_work = [](const auto& worker) {
    return worker->Active() && !worker->IsResting();
  };
  const uint32_t begin = GetTickCount();
  while (GetTickCount() - begin < kPatienceAtEndMs && std::ranges::any_of(workers_, is_at_work)) {
    Sleep(1);
  }
  // Tells all workers to end before it waits for any.
  for (const auto& worker : workers_) worker->Leave();
  workers_.clear();
  lobby_.Close();
}

void QDHttpServer::Work() {
  state_ = kRunning;
  while (state_ == kRunning) {
    QDHttpConnection* const worker = FreeWorker();
    if (worker && lobby_.HasRequest()) {
      worker->Start(lobby_.TakeRequest(Served()));
      continue;
    }
    lobby_.is_crowded = lobby_.HasRequest();
    lobby_.Attend(listener_, lobby_.is_crowded ? kLookWhileCrowdedMs : kLookEveryMs);
  }
  state_ = kStopped;
}

QDHttpConnection* QDHttpServer::FreeWorker() {
  const QDDateTime now = QDDateTime::UTC();
  int at_work = 0;
  std::vector<QDHttpConnection*> idle;
  for (const auto& worker : workers_) {
    if (!worker->Active()) {
      idle.push_back(worker.get());
      continue;
    }
    if (!worker->IsResting()) ++at_work;
    if (worker->IsStuck(kStuckMs) || worker->IdleSecondsSince(now) > kLongestExchangeSeconds) {
      worker->Stop();
    }
  }
  if (at_work >= connections_) return nullptr;
  if (idle.empty()) return NewWorker();
  // Ends workers that were only needed in place of resting ones.
  if (static_cast<int>(idle.size()) > connections_) {
    std::erase_if(workers_, [&](const auto& worker) { return worker.get() == idle.back(); });
  }
  return idle.front();
}

QDHttpConnection* QDHttpServer::NewWorker() {
  if (workers_.size() < kMostWorkers) {
    auto worker = std::make_unique<QDHttpConnection>(lobby_);
    if (worker->HasThread()) return workers_.emplace_back(std::move(worker)).get();
  }
  if (lobby_.HasRequest()) CloseSlowest();
  return nullptr;
}

std::vector<uint32_t> QDHttpServer::Served() const {
  std::vector<uint32_t> addresses;
  for (const auto& worker : workers_) {
    if (worker->Active()) addresses.push_back(worker->Address());
  }
  return addresses;
}

// Workers give up a connection between two answers, but not within one. So the connection of a peer
// that takes its answer too slowly is closed: the slowest one of the address with the most workers.
void QDHttpServer::CloseSlowest() {
  if (GetTickCount() - last_closed_ < kLookEveryMs) return;
  const std::vector<uint32_t> served = Served();
  std::pair<ptrdiff_t, uint32_t> most;
  QDHttpConnection* slowest = nullptr;
  for (const auto& worker : workers_) {
    const uint32_t waited = worker->WaitedForPeer();
    const std::pair taken(std::ranges::count(served, worker->Address()), waited);
    if (waited < kPatienceInQueueMs || taken <= most) continue;
    most = taken;
    slowest = worker.get();
  }
  if (!slowest) return;
  slowest->Stop();
  last_closed_ = GetTickCount();
}

bool QDHttpServer::ProcessHttpRequest(QDTcpSocket& socket, QDHttpRequest& request) {
  const Processor processor = request_processor;
  return processor != nullptr && processor(socket, request);
}

const QDString& QDHttpServer::NameVersion() { return Name(); }

void QDHttpServer::ReasonPhrase(int status, QDString& out) {
  const auto* found = std::find_if(std::begin(kReasons), std::end(kReasons),
                                   [&](const Reason& reason) { return reason.status == status; });
  out = found != std::end(kReasons) ? found->phrase : "Unknown response code";
}
