#include "plugins/common/documents_user_variables.h"

#include "driversupport/devices/common/user_variables_device.h"
#include "driversupport/locked_driver.h"
#include "plugins/common/documents_spread.h"
#include "support/text_block.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"

using namespace screen;

namespace {

constexpr unsigned kOwnVariables = 2;  // VDTTM and STATUS
constexpr size_t kMostRowsPerPage = 15;
constexpr size_t kScreenRowsPerPage = 30;
constexpr size_t kMostRowsInTextColumn = 15;
constexpr size_t kMostRowsInBoxColumn = 10;
constexpr size_t kBoxesInRow = 3;

using Rows = std::span<const ListedVariable>;

// A tab for each page of the list.
template <typename MakePage>
QDDriverControlTab PageTabs(Rows list, size_t rows_per_page, MakePage make_page) {
  QDDriverControlTab tabs;
  for (size_t page = 0; page * rows_per_page < list.size(); ++page) {
    const Rows rows = PageOf(list, page, rows_per_page);
    tabs.AddTab(make_page(rows), -1, PageCaption(rows));
  }
  return tabs;
}

QDDriverControlTab KindTabs(const UserVariablesModel& model, Piece numeric, Piece binary) {
  QDDriverControlTab tabs;
  tabs.AddTab(std::move(numeric), model.numeric.picture, TextId(model.numeric.text));
  tabs.AddTab(std::move(binary), model.binary.picture, TextId(model.binary.text));
  return tabs;
}

// Two columns of equal length.
std::array<std::span<const Piece>, 2> TwoColumns(Pieces& lines) {
  if (lines.size() % 2) lines.push_back(Horizontal{100});
  const std::span<const Piece> all = lines;
  return {all.first(all.size() / 2), all.last(all.size() / 2)};
}

class UserScreen : public QDDeviceScreen {
 public:
  UserScreen(const UserVariablesModel& model, QDDriver& driver,
             const QDDriverLayoutMetrics& metrics)
      : QDDeviceScreen(driver, metrics), model_(model) {}

 private:
  VariableLists ReadVariables() const {
    return ListVariables(driver_, model_, [this](unsigned index, const tagSVariableInfo&) {
      return IsReadVariable(driver_, index) &&
             (!model_.is_on_screen || model_.is_on_screen(driver_, index));
    });
  }

  Piece NoVariables() const {
    return BlinkingNotice(model_.empty_text ? TextId(model_.empty_text) : QDText());
  }

  Limits LimitsOfVariable(const ListedVariable& variable) const {
    return LimitsOf({variable.info.name, kBothLimits});
  }

  Piece CreateVariableRow(const ListedVariable& variable, bool numeric) const {
    QDText title = QDText::FromUtf8(variable.info.title_xml);
    QDDriverControlValue value;
    value.font = kValueFont;
    if (numeric) {
      title = WithUnitPieces(std::move(title), variable);
      value.AddNumericVariable(variable.shown);
      value.SetLimits(LimitsOfVariable(variable));
    } else {
      value.AddDigitalVariable(variable.shown.name, variable.shown.flags);
    }
    return Horizontal{kGap, {70, Label(std::move(title), kLabelFont)}, kGap, {30, value}, kGap};
  }

  Pieces CreateVariableRows(Rows variables, bool numeric) const {
    Pieces rows;
    for (const ListedVariable& one : variables) rows.push_back(CreateVariableRow(one, numeric));
    return rows;
  }

  Piece CreateVariablePages(Rows list, bool numeric) const {
    const auto page = [&](Rows variables) -> Piece {
      Pieces rows = CreateVariableRows(variables, numeric);
      if (rows.size() <= kMostRowsInTextColumn) return Horizontal{25, {50, Spread(rows)}, 25};
      const auto [left, right] = TwoColumns(rows);
      return Horizontal{kGap, {50, Spread(left)}, kGap, {50, Spread(right)}, kGap};
    };
    if (list.empty()) return {};
    return PaddedAcross(PaddedDown(list.size() <= kScreenRowsPerPage
                                       ? page(list)
                                       : PaddedAcross(PageTabs(list, kScreenRowsPerPage, page))));
  }

  Piece CreateTextScreenTabs() const {
    const auto [numeric, binary] = ReadVariables();
    if (numeric.empty() && binary.empty()) return PaddedDown(PaddedAcross(NoVariables()));
    return PaddedDown(PaddedAcross(
        KindTabs(model_, CreateVariablePages(numeric, true), CreateVariablePages(binary, false))));
  }

  Piece CreateTextView() override {
    return PaddedAcross(Vertical{
        kGap, {kLabelLine, StatusRow()}, kGap, {100, PaddedAcross(CreateTextScreenTabs())}, kGap});
  }

  Piece CreateAnalogVariableBox(const ListedVariable& variable) const {
    const Piece bar = Bar(variable, L"  ", LimitsOfVariable(variable));
    return Box(WithUnitPieces(QDText::FromUtf8(variable.info.title_xml), variable),
               Vertical{50, {kBarLine, bar}, 50}, kLabelFont);
  }

  void AddBinaryBox(Vertical& view, Rows variables) const {
    Pieces rows = CreateVariableRows(variables, false);
    size_t lines = rows.size();
    Horizontal columns{kGap};
    if (lines <= kMostRowsInBoxColumn) {
      columns.Add({25, {50, CentredLines(rows, kLabelLine)}, 25});
    } else {
      const auto [left, right] = TwoColumns(rows);
      columns.Add(
          {{50, CentredLines(left, kLabelLine)}, kGap, {50, CentredLines(right, kLabelLine)}});
      lines = left.size();
    }
    const int line = HeightOfSize(metrics_, kLabelLine) + HeightOfGap(metrics_, kGap);
    const Box box(TextId(34207_text), columns.Add({kGap}), kLabelFont);
    view.Add({kGap, {line * static_cast<int>(lines + 1), PaddedAcross(box)}});
  }

  Piece CreateAnalogView() override {
    const auto [numeric, binary] = ReadVariables();
    Vertical view{kGap, {kLabelLine, StatusRow()}};
    if (numeric.empty() && binary.empty()) view.Add({{100, NoVariables()}});
    for (size_t row = 0; row * kBoxesInRow < numeric.size(); ++row) {
      Pieces boxes;
      for (const ListedVariable& variable : PageOf(numeric, row, kBoxesInRow)) {
        boxes.push_back(CreateAnalogVariableBox(variable));
      }
      view.Add({kGap, {2 * HeightOfSize(metrics_, kBarLine), LayoutAnalogBoxes(boxes)}});
    }
    if (!binary.empty()) AddBinaryBox(view, binary);
    return view.Add({kGap});
  }

  const UserVariablesModel& model_;
};

class UserSelection : public QDSelectionCreator {
 public:
  UserSelection(const UserVariablesModel& model, const SelectionRequest& request)
      : QDSelectionCreator(request), model_(model) {}

 private:
  Piece CreateRow(const ListedVariable& variable) const {
    const std::optional<Offered> offered = Offer(variable.info.name);
    if (!offered) return {};  // the map was replaced meanwhile
    QDText title = QDText::FromUtf8(variable.info.title_xml);
    if (offered->HasVariants()) title += L"*";
    const Piece label = MultiCheck(std::move(title), offered->check.variables);
    return Horizontal{kGap, {80, label}, kGap, {20, offered->check}, kGap};
  }

  Piece CreateVariablesTab(Rows list, size_t rows_per_page) const {
    const auto page = [this](Rows variables) {
      Pieces rows;
      for (const ListedVariable& variable : variables) rows.push_back(CreateRow(variable));
      return CentredLines(rows, LAYOUT_SIZE_EDIT);
    };
    if (list.empty()) return {};
    if (list.size() <= rows_per_page) return page(list);
    return PaddedDown(PaddedAcross(PageTabs(list, rows_per_page, page)));
  }

  Piece CreateSelection() override {
    const auto [numeric, binary] = ListVariables(
        driver_, model_, [this](unsigned, const tagSVariableInfo& one) { return Asks(one.flags); });
    if (numeric.empty() && binary.empty()) return WithTariffNote(Horizontal{kGap, kGap});
    const size_t rows = RowsPerPage(numeric.size(), binary.size());
    return WithTariffNote(PaddedAcross(
        KindTabs(model_, CreateVariablesTab(numeric, rows), CreateVariablesTab(binary, rows))));
  }

  const UserVariablesModel& model_;
};

}  // namespace

void AppendListed(VariableList& list, QDDriver& driver, const wchar_t* code) {
  const std::optional<FoundVariable> found = FindVariable(driver, code);
  if (!found) return;
  list.push_back({*found, {}});
  ParseXMLText(QDString(found->info.title_xml), list.back().title);
}

void SortByTitle(VariableList& list) {
  std::ranges::stable_sort(list, [](const ListedVariable& a, const ListedVariable& b) {
    return CompareNoCase(a.title, b.title) < 0;
  });
}

VariableLists ListVariables(
    QDDriver& driver, const UserVariablesModel& model,
    const std::function<bool(unsigned index, const tagSVariableInfo& info)>& passes) {
  VariableLists lists;
  ForEachVariable(driver, [&](unsigned index, const tagSVariableInfo& info) {
    if (index < kOwnVariables || !passes(index, info)) return;
    const bool numeric = !model.is_numeric || model.is_numeric(driver, index);
    AppendListed(numeric ? lists.numeric : lists.binary, driver, info.name);
  });
  SortByTitle(lists.numeric);
  SortByTitle(lists.binary);
  return lists;
}

bool IsReadVariable(const QDDriver& driver, unsigned index) {
  return static_cast<const QDUserVariablesDevice&>(driver).isRead(index);
}

size_t RowsPerPage(size_t rows, size_t other_rows) {
  const auto of = [](size_t count) {
    size_t pages = 1;
    while (count / pages > kMostRowsPerPage) ++pages;
    return count / pages;
  };
  return rows + other_rows == 0 ? kMostRowsPerPage : std::max(of(rows), of(other_rows));
}

Rows PageOf(Rows list, size_t page, size_t rows_per_page) {
  const Rows rest = list.subspan(page * rows_per_page);
  return rest.first(std::min(rest.size(), rows_per_page));
}

QDWString PageCaption(Rows page) {
  if (page.size() == 1) return page.front().title;
  return QDFormat(L"%s - %s", page.front().title.Text(), page.back().title.Text());
}

Piece CentredLines(std::span<const Piece> lines, int height) {
  Vertical column{50};
  for (const Piece& line : lines) column.Add({kGap, {height, line}});
  return column.Add({kGap, 50});
}

// A viewer shows the objects in turn.
Piece BlinkingNotice(const QDText& text) {
  QDDriverControlCondition notice;
  notice.default_objects.assign(3, {text, kNoticeFont});
  notice.default_objects.push_back({L" ", kNoticeFont});
  return notice;
}

bool WriteUserScreen(const UserVariablesModel& model, QDDriver& driver,
                     const QDDriverLayoutMetrics& metrics, QDString& xml, const QDWString& type) {
  return UserScreen(model, driver, metrics).CreateXmlCode(xml, type);
}

bool WriteUserSelection(const UserVariablesModel& model, const SelectionRequest& request,
                        QDString& xml) {
  return UserSelection(model, request).CreateXmlCode(xml);
}
