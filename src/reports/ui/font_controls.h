#pragma once

#include "platform/ui/font_families.h"
#include "reports/text_style.h"
#include "reports/ui/property_page.h"

// The controls with which a window edits a font and its colour: family, bold, italic, size, colour
// and orientation.
class FontControls {
 public:
  enum { kFamilyLabel = 1352, kBold = 1354, kItalic = 1355, kSizeLabel = 1356, kSize = 1357 };
  enum { kColorLabel = 1360, kColor = 1361, kOrientationLabel = 1364, kOrientation = 1365 };
  struct Event {
    ui::Event event;
    int id;
  };

  // `family` is the id of that list. The fonts outlive the controls.
  FontControls(CDialog& window, int family, const std::vector<ui::FontFamily>& fonts)
      : window_(window), family_(family), fonts_(fonts) {}
  static PageControls Controls(int family);
  ui::Cell Rows() const;

  // A family that is not installed shows as it is.
  void Show(const TextFont& font, uint32_t color);
  // What the window hands to Edit.
  std::vector<Event> Events() const;
  // Takes what the user has done with one control; false when nothing has changed.
  bool Edit(Event done, TextFont& font, uint32_t& color);

 private:
  void FillLists();
  int Faces() const;  // of the chosen family
  void ShowFaces(int style);
  double Number(Event done) const;
  void ShowNumber(int id, double number);

  CDialog& window_;
  const int family_;
  const std::vector<ui::FontFamily>& fonts_;
};

// The list of text styles of a page, and its button that makes a new one.
class StyleControls {
 public:
  // The label has the id before the list's, the button the one after it.
  StyleControls(CDialog& page, int list, int no_style_text)
      : page_(page), list_(list), no_style_text_(no_style_text) {}
  static PageControls Controls(int list);
  ui::Cell Rows() const { return ui::LabelAbove(list_ - 1, list_, Button()); }
  int List() const { return list_; }
  int Button() const { return list_ + 1; }

  void Show(const StyleReference& style);
  void ShowNone();
  QDWString Chosen() const;  // empty: none
  // Lets the user make a style of that font, and chooses it; false when he cancels.
  bool AddStyle(const TextFont& font, uint32_t color);

 private:
  void ShowName(const QDWString& name);

  CDialog& page_;
  const int list_;
  const int no_style_text_;
  QDWString last_new_name_;
};
