#include "plugins/iomodules/inputs_dialog.h"

#include "core/main_cfg.h"
#include "platform/ui/application.h"
#include "platform/ui/message_box.h"
#include "plugins/iomodules/channels.h"
#include "tools/encodings.h"
#include "tools/numbers.h"
#include "user/internal_requests.h"
#include "user/security_manager.h"
#include "xmlsupport/creator_view.h"

using namespace iomodule;

namespace {

constexpr int kTitle = 32256_text;

ChannelSetting Description(int limit = 0) {
  return {L"Description", 284_text, 28, {.limit = limit}};
}

ChannelFamily FamilyOf(const Family& family, std::vector<ChannelSetting> settings) {
  return {family.title, family.tag, family.count, std::move(settings)};
}

// Inputs and outputs that are kept in the device's node, as far as its driver has them.
std::vector<ChannelFamily> FamiliesOf(const Module& module, QDDriver& driver,
                                      const std::vector<ChannelSetting>& settings) {
  std::vector<ChannelFamily> families;
  for (const Family* family : {&module.inputs, &module.outputs}) {
    ChannelFamily& shown = families.emplace_back(FamilyOf(*family, settings));
    shown.exists = [&driver, family](int number) {
      return FindVariable(driver, family->Code(number)).has_value();
    };
    shown.apply = [&driver, &module, family](const XmlNode* list) {
      module.update(driver, family->IsOutputs() ? nullptr : list,
                    family->IsOutputs() ? list : nullptr);
    };
  }
  return families;
}

enum ScaleSetting { kZero = 2, kFullScale };

QDWString ShownNumber(const QDWString& stored) {
  constexpr int kUpToThreeDecimals = -3;
  return NumberText(ReadDouble(stored), kUpToThreeDecimals);
}

// A field that was left alone keeps the decimals that it does not show.
QDWString StoredNumber(const QDWString& shown, const QDWString& before) {
  return QDFormat(L"%f", shown == ShownNumber(before) ? ReadDouble(before) : ReadUserNumber(shown));
}

std::optional<ChannelFault> CheckScale(const Family& family, const ChannelTexts& channel) {
  const QDWString &zero = channel.shown[kZero], &top = channel.shown[kFullScale];
  const Scale scale{.zero = ReadDouble(channel.stored[kZero]),
                    .full_scale = ReadDouble(channel.stored[kFullScale])};
  const struct {
    bool good;
    ScaleSetting setting;
    Words reason;
  } checks[] = {
      {!zero.IsEmpty(), kZero, 32258_text},
      {!top.IsEmpty(), kFullScale, 32259_text},
      {IsValidNumber(zero.Text(), -1), kZero, 32325_text},
      {IsValidNumber(top.Text(), -1), kFullScale, 32326_text},
      {scale.zero <= kLargestScale, kZero, {679_text, kLargestScale}},
      {scale.full_scale <= kLargestScale, kFullScale, {679_text, kLargestScale}},
      {scale.IsInOrder(family), kZero, 553_text},
  };
  for (const auto& check : checks) {
    if (check.good) continue;
    Words message(family.IsOutputs() ? 548_text : 560_text, channel.number);
    return ChannelFault{check.setting, message.text += check.reason.text};
  }
  return std::nullopt;
}

constexpr wchar_t kOpen[] = L"NORMALLY_OPEN", kClosed[] = L"NORMALLY_CLOSE";

ChannelsTable GaldorInputs(QDDriver& driver) {
  const ChannelSetting description = Description(127);
  const ChannelSetting contact{
      .element = L"State",
      .heading = 32238_text,
      .share = description.share,
      .usual = kOpen,
      .show = [](const QDWString& stored) { return QDWString(stored == kOpen ? kOpen : kClosed); },
      .choices = {{kOpen, 32131_text}, {kClosed, 32132_text}}};
  ChannelFamily inputs = FamilyOf(kGaldorInputs, {description});
  ChannelFamily outputs = FamilyOf(kGaldorOutputs, {description, contact});
  ChannelFamily counters = FamilyOf(kGaldorCounters, {description});
  counters.count = CountersOf(driver);
  inputs.blocks = counters.blocks = 2;
  inputs.sparse = outputs.sparse = counters.sparse = true;
  return {{inputs, outputs, counters}, kTitle, L"Input|Output|Counter"};
}

QDString SetupRequest(const char* service, const char* parameters, const wchar_t* device) {
  QDWString name;
  Text2Xml(name, device);  // the server reads entities in it
  return Format("/services/devices/%s?type=INPUTSOUTPUTS%s?id=%s", service, parameters,
                WideToUtf8(name.View()))
      .c_str();
}

}  // namespace

ChannelsTable HadrelInputs(QDDriverDevice& device) {
  ChannelSetting type{L"Type", 544_text, 18};
  for (const wchar_t* signal : kSignalTypes) type.choices.push_back({signal, signal});
  std::vector<ChannelFamily> families = FamiliesOf(
      kHadrel, device,
      {Description(),
       {L"Unit", 295_text, 18},
       {L"Zero", 542_text, 18, {.limit = 10, .number = true}, L"0", ShownNumber, StoredNumber},
       {L"FullScale",
        543_text,
        18,
        {.limit = 10, .number = true},
        L"100",
        ShownNumber,
        StoredNumber},
       type});
  families.front().check = std::bind_front(CheckScale, kAnalogInputs);
  families.back().check = std::bind_front(CheckScale, kAnalogOutputs);
  return {families, kTitle, L"Input|Output"};
}

ChannelsTable FennickInputs(QDDriverDevice& device) {
  return {FamiliesOf(kFennick, device, {Description()}), kTitle, L"Input Output"};
}

bool CDlgInputsGaldor::Edit(const OptionsCall& call) {
  const wchar_t* name = call.device.Name();
  // The service insists on a screen, though this document has no use for one.
  const QDString request = SetupRequest("readSetup.xml", "?cxDpi=1?cyDpi=1?fontHeight=1", name);
  QDString body;
  XmlDocument read;
  if (!(CWaitCursor(), HttpGet(QDSecurityManager::kDeviceConfig, name, request, body)) ||
      !read.Parse(body)) {
    AfxMessageBox(330_text, MB_OK, call.parent);
    return false;
  }
  return CDlgInputsGaldor(call, read).DoModal() == IDOK;
}

CDlgInputsGaldor::CDlgInputsGaldor(const OptionsCall& call, XmlDocument& read)
    : ChannelsDialog({call.parent, call.device, read.Root()}, GaldorInputs(call.device)),
      name_(call.device.Name()),
      read_(read) {}

// Also while the contact of an output is not written down.
bool CDlgInputsGaldor::IsModified() const {
  for (int n = 1; n <= kGaldorOutputs.count; ++n) {
    const XmlNode* entry = kGaldorOutputs.Entry(read_.Root(), n);
    const QDWString state = entry ? entry->Value(L"State") : QDWString();
    if (state != kOpen && state != kClosed) return true;
  }
  return ChannelsDialog::IsModified();
}

bool CDlgInputsGaldor::Store() {
  XmlDocument edited = read_;
  WriteLists(*edited.Root());
  QDString body;
  edited.CreateXmlCode(body);
  const auto put = [&] {
    const CWaitCursor waiting;
    const QDMainCfg::Loan loan(name_);
    return HttpPut(QDSecurityManager::kDeviceConfig, name_,
                   SetupRequest("writeSetup.xml", "", name_), body.Text(), body.GetLength());
  };
  if (put()) return true;
  AfxMessageBox(329_text, MB_OK | MB_ICONWARNING, this);
  return false;
}
