#include "tablesupport/driver_description.h"

#include <span>

#include "support/driver_catalogue.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_elements.h"

using namespace driver_type;

namespace {

// How a value of the configuration is shown.
enum class Form {
  kText,
  kTwoHexDigits,
  kFourHexDigits,
  kSerialPort,
  kVideo,  // or single images
};

struct Line {
  int caption;
  const wchar_t* value;
  Form form = Form::kText;
};

constexpr Line kDevice[] = {{283_text, L"StNum"}};
constexpr Line kDeviceTwoDigits[] = {{283_text, L"StNum", Form::kTwoHexDigits}};
constexpr Line kDeviceFourDigits[] = {{283_text, L"StNum", Form::kFourHexDigits}};
constexpr Line kDeviceWithPort[] = {
    {283_text, L"StNum"}, {371_text, L"Address"}, {370_text, L"Socket"}};
constexpr Line kInstallation[] = {{771_text, L"Address"}, {370_text, L"Socket"}};
constexpr Line kSerialLine[] = {{370_text, L"Port", Form::kSerialPort}};
constexpr Line kSocket[] = {{371_text, L"Address"}, {372_text, L"Socket"}};
constexpr Line kCamera[] = {
    {544_text, L"Streaming", Form::kVideo}, {371_text, L"Address"}, {372_text, L"Socket"}};

std::span<const Line> LinesOf(std::wstring_view type) {
  const CDriverInfo& info = DriverInfo(type);
  if (type == kOpcClient) return {};
  if (type == kMerdan) return kInstallation;
  if (type == kIpCamera) return kCamera;
  if (type == kComSerial) return kSerialLine;
  if (info.IsConnection()) return kSocket;
  if (*info.own_lines) return kDeviceWithPort;
  return info.stations.hex_digits == 4   ? kDeviceFourDigits
         : info.stations.hex_digits == 2 ? kDeviceTwoDigits
                                         : kDevice;
}

void AppendLine(std::string& out, int caption, const wchar_t* text) {
  out += "<text>";
  AppendTextId(out, caption);
  out += "<textStr>: </textStr>";
  if (*text) AppendElement(out, "textStr", text);
  out += "</text>";
}

void AppendLine(std::string& out, const Line& line, const QDWString& value) {
  switch (line.form) {
    case Form::kText:
      return AppendLine(out, line.caption, value);
    case Form::kTwoHexDigits:
      return AppendLine(out, line.caption, Format(L"%02X", ReadInt(value)).c_str());
    case Form::kFourHexDigits:
      return AppendLine(out, line.caption, Format(L"%04X", ReadInt(value)).c_str());
    case Form::kSerialPort:
      return AppendLine(out, line.caption, Format(L"COM%s", value.Text()).c_str());
    case Form::kVideo:
      out += "<text>";
      AppendTextId(out, line.caption);
      out += "<textStr>: </textStr>";
      AppendTextId(out, value == L"T" ? 34239_text : 34240_text);
      out += "</text>";
  }
}

}  // namespace

void AppendDriverDescription(std::string& out, const wchar_t* type, const XmlNode* node) {
  AppendLine(out, 356_text, QDMeridaneSetup::Get().DriverName(type));
  if (!node) return;
  AppendLine(out, 355_text, node->Value(L"Name"));
  AppendLine(out, 284_text, node->Value(L"Description"));
  for (const Line& line : LinesOf(type)) AppendLine(out, line, node->Value(line.value));
}
