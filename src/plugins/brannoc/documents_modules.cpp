#include "driversupport/devices/meters/brannoc.h"
#include "driversupport/locked_driver.h"
#include "plugins/brannoc/modules.h"
#include "support/value.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

constexpr int kChannels = 8, kModulesInTab = 8;

QDWString CodeOf(int module, const wchar_t* input) {
  return module == 0 ? QDWString(input) : QDFormat(L"M%02d%s", module, input);
}

// In the driver's order.
std::vector<ModuleVariable> VariablesOf(QDDriver& driver, int module) {
  std::vector<ModuleVariable> variables;
  const auto add = [&](ModuleVariable::Kind kind, const wchar_t* input, const QDWString& label) {
    const QDWString code = CodeOf(module, input);
    if (const auto found = FindVariable(driver, code)) {
      variables.push_back({kind, code, label, *found});
    }
  };
  for (int n = 1; n <= kChannels; ++n) {
    add(ModuleVariable::kCurrent, QDFormat(L"AI%d", n),
        QDFormat(L"%s %d", QDLoadString(126_text).Text(), n));
  }
  add(ModuleVariable::kVoltage, L"VI", QDLoadString(157_text));
  for (int n = 1; n <= kChannels; ++n) {
    add(ModuleVariable::kDigital, QDFormat(L"DI%d", n), QDFormat(QDLoadString(572_text).Text(), n));
  }
  if (module > 0) add(ModuleVariable::kStation, L"NPER", QDLoadString(283_text));
  return variables;
}

ModuleCaption CaptionOf(QDDriver& driver, int module) {
  ModuleCaption caption{34796_text, {module}};
  WithVariable(driver, CodeOf(module, L"NPER"), [&](unsigned index, const tagSVariableInfo&) {
    QDValue station;
    if (driver.ReadValue(index, station)) {
      caption = {34797_text, {static_cast<int>(station.Numeric())}};
    }
  });
  return caption;
}

}  // namespace

QDText ModuleCaption::ForDocument() const {
  QDText caption = TextId(text);
  for (const int number : numbers) caption.AddTextParam(number);
  return caption;
}

QDWString ModuleCaption::InUsersLanguage() const {
  const QDWString format = QDLoadString(text);
  if (numbers.empty()) return format;
  return numbers.size() == 1 ? QDFormat(format.Text(), numbers[0])
                             : QDFormat(format.Text(), numbers[0], numbers[1]);
}

std::vector<ModuleRange> ModuleRangesOf(QDDriver& driver) {
  std::vector<ModuleRange> ranges;
  // Modules are numbered without gaps.
  for (int module = 0; module <= QDDriverDeviceBrannoc::kMostSlaves; ++module) {
    std::vector<ModuleVariable> variables = VariablesOf(driver, module);
    if (variables.empty()) break;
    if (module == 0) {
      ranges.push_back({true, {34794_text}, {}});
    } else if (module % kModulesInTab == 1) {
      ranges.push_back({false, {34796_text, {module}}, {}});
    } else {
      ranges.back().caption = {34795_text, {ranges.back().caption.numbers[0], module}};
    }
    ranges.back().modules.push_back({CaptionOf(driver, module), std::move(variables)});
  }
  return ranges;
}
