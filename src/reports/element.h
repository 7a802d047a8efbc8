#pragma once

#include <memory>
#include <string>

#include "reports/element_fields.h"

class CWnd;
class ElementCheck;
class ElementValues;
class TextStyles;

// A rectangle on a page, in millimetres from its top left corner.
struct PageBox {
  double Right() const { return x + width; }
  double Bottom() const { return y + height; }
  bool operator==(const PageBox&) const = default;

  double x = 0, y = 0, width = 0, height = 0;
};

enum Alignment {
  kAlignLeft = 1,
  kAlignRight = 2,
  kAlignTop = 4,
  kAlignBottom = 8,
  kAlignCenter = 16
};

// Where a text or a picture lies in its box.
struct Alignments {
  void Exchange(ElementFields& fields, const wchar_t* horizontal_path,
                const wchar_t* vertical_path);
  int horizontal = kAlignCenter;
  int vertical = kAlignCenter;
};

// Something that lies on a page of a report or a screen. A kind of element derives through
// ElementOf, lists its fields in Exchange, and overrides what else it has to say.
class QDCardControl {
 public:
  static constexpr int kNoBackground = -1;

  QDCardControl() = default;
  QDCardControl(const QDCardControl&) = default;
  QDCardControl& operator=(const QDCardControl&) = default;
  virtual ~QDCardControl() = default;

  // Of its XML node; it tells the kinds apart, a date from a label too.
  virtual const wchar_t* Tag() const = 0;
  bool Is(std::wstring_view tag) const { return tag == Tag(); }
  virtual std::unique_ptr<QDCardControl> Clone() const = 0;

  virtual void InitializeId();
  void SetParent(CWnd* window) { parent = window; }
  virtual void SetFlags(int kinds_of_variables) { flags = kinds_of_variables; }

  // None touches a file.
  void Load(const XmlNode& node);
  void Save(XmlNode& node, ElementFields::Purpose purpose = ElementFields::kForFile) const;
  // Load and save one field, by its path, or one list.
  void LoadField(const XmlNode& node, const wchar_t* path);
  void SaveField(XmlNode& node, const wchar_t* path) const;
  virtual void Exchange(ElementFields& fields);

  // Takes the font of its text style, as that is now.
  virtual void ApplyStyle(TextStyles&) {}
  // Gets what it needs to be drawn.
  virtual void LoadPictures() {}
  // Shows no date of a report's period any more, as only reports have one.
  virtual void ForgetPeriod() {}
  // Adds its formulas and conditions, so that their variables are loaded.
  virtual void CollectFormulas(std::vector<QDWString>&) const {}
  // Appends what viewers get of it with each state; nothing when it never changes.
  virtual void AppendValue(std::string&, ElementValues&) const {}
  // Warns of what is wrong with it.
  virtual void Check(ElementCheck&) const {}

  QDWString id;
  PageBox box{0, 0, 10, 10};
  uint32_t color = 0;  // 0xBBGGRR
  Alignments align;
  QDWString field;  // the id of the database field that it shows, or none
  int flags = 32;   // QDDriverFlags: its formulas' variables must have one
  int background = kNoBackground;
  CWnd* parent = nullptr;
};

// The base of the kind `Self`, which has a constant kTag.
template <typename Self, typename Base = QDCardControl>
class ElementOf : public Base {
 public:
  const wchar_t* Tag() const override { return Self::kTag; }
  std::unique_ptr<QDCardControl> Clone() const override {
    return std::make_unique<Self>(static_cast<const Self&>(*this));
  }
};

// A row of a table of kinds.
struct ElementKind {
  const wchar_t* tag;
  std::unique_ptr<QDCardControl> (*make)();
};
template <typename Kind>
constexpr ElementKind kKindOf{
    Kind::kTag, []() -> std::unique_ptr<QDCardControl> { return std::make_unique<Kind>(); }};

// A new element of that tag, without an id; null when the table has no such kind.
std::unique_ptr<QDCardControl> MakeElement(std::span<const ElementKind> kinds,
                                           std::wstring_view tag);
