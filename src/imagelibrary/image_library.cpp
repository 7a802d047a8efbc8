#include "imagelibrary/image_library.h"

#include <algorithm>
#include <set>

#include "core/damaged_file.h"
#include "imagesupport/image_text.h"
#include "platform/system/storage/files.h"
#include "platform/system/storage/native_path.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/identifiers.h"
#include "tools/paths.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"

namespace {

constexpr int64_t kMostBytes = 2 << 20;
constexpr int kLongestSide = 2048;

QDWString PathOf(const QDWString& name, const wchar_t* extension) {
  return QDFormat(L"%s%s%s", QDMeridaneSetup::Get().ImagesPath(), name, extension);
}

template <class Node>
Node* Entry(Node& category, const QDWString& name) {
  for (Node* image : ChildrenAt(&category, L"images", L"image")) {
    if (CompareNoCase(image->Value(), name) == 0) return image;
  }
  return nullptr;
}

// Of the category and all below it.
void CollectNames(const XmlNode& category, std::vector<QDWString>& names) {
  for (const XmlNode* image : ChildrenAt(&category, L"images", L"image")) {
    names.push_back(image->Value());
  }
  for (const XmlNode* inner : ChildrenAt(&category, L"nodes", L"node")) CollectNames(*inner, names);
}

bool IsListedBelow(const XmlNode& category, const QDWString& name) {
  return Entry(category, name) ||
         std::ranges::any_of(ChildrenAt(&category, L"nodes", L"node"),
                             [&name](const XmlNode* inner) { return IsListedBelow(*inner, name); });
}

QDWString FreeCategoryName(XmlNode& parent, const QDWString& wanted) {
  return FreeName(wanted, [&](const QDWString& name) {
    return QDImageLibrary::SubCategory(parent, name) != nullptr;
  });
}

CxImage ReadPictureText(const QDWString& name, const wchar_t* extension) {
  std::string bytes;
  if (!SafeName(name) || !ReadFileBytes(PathOf(name, extension), bytes)) return {};
  QDWString text;
  Xml2Text(text, Utf8ToWide(bytes).c_str());
  CBitmap bitmap;
  DecodeBase64Image(text, bitmap);
  return CxImage(bitmap);
}

bool WriteIdentity(const QDWString& name) {
  XmlDocument identity;
  identity.Create(L"imageId");
  identity.Root()->SetValue(L"id", NewGuidText());
  return identity.SaveAs(PathOf(name, L".ximg"));
}

// Makes what an import that was cut short has not stored beside its picture.
void Complete(const QDWString& name) {
  if (!SafeName(name)) return;
  if (_waccess(PathOf(name, L".ximg"), 0) != 0) WriteIdentity(name);
  if (_waccess(PathOf(name, L".limg"), 0) == 0) return;
  CxImage picture = ReadPictureText(name, L".img");
  if (picture.IsValid()) StoreReducedImage(name, picture);
}

}  // namespace

QDImageLibrary::QDImageLibrary() {
  const QDWString path = PathOf(L"images", L".xcfg");
  const bool is_new = !tree_.Load(path);
  if (is_new) {
    may_save_ = _waccess(path, 0) != 0 || !PutAside(path).IsEmpty();
    tree_.Create(L"root");
    Root().NewChild(L"images");
  }
  ListTheRest();
  if (is_new && may_save_) tree_.SaveAs(path);
}

void QDImageLibrary::ListTheRest() {
  std::vector<QDWString> listed;
  CollectNames(Root(), listed);
  std::set<std::wstring> known;
  for (const QDWString& name : listed) known.insert(FoldedName(name.View()));
  for (const FoundFile& file : FindFiles(PathOf(L"*", L".img"))) {
    QDWString name, folder;
    ExtractNameFromPath(file.name.c_str(), name, folder);
    Complete(name);
    if (known.contains(FoldedName(name.View()))) continue;
    NodeOrNew(Root(), L"images").NewChild(L"image")->SetValue(name);
    tree_.SetDirty(true);
  }
}

bool QDImageLibrary::Save() {
  return !tree_.Dirty() || (may_save_ && tree_.SaveAs(PathOf(L"images", L".xcfg")));
}

void QDImageLibrary::Change() {
  changed_ = true;
  tree_.SetDirty(true);
}

std::vector<XmlNode*> QDImageLibrary::SubCategories(XmlNode& category) {
  return ChildrenAt(&category, L"nodes", L"node");
}

XmlNode* QDImageLibrary::SubCategory(XmlNode& category, const QDWString& name) {
  for (XmlNode* inner : SubCategories(category)) {
    if (inner->Value(L"name") == name) return inner;
  }
  return nullptr;
}

XmlNode& QDImageLibrary::AddCategory(XmlNode& parent, const QDWString& name) {
  const QDWString free = FreeCategoryName(parent, name);
  XmlNode& category = *NodeOrNew(parent, L"nodes").NewChild(L"node");
  RenameCategory(category, free);
  return category;
}

XmlNode& QDImageLibrary::CopyCategory(const XmlNode& source, XmlNode& parent) {
  const QDWString free = FreeCategoryName(parent, source.Value(L"name"));
  XmlNode& copy = AppendCopy(NodeOrNew(parent, L"nodes"), source);
  RenameCategory(copy, free);
  return copy;
}

void QDImageLibrary::RenameCategory(XmlNode& category, const QDWString& name) {
  category.SetValue(L"name", name);
  Change();
}

void QDImageLibrary::RemoveCategory(XmlNode& parent, XmlNode& category) {
  std::vector<QDWString> names;
  CollectNames(category, names);
  NodeOrNew(parent, L"nodes").RemoveChild(&category);
  Change();
  for (const QDWString& name : names) RemoveUnlisted(name);
}

std::vector<QDWString> QDImageLibrary::Images(const XmlNode& category) {
  std::vector<QDWString> names;
  for (const XmlNode* image : ChildrenAt(&category, L"images", L"image")) {
    if (Exists(image->Value())) names.push_back(image->Value());
  }
  std::ranges::stable_sort(
      names, [](const QDWString& a, const QDWString& b) { return CompareNoCase(a, b) < 0; });
  return names;
}

bool QDImageLibrary::Lists(const XmlNode& category, const QDWString& name) {
  return Entry(category, name);
}

void QDImageLibrary::List(XmlNode& category, const QDWString& name) {
  if (Lists(category, name)) return;
  NodeOrNew(category, L"images").NewChild(L"image")->SetValue(name);
  Change();
}

void QDImageLibrary::Unlist(XmlNode& category, const QDWString& name) {
  if (XmlNode* entry = Entry(category, name)) {
    category.Node(L"images")->RemoveChild(entry);
    Change();
  }
  RemoveUnlisted(name);
}

void QDImageLibrary::RemoveUnlisted(const QDWString& name) {
  if (!SafeName(name) || IsListedBelow(Root(), name)) return;
  for (const wchar_t* extension : {L".img", L".limg", L".ximg"}) _wremove(PathOf(name, extension));
}

bool QDImageLibrary::Exists(const QDWString& name) {
  return SafeName(name) && _waccess(PathOf(name, L".img"), 0) == 0;
}

int QDImageLibrary::Import(const wchar_t* path, const QDWString& name, XmlNode& category) {
  FileInfo file;
  if (GetFileInfo(path, file) && file.size > kMostBytes) return 34020_text;
  std::string bytes;
  ReadFileBytes(path, bytes);
  CxImage image(bytes.data(), bytes.size());
  const SIZE told = CBitmap::EncodedSize(bytes.data(), bytes.size());
  if (std::max({image.GetWidth(), image.GetHeight(), told.cx, told.cy}) > kLongestSide) {
    return 34021_text;
  }
  if (!image.IsValid()) return 34019_text;
  SHPathPrepareForWriteW(QDMeridaneSetup::Get().ImagesPath());
  // What belongs to a former picture goes first, as it can be made anew of whichever picture stays.
  for (const wchar_t* extension : {L".limg", L".ximg"}) _wremove(PathOf(name, extension));
  if (!Image2XMLFile(name, &image) || !WriteIdentity(name)) {
    RemoveUnlisted(name);
    if (Exists(name)) Complete(name);
    return 61800_text;
  }
  changed_ = true;
  List(category, name);
  Save();  // a failure shows when the window closes; until then nothing is lost
  return 0;
}

CxImage QDImageLibrary::ReadImage(const QDWString& name) { return ReadPictureText(name, L".img"); }

CBitmap QDImageLibrary::ReadThumbnail(const QDWString& name) {
  CxImage image = ReadPictureText(name, L".limg");
  if (!image.IsValid()) return {};
  const int longest = std::max({image.GetWidth(), image.GetHeight(), kThumbnailSide});
  image.Resample(image.GetWidth() * kThumbnailSide / longest,
                 image.GetHeight() * kThumbnailSide / longest, CxImage::kBilinear);
  image.Expand(kThumbnailSide, kThumbnailSide, kMagenta);
  return image.MakeBitmap();
}
