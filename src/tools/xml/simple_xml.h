#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "tools/dates/date_time.h"
#include "tools/guid.h"
#include "tools/string.h"
#include "tools/xml/xml_document.h"

// Builds a document from top to bottom: elements are opened, filled and closed.
// Nothing in the program uses it.
class QDSimpleXml {
 public:
  QDSimpleXml() = default;
  QDSimpleXml(const QDSimpleXml&) = delete;
  QDSimpleXml& operator=(const QDSimpleXml&) = delete;
  virtual ~QDSimpleXml() = default;

  // Begins an element in the one that is open. With none open it begins a new document.
  void Open(const wchar_t* tag);
  // Ends the element opened last, whatever its tag.
  void Close(const wchar_t* tag);

  // An element with a text.
  void Add(const wchar_t* tag, const wchar_t* value);
  // Each byte becomes a character by its sign: this is no UTF-8.
  void Add(const wchar_t* tag, const char* value);
  void Add(const wchar_t* tag, int value);
  void Add(const wchar_t* tag, const GUID& value);
  void Add(const wchar_t* tag, const uint8_t* bytes, size_t count);  // as hexadecimal digits
  void Add(const wchar_t* tag, const QDDateTime& value);             // YYYYMMDDhhmmssmmm

  // The UTF-8 text without a header; empty when nothing was ever opened.
  void CreateXmlCode(QDString& out) const { document_.CreateXmlCode(out, false); }

 private:
  XmlDocument document_;
  std::vector<XmlNode*> open_;
};
