#include "deviceconfig/advanced_dialog.h"

#include "platform/ui/controls.h"
#include "support/driver_types.h"
#include "system/device_nodes.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum { kTimeOutBox = 5500, kTimeOut, kUnit, kExplanation, kBaudBox, kAuto, kLastRate = 5511 };
constexpr int kLongestTimeOut = 4;

constexpr Control kControls[] = {
    {kTimeOutBox, kGroupBox, Text(851)},
    {kTimeOut, kEdit, {}, {.limit = kLongestTimeOut, .digits = true}},
    {kUnit, kLabel, Text(853)},
    {kExplanation, kParagraph, Text(852)},
    {kBaudBox, kGroupBox, Text(33849)},
    {kAuto, kRadioButton, Text(753), {.group = true}},
    {5507, kRadioButton, L"4800 bps"},
    {5506, kRadioButton, L"9600 bps"},
    {5508, kRadioButton, L"19200 bps"},
    {5509, kRadioButton, L"38400 bps"},
    {5510, kRadioButton, L"57600 bps"},
    {5511, kRadioButton, L"115200 bps"},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{220, 180}, kFixedFrame, kControls, Text(850)};

// As the node keeps them, in the order of the radio buttons.
constexpr const wchar_t* kRates[] = {L"AUTO",  L"4800",  L"9600",  L"19200",
                                     L"38400", L"57600", L"115200"};

}  // namespace

QDDlgConnectionAdvancedCfg::QDDlgConnectionAdvancedCfg(CWnd* parent, XmlNode* node)
    : CDialog(kDialog, parent),
      node_(node),
      baud_offered_(HasSerialPort(*node) || node->Value(L"Driver") == driver_type::kComUdp) {
  for (int i = 0; i < std::ssize(kRates); ++i) {
    if (node->Value(L"BaudRate") == kRates[i]) baud_choice_ = i;
  }
  BindRadio(kAuto, baud_choice_);
}

bool QDDlgConnectionAdvancedCfg::OnInitDialog() {
  constexpr int kThreeLines = -12;  // millimetres
  SetDlgItemText(kTimeOut, node_->Value(L"TimeOut", L"0"));
  for (int id = kBaudBox; id <= kLastRate; ++id) ShowDlgItem(id, baud_offered_);
  Arrange(*this, Column{Box(kTimeOutBox, {Row{Put(kTimeOut), Put(kUnit)},
                                          Sized(kThreeLines, Put(kExplanation))}),
                        Box(kBaudBox, {Row{Put(kAuto), Put(5509)}, Row{Put(5507), Put(5510)},
                                       Row{Put(5506), Put(5511)}, Put(5508)}),
                        OkCancel()});
  return true;
}

void QDDlgConnectionAdvancedCfg::OnOK() {
  const QDWString time_out = GetDlgItemText(kTimeOut);
  if (time_out.IsEmpty() || time_out.GetLength() > kLongestTimeOut) {
    return RefuseField(kTimeOut, 854_text);
  }
  UpdateData();
  ReadInt(time_out) != 0 ? node_->SetValue(L"TimeOut", time_out) : void(node_->Erase(L"TimeOut"));
  baud_offered_ ? node_->SetValue(L"BaudRate", kRates[baud_choice_])
                : void(node_->Erase(L"BaudRate"));
  EndDialog(IDOK);
}
