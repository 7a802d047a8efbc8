#include "discriminator/tariff_elements.h"

#include "tools/format.h"
#include "tools/guid.h"
#include "tools/hex.h"

COLORREF ReadColor(const QDWString& text) {
  QDWString digits = text;
  digits.MakeUpper();
  return static_cast<COLORREF>(HtoL(digits.Text(), 8)) & 0xFFFFFF;
}

QDWString ColorText(COLORREF colour) { return QDFormat(L"%06X", colour); }

SlotTime SlotTime::Read(const QDWString& text) {
  return {ReadInt(text.Left(2)), ReadInt(text.Right(2))};
}

QDWString SlotTime::Text() const { return QDFormat(L"%02d:%02d", hours, minutes); }

XmlNode* AppendType(XmlNode& types, const wchar_t* tag) {
  XmlNode* type = types.NewChild(tag);
  type->SetValue(L"id", NewGuidText());
  type->SetValue(L"name", L"");
  type->SetValue(L"color", L"FFFFFF");
  return type;
}
