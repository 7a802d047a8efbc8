#include "driversupport/outside/ipcam.h"
#include "tools/texts/text_id.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"
#include "xmlsupport/drawn_controls.h"

using namespace screen;

namespace {

class QDViewXmlCreatorIPCAM : public QDDeviceScreen {
 public:
  using QDDeviceScreen::QDDeviceScreen;

 private:
  Piece CreateTextView() override {
    QDDriverControlDynamicImage picture;
    picture.variable = FullName(QDDriverIPCAM::kPicture);
    return PaddedAcross(
        Vertical{kGap, {kLabelLine, QDDriverControlStatus()}, kGap, {100, picture}, kGap});
  }
};

// The picture has no flags, and is offered for every use.
class QDSelectionXmlCreatorIPCAM : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  Piece CreateSelection() override {
    constexpr int kThird = 33;
    const int line = HeightOfSize(metrics_, kEditLine);
    const Names names = {FullName(QDDriverIPCAM::kPicture)};
    QDDriverControlCheck check;
    check.variables = names;
    const Vertical text{kThird, {line, MultiCheck(TextId(32110_text), names)}, kThird};
    const Vertical box{kThird, {line, Horizontal{50, {line, check}, 50}}, kThird};
    return PaddedAcross(PaddedDown(Horizontal{kGap,
                                              17,
                                              {kThird, Unframed(text)},
                                              kGap,
                                              {kThird, Unframed(PaddedAcross(box))},
                                              17,
                                              kGap}));
  }
};

const PluginDocuments kDocuments(QDDriverIPCAM::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorIPCAM>,
                                  .selection = Selection<QDSelectionXmlCreatorIPCAM>});

}  // namespace
