#include "driversupport/devices/analysers/eskel.h"
#include "plugins/common/analyser_rows.h"
#include "plugins/common/documents_panel.h"
#include "plugins/eskel/quantities.h"

using namespace analyser_rows;

namespace {

using QDViewXmlCreatorEskel = QDPanelAnalyserScreen;

class QDSelectionXmlCreatorEskel : public QDAnalyserSelection {
 public:
  using QDAnalyserSelection::QDAnalyserSelection;

 private:
  Piece CreateSelection() override {
    EmbedCheckPictures();
    QDDriverControlTab tabs;
    tabs.AddTab(CreateGeneralLayout(kSelection), 139, TextId(3329_text));
    tabs.AddTab(CreateHarmonicsLayout(kCurrentHarmonic, eskel::kHarmonicOrders), 140,
                TextId(562_text));
    tabs.AddTab(CreateOutputsLayout(eskel::kOutputs), 464, TextId(32260_text));
    tabs.AddTab(CreateSpectrumLayout(kCurrentHarmonic, 809_text), 140, TextId(562_text));
    return WithTariffNote(tabs);
  }
};

class QDSelectionXmlCreatorMaxMinEskel : public QDAnalyserSelection {
 public:
  using QDAnalyserSelection::QDAnalyserSelection;

 private:
  Piece CreateSelection() override { return CreateMaxMinLayout(kExtremes); }
};

const PluginDocuments kDocuments(QDDriverDeviceEskel::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorEskel>,
                                  .selection = Selection<QDSelectionXmlCreatorEskel>,
                                  .max_min = Selection<QDSelectionXmlCreatorMaxMinEskel>});

}  // namespace
