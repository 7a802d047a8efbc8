#pragma once

#include "plugins/common/documents_user_variables.h"
#include "usrsupport/form_dialog.h"

// A dialog with a line for each of any number of variables, on pages behind tabs. It has controls
// for one page only, which show the rows of whichever is chosen: thousands of variables cost it
// little more than ten. What the user enters is kept by row.
class PagedDialog : public FormDialog {
 public:
  // Brings a variable's line to the front. Gives the id of the line's first control, which the
  // others follow; 0 when the variable is not listed.
  int ShowLineOf(const wchar_t* code);
  // The id of the tabs of a list's pages; 0 when it has one page.
  int PageTabsOf(size_t list) const { return lists_.at(list).tabs; }

  LRESULT OnNotify(const ui::Notice& notice) override;

 protected:
  struct Line {
    ui::Cell layout;
    int first_id, controls;
  };

  using FormDialog::FormDialog;

  // The next `count` of the rows, on a page of the dialog; `width` is what a line needs.
  void AddList(const Tab& tab, size_t count, size_t rows_per_page, int width);
  // In place of Finish.
  void FinishLists(const Words& note = {});

  // These add controls.
  virtual Line AddLine() = 0;
  virtual ui::Cell AddHead() { return ui::Column{}; }
  virtual ui::Cell AddFoot() { return ui::Column{}; }
  // From a row to the controls of a line, and back.
  virtual void ShowRow(size_t row, int first_id) = 0;
  virtual void KeepRow(size_t /*row*/, int /*first_id*/) {}

  // KeepRow for all that have a line now.
  void KeepRows();
  // The row that this control shows now, and the first id of its line.
  std::optional<std::pair<size_t, int>> RowAt(int id) const;
  // "Title (kW)", and the pixels of the widest of them.
  QDWString LabelOf(size_t row) const;
  int LabelWidth() const;

  VariableList rows_;  // of all lists; set before the first AddList

 private:
  struct List {
    size_t first, count, rows_per_page;
    size_t page = 0;
    int tabs = 0;
    std::vector<Line> lines = {};

    size_t FirstShown() const { return first + page * rows_per_page; }
    size_t Shown() const { return std::min(rows_per_page, first + count - FirstShown()); }
  };

  void EndPagedList(const List& list, const ui::Arrangement& content, int width);
  void TurnTo(List& list, size_t page);
  void ShowLines(const List& list);

  std::vector<List> lists_;
};
