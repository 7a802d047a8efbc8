#include "driversupport/devices/analysers/novrel.h"
#include "plugins/common/analyser_rows.h"
#include "plugins/common/documents_panel.h"

using namespace analyser_rows;
using screen::Horizontal, screen::kGap, screen::Vertical;

namespace {

using QDViewXmlCreatorNovrel = QDPanelAnalyserScreen;

// One grid without tabs; a kind of value that offers nothing has no column.
class QDSelectionXmlCreatorNovrel : public QDAnalyserSelection {
 public:
  using QDAnalyserSelection::QDAnalyserSelection;

 private:
  Piece CreateSelection() override {
    EmbedCheckPictures();
    return WithTariffNote(CreateVariablesLayout());
  }

  Piece CreateVariablesLayout() const {
    const Grid grid = CreateGrid({138_text, 184_text, 185_text}, 4, GroupsOf(kSelection, kInstant));
    if (grid.lines == 0) return {};
    Pieces columns{grid.columns.front()};
    for (size_t kind = 0; kind < grid.offers.size(); ++kind) {
      if (grid.offers[kind]) columns.push_back(grid.columns[kind + 1]);
    }
    return Horizontal().AddEqually(columns, kGap);
  }
};

// Its frames are no higher than their lines, and stand in the middle.
class QDSelectionXmlCreatorMaxMinNovrel : public QDAnalyserSelection {
 public:
  using QDAnalyserSelection::QDAnalyserSelection;

 private:
  Piece CreateSelection() override { return CreateMaxMinLayout(kExtremes); }

  Piece CreateGridColumn(screen::Box frame, const Pieces& heads,
                         const Pieces& lines) const override {
    Vertical body;
    for (const Pieces* part : {&heads, &lines}) {
      for (const Piece& line : *part) body.Add({screen::kHalfGap, {row_height_, line}});
    }
    frame.layout = body.Add({screen::kHalfGap});
    return Vertical{kGap, 50, {screen::kOwnSize, frame}, 50, kGap};
  }
};

const PluginDocuments kDocuments(QDDriverDeviceNovrel::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorNovrel>,
                                  .selection = Selection<QDSelectionXmlCreatorNovrel>,
                                  .max_min = Selection<QDSelectionXmlCreatorMaxMinNovrel>});

}  // namespace
