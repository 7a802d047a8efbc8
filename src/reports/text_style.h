#pragma once

#include <map>
#include <optional>

#include "reports/element_fields.h"

// How a text is written.
struct TextFont {
  enum Style { kBold = 1, kItalic = 2 };
  static constexpr double kLargest = 999;

  // The child "font", which also holds the text's colour.
  void Exchange(ElementFields& fields, uint32_t& color);
  bool operator==(const TextFont&) const = default;

  QDWString name = L"Arial";
  int style = 0;
  double size = 10;        // points
  double orientation = 0;  // degrees, to the left
};

// A font and a colour under a name, which elements of all reports and screens may follow. Each is a
// file of the configuration folder, "<id>.<name>.XSTY"; elements keep the id.
struct TextStyle {
  // Nothing when there is no such file, or it cannot be read or has no font.
  static std::optional<TextStyle> Load(const QDWString& name);
  // Into a document with its file's name: that of the style of this name, or a new one.
  void Write(XmlDocument& document) const;
  static bool Remove(const QDWString& name);
  static std::vector<QDWString> Names();  // sorted

  QDWString name;
  TextFont font = {};
  uint32_t color = 0;
};

// Which style an element follows. The id of one whose file is missing stays.
struct StyleReference {
  QDWString Name() const;  // empty without a style, or its file
  void SetName(const QDWString& name);
  QDWString id;
};

// The styles by their ids, each read once.
class TextStyles {
 public:
  const TextStyle* Find(const QDWString& id);  // null when it cannot be had
  // Gives what follows a style the font of it. One that was deleted gives its last font, and ends
  // the reference: an open document, its undo list and the clipboard may still have that.
  void Apply(StyleReference& style, TextFont& font, uint32_t& color);

 private:
  std::map<QDWString, std::optional<TextStyle>> read_;
};
