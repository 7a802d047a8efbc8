// The mode and the levels over the web.
#include "driversupport/devices/protection/co_tables.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "plugins/co/documents.h"
#include "support/value.h"
#include "xmlsupport/creator_view.h"
#include "xmlsupport/input_controls.h"

using namespace screen;

namespace co {
namespace {

constexpr STagFont kFormFont{.horizontal_align = kLeft};

// Nothing for a value that is none of the setting's choices.
std::optional<int> Polled(QDDriver& driver, const SettingRow& setting) {
  QDValue value;
  bool read = false;
  WithVariable(driver, setting.code, [&](unsigned index, const tagSVariableInfo&) {
    read = driver.ReadValue(index, value);
  });
  if (!read || !setting.Allows(value.Numeric())) return std::nullopt;
  return static_cast<int>(value.Numeric());
}

class QDDeviceCfgXmlCreatorCO : public QDXmlCreator {
 public:
  using QDXmlCreator::QDXmlCreator;

  void CreateXmlCode(QDString& xml) const {
    const auto row = [this](Setting left, Setting right) {
      return Horizontal{{50, CreateBox(left)}, kGap, {50, CreateBox(right)}};
    };
    Vertical form{kGap, {50, row(kSetMode, kSetAlarm)}, kGap, {50, row(kSetExt1, kSetExt2)}, kGap};
    WriteDocument(xml, "readSetup", [&](QDScreenWriter& out) {
      for (const int question : {326_text, 32897_text}) out.Texts(TextId(question), "requestMsg");
      WriteOutermost(out, PaddedAcross(std::move(form)));
    });
  }

 private:
  Piece CreateBox(Setting which) const {
    const SettingRow& setting = kSettings[which];
    QDDriverControlComboBox list;
    list.id = FullName(setting.code);
    list.text = TextId(setting.title);
    list.font = kFormFont;
    if (const std::optional<int> polled = Polled(driver_, setting)) {
      for (int value = setting.lowest; value <= setting.highest; ++value) {
        const QDText text = which == kSetMode ? TextId(kModeTexts[value]) : QDText(value, 0);
        list.options.push_back({value, text, value == *polled});
      }
    }
    const Horizontal line{LAYOUT_GAP_MEDIUM, {100, std::move(list)}, LAYOUT_GAP_MEDIUM};
    return Box(TextId(setting.title), Vertical{50, {kEditLine, line}, 50}, kFormFont);
  }
};

}  // namespace

std::optional<SettingValues> PostedSettings(const XmlNode& root, const wchar_t* name,
                                            const SettingValues& present) {
  constexpr int kMissing = -1;
  SettingValues values;
  values.fill(kMissing);
  for (const XmlNode* child : root.Childs()) {
    if (child->Tag() != L"variable") continue;
    QDWString filter, parameter, device, code;
    SplitFilterDriverVariable(child->Value(L"id"), filter, parameter, device, code);
    for (int i = 0; i < kSettingCount; ++i) {
      if (device != name || code != kSettings[i].code) continue;
      const std::optional<int> value = kSettings[i].Read(child->Value(L"value"));
      if (!value) return std::nullopt;
      values[i] = *value;
    }
  }
  const bool valid = std::ranges::count(values, kMissing) == 0 &&
                     Rises(kSetExt1, kSetExt2, values, present) &&
                     Rises(kSetExt2, kSetAlarm, values, present);
  return valid ? std::optional(values) : std::nullopt;
}

bool ReadSetup(QDDriver* driver, QDDriverServices::Parameters&, QDString& xml, void* metrics) {
  xml.Empty();
  if (driver->Status() == kStatusCommunicating) {
    QDDeviceCfgXmlCreatorCO(*driver, *static_cast<QDDriverLayoutMetrics*>(metrics))
        .CreateXmlCode(xml);
  }
  return true;
}

bool WriteSetup(QDDriver* driver, QDDriverServices::Parameters& parameters,
                const XmlDocument& posted) {
  const auto is_ours = [](const QDWString& text) { return text.View().starts_with(L"setup=1"); };
  if (!posted.IsOK() || !std::ranges::all_of(parameters, is_ours)) return false;
  SettingValues present;
  std::ranges::transform(kSettings, present.begin(), [driver](const SettingRow& setting) {
    return Polled(*driver, setting).value_or(0);
  });
  const auto values = PostedSettings(*posted.Root(), driver->Name(), present);
  if (!values) return false;
  QDDriverDeviceCO::QDDeviceCfg cfg;
  PutSettings(*values, *cfg.Document().Root());
  return static_cast<QDDriverDeviceCO*>(driver)->ServiceWriteCfg(cfg);
}

}  // namespace co
