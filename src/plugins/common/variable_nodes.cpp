#include "plugins/common/variable_nodes.h"

#include "tools/format.h"
#include "tools/guid.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"

void RenewGuid(XmlNode& variable) { variable.SetValue(L"guid", NewGuidText()); }

void WriteUserVariable(XmlNode& variable, const UserVariable& record) {
  QDWString sample_mode, units;
  QDDriver::SampleModeText(sample_mode, record.sample_mode);
  QDDriver::MeasureUnitsTextCode(units, record.units);
  RenewGuid(variable);
  variable.SetValue(L"id", record.id);
  variable.SetValue(L"name", record.name);
  variable.SetValue(L"description", record.description);
  variable.SetValue(L"sampleMode", sample_mode.Text());
  variable.SetValue(L"units", units.Text());
  SetFlag(variable, L"save", record.saved);
  variable.SetValue(L"wr", kAccessWords[record.access]);
  variable.SetValue(L"precision", record.decimals);
  variable.SetValue(L"varCode", static_cast<int>(record.history_code));
}

void WriteAnalogInput(XmlNode& variable, const AnalogInput& input) {
  SetFlag(variable, L"analog", input.used);
  if (!input.used) {
    for (const wchar_t* element : kAnalogElements) variable.EraseTag(element);
    return;
  }
  variable.SetValue(L"analogType", input.range);
  variable.SetValue(L"analogZero", input.zero);
  variable.SetValue(L"analogFullScale", input.full_scale);
  variable.SetValue(L"analogPrecision", input.bits);
}

namespace detail_text {

QDWString YesOrNo(const XmlNode& variable, const wchar_t* element) {
  return QDLoadString(IsTrue(variable, element) ? 711_text : 712_text);
}

QDWString Access(const XmlNode& variable, const wchar_t* element) {
  const QDWString access = variable.Value(element);
  QDWString read = QDLoadString(34277), write = QDLoadString(34278);
  if (access == kAccessWords[UserVariable::kRead]) return read;
  if (access == kAccessWords[UserVariable::kWrite]) return write;
  if (access != kAccessWords[UserVariable::kReadWrite]) return L"?";
  return QDFormat(L"%s/%s", read.Text(), write.Text());
}

QDWString Units(const XmlNode& variable, const wchar_t* element) {
  QDWString text;
  QDDriver::MeasureUnitsText(text, variable.Value(element).Text(), 0);
  return text;
}

QDWString SampleMode(const XmlNode& variable, const wchar_t* element) {
  switch (QDDriver::SampleModeFromText(variable.Value(element))) {
    case kSampleMax:
      return QDLoadString(33832);
    case kSampleMin:
      return QDLoadString(33833);
    case kSampleLast:
      return QDLoadString(33835);
    case kSampleDifferential:
      return QDLoadString(33836);
    default:
      return QDLoadString(33834);
  }
}

QDWString Decimals(const XmlNode& variable, const wchar_t* element) {
  const int count = ReadInt(variable.Value(element));
  if (count == 0) return QDLoadString(403);
  return QDFormat(QDLoadString(count == 1 ? 404_text : 32330_text).Text(), count);
}

QDWString SignAndDecimals(const XmlNode& variable, const wchar_t* element) {
  QDWString text;
  if (IsTrue(variable, L"sign")) (text = QDLoadString(34279)) += L", ";
  return text += Decimals(variable, element);
}

}  // namespace detail_text
