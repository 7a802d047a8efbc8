#include "support/value.h"

#include <utility>

namespace {

template <typename Kind>
QDValueComplex* Clone(const QDValueComplex& value) {
  return new Kind(static_cast<const Kind&>(value));
}

// By QDValueComplex::Type().
constexpr QDValueComplex* (*kClone[])(const QDValueComplex&) = {
    nullptr,
    &Clone<QDValueComplex>,
    &Clone<QDValueComplexFO>,
    &Clone<QDValueComplexARM>,
    &Clone<QDValueComplexEVQ>,
    &Clone<QDValueComplexInterval>,
    &Clone<QDValueComplexImageBuffer>,
    &Clone<QDValueComplexKVT>,
    &Clone<QDValueComplexXFO>,
    &Clone<QDValueComplexXEVQ>,
};

}  // namespace

bool QDValueComplexInterval::Interval(QDDateTimeSpan& span) const {
  if (!begin_.Valid() || !end_.Valid() || begin_ > end_) return false;
  span = end_ - begin_;
  return true;
}

QDValue::QDValue(const QDValue& other) {
  switch (other.type_) {
    case kNumber:
      content_.number = other.content_.number;
      break;
    case kString:
      content_.string = new QDWString(*other.content_.string);
      break;
    case kXmlString:
      content_.xml_string = new QDString(*other.content_.xml_string);
      break;
    case kComplex:
      content_.complex = kClone[other.content_.complex->Type()](*other.content_.complex);
      break;
  }
  type_ = other.type_;
}

QDValue& QDValue::operator=(const QDValue& other) {
  QDValue copy(other);
  Swap(copy);
  return *this;
}

QDValue& QDValue::operator=(QDValue&& other) noexcept {
  QDValue taken(std::move(other));
  Swap(taken);
  return *this;
}

const QDWString& QDValue::String() const {
  static const QDWString empty;
  return type_ == kString ? *content_.string : empty;
}

const QDString& QDValue::XmlString() const {
  static const QDString empty;
  return type_ == kXmlString ? *content_.xml_string : empty;
}

void QDValue::Reset() {
  switch (type_) {
    case kString:
      delete content_.string;
      break;
    case kXmlString:
      delete content_.xml_string;
      break;
    case kComplex:
      delete content_.complex;
      break;
  }
  type_ = kEmpty;
}

void QDValue::SetNumeric(double value) {
  Reset();
  content_.number = value;
  type_ = kNumber;
}

void QDValue::SetString(const wchar_t* text) {
  QDWString* copy = new QDWString(text);
  Reset();
  content_.string = copy;
  type_ = kString;
}

void QDValue::SetXmlString(const char* text) {
  QDString* copy = new QDString(text);
  Reset();
  content_.xml_string = copy;
  type_ = kXmlString;
}

void QDValue::SetComplex(const QDValueComplex& value) {
  const int kind = value.Type();
  const bool known = kind >= QDValueComplex::kPlain && kind < static_cast<int>(std::size(kClone));
  QDValueComplex* copy = known ? kClone[kind](value) : nullptr;
  Reset();
  if (!copy) return;
  content_.complex = copy;
  type_ = kComplex;
}

void QDValue::Swap(QDValue& other) noexcept {
  std::swap(type_, other.type_);
  std::swap(content_, other.content_);
}
