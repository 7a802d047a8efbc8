#include "plugins/parking/ilvane_cfg.h"

#include "carpark/transfer_dialog.h"
#include "tools/format.h"

using namespace ui;

namespace {

using Dialog = QDDeviceCfgIlvane;

// The symbols: lines on a grid of 20 by 20 pixels, each without its last point

constexpr int kSide = 20;
struct Stroke {
  int x1, y1, x2, y2;
};
constexpr Stroke kCorners[] = {{0, 0, 7, 0},   {13, 0, 20, 0},   {0, 19, 7, 19}, {13, 19, 20, 19},
                               {0, 0, 0, 7},   {0, 13, 0, 20},   {19, 0, 19, 7}, {19, 13, 19, 20},
                               {1, 1, 7, 1},   {13, 1, 19, 1},   {1, 2, 1, 7},   {18, 2, 18, 7},
                               {1, 13, 1, 18}, {18, 13, 18, 18}, {1, 18, 7, 18}, {13, 18, 19, 18}};
constexpr Stroke kCross[] = {{0, 0, 20, 20}, {0, 19, 20, -1}, {1, 0, 20, 19}, {0, 18, 19, -1}};
constexpr Stroke kUp[] = {
    {7, 1, 13, 1}, {5, 2, 8, 2}, {12, 2, 15, 2}, {9, 0, 9, 20}, {10, 0, 10, 20}};
constexpr Stroke kRight[] = {
    {0, 9, 20, 9}, {0, 10, 20, 10}, {17, 5, 17, 8}, {18, 7, 18, 13}, {17, 12, 17, 15}};
constexpr Stroke kDown[] = {
    {5, 17, 8, 17}, {12, 17, 15, 17}, {7, 18, 13, 18}, {9, 0, 9, 20}, {10, 0, 10, 20}};
constexpr Stroke kLeft[] = {
    {0, 9, 20, 9}, {0, 10, 20, 10}, {2, 5, 2, 8}, {1, 7, 1, 13}, {2, 12, 2, 15}};
constexpr Stroke kRightBranch[] = {
    {12, 9, 20, 9}, {12, 10, 20, 10}, {18, 7, 18, 13}, {17, 5, 17, 8}, {17, 12, 17, 15}};
constexpr Stroke kLeftBranch[] = {
    {0, 9, 8, 9}, {0, 10, 8, 10}, {1, 7, 1, 13}, {2, 5, 2, 8}, {2, 12, 2, 15}};

constexpr struct Glyph {
  std::span<const Stroke> shape;
  std::span<const Stroke> branch = {};
  int branch_lower = 0;  // pixels
} kGlyphs[] = {
    {kCorners},
    {kCross},
    {kUp},
    {kRight},
    {kDown},
    {kLeft},
    {kUp, kRightBranch, 2},
    {kUp, kLeftBranch, 2},
    {kDown, kRightBranch},
    {kDown, kLeftBranch},
};
constexpr int kSymbols = std::size(kGlyphs);
constexpr int kCrossSymbol = 1;
constexpr int kZeroSymbols = 2;  // the cross, or the counter's own

constexpr struct {
  const wchar_t* stored;
  COLORREF shown;
} kColours[] = {
    {L"00FF00", RGB(0, 255, 0)}, {L"FF0000", RGB(255, 0, 0)}, {L"0000FF", RGB(0, 0, 255)}};
constexpr int kColourCount = std::size(kColours);

// Green for any text that is none of them.
int ColourOf(const QDWString& text) {
  for (int i = 0; i < kColourCount; ++i) {
    if (text == kColours[i].stored) return i;
  }
  return 0;
}

constexpr int kRefreshBox = 8112, kSymbolBox = 8114, kZeroBox = 8115, kCountersBox = 8126;
constexpr int kColourLabel = 8147, kZeroColourLabel = 8148;
constexpr Kind kSymbolImage{&Make<Dialog::QDSymbolImage>, 0};

constexpr Control kOuterControls[] = {
    {kRefreshBox, kGroupBox, Text(34521)},
    {Dialog::kRefresh, kEdit, {}, {.limit = 3, .digits = true}},
    {kCountersBox, kGroupBox, Text(487)},
    {Dialog::kCounterTabs, kTabs},
};
constexpr Control kCounterControls[] = {
    {kSymbolBox, kGroupBox, Text(34712)},
    {Dialog::kSymbol, kRadioButton, {}, {.group = true}},
    {Run(Dialog::kSymbol + 1, kSymbols - 1), kRadioButton},
    {Run(Dialog::kPreview, kSymbols), kSymbolImage},
    {kColourLabel, kLabel, Text(411)},
    {Dialog::kColour, kRadioButton, Text(33975), {.group = true}},
    {Dialog::kColour + 1, kRadioButton, Text(33976)},
    {Dialog::kColour + 2, kRadioButton, Text(33978)},
    {kZeroBox, kGroupBox, Text(34713)},
    {Dialog::kZeroSymbol, kRadioButton, {}, {.group = true}},
    {Dialog::kZeroSymbol + 1, kRadioButton},
    {Run(Dialog::kZeroPreview, kZeroSymbols), kSymbolImage},
    {kZeroColourLabel, kLabel, Text(411)},
    {Dialog::kZeroColour, kRadioButton, Text(33975), {.group = true}},
    {Dialog::kZeroColour + 1, kRadioButton, Text(33976)},
    {Dialog::kZeroColour + 2, kRadioButton, Text(33978)},
};

// Radio buttons below one another, each before its preview.
Cell SymbolColumn(int button, int preview, int count) {
  std::vector<Cell> lines;
  for (int i = 0; i < count; ++i)
    lines.push_back(Row{Sized(20, Put(button + i)), Put(preview + i)});
  return Column(std::move(lines));
}

Cell ColourColumn(int label, int first) {
  return Column{Put(label), kLabelEditGap, Put(first), 0, Put(first + 1), 0, Put(first + 2)};
}

}  // namespace

void Dialog::QDSymbolImage::Show(int symbol, COLORREF colour) {
  symbol_ = symbol;
  colour_ = colour;
  Invalidate();
}

int Dialog::QDSymbolImage::FixedHeight() const { return kSide; }

void Dialog::QDSymbolImage::OnPaint(CDC& dc) {
  dc.FillRect(GetClientRect(), SystemColour(Colour::kFace));
  const Glyph& glyph = kGlyphs[symbol_];
  for (const auto& [strokes, lower] :
       {std::pair(glyph.shape, 0), std::pair(glyph.branch, glyph.branch_lower)}) {
    for (const Stroke& line : strokes) {
      dc.DrawLine({line.x1, line.y1 + lower}, {line.x2, line.y2 + lower}, colour_);
    }
  }
}

Dialog::QDDeviceCfgIlvane(const OptionsCall& call) : DisplaySetup(call, 2205) {
  OnSelect(kCounterTabs, &Dialog::ShowCounter);
  for (const Ids choice : {Run(kSymbol, kSymbols), Run(kColour, kColourCount),
                           Run(kZeroSymbol, kZeroSymbols), Run(kZeroColour, kColourCount)}) {
    OnClick(choice, &Dialog::OnChoice);
  }
}

Dialog::Counters Dialog::CountersAsRead() const {
  Counters counters;
  for (const XmlNode* node : ChildrenAt(&Record(), L"Counters", L"Counter")) {
    const auto number = [node](const wchar_t* key) -> unsigned {
      return ReadInt(node->Value(key));
    };
    if (number(L"Num") >= counters.size() || number(L"Symbol") >= kSymbols ||
        number(L"ZeroSymbol") >= kZeroSymbols) {
      continue;
    }
    counters[number(L"Num")] = {
        static_cast<int>(number(L"Symbol")), ColourOf(node->Value(L"SymbolColor")),
        static_cast<int>(number(L"ZeroSymbol")), ColourOf(node->Value(L"ZeroSymbolColor"))};
  }
  return counters;
}

void Dialog::AddPages() {
  constexpr int kWidth = 460, kTabsAndMargins = 50;  // pixels
  BeginPage({});
  const Cell identity = AddIdentity();
  const Cell brightness = AddBrightness();
  Add(kOuterControls);
  const Cell symbols = AddSymbols();
  SetDlgItemText(kRefresh, Record().Value(L"refresh/value"));
  auto& tabs = Item<CTabCtrl>(kCounterTabs);
  for (int i = 0; i < std::ssize(counters_); ++i) tabs.InsertItem(i, QDFormat(L"%d", i + 1));
  counters_ = CountersAsRead();
  ShowCounter();

  const int height = QDLayout::Pixels2Size(ArrangePart(*this, symbols).height + kTabsAndMargins).cy;
  const Arrangement page = ArrangePart(
      *this, Column{identity, Row{brightness, Sized(30, Box(kRefreshBox, {Put(kRefresh)}))},
                    Box(kCountersBox, {Sized(height, Put(kCounterTabs))})});
  const auto place = [page, symbols, &tabs](const RECT& room) {
    page.place(room);
    ArrangeOnTabs(tabs, symbols);
  };
  EndPage({page.height, place}, kWidth);
}

Cell Dialog::AddSymbols() {
  constexpr int kHalf = kSymbols / 2;
  Add(kCounterControls);
  return Column{Box(kSymbolBox, {Row{SymbolColumn(kSymbol, kPreview, kHalf),
                                     SymbolColumn(kSymbol + kHalf, kPreview + kHalf, kHalf),
                                     ColourColumn(kColourLabel, kColour)}}),
                Box(kZeroBox, {Row{SymbolColumn(kZeroSymbol, kZeroPreview, 1),
                                   SymbolColumn(kZeroSymbol + 1, kZeroPreview + 1, 1),
                                   ColourColumn(kZeroColourLabel, kZeroColour)}})};
}

Dialog::Counter& Dialog::Current() { return counters_[Item<CTabCtrl>(kCounterTabs).GetCurSel()]; }

void Dialog::ShowCounter() {
  const Counter& counter = Current();
  CheckRadio(kSymbol, counter.symbol);
  CheckRadio(kColour, counter.colour);
  CheckRadio(kZeroSymbol, counter.zero_symbol);
  CheckRadio(kZeroColour, counter.zero_colour);
  for (int i = 0; i < kSymbols; ++i) {
    Item<QDSymbolImage>(kPreview + i).Show(i, kColours[counter.colour].shown);
  }
  const COLORREF at_zero = kColours[counter.zero_colour].shown;
  Item<QDSymbolImage>(kZeroPreview).Show(kCrossSymbol, at_zero);
  Item<QDSymbolImage>(kZeroPreview + 1).Show(counter.symbol, at_zero);
}

void Dialog::OnChoice() {
  Current() = {GetCheckedRadio(kSymbol), GetCheckedRadio(kColour), GetCheckedRadio(kZeroSymbol),
               GetCheckedRadio(kZeroColour)};
  ShowCounter();
}

bool Dialog::IsValid() {
  constexpr int kLongestRefresh = 255;  // it is sent as one byte
  const bool fits = Refresh() >= 0 && Refresh() <= kLongestRefresh;
  return (fits && !GetDlgItemText(kRefresh).IsEmpty()) || Refuse(kRefresh, 63050_text);
}

Dialog::Change Dialog::IsModified() {
  if (HasNewBrightness() || Differs(L"refresh", Refresh())) return kInstrumentChange;
  return counters_ == CountersAsRead() ? kNoChange : kNodeChange;
}

void Dialog::PutChanges(XmlNode& record) const {
  DisplaySetup::PutChanges(record);
  record.SetValue(L"refresh/value", Refresh());
}

void Dialog::KeepInDevice() {
  XmlNode& list = Emptied(node_, L"Counters");
  for (int number = 0; const Counter& counter : counters_) {
    XmlNode& node = *list.NewChild(L"Counter");
    node.SetValue(L"Num", number++);
    node.SetValue(L"Symbol", counter.symbol);
    node.SetValue(L"ZeroSymbol", counter.zero_symbol);
    node.SetValue(L"SymbolColor", kColours[counter.colour].stored);
    node.SetValue(L"ZeroSymbolColor", kColours[counter.zero_colour].stored);
  }
  static_cast<QDDriverDeviceIlvane&>(instrument_).UpdateCountersCfg(list);
}
