#pragma once

#include <optional>

#include "driversupport/driver.h"
#include "driversupport/driver_thread.h"
#include "driversupport/outside/camera_reply.h"
#include "remote/tcp_socket.h"
#include "support/value_complex.h"

// A network camera. Its variable IMG is the latest picture, as Base64 text. Pictures are fetched
// only while somebody reads it: one by one, or from a stream.
class QDDriverIPCAM : public QDDriver {
  RUNTIME_CLASS_OF(QDDriverIPCAM, QDDriver)

  static constexpr wchar_t kPicture[] = L"IMG";
  // Its own values of STATUS.
  static constexpr int kStatusConnected = 33;
  static constexpr int kStatusUnwatched = 65;

  QDDriverIPCAM();

  const wchar_t* Class() const override;
  // A camera that runs starts anew.
  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  bool Start() override;
  void Stop() override { thread_.Stop(); }
  bool Stopped() override;

  // Without a picture IMG has no value, and reads as the number 0.
  bool ReadLast(unsigned index, QDValue& last, bool& is_present) override;

 private:
  void DoWork();
  void DoWorkStreaming();
  void Rest();
  bool Open();
  void Close() { socket_.Close(); }
  bool SendRequest();
  bool Receive();
  void UpdateVariablesValues(std::string_view picture);
  void NoteTime();

  // Changed while the thread does not run. Texts are UTF-8.
  QDString address_, uri_;
  uint16_t port_ = 0;
  bool streaming_ = true;
  int refresh_seconds_ = 5;  // between single pictures, at least

  QDValueComplexImageBuffer picture_;   // under the driver's mutex
  std::atomic<bool> requested_{false};  // IMG was read since the thread has looked
  std::atomic<DWORD> last_request_tick_{0};

  // The thread's own.
  QDTcpSocket socket_;
  std::optional<CameraReply> reply_;
  std::optional<DWORD> last_picture_tick_;  // or when the connection was opened
  DWORD last_byte_tick_ = 0;

  DriverThread thread_;  // the last member: it ends before the others do
};
