#pragma once

#include "driversupport/devices/common/user_variable.h"

// The element "variable" of a user's map: what all models write into it, and how the editor words
// it.

// A "guid" of its own; every version of a definition has one.
void RenewGuid(XmlNode& variable);
// A new "guid", and id, name, description, sampleMode, units, save, wr, precision and varCode.
void WriteUserVariable(XmlNode& variable, const UserVariable& record);
// "analog", and the four elements of the input while that is "T".
void WriteAnalogInput(XmlNode& variable, const AnalogInput& input);

constexpr const wchar_t* kAnalogElements[] = {L"analogType", L"analogPrecision", L"analogZero",
                                              L"analogFullScale"};
// By UserVariable::Access.
constexpr const wchar_t* kAccessWords[] = {L"READ", L"WRITE", L"READ_WRITE"};

// One line of what the editor says of the selected variable.
struct VariableDetail {
  int label;
  const wchar_t* element;
  // Null: the element's text.
  QDWString (*text)(const XmlNode& variable, const wchar_t* element) = nullptr;
  int label_alone = label;  // while no single variable is selected
};

// For VariableDetail::text.
namespace detail_text {
QDWString YesOrNo(const XmlNode& variable, const wchar_t* element);
QDWString Access(const XmlNode& variable, const wchar_t* element);
QDWString Units(const XmlNode& variable, const wchar_t* element);
QDWString SampleMode(const XmlNode& variable, const wchar_t* element);
QDWString Decimals(const XmlNode& variable, const wchar_t* element);
// The decimals behind a word for "sign", if that is "T".
QDWString SignAndDecimals(const XmlNode& variable, const wchar_t* element);
}  // namespace detail_text
