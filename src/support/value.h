#pragma once

#include <cstdint>

#include "support/value_complex.h"
#include "tools/string.h"

// The one value that drivers, history files, tables, graphs and reports hand each other: nothing, a
// number, a wide text, a UTF-8 XML text or a complex value. It owns what it holds; copies share
// nothing. A setter may be given what this very value holds.
class QDValue {
 public:
  enum Kind : uint8_t { kEmpty = 0, kNumber = 2, kString = 3, kComplex = 5, kXmlString = 6 };

  QDValue() = default;
  QDValue(const QDValue& other);
  QDValue(QDValue&& other) noexcept { Swap(other); }
  QDValue& operator=(const QDValue& other);
  // The other is empty afterwards.
  QDValue& operator=(QDValue&& other) noexcept;
  ~QDValue() { Reset(); }

  uint8_t Type() const { return type_; }
  bool IsNumeric() const { return type_ == kNumber; }
  bool IsString() const { return type_ == kString; }
  bool IsXmlString() const { return type_ == kXmlString; }
  bool IsComplex() const { return type_ == kComplex; }

  // 0 when it holds no number.
  double Numeric() const { return type_ == kNumber ? content_.number : 0; }
  double Value() const { return Numeric(); }
  // Empty when it holds no such text.
  const QDWString& String() const;
  const QDString& XmlString() const;
  // Null when it holds no complex value; its own Type() tells which class it is.
  const QDValueComplex* Complex() const { return type_ == kComplex ? content_.complex : nullptr; }

  void Reset();
  void SetNumeric(double value);
  void SetString(const wchar_t* text);
  void SetXmlString(const char* text);
  // Keeps a copy; a kind that is none of the known ones leaves the value empty.
  void SetComplex(const QDValueComplex& value);

 private:
  void Swap(QDValue& other) noexcept;

  uint8_t type_ = kEmpty;
  // What the type tells; the value owns what is pointed to.
  union Content {
    double number = 0;
    QDWString* string;
    QDString* xml_string;
    QDValueComplex* complex;
  };
  Content content_;
};
