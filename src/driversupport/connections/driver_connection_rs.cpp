#include "driversupport/connections/driver_connection_rs.h"

#include <string>

#include "platform/system/text/text.h"
#include "support/driver_types.h"

namespace {

constexpr int kSpeeds[] = {1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200};
constexpr int kUsualSpeed = 19200;

// 0 for a text that is no speed.
int SpeedOf(const QDWString& text) {
  for (const int speed : kSpeeds) {
    if (text.View() == std::to_wstring(speed)) return speed;
  }
  return 0;
}

}  // namespace

QDDriverConnectionRS::QDDriverConnectionRS()
    : QDPortConnection(driver_type::kComSerial), port_(MakePort<SerialTransactionPort>()) {}

bool QDDriverConnectionRS::LoadCfg(const XmlNode& node) {
  if (!QDDriverConnection::LoadCfg(node)) return false;
  com_port_ = static_cast<WORD>(ReadInt(node.Value(L"Port")));
  baud_rate_text_ = node.Value(L"BaudRate");
  baud_rate_ = SpeedOf(baud_rate_text_);
  if (baud_rate_ == 0) baud_rate_ = SpeedOf(node.Value(L"ComBaudRate"));
  if (baud_rate_ == 0) baud_rate_ = kUsualSpeed;
  port_.Configure(com_port_, baud_rate_);
  return true;
}

bool QDDriverConnectionRS::SaveCfg(XmlNode& node) {
  const bool saved = QDDriverConnection::SaveCfg(node);
  node.SetValue(L"Port", com_port_);
  node.SetValue(L"BaudRate", baud_rate_text_);
  node.SetValue(L"ComBaudRate", baud_rate_);
  return saved;
}

void QDDriverConnectionRS::SetOutput(int baud_rate, int byte_size, int parity, int stop_bits) {
  port_.SetLine({baud_rate, byte_size, parity, stop_bits});
}
