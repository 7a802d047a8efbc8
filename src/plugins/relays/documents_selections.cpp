// The documents in which viewers choose variables of a relay.
#include "driversupport/devices/protection/ostrak.h"
#include "driversupport/devices/protection/quenby.h"
#include "plugins/relays/documents.h"
#include "tools/texts/text_id.h"
#include "usrsupport/documents/selection_creator.h"

using namespace screen;

namespace relay {
namespace {

using Item = QDDriverLayout::CObject;

// Adds the lines, with equal gaps around them that add up to `room`.
Vertical& Spread(Vertical& column, const std::vector<Item>& lines, int room = 100) {
  const int gaps = static_cast<int>(lines.size()) + 1, rest = room % gaps;
  column.AddRemainder(rest / 2).Add({room / gaps});
  for (const Item& line : lines) column.Add({line, room / gaps});
  column.AddRemainder(rest - rest / 2);
  return column;
}

// The variables of one name, a channel each.
struct Family {
  const wchar_t* name;
  int title;
};

struct GridModel {
  int channels;
  std::span<const Family> logged, instantaneous;  // the former when no live values are asked for
  bool narrow;                                    // with half gaps between the boxes
};

constexpr Family kLoggingHistory[] = {{L"AELI", 32165_text}, {L"HST", 64431_text}};
constexpr Family kLoggingValues[] = {{L"ST", 32177_text},
                                     {L"AELI", 32165_text},
                                     {L"AELD", 32167_text},
                                     {L"DO", 32190_text},
                                     {L"HST", 64431_text}};
constexpr Family kQuenbyValues[] = {
    {L"ST", 32177_text}, {L"AELI", 32165_text}, {L"AELD", 32167_text}, {L"DO", 33814_text}};

// A box for each family, and in it a line for each channel that has anything to offer. The last
// line is the relay's own, with the number 0.
class ChannelSelection : public QDSelectionCreator {
 public:
  ChannelSelection(const SelectionRequest& request, const GridModel& model)
      : QDSelectionCreator(request), model_(model), logged_(!Asks(kLiveKinds)) {}

 private:
  struct Line {
    int channel;
    Names names;  // by family; empty where none is offered
  };

  std::span<const Family> Families() const {
    return logged_ ? model_.logged : model_.instantaneous;
  }

  std::vector<Line> OfferedLines() const {
    std::vector<Line> lines;
    for (int i = 1; i <= model_.channels + 1; ++i) {
      Line line{i <= model_.channels ? i : 0, {}};
      for (const Family& family : Families()) {
        const QDWString code = Code(family.name, line.channel);
        line.names.push_back(Offer(code) ? FullName(code) : QDWString());
      }
      if (!Given(line.names).empty()) lines.push_back(std::move(line));
    }
    return lines;
  }

  static Names Given(Names names) {
    std::erase(names, QDWString());
    return names;
  }

  Piece CreateSelection() override {
    const std::vector<Line> lines = OfferedLines();
    if (lines.empty()) return PaddedDown(Horizontal{100});
    Pieces boxes{CreateChannelSelectBox(lines)};
    for (size_t i = 0; i < Families().size(); ++i) boxes.push_back(CreateVariableBox(i, lines));
    boxes = Present(std::move(boxes));

    const int count = static_cast<int>(boxes.size());
    Horizontal row{kGap};
    if (!model_.narrow) row.Add({kGap});
    row.Add({{100 / count + 100 % count, boxes[0]}});
    for (int i = 1; i < count; ++i) {
      row.Add({model_.narrow ? kHalfGap : kGap, {100 / count, boxes[i]}});
    }
    return PaddedDown(row.Add({kGap}));
  }

  // A check has no text: where one is missing, a gap keeps the others level with their channels.
  Piece CreateVariableBox(size_t family, const std::vector<Line>& lines) const {
    Names names;
    std::vector<Item> checks;
    for (const Line& line : lines) {
      QDDriverControlCheck check;
      check.variables = {names.emplace_back(line.names[family])};
      checks.push_back(names.back().IsEmpty() ? Item(row_height_) : Item(kEditLine, check));
    }
    names = Given(std::move(names));
    if (names.empty()) return {};
    Vertical column{kGap};
    if (logged_) {
      const Piece all = AllCheck(names);
      column.Add({{kEditLine, model_.narrow ? Horizontal{kHalfGap, {100, all}, kHalfGap} : all}});
    }
    return Box(TextId(Families()[family].title), Spread(column, checks));
  }

  Piece CreateChannelSelectBox(const std::vector<Line>& lines) const {
    std::vector<Item> checks;
    for (const auto& [channel, names] : lines) {
      const QDText text = channel ? ChannelCaption(DeviceNode(), channel) : TextId(32190_text);
      checks.push_back({kEditLine, MultiCheck(text, Given(names))});
    }
    Vertical column{kGap};
    if (logged_) column.Add({row_height_});
    return HiddenBox(Spread(column, checks), L"X");
  }

  const GridModel model_;
  const bool logged_;
};

class QDSelectionXmlCreatorRastel : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  Piece CreateSelection() override {
    constexpr Family kRows[] = {
        {L"AELI", 32898_text}, {L"AELD", 32899_text}, {L"DO0", 32901_text}, {L"DO1", 32900_text}};
    std::vector<Item> rows;
    for (const Family& row : kRows) {
      const std::optional<Offered> offered = Offer(row.name);
      if (!offered) continue;
      const Piece label = MultiCheck(TextId(row.title), {offered->name}, kLabelFont);
      rows.push_back({kEditLine, Horizontal{kGap, {70, label}, kGap, {30, offered->check}, kGap}});
    }
    Vertical column{25};
    Spread(column, rows, 50).Add({25});
    return Horizontal{25, {50, column}, 25};
  }
};

}  // namespace

bool LoggingSelection(const SelectionRequest& request, QDString& xml) {
  constexpr GridModel kModel{QDLoggingRelay::kChannels, kLoggingHistory, kLoggingValues, false};
  return ChannelSelection(request, kModel).CreateXmlCode(xml);
}

bool QuenbySelection(const SelectionRequest& request, QDString& xml) {
  constexpr GridModel kModel{QDDriverDeviceQuenby::kChannels, std::span(kLoggingHistory).first(1),
                             kQuenbyValues, true};
  return ChannelSelection(request, kModel).CreateXmlCode(xml);
}

bool RastelSelection(const SelectionRequest& request, QDString& xml) {
  return Selection<QDSelectionXmlCreatorRastel>(request, xml);
}

}  // namespace relay
