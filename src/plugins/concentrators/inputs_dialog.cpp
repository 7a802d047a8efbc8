#include "plugins/concentrators/inputs_dialog.h"

#include "core/main_cfg.h"
#include "driversupport/devices/common/pulse_factor.h"
#include "plugins/common/inner_tabs.h"
#include "tools/numbers.h"
#include "tools/string_table.h"
#include "tools/text_id.h"

using namespace ui;

namespace {

constexpr int kNarrowColumn = -7;  // millimetres, for a number or a switch

QDWString ListTag(const InputFamily& family) { return QDWString(family.tag) += L"s"; }

int PercentOf(const InputSetting& setting, const InputFamily& family) {
  int total = 0;
  for (const InputSetting& one : family.settings) total += one.share;
  return 100 * setting.share / total;
}

QDWString ShownText(const InputSetting& setting, const QDWString& stored) {
  constexpr int kUpToTenDecimals = -10;
  if (setting.kind == InputSetting::kText) return stored;
  if (setting.kind == InputSetting::kWhole) return QDFormat(L"%d", ReadInt(stored) / setting.step);
  QDWString text;
  FormatNumber(text, ReadDouble(stored), kUpToTenDecimals, true);
  return text;
}

QDWString StoredText(const InputSetting& setting, const QDWString& shown) {
  if (setting.kind == InputSetting::kText) return shown;
  if (setting.kind == InputSetting::kWhole) return QDFormat(L"%d", ReadInt(shown) * setting.step);
  return PulseFactorText(ReadUserNumber(shown));
}

// Empty when there is none.
QDWString FaultOf(const InputSetting& setting, const QDWString& shown) {
  if (setting.kind == InputSetting::kFactor && !IsValidNumber(shown.Text(), -1)) {
    return QDLoadString(349_text);
  }
  const int value = ReadInt(shown);
  if (setting.kind == InputSetting::kWhole && (value < 1 || value > setting.most)) {
    return QDFormat(QDLoadString(32926_text).Text(), 1, setting.most);
  }
  return {};
}

}  // namespace

ConcentratorInputsDialog::ConcentratorInputsDialog(const OptionsCall& call,
                                                   std::vector<InputFamily> families)
    : FormDialog(call.parent), node_(call.node) {
  for (InputFamily& family : families) pages_.push_back({std::move(family)});
}

bool ConcentratorInputsDialog::OnInitDialog() {
  SetWindowText(QDLoadString(665_text));
  for (Page& page : pages_) {
    Load(page);
    AddPage(page);
    ShowLines(page);
  }
  Finish();
  return true;
}

void ConcentratorInputsDialog::Load(Page& page) const {
  const InputFamily& family = page.family;
  const XmlNode* list = node_->Node(ListTag(family));
  for (int n = 1; n <= family.count; ++n) {
    const XmlNode* node = list ? list->NodeV(L"%s?Num=%d?", family.tag, n) : nullptr;
    Channel& channel = page.loaded.emplace_back();
    channel.on = !family.switched || (node && node->Value(L"Enabled") == L"T");
    for (const InputSetting& setting : family.settings) {
      channel.texts.push_back(ShownText(
          setting, node ? node->Value(setting.element, setting.usual) : QDWString(setting.usual)));
    }
  }
  page.edited = page.loaded;
}

// --- Controls

Cell ConcentratorInputsDialog::AddHeadings(const InputFamily& family) {
  std::vector<Cell> cells;
  for (int i = 0; i < (family.switched ? 2 : 1); ++i) {
    cells.push_back(Sized(kNarrowColumn, Put(Add(kLabel))));
  }
  for (const InputSetting& setting : family.settings) {
    const QDWString heading = Words(setting.heading).text += setting.unit;
    cells.push_back(Sized(PercentOf(setting, family), Put(Add(kLabel, heading))));
  }
  return Row(std::move(cells));
}

Cell ConcentratorInputsDialog::AddLine(Page& page) {
  Line& line = page.lines.emplace_back();
  std::vector<Cell> cells;
  line.number = Add(kLabel, {}, {.centred = true});
  if (page.family.switched) {
    line.on = Add(kCheckBox);
    cells.push_back(Sized(kNarrowColumn, Put(line.on)));
  }
  cells.push_back(Sized(kNarrowColumn, Put(line.number)));
  for (const InputSetting& setting : page.family.settings) {
    const int id =
        Add(kEdit, {}, {.limit = setting.limit, .digits = setting.kind == InputSetting::kWhole});
    if (!line.first_field) line.first_field = id;
    cells.push_back(Sized(PercentOf(setting, page.family), Put(id)));
  }
  return Row(std::move(cells));
}

void ConcentratorInputsDialog::AddPage(Page& page) {
  constexpr int kBlockWidth = 60, kSettingWidth = 120;  // pixels
  const InputFamily& family = page.family;
  BeginPage({family.caption});
  if (family.count > family.per_tab) page.tabs = Add(ui::kTabs);
  std::vector<Cell> blocks;
  for (int block = 0; block < family.blocks; ++block) {
    std::vector<Cell> lines{AddHeadings(family)};
    for (int i = 0; i < family.per_tab / family.blocks; ++i) {
      lines.insert(lines.end(), {kHalfSmallGap, AddLine(page)});
    }
    blocks.push_back(Column(std::move(lines)));
  }
  const int settings = static_cast<int>(family.settings.size());
  const int width = family.blocks * (kBlockWidth + settings * kSettingWidth);
  // A lone field would be stretched over the width that the other pages need.
  if (settings == 1 && family.blocks == 1) blocks = {25, Sized(50, blocks.front()), 25};
  const Arrangement content = ArrangePart(*this, Column{Row(std::move(blocks))});
  page.tabs ? EndTabbedPage(page, content, width) : EndPage(content, width);
}

void ConcentratorInputsDialog::EndTabbedPage(const Page& page, const Arrangement& content,
                                             int width) {
  auto& tabs = static_cast<CTabCtrl&>(Added(page.tabs));
  const int per_tab = page.family.per_tab;
  for (int first = 0; first < page.family.count; first += per_tab) {
    tabs.InsertItem(first / per_tab,
                    QDFormat(QDLoadString(32266_text).Text(), first + 1, first + per_tab));
  }
  EndPage(BehindTabs(tabs, content, width), width + 2 * QDLayout::smallGap.cx);
}

// --- Between channels and lines

void ConcentratorInputsDialog::ShowLines(const Page& page) {
  int index = page.first;
  for (const Line& line : page.lines) {
    const Channel& channel = page.edited[index++];
    Added(line.number).SetWindowText(QDFormat(L"%d", index));
    if (line.on) CheckDlgButton(line.on, channel.on);
    int id = line.first_field;
    for (const QDWString& text : channel.texts) {
      Added(id).SetWindowText(text);
      Added(id++).EnableWindow(channel.on);
    }
  }
}

void ConcentratorInputsDialog::KeepLines(Page& page) const {
  int index = page.first;
  for (const Line& line : page.lines) {
    Channel& channel = page.edited[index++];
    if (line.on) channel.on = IsDlgButtonChecked(line.on);
    int id = line.first_field;
    for (QDWString& text : channel.texts) text = Added(id++).GetWindowText();
  }
}

void ConcentratorInputsDialog::TurnTo(Page& page, int tab) {
  KeepLines(page);
  page.first = tab * page.family.per_tab;
  ShowLines(page);
}

int ConcentratorInputsDialog::ShowChannel(const wchar_t* tag, int number) {
  for (Page& page : pages_) {
    if (std::wstring_view(page.family.tag) != tag) continue;
    const int tab = (number - 1) / page.family.per_tab;
    if (page.tabs) static_cast<CTabCtrl&>(Added(page.tabs)).SetCurSel(tab);
    TurnTo(page, tab);
    const int id = page.lines[number - 1 - page.first].first_field;
    ShowPageOf(id);
    return id;
  }
  return 0;
}

bool ConcentratorInputsDialog::OnCommand(int id) {
  for (Page& page : pages_) {
    if (!page.family.switched || !std::ranges::count(page.lines, id, &Line::on)) continue;
    KeepLines(page);
    ShowLines(page);
    return true;
  }
  return FormDialog::OnCommand(id);
}

LRESULT ConcentratorInputsDialog::OnNotify(const Notice& notice) {
  for (Page& page : pages_) {
    if (notice.event == Event::kSelect && notice.id == page.tabs) TurnTo(page, notice.item);
  }
  return FormDialog::OnNotify(notice);
}

// --- Storing

bool ConcentratorInputsDialog::IsValid(const Page& page) {
  const InputFamily& family = page.family;
  for (int n = 1; n <= family.count; ++n) {
    const Channel& channel = page.edited[n - 1];
    if (!channel.on) continue;
    for (const int index : family.checks) {
      const InputSetting& setting = family.settings[index];
      const QDWString fault = FaultOf(setting, channel.texts[index]);
      if (fault.IsEmpty()) continue;
      RefuseField(ShowChannel(family.tag, n) + index,
                  QDFormat(L"%s\n\n%s\n\n%s: %s", family.caption.text.Text(),
                           Words(family.channel_text, n).text.Text(),
                           QDLoadString(setting.heading).Text(), fault.Text()));
      return false;
    }
  }
  return true;
}

bool ConcentratorInputsDialog::IsModified(const Page& page) {
  return !std::ranges::equal(page.loaded, page.edited, [](const auto& before, const auto& now) {
    return before == now || (!before.on && !now.on);
  });
}

void ConcentratorInputsDialog::Save(const Page& page) const {
  const InputFamily& family = page.family;
  node_->EraseTag(ListTag(family));
  XmlNode& list = *node_->NewChild(ListTag(family));
  for (int i = 0; i < family.count; ++i) {
    const bool on = page.edited[i].on;
    XmlNode& node = *list.NewChild(family.tag);
    if (family.switched) node.SetValue(L"Enabled", on ? L"T" : L"F");
    node.SetValue(L"Num", i + 1);
    auto text = (on ? page.edited : page.loaded)[i].texts.begin();
    for (const InputSetting& setting : family.settings) {
      node.SetValue(setting.element, StoredText(setting, *text++));
    }
  }
  family.apply(&list);
}

void ConcentratorInputsDialog::OnOK() {
  for (Page& page : pages_) {
    KeepLines(page);
    if (!IsValid(page)) return;
  }
  if (std::ranges::none_of(pages_, IsModified)) return EndDialog(IDCANCEL);
  for (const Page& page : pages_) {
    if (IsModified(page)) Save(page);
  }
  QDMainCfg::Get().SetDirty(true);
  EndDialog(IDOK);
}
