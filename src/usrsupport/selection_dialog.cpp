#include "usrsupport/selection_dialog.h"

#include "core/ui/select_hour_type.h"
#include "driversupport/variable_names.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

constexpr int kTick = 112, kEmptySquare = 113;

// Pixels of a grid.
constexpr int kLineHeight = 21, kBetween = 3, kLine = kLineHeight + kBetween;
constexpr int kMarkWidth = 16;
constexpr int kNarrowestColumn = 34;
constexpr int kButtonMargins = 20;
constexpr int kMostStretched = 140;  // percent

}  // namespace

std::vector<VariableChoice> DigitalOutputs(int count) {
  std::vector<VariableChoice> outputs;
  for (int n = 1; n <= count; ++n) outputs.push_back({QDFormat(L"DO%d", n), {573_text, n}});
  return outputs;
}

// Makes the controls of grids side by side, and notes where each lies when the page is no wider
// than it has to be. A wider page stretches them a little.
class SelectionDialog::GridBuilder {
 public:
  GridBuilder(SelectionDialog& dialog, const std::vector<Grid>& grids)
      : dialog_(dialog), count_(static_cast<int>(grids.size())) {
    const auto any = [&](auto has) {
      const auto in_grid = [&](const Grid& grid) { return std::ranges::any_of(grid.blocks, has); };
      return std::ranges::any_of(grids, in_grid) ? 1 : 0;
    };
    const int heads = any([](auto& block) { return block.all_button; }) +
                      any([](auto& block) { return !block.heads.empty(); });
    const int framed = any([](auto& block) { return !block.title.IsEmpty(); });
    heads_top_ = framed * (QDLayout::charHeight + QDLayout::smallGap.cy);
    lines_top_ = heads_top_ + heads * kLine;
    for (const Grid& grid : grids) {
      const int lines = static_cast<int>(grid.lines.size());
      height_ = std::max(height_, lines_top_ + lines * kLine + framed * kBetween * 2);
      AddGrid(grid);
    }
  }

  int Count() const { return count_; }
  int Width() const { return width_; }
  int Height() const { return height_; }

  void MoveControls(const RECT& room) const {
    const auto x = [&](int at) { return room.left + at * room.Width() / width_; };
    for (const Place& one : places_) {
      RECT rect{x(one.rect.left), room.top + one.rect.top, x(one.rect.right),
                room.top + (one.is_frame ? height_ : one.rect.bottom)};
      if (one.width) rect.left += (rect.Width() - one.width) / 2;
      if (one.width) rect.right = rect.left + one.width;
      one.control->MoveWindow(rect);
    }
  }

 private:
  struct Place {
    CWnd* control;
    RECT rect;
    int width;              // in the middle of its room; 0: all of it
    bool is_frame = false;  // as high as the highest grid
  };
  using Boxes = std::vector<std::vector<int>>;  // ids by line and column; 0 for none

  static size_t ColumnsOf(const GridBlock& block) {
    return std::max<size_t>(block.heads.size(), 1);
  }

  static std::vector<int> Among(std::span<const std::vector<int>> lines, size_t first,
                                size_t count) {
    std::vector<int> ids;
    for (const std::vector<int>& line : lines) {
      for (size_t i = first; i < first + count && i < line.size(); ++i) {
        if (line[i]) ids.push_back(line[i]);
      }
    }
    return ids;
  }

  void Put(int id, int left, int top, int width, int own_width = 0) {
    places_.push_back(
        {&dialog_.Added(id), {left, top, left + width, top + kLineHeight}, own_width});
  }

  void AddGrid(const Grid& grid) {
    if (width_ > 0) width_ += QDLayout::smallGap.cx;
    const Boxes boxes = AddBoxes(grid);
    AddLabels(grid, boxes);
    size_t first = 0;
    for (const GridBlock& block : grid.blocks) {
      AddBlock(block, boxes, first);
      first += ColumnsOf(block);
    }
  }

  Boxes AddBoxes(const Grid& grid) {
    Boxes boxes;
    for (const GridLine& line : grid.lines) {
      std::vector<int>& ids = boxes.emplace_back();
      for (const QDWString& code : line.codes) {
        ids.push_back(dialog_.IsOffered(code) ? dialog_.AddBox(code) : 0);
      }
    }
    return boxes;
  }

  void AddLabels(const Grid& grid, const Boxes& boxes) {
    std::vector<Words> labels;
    int width = 0;
    for (const GridLine& line : grid.lines) {
      labels.push_back(line.label);
      if (line.tariffs && dialog_.Asks(kFlagDiscriminable)) labels.back().text += L" *";
      width = std::max(width, labels.back().Width() + kButtonMargins);
    }
    for (size_t i = 0; i < labels.size(); ++i) {
      const int id = dialog_.AddButton(labels[i], Among({&boxes[i], 1}, 0, boxes[i].size()));
      Put(id, width_, lines_top_ + i * kLine, width);
    }
    width_ += width;
  }

  void AddBlock(const GridBlock& block, const Boxes& boxes, size_t first) {
    const int margin = QDLayout::smallGap.cx;
    const int columns = ColumnsOf(block);
    const int row_button = block.row_button ? kLine : 0;
    int column = std::max({kNarrowestColumn, (block.title.Width() + kButtonMargins) / columns,
                           (Words(183_text).Width() + kButtonMargins) / columns});
    for (const Words& head : block.heads) column = std::max(column, head.Width() + kButtonMargins);
    const int frame_left = width_ + margin;
    const int left = frame_left + margin + row_button;
    width_ = left + columns * column + margin - kBetween;

    const std::vector<int> all = Among(boxes, first, columns);
    if (!block.title.IsEmpty()) {
      const int frame = dialog_.Add(kGroupBox, block.title, {.disabled = all.empty()});
      places_.push_back({&dialog_.Added(frame), {frame_left, 0, width_, 0}, 0, true});
    }
    if (block.all_button) {
      Put(dialog_.AddButton(183_text, all), left, heads_top_, columns * column - kBetween);
    }
    for (size_t i = 0; i < block.heads.size(); ++i) {
      Put(dialog_.AddButton(block.heads[i], Among(boxes, first + i, 1)), left + i * column,
          lines_top_ - kLine, column - kBetween);
    }
    for (size_t line = 0; line < boxes.size(); ++line) {
      const int top = lines_top_ + line * kLine;
      AddRowButton(Among({&boxes[line], 1}, first, block.row_button), left - row_button, top);
      for (int i = 0; i < columns; ++i) {
        for (const int box : Among({&boxes[line], 1}, first + i, 1)) {
          Put(box, left + i * column, top, column - kBetween, kMarkWidth);
        }
      }
    }
  }

  void AddRowButton(std::vector<int> boxes, int left, int top) {
    if (boxes.empty()) return;
    const int id = dialog_.Add(kImageButton);
    dialog_.buttons_[id] = {std::move(boxes), true};
    Put(id, left, top, kLineHeight, kLineHeight);
  }

  SelectionDialog& dialog_;
  const int count_;  // of grids
  std::vector<Place> places_;
  int width_ = 0, height_ = 0;
  int heads_top_ = 0, lines_top_ = 0;
};

SelectionDialog::SelectionDialog(const SelectionCall& call)
    : FormDialog(call.parent), call_(call) {}

bool SelectionDialog::OnInitDialog() {
  SetWindowText(QDFormat(L"%s - %s", Words(196_text).text.Text(), call_.driver.Name()));
  AddPages();
  ShowStates();
  Finish(Note());
  return true;
}

Words SelectionDialog::Note() const {
  return Asks(kFlagDiscriminable) ? Words(32400_text) : Words();
}

bool SelectionDialog::IsOffered(const wchar_t* code) const {
  const std::optional<FoundVariable> variable = FindVariable(call_.driver, code);
  return variable && ServesOneOf(call_.mask, variable->info.flags);
}

void SelectionDialog::AddGrids(const Tab& tab, const std::vector<Grid>& grids) {
  AddGridBands(tab, {grids});
}

void SelectionDialog::AddGridBands(const Tab& tab, const std::vector<std::vector<Grid>>& bands) {
  if (std::ranges::all_of(bands, &std::vector<Grid>::empty)) return;
  BeginPage(tab);
  std::vector<GridBuilder> built;
  int most = 0, width = 0, height = 0;
  for (const std::vector<Grid>& grids : bands) {
    if (grids.empty()) continue;
    const GridBuilder& band = built.emplace_back(*this, grids);
    most = std::max(most, band.Count());
    width = std::max(width, band.Width());
    height += (height > 0 ? QDLayout::smallGap.cy : 0) + band.Height();
  }
  const auto place = [built, most, width](RECT room) {
    room.Inflate(-std::max(room.Width() - width * kMostStretched / 100, 0) / 2, 0);
    for (const GridBuilder& band : built) {
      // One grid below two is about as wide as one of them.
      const int its_width = std::max(room.Width() * band.Count() / most, band.Width());
      RECT its_room = room;
      its_room.Inflate(-std::max(room.Width() - its_width, 0) / 2, 0);
      band.MoveControls(its_room);
      room.top += band.Height() + QDLayout::smallGap.cy;
    }
  };
  EndPage({height, place}, width);
}

void SelectionDialog::AddChecks(const Tab& tab, const Words& title,
                                const std::vector<VariableChoice>& choices, int columns) {
  const size_t lines = (choices.size() + columns - 1) / columns;
  BeginPage(tab);
  const int frame = Add(kGroupBox, title);
  std::vector<std::vector<Cell>> cells(columns);
  int widest = 0;
  bool any = false;
  for (size_t i = 0; i < choices.size(); ++i) {
    cells[i / lines].push_back(Put(AddBox(choices[i].code, choices[i].caption)));
    widest = std::max(widest, choices[i].caption.Width() + 2 * kButtonMargins);
    any |= IsOffered(choices[i].code);
  }
  Added(frame).EnableWindow(any);
  std::vector<Cell> row;
  for (std::vector<Cell>& column : cells) row.push_back(Column(std::move(column)));
  const Group box{Box(frame, {Row(std::move(row))}),
                  std::max(columns * widest, title.Width()) + kButtonMargins};
  EndPage(InLines({{L"box", box}}, columns == 1 && !tab.caption.IsEmpty() ? L"box=50" : L"box"));
}

int SelectionDialog::AddBox(const wchar_t* code, const Words& caption) {
  const QDWString name = JoinDriverVariable(call_.driver.Name(), code);
  const bool earlier = std::ranges::count(call_.selection, name) > 0;
  const bool free = IsOffered(code) && (!earlier || returns_earlier_);
  const int id = Add(kCheckBox, caption, {.disabled = !free});
  Check(id).SetCheck(earlier);
  boxes_[id] = code;
  return id;
}

int SelectionDialog::AddButton(const Words& caption, std::vector<int> boxes) {
  const int id = Add(kPushButton, caption, {.disabled = boxes.empty()});
  buttons_[id] = {std::move(boxes), false};
  return id;
}

int SelectionDialog::BoxOf(const wchar_t* code) const {
  for (const auto& [id, its_code] : boxes_) {
    if (its_code == code) return id;
  }
  return 0;
}

int SelectionDialog::ButtonOf(const std::vector<QDWString>& codes) const {
  std::vector<int> boxes;
  for (const QDWString& code : codes) boxes.push_back(BoxOf(code));
  for (const auto& [id, button] : buttons_) {
    if (std::ranges::is_permutation(button.boxes, boxes)) return id;
  }
  return 0;
}

bool SelectionDialog::OnCommand(int id) {
  if (boxes_.contains(id)) {
    if (Check(id).GetCheck() && !CanSelect(0)) Check(id).SetCheck(false);
  } else if (buttons_.contains(id)) {
    Toggle(buttons_.at(id));
  } else {
    return FormDialog::OnCommand(id);
  }
  ShowStates();
  return true;
}

// Tells the user when not.
bool SelectionDialog::CanSelect(int more) {
  const auto chosen =
      std::ranges::count_if(boxes_, [this](auto& box) { return IsChosen(box.first); });
  if (call_.maximum == 0 || chosen + more <= call_.maximum) return true;
  ShowVariableLimit(this, call_.maximum);
  return false;
}

void SelectionDialog::Toggle(const Button& button) {
  std::vector<int> free = button.boxes;
  std::erase_if(free, [this](int box) { return !Check(box).IsWindowEnabled(); });
  const auto clear = std::ranges::count_if(free, [this](int box) { return !IsChosen(box); });
  if (clear > 0 && !CanSelect(static_cast<int>(clear))) return;
  for (const int box : free) Check(box).SetCheck(clear > 0);
}

void SelectionDialog::ShowStates() {
  for (const auto& [id, button] : buttons_) {
    if (!button.shows_state) continue;
    const bool full =
        std::ranges::any_of(button.boxes, [this](int box) { return IsChosen(box); }) &&
        std::ranges::all_of(button.boxes, [this](int box) {
          return IsChosen(box) || !Check(box).IsWindowEnabled();
        });
    static_cast<CImageButton&>(Added(id)).SetImage(full ? kTick : kEmptySquare, kMagenta, false);
  }
}

std::vector<QDWString> SelectionDialog::SelectVariables() const {
  std::vector<QDWString> codes;
  for (const auto& [id, code] : boxes_) {
    if (IsChosen(id)) codes.push_back(code);
  }
  return codes;
}

void SelectionDialog::OnOK() {
  if (!CanSelect(0)) return;
  call_.selection.clear();
  for (const QDWString& code : SelectVariables()) AppendVariable(call_, code);
  EndDialog(IDOK);
}
