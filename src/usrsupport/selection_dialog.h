#pragma once

#include "usrsupport/plugin.h"
#include "usrsupport/selection_grid.h"

// A variable and what its box or radio button says.
struct VariableChoice {
  QDWString code;
  Words caption;
};
// DO1 and so on.
std::vector<VariableChoice> DigitalOutputs(int count);

// Lets the user tick variables of one driver, on the pages that its model adds. Those that the
// caller had chosen before show ticked and grey; OK makes the caller's list the new ones, in the
// order in which their boxes were added.
class SelectionDialog : public FormDialog {
 public:
  explicit SelectionDialog(const SelectionCall& call);

  bool OnInitDialog() override;
  void OnOK() override;
  bool OnCommand(int id) override;

  // The id of a variable's box; 0 when it has none.
  int BoxOf(const wchar_t* code) const;
  // The id of the first button that ticks these boxes and no others; 0 when there is none.
  int ButtonOf(const std::vector<QDWString>& codes) const;

 protected:
  virtual void AddPages() = 0;
  // Whether the driver has it, and it serves one of the uses asked for.
  virtual bool IsOffered(const wchar_t* code) const;
  // What explains the marks of the labels, below the pages.
  virtual Words Note() const;
  // The codes that OK returns.
  virtual std::vector<QDWString> SelectVariables() const;

  bool Asks(uint32_t kinds) const { return (call_.mask & kinds) != 0; }
  // Grids side by side. What is not offered has no box, and a line without boxes is grey.
  void AddGrids(const Tab& tab, const std::vector<Grid>& grids);
  // Bands of such grids below one another; a narrower one stands in the middle. Without any grid
  // there is no page.
  void AddGridBands(const Tab& tab, const std::vector<std::vector<Grid>>& bands);
  // Captioned boxes in a frame, column after column. What is not offered is grey.
  void AddChecks(const Tab& tab, const Words& title, const std::vector<VariableChoice>& choices,
                 int columns = 1);

  // For pages of a model's own, between BeginPage and EndPage. Each gives its control's id.
  int AddBox(const wchar_t* code, const Words& caption = {});
  // Ticks the free ones of these boxes, or clears them when they all are. It is grey without any.
  int AddButton(const Words& caption, std::vector<int> boxes);

  const SelectionCall call_;
  // Boxes added while this is set show earlier choices ticked but free, and return them again.
  bool returns_earlier_ = false;

 private:
  class GridBuilder;
  struct Button {
    std::vector<int> boxes;
    bool shows_state;
  };

  CButton& Check(int id) const { return static_cast<CButton&>(Added(id)); }
  bool IsChosen(int box) const { return Check(box).IsWindowEnabled() && Check(box).GetCheck(); }
  bool CanSelect(int more);
  void Toggle(const Button& button);
  void ShowStates();

  std::map<int, QDWString> boxes_;  // codes by id, which is their order
  std::map<int, Button> buttons_;
};
