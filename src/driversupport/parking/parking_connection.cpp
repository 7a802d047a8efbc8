#include "driversupport/parking/parking_connection.h"

#include <algorithm>
#include <utility>

#include "driversupport/parking/bus_device.h"
#include "driversupport/parking/controller_commands.h"
#include "platform/system/threads.h"
#include "support/data_bytes.h"
#include "tools/crc16.h"
#include "tools/format.h"
#include "tools/hex.h"
#include "tools/identifiers.h"

using namespace controller_command;

namespace {

constexpr int kFailureLimit = 2;
constexpr int kReopenPause = 100;  // milliseconds

// The set-up begins with the car park's id, how many devices there are of each kind, and the
// checksum of the rest.
constexpr size_t kCountsAt = 4, kChecksumAt = 7, kSetupHeadSize = 9;
constexpr size_t kPieceSize = 248;

}  // namespace

QDDriverConnectionParking::QDDriverConnectionParking()
    : QDSocketConnection(driver_type::kComParking, kKeepsSetupPort,
                         std::type_identity<UdpTransactionPort>()),
      parking_id_(GetNewId()) {}

QDDriverConnectionParking::~QDDriverConnectionParking() { StopAndWait(); }

bool QDDriverConnectionParking::LoadCfg(const XmlNode& node) {
  if (!QDSocketConnection::LoadCfg(node)) return false;
  const QDWString id = node.Value(L"parkId");
  if (!id.IsEmpty()) parking_id_ = HtoL(id.Text(), id.GetLength());
  return true;
}

bool QDDriverConnectionParking::SaveCfg(XmlNode& node) {
  const bool saved = QDSocketConnection::SaveCfg(node);
  node.SetValue(L"parkId", QDFormat(L"%08X", parking_id_));
  return saved;
}

auto QDDriverConnectionParking::KindOf(const QDDriver& driver) -> std::optional<Kind> {
  const std::wstring_view type = driver.Class();
  if (type == driver_type::kCadwel) return kSensors;
  if (type == driver_type::kGaldor) return kModules;
  if (type == driver_type::kHarrow) return kDisplays;
  return std::nullopt;
}

auto QDDriverConnectionParking::Find(Kind kind, int address) -> Entry* {
  const auto found = std::ranges::find(entries_[kind], address,
                                       [](const Entry& entry) { return entry.device->StNum(); });
  return found == entries_[kind].end() ? nullptr : &*found;
}

void QDDriverConnectionParking::Add(QDDriver* child) {
  const std::optional<Kind> kind = KindOf(*child);
  auto* const device = dynamic_cast<QDParkingDevice*>(child);
  if (!kind || !device) return;
  if (!Find(*kind, device->StNum())) entries_[*kind].push_back({device, {}});
  QDSocketConnection::Add(child);
}

void QDDriverConnectionParking::Remove(QDDriver* child) {
  for (std::vector<Entry>& entries : entries_) {
    std::erase_if(entries, [child](const Entry& entry) { return entry.device == child; });
  }
  QDSocketConnection::Remove(child);
}

void QDDriverConnectionParking::SetAllOffline() {
  for (std::vector<Entry>& entries : entries_) {
    for (Entry& entry : entries) entry.status.clear();
  }
}

bool QDDriverConnectionParking::Start() {
  if (!Stopped()) return true;
  setup_pending_ = true;
  requests_ = 0;
  SetAllOffline();
  return QDSocketConnection::Start();
}

void QDDriverConnectionParking::DoWork() {
  // The devices' turns reopen the connection too, but they do not come while the set-up fails.
  if (!CanDoTransaction()) {
    Close();
    if (StopSignal().Sleep(kReopenPause)) Open();
  }
  if (failures_ >= kFailureLimit) {
    failures_ = kFailureLimit - 1;
    SetStatus(kStatusNoCommunication);
    SetAllOffline();
    return;
  }
  if (setup_pending_ && !SendSetup()) {
    ++failures_;
    return;
  }
  setup_pending_ = false;
  failures_ = ReceiveStatusDevices() ? 0 : failures_ + 1;
  QDSocketConnection::DoWork();
}

void QDDriverConnectionParking::DoParkingTransaction(QDParkingConnectionTransaction& transaction) {
  QDSocketConnection::DoTransaction(transaction, true);
}

auto QDDriverConnectionParking::Ask(int command, std::span<const BYTE> data, size_t least,
                                    int attempts) -> std::optional<Bytes> {
  QDParkingConnectionTransaction transaction;
  while (attempts-- > 0) {
    transaction.BuildCommand(parking_id_, requests_, command, data.data(),
                             static_cast<int>(data.size()));
    DoParkingTransaction(transaction);
    const BYTE* const reply = transaction.Request();  // command, length, data
    if (transaction.State() == QDDeviceTransaction::kComplete && reply[1] >= least) {
      return Bytes(reply + 2, reply + 2 + reply[1]);
    }
  }
  return std::nullopt;
}

auto QDDriverConnectionParking::AskNext(int command, std::span<const BYTE> data, size_t least)
    -> std::optional<Bytes> {
  ++requests_;
  return Ask(command, data, least);
}

auto QDDriverConnectionParking::GenerateParkingSetup() -> Bytes {
  Bytes setup(kSetupHeadSize);
  PutBig32(setup.data(), parking_id_);
  for (size_t count_at = kCountsAt; const Kind kind : {kSensors, kDisplays, kModules}) {
    std::vector<Entry>& entries = entries_[kind];
    std::ranges::sort(entries, {}, [](const Entry& entry) { return entry.device->StNum(); });
    setup[count_at++] = static_cast<BYTE>(entries.size());
    for (const Entry& entry : entries) entry.device->GenerateParkingSetup(setup);
  }
  QDCRC16 checksum;
  checksum.Add(setup.data() + kSetupHeadSize, setup.size() - kSetupHeadSize);
  PutBig16(&setup[kChecksumAt], checksum.Value());
  return setup;
}

bool QDDriverConnectionParking::SendSetup() {
  const Bytes setup = GenerateParkingSetup();
  const std::optional<Bytes> head = AskNext(kReadSetupHead);
  if (!head) return false;
  if (head->size() >= kSetupHeadSize &&
      std::equal(setup.begin(), setup.begin() + kSetupHeadSize, head->begin())) {
    return true;
  }
  if (!AskNext(kBeginSetup)) return false;
  for (size_t at = 0; at < setup.size(); at += kPieceSize) {
    const size_t size = std::min(kPieceSize, setup.size() - at);
    if (!AskNext(kSetupPiece, std::span(setup).subspan(at, size))) return false;
  }
  if (!AskNext(kEndSetup)) return false;
  WaitForRestart();
  return true;
}

// The controller is silent while it takes a new set-up.
void QDDriverConnectionParking::WaitForRestart() {
  constexpr DWORD kLongestWait = 20'000, kPause = 500;
  const DWORD begin = GetTickCount();
  ++requests_;
  while (!Ask(kReadSetupHead, {}, 0, 1) && GetTickCount() - begin < kLongestWait) {
    if (!StopSignal().Sleep(kPause)) return;
  }
}

bool QDDriverConnectionParking::ReceiveStatusDevices() {
  has_new_modules_ = false;
  for (const Kind kind : {kSensors, kModules, kDisplays}) {
    for (size_t index = 0; index < entries_[kind].size();) {
      const BYTE from[] = {static_cast<BYTE>(kind), static_cast<BYTE>(index)};
      const std::optional<Bytes> reply = AskNext(kReadStatus, from, 1);
      // A controller that has no devices to tell of does not know ours. If it did before, another
      // one has taken its place.
      if (reply && reply->front() == 0) setup_pending_ = std::exchange(has_told_of_all_, false);
      if (!reply || reply->front() == 0 || !TakeStatus(kind, *reply)) return false;
      index += reply->front();
    }
    has_new_modules_ |= kind == kModules;
  }
  has_told_of_all_ = true;
  return true;
}

// False for a reply that is cut short; the entries before the cut count.
bool QDDriverConnectionParking::TakeStatus(Kind kind, std::span<const BYTE> reply) {
  constexpr size_t kAddressSize = 2;
  std::span<const BYTE> rest = reply.subspan(1);
  for (int count = reply.front(); count > 0; --count) {
    if (rest.size() <= kAddressSize) return false;
    const bool online = rest[kAddressSize] != 0;
    const size_t size = kind == kSensors    ? kSensorStatusSize
                        : kind == kDisplays ? kDisplayStatusSize
                        : online            ? kModuleStatusSize
                                            : 1;
    if (rest.size() < kAddressSize + size) return false;
    if (Entry* entry = Find(kind, GetBig16(rest.data()))) {
      const std::span<const BYTE> status = rest.subspan(kAddressSize, online ? size : 0);
      entry->status.assign(status.begin(), status.end());
    }
    rest = rest.subspan(kAddressSize + size);
  }
  return true;
}
