#include "reports/text_style.h"

#include <mutex>

#include "platform/system/storage/files.h"
#include "reports/template_files.h"
#include "support/file_names.h"
#include "tools/guid.h"

namespace {

constexpr wchar_t kExtension[] = L".XSTY";
constexpr ElementFields::Word kStyleWords[] = {
    {0, L"NORMAL"}, {1, L"BOLD"}, {2, L"ITALIC"}, {3, L"ITALICBOLD"}};

// What was deleted since the program began, as it was last.
struct DeletedStyles {
  static DeletedStyles& Get() {
    static DeletedStyles deleted;
    return deleted;
  }
  std::mutex lock;
  std::map<QDWString, TextStyle> by_id;
};

}  // namespace

void TextFont::Exchange(ElementFields& fields, uint32_t& color) {
  fields.Text(L"font/name", name);
  fields.Choice(L"font/style", style, kStyleWords);
  fields.Length(L"font/size", size);
  fields.Color(L"font/color", color);
  fields.Length(L"font/orientation", orientation);
  if (fields.Source()) size = std::clamp(size, 0.0, kLargest);
}

std::optional<TextStyle> TextStyle::Load(const QDWString& name) {
  XmlDocument document;
  const QDWString path = FindDocumentFile(name, kExtension);
  if (path.IsEmpty() || !document.Load(path) || !document.Node(L"font")) return {};
  TextStyle style{name};
  ElementFields fields = ElementFields::Reading(*document.Root());
  style.font.Exchange(fields, style.color);
  return style;
}

void TextStyle::Write(XmlDocument& document) const {
  QDWString id;
  if (!StyleName2Id(name, id)) id = NewGuidText();
  document.Create(L"style");
  document.SetFileName(DocumentPath(id, name, kExtension));
  XmlNode& root = *document.Root();
  root.SetValue(L"id", id);
  root.SetValue(L"name", name);
  root.SetValue(L"version", kDocumentVersion);
  ElementFields fields = ElementFields::Writing(root);
  TextStyle written = *this;
  written.font.Exchange(fields, written.color);
}

bool TextStyle::Remove(const QDWString& name) {
  const QDWString path = FindDocumentFile(name, kExtension);
  const std::optional<TextStyle> last = Load(name);
  QDWString id;
  StyleName2Id(name, id);
  if (path.IsEmpty() || !DeleteFileW(path)) return false;
  DeletedStyles& deleted = DeletedStyles::Get();
  const std::lock_guard guard(deleted.lock);
  if (last) deleted.by_id[id] = *last;
  return true;
}

std::vector<QDWString> TextStyle::Names() { return DocumentNames(kExtension); }

const TextStyle* TextStyles::Find(const QDWString& id) {
  const auto [place, is_new] = read_.try_emplace(id);
  if (QDWString name; is_new && StyleId2Name(id, name)) place->second = TextStyle::Load(name);
  return place->second ? &*place->second : nullptr;
}

void TextStyles::Apply(StyleReference& style, TextFont& font, uint32_t& color) {
  if (style.id.IsEmpty()) return;
  const TextStyle* found = Find(style.id);
  DeletedStyles& deleted = DeletedStyles::Get();
  const std::lock_guard guard(deleted.lock);
  if (!found && deleted.by_id.contains(style.id)) {
    found = &deleted.by_id[style.id];
    style = {};
  }
  if (!found) return;
  font = found->font;
  color = found->color;
}

QDWString StyleReference::Name() const {
  QDWString name;
  StyleId2Name(id, name);
  return name;
}

void StyleReference::SetName(const QDWString& name) {
  if (!StyleName2Id(name, id)) id = name;
}
