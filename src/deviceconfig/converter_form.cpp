#include "deviceconfig/converter_form.h"

#include "core/ui/wait_behind.h"
#include "deviceconfig/converter_mode.h"
#include "deviceconfig/converter_pages.h"
#include "platform/system/network/network_setup.h"
#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

QDConverterForm::QDConverterForm(const Form& form, CWnd* parent, XmlNode* node,
                                 const XmlNode* system)
    : QDDeviceForm(form, parent, node, system) {
  OnClick(ButtonId(ConverterButton(0)), &QDConverterForm::OnComCarvixCfg);
}

QDCarvix QDConverterForm::ConverterAt(const wchar_t* address) const {
  QDCarvix converter;
  converter.Setup(WideToUtf8(address).c_str(), static_cast<WORD>(TypedNumber(L"SocketCfg")));
  return converter;
}

std::optional<QDCarvix::Cfg> QDConverterForm::Read(const QDCarvix& converter) {
  QDCarvix::Cfg setup;
  const auto read = [&](QDProgress&) { return converter.GetCfg(setup, kConverterTimeOut); };
  if (WaitBehind(this, WithTypeName(Use().reading), read)) return setup;
  AfxMessageBox(WithTypeName(Use().silent), MB_OK, this);
  return std::nullopt;
}

// True when the converter has answered, whatever came of writing it.
bool QDConverterForm::InitializeSearchCarvix() {
  const QDCarvix converter = ConverterAt(Typed(L"Address"));
  const ConverterUse use = Use();
  const int port = TypedNumber(L"Socket");
  bool written = true;
  CDlgProgress dialog(this);
  dialog.Setup(QDLoadString(856), QDLoadString(601), QDLoadString(32037), false);
  dialog.SetButtonText(QDLoadString(312));
  const bool found = RunJob(dialog, [&](CDlgProgress& progress) {
    progress.SetRange(0, 3);
    QDCarvix::Cfg present;
    if (!converter.GetCfg(present, kConverterTimeOut)) return false;
    progress.SetPos(1);
    std::optional<QDCarvix::Cfg> wanted = SetupForMode(use.mode, present, port);
    if (!wanted) return false;
    if (use.baud_rate) wanted->baudRate = use.baud_rate;
    if (*wanted == present) return true;
    progress.SetWindowText(QDLoadString(857));
    written = WriteConverter(converter, use.mode, *wanted);
    progress.SetPos(2);
    if (written) converter.AwaitRestart(kConverterTimeOut);  // the check of its line comes next
    return true;
  });
  if (!written) AfxMessageBox(858_text, MB_OK, this);
  return found;
}

bool QDConverterForm::CheckConnection() {
  if (InitializeSearchCarvix()) return true;
  if (Confirm(this, WithTypeName(33942_text))) return GiveAddress();
  return Confirm(this, IsModifying() ? 581_text : 375_text);
}

bool QDConverterForm::GiveAddress() {
  const std::optional<DWORD> typed = ParseDottedAddress(Typed(L"Address"));
  if (!typed || !IsOnLocalNetwork(*typed)) {
    AfxMessageBox(33943_text, MB_ICONERROR, this);
    return false;
  }
  QDDlgConnectionCarvixMACAddressCfg page(this, Typed(L"Address"), &Node());
  if (page.DoModal() != IDOK) return false;
  if (page.Outcome() == page.kGoOnWithout) return true;

  const DWORD given = page.Address();
  QDCarvix converter = ConverterAt(DottedText(given));
  std::optional<QDCarvix::Cfg> setup = Read(converter);
  if (!setup) return false;
  const bool follow = setup->ip == given || given != *typed;
  setup->ip = given;
  setup->port = TypedNumber(L"Socket");
  if (EditAddress(converter, *setup, follow, 33948_text)) return true;
  converter.SendReset();
  return false;
}

// With `follow` the user is asked whether the connection is to go to the converter's new address.
// That makes no sense for a converter that is reached through another address than its own.
bool QDConverterForm::EditAddress(QDCarvix& converter, QDCarvix::Cfg setup, bool follow,
                                  int question) {
  const int old_port = setup.port;
  QDDlgConnectionCarvixAddressCfg page(this, Use().mode, &converter, &setup, &Node());
  if (page.DoModal() != IDOK) return false;
  if (follow && setup.ip != 0 && setup.ip != ParseDottedAddress(Typed(L"Address")) &&
      Confirm(this, question)) {
    SetTyped(L"Address", DottedText(setup.ip));
  }
  if (setup.port != old_port) SetTyped(L"Socket", QDFormat(L"%d", setup.port));
  return true;
}

void QDConverterForm::OnComCarvixCfg() {
  const QDWString address = Typed(L"Address");
  QDCarvix converter = ConverterAt(address);
  if (const std::optional<QDCarvix::Cfg> setup = Read(converter)) {
    EditAddress(converter, *setup, setup->ip == ParseDottedAddress(address), 871_text);
  }
}
