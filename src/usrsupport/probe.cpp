#include "usrsupport/probe.h"

#include <ranges>

#include "driversupport/locked_driver.h"
#include "support/text_block.h"

bool Probe::Ask(QDDriver& driver, QDWString& unit, QDWString& title) const {
  if (!codes) return true;
  const auto take = [&](unsigned, const tagSVariableInfo& info) {
    if (gives_unit) QDDriver::MeasureUnitsText(unit, info.measure_units, info.units_factor);
    if (gives_title && *info.title_xml) title = VariableTitle(info);
  };
  for (const auto code : std::views::split(std::wstring_view(codes), L' ')) {
    if (WithVariable(driver, std::wstring(code.begin(), code.end()).c_str(), take)) return true;
  }
  return false;
}

QDWString VariableTitle(const tagSVariableInfo& info) {
  QDWString title;
  return ParseXMLText(QDString(info.title_xml), title);
}
