#include "tablesupport/calendar_table.h"

#include "driversupport/variable_names.h"
#include "tablesupport/cells.h"

bool QDXmlCalendarTable::Load() {
  if (!range_.Complete()) return false;
  LoadRange({range_.begin, Wants(kPartValues) ? range_.end : range_.begin});
  return true;
}

std::string QDXmlCalendarTable::Title() const {
  std::string out;
  range_.AppendTitle(out);
  return out;
}

std::string QDXmlCalendarTable::TitleWithDevices() const {
  std::string out;
  AppendText(out, "<HTML><P align='CENTER'>");
  for (const tagSTableVariable& variable : variables_) {
    std::string device;
    AppendElement(device, "textStr", DeviceOfVariable(variable.name));
    AppendWithinHtml(out, device);
    AppendText(out, "<BR>");
  }
  range_.AppendTitle(out);
  AppendText(out, "</P></HTML>");
  return out;
}
