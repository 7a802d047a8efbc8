#pragma once

#include <cstddef>
#include <memory>

#include "platform/ui/types.h"

class CWnd;

// Dialogs as tables. A dialog is a constant beside its class:
//
//   constexpr ui::Control kControls[] = {
//       // id(s)         kind          text          traits
//       {5581,           kLabel,       Text(355)},
//       {5580,           kEdit,        {},           {.limit = 64}},
//       {Run(5709, 14),  kCheckBox,    Numbered(1)},       // "1" to "14"
//       {IDOK,           kImageButton, Text(311),    {.image = 73, .isDefault = true}},
//       {IDCANCEL,       kImageButton, Text(312),    {.image = 72}},
//   };
//   constexpr ui::Template kNameDialog{{186, 68}, ui::kFixedFrame, kControls};
//
// The order is the tab order. Where the controls lie is the layout's business; sizes are dialog
// units, of which four are 6 pixels across and eight 13 pixels down.
namespace ui {

// One id, or several in a row.
struct Ids {
  int first = 0;
  int count = 1;
  constexpr Ids(int id) : first(id) {}
  constexpr Ids(int from, int n) : first(from), count(n) {}
  constexpr bool Has(int id) const { return id >= first && id < first + count; }
};
constexpr Ids Run(int first, int count) { return {first, count}; }
constexpr Ids FromTo(int first, int last) { return {first, last - first + 1}; }

// What a control or a window says: a text of the language tables, a literal, a number that counts
// up with the ids of a run, or nothing.
struct Caption {
  enum Kind : uint8_t { kNone, kTextId, kLiteral, kNumbered } kind = kNone;
  int number = 0;
  const wchar_t* literal = nullptr;
  constexpr Caption() = default;
  constexpr Caption(Kind k, int n, const wchar_t* text) : kind(k), number(n), literal(text) {}
  constexpr Caption(const wchar_t* text) : kind(kLiteral), literal(text) {}
};
constexpr Caption Text(int id) { return {Caption::kTextId, id, nullptr}; }
constexpr Caption Numbered(int first) { return {Caption::kNumbered, first, nullptr}; }

// A column of a list: its title, and its width in pixels (0 shares out what is left).
struct ListColumn {
  Caption title;
  int width = 0;
  bool right = false;
};

// What a control can be told at its creation. Each kind reads the traits that mean something to it.
struct Traits {
  // Texts
  int limit = 0;        // most characters the user may enter; 0 is no limit
  bool digits = false;  // for whole numbers: OK asks about a sign between thousands
  bool number = false;  // with decimals: OK asks about a sign that the user may mean otherwise
  bool password = false;
  bool readOnly = false;
  // Buttons
  int image = 0;           // picture number
  bool isDefault = false;  // Enter presses it when no other button has the focus
  bool group = false;      // the first radio button of a group
  // Lists and combo boxes
  bool sorted = false;
  bool multiple = false;  // several rows can be selected
  bool noHeader = false;
  bool editLabels = false;
  const ListColumn* columns = nullptr;
  int columnCount = 0;
  // Any control
  bool hidden = false;
  bool disabled = false;
  bool right = false;  // text aligned to the right
  bool centred = false;
  RECT rect = {};  // place in dialog units, for the few dialogs without a layout
};

// What a control is: the class that it gets, and for classes with several looks which one.
struct Kind {
  std::unique_ptr<CWnd> (*make)();
  int look = 0;
};
template <class T>
std::unique_ptr<CWnd> Make() {
  return std::make_unique<T>();
}

struct Control {
  Ids ids;
  Kind kind;
  Caption text = {};
  Traits traits = {};
};

enum Frame {
  kFixedFrame,     // title and close box
  kSizingFrame,    // the user changes its size
  kMaximiseFrame,  // the same, with a box to maximise
  kNoCaption,      // an edge only
  kChildPage,      // lies inside another window
};

struct Template {
  SIZE size;  // dialog units; the width counts, the height follows the layout
  Frame frame;
  const Control* controls;
  size_t count;
  Caption title;

  template <size_t N>
  constexpr Template(SIZE s, Frame f, const Control (&table)[N], Caption caption = {})
      : size(s), frame(f), controls(table), count(N), title(caption) {}
  constexpr Template(SIZE s, Frame f, Caption caption = {})
      : size(s), frame(f), controls(nullptr), count(0), title(caption) {}
};

// Dialog units to pixels.
constexpr SIZE Pixels(SIZE units) { return {units.cx * 6 / 4, units.cy * 13 / 8}; }

}  // namespace ui
