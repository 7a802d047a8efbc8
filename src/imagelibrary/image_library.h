#pragma once

#include <vector>

#include "imagesupport/image.h"
#include "tools/xml/xml_document.h"

// The pictures that screens and reports show. In the images folder each has three files: "Pump.img"
// (the picture as Base64), "Pump.limg" (its thumbnail) and "Pump.ximg" (its identity). The tree of
// categories that list them is "images.xcfg":
//
//   root, node   name (not of the root), images: image..., nodes: node...
//
// A category is its element. Pictures' files change at once, the tree with Save. Like files, names
// of pictures are the same in any spelling of case.
class QDImageLibrary {
 public:
  // Without a tree that can be read, a new one is made and saved; a damaged one is put aside first.
  // Pictures that no category lists are in its root.
  QDImageLibrary();

  // True when the tree is on the disk as it is now.
  bool Save();
  bool HasChanged() const { return changed_; }  // anything, since it was opened

  XmlNode& Root() { return *tree_.Root(); }
  static std::vector<XmlNode*> SubCategories(XmlNode& category);
  static XmlNode* SubCategory(XmlNode& category, const QDWString& name);
  // Under the name, or under the first free one with a number behind it.
  XmlNode& AddCategory(XmlNode& parent, const QDWString& name);
  XmlNode& CopyCategory(const XmlNode& source, XmlNode& parent);
  void RenameCategory(XmlNode& category, const QDWString& name);
  // Pictures that no category lists any more lose their files.
  void RemoveCategory(XmlNode& parent, XmlNode& category);

  // Those whose files are there, sorted.
  static std::vector<QDWString> Images(const XmlNode& category);
  static bool Lists(const XmlNode& category, const QDWString& name);
  void List(XmlNode& category, const QDWString& name);
  // It loses its files when no other category lists it.
  void Unlist(XmlNode& category, const QDWString& name);

  static bool Exists(const QDWString& name);
  // Takes a file as the picture of that name, in place of one that is there. Answers the text that
  // says why it could not, and nothing has changed then; else 0.
  int Import(const wchar_t* path, const QDWString& name, XmlNode& category);
  // Not valid when the file is missing or damaged.
  static CxImage ReadImage(const QDWString& name);
  // In the middle of a transparent square of kThumbnailSide; no picture in that case.
  static CBitmap ReadThumbnail(const QDWString& name);
  static constexpr int kThumbnailSide = 64;

 private:
  void ListTheRest();
  void Change();
  void RemoveUnlisted(const QDWString& name);

  XmlDocument tree_;
  bool changed_ = false;
  bool may_save_ = true;  // not over a damaged file
};
