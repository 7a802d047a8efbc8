#pragma once

#include <vector>

#include "platform/ui/item_controls.h"
#include "tools/xml/xml_document.h"

// A list whose rows stand for elements of a document, and which sorts them without regard to case.
class ElementList : public CListCtrl {
 public:
  enum Order {
    kAscending,  // by the first column, always
    kByHeader,   // by the column whose title was clicked, and backwards after a second click
    kNumbered,   // the same, but the first column shows each row's number
  };
  struct Row {
    XmlNode* element;              // may be null
    std::vector<QDWString> cells;  // without the number
    int image = 0;
    int number = 0;  // of a numbered list
  };
  using Rows = std::vector<Row>;

  // `picture` is the strip of the rows' images. `shares` are the percents of the width that the
  // first columns take; 0 leaves one as it is.
  explicit ElementList(Order order, int picture = 0, std::vector<int> shares = {});

  // In place of the present rows. None is selected; the window is told so, by ui::Event::kItem.
  void Show(Rows rows);
  const Rows& ShownRows() const { return rows_; }
  std::vector<QDWString> Names() const;  // the first column
  std::vector<XmlNode*> SelectedElements() const;
  // Null unless exactly one is selected.
  const Row* OnlySelected() const;
  // Both bring it into sight.
  void SelectRow(int row);
  void SelectElement(const XmlNode* element);

  void OnCreate() override;
  void OnSize(int width, int height) override;
  bool OnReflect(const ui::Notice& notice, LRESULT& answer) override;

 private:
  int Compare(const Row& a, const Row& b, int column) const;
  void SortAndFill();

  const Order order_;
  const int picture_;
  const std::vector<int> shares_;
  Rows rows_;  // as they are shown
  int sort_column_ = 0;
  bool descending_ = false;
};
