#include "reports/element_fields.h"

#include <cwchar>

#include "tools/format.h"

bool ElementFields::Carries(std::wstring_view path) const { return only_.empty() || only_ == path; }

bool ElementFields::Read(const wchar_t* path, QDWString& text) const {
  const XmlNode* node = source_ && Carries(path) ? source_->Node(path) : nullptr;
  if (node) text = node->Value();
  return node != nullptr;
}

void ElementFields::Text(const wchar_t* path, QDWString& text) {
  if (Writes(path)) target_->SetValue(path, text.Text());
  Read(path, text);
}

void ElementFields::OptionalText(const wchar_t* path, QDWString& text) {
  if (source_ || !text.IsEmpty()) Text(path, text);
}

void ElementFields::Formula(const wchar_t* path, QDWString& text) {
  if (purpose_ == kForFile) Text(path, text);
}

void ElementFields::Length(const wchar_t* path, double& length) {
  if (Writes(path)) target_->SetValue(path, Format("%.2f", length).c_str());
  if (QDWString text; Read(path, text)) length = std::clamp(ReadDouble(text), -kLongest, kLongest);
}

void ElementFields::Number(const wchar_t* path, int& number, int least, int most) {
  if (Writes(path)) target_->SetValue(path, number);
  if (QDWString text; Read(path, text)) number = std::clamp(ReadInt(text), least, most);
}

void ElementFields::Color(const wchar_t* path, uint32_t& color) {
  if (Writes(path)) target_->SetValue(path, Format("%06X", color).c_str());
  if (QDWString text; Read(path, text)) color = std::wcstoul(text, nullptr, 16) & 0xFFFFFF;
}

void ElementFields::Flag(const wchar_t* path, bool& flag) {
  if (Writes(path)) target_->SetValue(path, flag ? "T" : "F");
  if (QDWString text; Read(path, text)) flag = text == L"T";
}

void ElementFields::OptionalFlag(const wchar_t* path, bool& flag) {
  if (source_ || flag) Flag(path, flag);
}

void ElementFields::Padding(const wchar_t* path, bool& flag) {
  if (Writes(path)) target_->SetValue(path, flag ? 1 : 0);
  if (QDWString text; Read(path, text)) flag = text == L"T" || ReadInt(text) > 0;
}

void ElementFields::Choice(const wchar_t* path, int& value, std::span<const Word> words) {
  QDWString text;
  Read(path, text);
  for (const Word& word : words) {
    if (Writes(path) && word.value == value) target_->SetValue(path, word.word);
    if (text == word.word) value = word.value;
  }
}
