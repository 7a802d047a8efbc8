#include "driversupport/devices/common/leakage_relay.h"

#include "driversupport/devices/common/user_titles.h"
#include "driversupport/variable_titles.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"

QDLeakageRelay::QDLeakageRelay(const ModelTables& tables, int attempts, int channels,
                               std::span<const Family> families)
    : QDModelDevice(tables), channels_(channels), families_(families) {
  silence_.SetAttempts({.usual = attempts});
  request_tries_ = attempts;
  Variable(L"VDTTM")->SetValue(0);
}

bool QDLeakageRelay::LoadCfg(const XmlNode& node) {
  if (!QDModelDevice::LoadCfg(node)) return false;
  if (const XmlNode* channels = node.Node(L"Channels")) UpdateChannelDescription(*channels);
  return true;
}

void QDLeakageRelay::UpdateChannelDescription(const XmlNode& node) {
  for (int number = 1; number <= channels_; ++number) {
    const XmlNode* channel = node.NodeV(L"Channel?Num=%d?", number);
    const QDString name =
        ChannelTitle(channel ? channel->Value(L"Description") : QDWString(), 32147_text, number);
    for (const Family& family : families_) {
      QDString title;
      JoinVarTitle(title, family.text, " ", name.Text());
      Variable(Format(L"%s%d", family.name, number).c_str())->SetTitleXml(title);
    }
  }
}

// Every stored channel begins a new period, even one for which the month's file has no column.
void QDLeakageRelay::RecordStored() {
  CSingleLock lock(&mutex_, TRUE);
  for (int i = 0; i < NVars(); ++i) {
    if (Variable(i)->Stored() && Variable(i)->Enabled()) Variable(i)->ResetStdValue();
  }
}

size_t QDLeakageRelay::Offer() const {
  size_t offer = QDModelDevice::Offer();
  for (const int setting : Settings()) offer = 31 * offer + setting;
  return offer;
}

void QDLeakageRelay::IdentifyAgain() {
  SetStatus(kStatusStarting);
  version_pending_ = true;
}

void QDLeakageRelay::AddChoice(tagSVariableValueInfo& info, int code, int text_id) {
  info.enum_codes.push_back(code);
  info.enum_texts.push_back(QDFormat("<textId>IDS_%05d</textId>", text_id));
}
