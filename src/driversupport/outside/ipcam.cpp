#include "driversupport/outside/ipcam.h"

#include "driversupport/variable.h"
#include "driversupport/variable_titles.h"
#include "platform/system/threads.h"
#include "remote/http_client.h"
#include "support/driver_types.h"
#include "support/value.h"
#include "tools/base64.h"
#include "tools/xml/xml_nodes.h"

namespace {

enum Index { kImage, kPictureTime, kDateTime, kStatus, kVariables };

constexpr DWORD kPassMs = 10;
constexpr DWORD kReconnectMs = 100;
constexpr DWORD kLongestExchangeMs = 10000;  // for a single picture
constexpr DWORD kWatchedMs = 10000;          // a stream stays open so long after a reading
constexpr DWORD kLongestSilenceMs = 20000;   // of a stream: its camera may have lost power

DWORD Since(DWORD tick) { return GetTickCount() - tick; }

}  // namespace

QDDriverIPCAM::QDDriverIPCAM()
    : QDDriver(kVariables),
      thread_([this] { streaming_ ? DoWorkStreaming() : DoWork(); }, [this] { Close(); }) {
  const auto add = [this](Index index, const wchar_t* name, const char* title, int units,
                          int factor, int decimals) {
    SetVariable(index, std::make_unique<CVariable>(name, title, kSampleLast, units, factor,
                                                   decimals, kNotStored, 0, 0));
  };
  QDString title;
  JoinVarTitle(title, "Pooling time");
  add(kImage, kPicture, nullptr, kUnitsNone, 0, 0);
  add(kPictureTime, L"PTIME", title, kUnitsSecond, -3, 0);
  add(kDateTime, L"VDTTM", nullptr, kUnitsDateTime, 0, 6);
  add(kStatus, L"STATUS", nullptr, kUnitsNone, 0, 0);
  Variable(kImage)->SetFlags(0);
  Variable(kStatus)->SetValue(kStatusStarting);
  QDDriver::SetFlags(kFlagScreen);
  NoteTime();
}

const wchar_t* QDDriverIPCAM::Class() const { return driver_type::kIpCamera; }

bool QDDriverIPCAM::LoadCfg(const XmlNode& node) {
  if (!QDDriver::LoadCfg(node)) return false;
  const bool was_running = thread_.Running();
  thread_.Halt();
  address_.Assign(WideToUtf8(node.Value(L"Address").View()));
  port_ = static_cast<uint16_t>(ReadInt(node.Value(L"Socket")));
  uri_.Assign(WideToUtf8(node.Value(L"Uri").View()));
  streaming_ = IsTrue(node, L"Streaming");
  refresh_seconds_ = ReadInt(node.Value(L"RefreshTime"));
  return !was_running || Start();
}

bool QDDriverIPCAM::SaveCfg(XmlNode& node) {
  QDDriver::SaveCfg(node);
  node.SetValue(L"Address", address_.Text());
  node.SetValue(L"Socket", int{port_});
  node.SetValue(L"Uri", uri_.Text());
  SetFlag(node, L"Streaming", streaming_);
  node.SetValue(L"RefreshTime", refresh_seconds_);
  return true;
}

bool QDDriverIPCAM::Start() {
  if (thread_.Running()) return true;
  thread_.Halt();
  Close();
  requested_ = false;
  SetStatus(kStatusStarting);
  NoteTime();
  return thread_.Start();
}

bool QDDriverIPCAM::Stopped() {
  if (!thread_.Stopped()) return false;
  Close();
  return true;
}

bool QDDriverIPCAM::ReadLast(unsigned index, QDValue& last, bool& is_present) {
  if (index != kImage) return QDDriver::ReadLast(index, last, is_present);
  last_request_tick_ = GetTickCount();
  requested_ = true;
  CSingleLock lock(&mutex_, TRUE);
  is_present = !picture_.Image().IsEmpty();
  is_present ? last.SetComplex(picture_) : last.SetNumeric(0);
  return true;
}

void QDDriverIPCAM::UpdateVariablesValues(std::string_view picture) {
  QDString text;
  EncodeBase64(text, picture.data(), static_cast<int>(picture.size()));
  CSingleLock lock(&mutex_, TRUE);
  Variable(kPictureTime)->SetValue(Since(*last_picture_tick_));
  last_picture_tick_ = GetTickCount();
  picture_.SetImage(text);
  NoteTime();
}

void QDDriverIPCAM::NoteTime() {
  CSingleLock lock(&mutex_, TRUE);
  Variable(kDateTime)->SetValue(QDDateTime::LTC().OleDateTime());
}

void QDDriverIPCAM::DoWork() {
  if (!thread_.Sleep(kPassMs)) return;
  const bool is_due =
      !last_picture_tick_ || Since(*last_picture_tick_) >= refresh_seconds_ * int64_t{1000};
  // Each picture needs a reading of its own, also when no time has to pass between them.
  if (!requested_.exchange(false) || !is_due) return Rest();
  if (!Open()) return;
  const DWORD begin = GetTickCount();
  while (Since(begin) < kLongestExchangeMs && Receive()) continue;
  Close();
}

void QDDriverIPCAM::DoWorkStreaming() {
  if (Since(last_request_tick_) >= kWatchedMs) requested_ = false;
  if (!requested_) {
    Rest();
    thread_.Sleep(kPassMs);
  } else if (socket_.Valid() || (thread_.Sleep(kReconnectMs) && Open())) {
    if (!Receive() || Since(last_byte_tick_) >= kLongestSilenceMs) Close();
  }
}

void QDDriverIPCAM::Rest() {
  Close();
  SetStatus(kStatusUnwatched);
}

// True once the request is on its way.
bool QDDriverIPCAM::Open() {
  reply_.emplace(streaming_, std::bind_front(&QDDriverIPCAM::UpdateVariablesValues, this));
  last_picture_tick_ = GetTickCount();
  const bool is_open = socket_.Connect(address_, port_) && SendRequest();
  if (!is_open) Close();
  last_byte_tick_ = GetTickCount();
  SetStatus(is_open ? kStatusConnected : kStatusNoCommunication);
  return is_open;
}

bool QDDriverIPCAM::SendRequest() {
  // What a camera says unasked is no reply.
  if (const int pending = PendingBytes(socket_); pending > 0) socket_.ReceiveDrop(pending);
  QDString target;
  URI2Web(target, uri_);
  // An answer to HTTP/1.1 may come in chunks, whose sizes would stand within the picture.
  const std::string request =
      Format("GET %s HTTP/1.0\r\nHost: %s\r\nUser-Agent: QDImageTransaction/1.0\r\n\r\n",
             target.View(), address_.View());
  const int length = static_cast<int>(request.size());
  return socket_.Send(request.data(), length) == length;
}

// Waits a moment for more of the reply. False when that, or the connection, has ended.
bool QDDriverIPCAM::Receive() {
  const int ready = WaitReadable(socket_, kPassMs);
  if (ready <= 0) return ready == 0;
  char piece[16384];
  const int got = socket_.Receive(piece, sizeof piece);
  last_byte_tick_ = GetTickCount();
  if (got == 0) reply_->End();
  return got > 0 && reply_->UpdateReceived(std::string_view(piece, got)) == CameraReply::kWaiting;
}
