#include "migration/layout_parts.h"

#include <cmath>
#include <cwchar>

#include "migration/steps.h"

using namespace migration;

uint32_t migration::ColorOf(const XmlNode& old) {
  return static_cast<uint32_t>(std::wcstoul(old.Value(L"color"), nullptr, 16));
}

bool QDFontInfo::Load(const XmlNode& old) {
  *this = {};
  style_file_ = old.Value(L"styleFile");
  if (!old.Node(L"font")) return old.Node(L"styleFile") != nullptr;
  name_ = old.Value(L"font");
  style_ = ReadInt(old.Value(L"style"));
  size_ = NumberAt(old, L"size", size_);
  color_ = ColorOf(old);
  orientation_ = NumberAt(old, L"orientation");
  return true;
}

void QDFontInfo::Write(XmlNode& parent) const {
  constexpr const wchar_t* kStyles[] = {L"NORMAL", L"BOLD", L"ITALIC", L"ITALICBOLD"};
  SetUnlessEmpty(parent, L"style", style_file_);
  if (name_.IsEmpty()) return;
  XmlNode& font = *parent.NewChild(L"font");
  font.SetValue(L"name", name_);
  font.SetValue(L"style", kStyles[style_ >= 0 && style_ < std::ssize(kStyles) ? style_ : 0]);
  font.SetValue(L"size", QDFormat(L"%.0f", std::trunc(size_)));
  SetColor(font, color_);
  SetLength(font, L"orientation", orientation_);
}
