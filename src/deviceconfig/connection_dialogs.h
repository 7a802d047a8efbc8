#pragma once

#include "deviceconfig/converter_form.h"

// The dialogs of connections. `connections` is the node "CommSystem".

// A serial port of this computer.
class QDDlgConnectionRSCfg : public QDDeviceForm {
 public:
  QDDlgConnectionRSCfg(CWnd* parent, XmlNode* connection, XmlNode* connections);

 protected:
  bool IsValid() override;
};

// Any gateway on the network.
class QDDlgConnectionGenericTcpUdpCfg : public QDDeviceForm {
 public:
  QDDlgConnectionGenericTcpUdpCfg(CWnd* parent, XmlNode* connection, XmlNode* connections);

 protected:
  bool IsValid() override;
};

// A converter, which is set up to suit the kind of connection.
class QDDlgConnectionCarvixCfg : public QDConverterForm {
 public:
  QDDlgConnectionCarvixCfg(CWnd* parent, XmlNode* connection, XmlNode* connections);

 protected:
  bool IsValid() override;
  ConverterUse Use() const override;
};
