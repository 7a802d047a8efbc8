#include "deviceconfig/connection_dialogs.h"

#include "support/driver_types.h"
#include "tools/texts/text_id.h"

namespace {

constexpr FormRow kName = NameField(5462, 5460);
constexpr FormRow kDescription = DescriptionField(5465, 5466);
constexpr FormRow kAddress = EditField(5468, ui::Text(872), 5467, L"Address", 64);
constexpr FormRow kAdvanced = AdvancedButton(5464).Beside();

constexpr FormRow kSerialRows[] = {kName, kDescription, SerialPortField(5463, 5461), kAdvanced};
constexpr FormRow kGatewayRows[] = {kName, kDescription, kAddress, SocketField(5463, 5461),
                                    kAdvanced};
constexpr FormRow kConverterRows[] = {
    kName,
    kDescription,
    kAddress,
    SocketField(5463, 5461),
    SetupPortField(5469, 5470).Beside(),
    ConverterButton(5471),
    kAdvanced,
};

}  // namespace

QDDlgConnectionRSCfg::QDDlgConnectionRSCfg(CWnd* parent, XmlNode* connection, XmlNode* connections)
    : QDDeviceForm({230, kSerialRows}, parent, connection, connections) {}

bool QDDlgConnectionRSCfg::IsValid() {
  return CheckName() && CheckSerialPort() && CheckNameIsFree() && CheckSerialPortIsFree();
}

QDDlgConnectionGenericTcpUdpCfg::QDDlgConnectionGenericTcpUdpCfg(CWnd* parent, XmlNode* connection,
                                                                 XmlNode* connections)
    : QDDeviceForm({230, kGatewayRows}, parent, connection, connections) {}

bool QDDlgConnectionGenericTcpUdpCfg::IsValid() {
  return CheckName() && CheckAddress() && CheckNameIsFree() && CheckAddressIsFree();
}

QDDlgConnectionCarvixCfg::QDDlgConnectionCarvixCfg(CWnd* parent, XmlNode* connection,
                                                   XmlNode* connections)
    : QDConverterForm({280, kConverterRows}, parent, connection, connections) {}

bool QDDlgConnectionCarvixCfg::IsValid() {
  return CheckName() && CheckAddress() && CheckNameIsFree() && CheckAddressIsFree();
}

ConverterUse QDDlgConnectionCarvixCfg::Use() const {
  using namespace driver_type;
  const int slow = Node().Value(L"BaudRate") == L"9600" ? 9600 : 0;
  const struct {
    const wchar_t* type;
    const wchar_t* mode;
    int baud_rate;
  } kinds[] = {
      {kComModbusTcp, L"ModbusTCP", 0}, {kComTcp, L"TCP", 0},
      {kComTcpJandor, L"TCPJandor", 0}, {kComUdp, L"UDP", slow},
      {kComParking, L"UDP", 19200},
  };
  ConverterUse use{.reading = 32760_text, .silent = 874_text};
  for (const auto& kind : kinds) {
    if (Type() != kind.type) continue;
    use.mode = kind.mode;
    use.baud_rate = kind.baud_rate;
  }
  return use;
}
