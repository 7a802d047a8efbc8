#include "migration/names.h"

#include "platform/system/storage/native_path.h"
#include "tools/format.h"
#include "tools/identifiers.h"

namespace {

QDWString Normalised(QDWString name) {
  NormalizeId(name);
  for (int i = 0; i < name.GetLength(); ++i) {
    if (name[i] < L' ') name.SetAt(i, L'_');
  }
  return name;
}

// A screen may be called like a device, and a device "2.10" like a length.
bool MayNameADevice(const XmlNode& node, const QDWString& text) {
  for (const wchar_t* tag : {L"scada", L"report", L"style", L"imageId", L"image64"}) {
    if (node.Tag() == tag) return false;
  }
  const wchar_t* end;
  ReadDouble(text, &end);
  return *end != 0 || node.Tag() == L"device";
}

}  // namespace

void UniqueNames::Reserve(const QDWString& name) {
  if (Normalised(name) == name) taken_.insert(FoldedName(name.View()));
}

QDWString UniqueNames::Give(const QDWString& name) {
  if (name.IsEmpty()) return name;
  const QDWString valid = Normalised(name);
  QDWString free = valid;
  if (valid != name || given_.contains(KeyOf(name))) {
    for (int number = 2; taken_.contains(FoldedName(free.View())); ++number) {
      free = QDFormat(L"%s_%d", valid.Text(), number);
    }
  }
  taken_.insert(FoldedName(free.View()));
  given_.insert(KeyOf(free));
  return free;
}

std::wstring UniqueNames::KeyOf(const QDWString& name) const {
  return rule_ == kAnyCaseIsTheSame ? FoldedName(name.View()) : std::wstring(name.View());
}

void Renames::Add(const QDWString& old_name, const QDWString& new_name) {
  if (!Find(old_name)) pairs_.push_back({old_name, new_name});
}

const QDWString* Renames::Find(const QDWString& old_name) const {
  const auto pair = std::ranges::find(pairs_, old_name, &Pair::old_name);
  return pair == pairs_.end() ? nullptr : &pair->new_name;
}

const Renames::Pair* Renames::AtStartOf(std::wstring_view text) const {
  const Pair* longest = nullptr;
  for (const Pair& pair : pairs_) {
    const std::wstring_view name = pair.old_name.View();
    if (!text.starts_with(name)) continue;
    if (text.size() > name.size() && text[name.size()] != terminator_) continue;
    if (!longest || name.size() > longest->old_name.View().size()) longest = &pair;
  }
  return longest;
}

QDWString Renames::Applied(std::wstring_view text) const {
  QDWString out(kGrowBy255);
  while (!text.empty()) {
    if (const Pair* pair = AtStartOf(text)) {
      out += pair->new_name;
      text.remove_prefix(pair->old_name.GetLength());
    }
    const size_t mark = text.find_first_of(L"[:");
    const size_t next_start = mark == text.npos ? text.size() : mark + 1;
    out.Append(text.substr(0, next_start));
    text.remove_prefix(next_start);
  }
  return out;
}

void Renames::Apply(XmlNode& node) const {
  if (pairs_.empty()) return;
  if (const QDWString text = node.Value(); MayNameADevice(node, text)) {
    if (const QDWString renamed = Applied(text.View()); renamed != text) node.SetValue(renamed);
  }
  for (XmlNode* child : node.Childs()) Apply(*child);
}
