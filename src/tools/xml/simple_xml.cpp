#include "tools/xml/simple_xml.h"

#include <string>

#include "tools/format.h"
#include "tools/hex.h"

void QDSimpleXml::Open(const wchar_t* tag) {
  if (open_.empty()) {
    document_.Create(tag);
    open_.push_back(document_.Root());
  } else {
    open_.push_back(open_.back()->NewChild(tag));
  }
}

void QDSimpleXml::Close(const wchar_t*) {
  if (!open_.empty()) open_.pop_back();
}

void QDSimpleXml::Add(const wchar_t* tag, const wchar_t* value) {
  Open(tag);
  open_.back()->SetValue(value);
  Close(tag);
}

void QDSimpleXml::Add(const wchar_t* tag, const char* value) {
  QDWString wide;
  wide.AssignWidened(value);
  Add(tag, wide);
}

void QDSimpleXml::Add(const wchar_t* tag, int value) { Add(tag, std::to_wstring(value).c_str()); }

void QDSimpleXml::Add(const wchar_t* tag, const GUID& value) { Add(tag, guidtow(value)); }

void QDSimpleXml::Add(const wchar_t* tag, const uint8_t* bytes, size_t count) {
  std::wstring digits(2 * count, L'0');
  for (size_t i = 0; i < count; ++i) BtoH(bytes[i], &digits[2 * i]);
  Add(tag, digits.c_str());
}

void QDSimpleXml::Add(const wchar_t* tag, const QDDateTime& value) {
  Add(tag, QDFormat(L"%04d%02d%02d%02d%02d%02d%03d", value.Year(), value.Month(), value.Day(),
                    value.Hour(), value.Minute(), value.Second(), value.MSecond()));
}
