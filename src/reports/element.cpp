#include "reports/element.h"

#include "reports/template_files.h"
#include "tools/guid.h"

namespace {

constexpr ElementFields::Word kAcross[] = {
    {kAlignLeft, L"LEFT"}, {kAlignRight, L"RIGHT"}, {kAlignCenter, L"CENTER"}};
constexpr ElementFields::Word kDown[] = {
    {kAlignTop, L"TOP"}, {kAlignBottom, L"BOTTOM"}, {kAlignCenter, L"CENTER"}};

}  // namespace

void Alignments::Exchange(ElementFields& fields, const wchar_t* horizontal_path,
                          const wchar_t* vertical_path) {
  fields.Choice(horizontal_path, horizontal, kAcross);
  fields.Choice(vertical_path, vertical, kDown);
}

void QDCardControl::InitializeId() { id = NewGuidText(); }

void QDCardControl::Load(const XmlNode& node) {
  ElementFields fields = ElementFields::Reading(node);
  Exchange(fields);
  box.width = std::max(box.width, 0.0);
  box.height = std::max(box.height, 0.0);
}

void QDCardControl::Save(XmlNode& node, ElementFields::Purpose purpose) const {
  ElementFields fields = ElementFields::Writing(node, purpose);
  Clone()->Exchange(fields);  // so that writing changes no field
}

void QDCardControl::LoadField(const XmlNode& node, const wchar_t* path) {
  ElementFields fields = ElementFields::Reading(node, path);
  Exchange(fields);
}

void QDCardControl::SaveField(XmlNode& node, const wchar_t* path) const {
  ElementFields fields = ElementFields::Writing(node, ElementFields::kForFile, path);
  Clone()->Exchange(fields);
}

void QDCardControl::Exchange(ElementFields& fields) {
  fields.Text(L"id", id);
  fields.Length(L"x", box.x);
  fields.Length(L"y", box.y);
  fields.Length(L"width", box.width);
  fields.Length(L"height", box.height);
  fields.Color(L"color", color);
  align.Exchange(fields, L"horizontalAlign", L"verticalAlign");
  fields.OptionalText(L"field", field);
}

std::unique_ptr<QDCardControl> MakeElement(std::span<const ElementKind> kinds,
                                           std::wstring_view tag) {
  for (const ElementKind& kind : kinds) {
    if (tag == kind.tag) return kind.make();
  }
  return nullptr;
}
