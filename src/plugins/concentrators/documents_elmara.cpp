// The alarm concentrator's screen and selection, and the set-up of its inputs over the web.
#include "core/main_cfg.h"
#include "driversupport/devices/modules/elmara.h"
#include "plugins/common/documents_posted_item.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"

using namespace screen;

namespace {

constexpr int kInputs = QDDriverTCPDeviceElmara::kInputs;

QDWString InputCode(int n) { return QDFormat(L"DI%d", n); }

class QDViewXmlCreatorElmara : public QDDeviceScreen {
 public:
  using QDDeviceScreen::QDDeviceScreen;

 private:
  static constexpr int kRowsInColumn = 17;
  static constexpr int kLampPixels = 21;  // with a margin

  Piece CreateLampRow(int n) const {
    std::optional<FoundVariable> input = Find(InputCode(n));
    if (!input) return {};
    input->shown.factor = 0;
    input->shown.decimals = 3;
    QDDriverControlCondition lamp;
    lamp.NewCondition(input->shown.name, 0, 0, {{.picture = at_rest_}});
    lamp.NewCondition(input->shown.name, 1, 1, {{.picture = in_alarm_}});
    return Horizontal{{40, Label(QDText::FromUtf8(input->info.title_xml), kLabelFont)},
                      kHalfGap,
                      {60, Value(*input, {}, SansSerif(kBold, kCenter))},
                      kHalfGap,
                      {lamp_.cx, lamp}};
  }

  // The place behind the last input stays empty, so that the columns are level.
  Piece CreateColumn(int index) const {
    Vertical column;
    for (int row = 1; row <= kRowsInColumn; ++row) {
      column.Add({{lamp_.cy, CreateLampRow(index * kRowsInColumn + row)}, kGap});
    }
    return column;
  }

  Piece CreateTextView() override {
    constexpr int kGreyLamp = 1507, kRedLamp = 1506, kWideGap = LAYOUT_GAP_MEDIUM;
    at_rest_ = EmbedPicture(kGreyLamp);
    in_alarm_ = EmbedPicture(kRedLamp);
    Horizontal columns{kGap, {33, CreateColumn(0)}, kWideGap, {34, CreateColumn(1)}};
    columns.Add({kWideGap, {33, CreateColumn(2)}, kGap});
    Vertical page{kGap, {kLabelLine, QDDriverControlStatus()}, 50, kGap};
    return PaddedAcross(page.Add({{kOwnSize, Box(TextId(570_text), columns)}, kGap, 50}));
  }

  const QDDriverLayoutMetrics::Lengths lamp_ = metrics_.Pixels2Size(kLampPixels);
  QDWString at_rest_, in_alarm_;
};

class QDSelectionXmlCreatorElmara : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  Piece CreateCheck(int n) const {
    std::optional<Offered> offered = Offer(InputCode(n), false);
    if (!offered) return {};
    offered->check.font = kLabelFont;
    offered->check.text = QDFormat(L"%d", n);
    return offered->check;
  }

  Piece CreateSelection() override {
    constexpr int kInLine = 10;
    Vertical page{50, kGap};
    if (Asks(kLiveKinds)) {
      Vertical lines;
      for (int first = 1; first <= kInputs; first += kInLine) {
        Horizontal line;
        for (int i = 0; i < kInLine; ++i) line.Add({kGap, {100 / kInLine, CreateCheck(first + i)}});
        lines.Add({kGap, {kLabelLine, line.Add({kGap})}});
      }
      page.Add({{kOwnSize, Box(TextId(570_text), lines.Add({kGap}))}, kGap});
    }
    return PaddedAcross(page.Add({50}));
  }
};

// An input without a type is passed over.
void StoreInput(XmlNode& inputs, const PostedItem& input, const wchar_t* device) {
  const auto text = [&](const wchar_t* field) { return input.Value(device, field).value_or(L""); };
  if (text(L"type").IsEmpty()) return;
  const std::optional<QDWString> factor = input.Value(device, L"factor");
  XmlNode& node = NodeOrNew(inputs, QDFormat(L"Input?Num=%d?", input.Number()));
  node.SetValue(L"Description", text(L"description"));
  node.SetValue(L"Unit", text(L"unit"));
  node.SetValue(L"Factor", factor ? ReadDouble(*factor) : double{kLargestInput});
  node.SetValue(L"Time", ReadInt(input.Value(device, L"time").value_or(L"-1")));
  node.SetValue(L"Type", text(L"type"));
}

bool WriteInputsSetup(QDDriverTCPDeviceElmara& panel, const XmlNode& posted) {
  const QDWString name = panel.Name();
  const std::vector<PostedItem> posted_inputs = PostedItem::AllOf(posted, L"QuorvInput", kInputs);
  const auto has_numbers = [&](const PostedItem& input) {
    return input.HasNumbers(name, {L"factor", L"time"});
  };
  if (!std::ranges::all_of(posted_inputs, has_numbers)) return false;
  const auto change = [&](XmlNode& device) {
    XmlNode& inputs = NodeOrNew(device, L"Inputs");
    for (const PostedItem& input : posted_inputs) StoreInput(inputs, input, name);
  };
  return QDMainCfg::Get().ChangeDevice(panel.Id(), name, change, [&](XmlNode& device) {
    panel.UpdateUserInputs(*device.Node(L"Inputs"));
  });
}

bool WriteSetup(QDDriver* driver, QDDriverServices::Parameters& parameters,
                const XmlDocument& posted) {
  for (const QDWString& parameter : parameters) {
    if (parameter == L"type=LIMIT") return ProcessHttpDeviceWriteLimitSetup(driver, posted.Root());
    if (parameter == L"type=INPUTS") {
      return posted.Root() &&
             WriteInputsSetup(static_cast<QDDriverTCPDeviceElmara&>(*driver), *posted.Root());
    }
  }
  return false;
}

const PluginDocuments kDocuments(QDDriverTCPDeviceElmara::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorElmara>,
                                  .selection = Selection<QDSelectionXmlCreatorElmara>,
                                  .write_setup = WriteSetup});

}  // namespace
