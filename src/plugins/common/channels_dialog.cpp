#include "plugins/common/channels_dialog.h"

#include "core/main_cfg.h"
#include "plugins/common/inner_tabs.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"

using namespace ui;

namespace {

constexpr int kNarrowColumn = -7;  // millimetres, for a number or a switch

QDWString ListTag(const ChannelFamily& family) { return QDWString(family.tag) += L"s"; }

int PercentOf(const ChannelSetting& setting, const ChannelFamily& family) {
  int total = 0;
  for (const ChannelSetting& one : family.settings) total += one.share;
  return 100 * setting.share / std::max(total, 1);
}

int ChoiceOf(const ChannelSetting& setting, const QDWString& value) {
  for (int i = 0; i < std::ssize(setting.choices); ++i) {
    if (value == setting.choices[i].value) return i;
  }
  return 0;
}

// Of a list, the value of its choice.
QDWString ShownText(const ChannelSetting& setting, const QDWString& stored) {
  const QDWString text = setting.show ? setting.show(stored) : stored;
  return setting.choices.empty() ? text : QDWString(setting.choices[ChoiceOf(setting, text)].value);
}

void ShowField(CWnd& field, const ChannelSetting& setting, const QDWString& text) {
  if (setting.choices.empty()) return field.SetWindowText(text);
  static_cast<CComboBox&>(field).SetCurSel(ChoiceOf(setting, text));
}

QDWString FieldText(CWnd& field, const ChannelSetting& setting) {
  if (setting.choices.empty()) return field.GetWindowText();
  return setting.choices[std::max(0, static_cast<CComboBox&>(field).GetCurSel())].value;
}

}  // namespace

ChannelsDialog::ChannelsDialog(const OptionsCall& call, ChannelsTable table)
    : FormDialog(call.parent), node_(call.node), title_(table.title), frames_(table.lines) {
  for (ChannelFamily& family : table.families) {
    if (family.per_tab == 0) family.per_tab = family.count;
    sheets_.push_back({std::move(family)});
  }
}

bool ChannelsDialog::OnInitDialog() {
  SetWindowText(QDLoadString(title_));
  for (Sheet& sheet : sheets_) Load(sheet);
  if (frames_) {
    AddFrames();
  } else {
    for (Sheet& sheet : sheets_) AddPage(sheet);
  }
  for (const Sheet& sheet : sheets_) ShowLines(sheet);
  Finish();
  return true;
}

void ChannelsDialog::Load(Sheet& sheet) const {
  const ChannelFamily& family = sheet.family;
  const XmlNode* list = node_->Node(ListTag(family));
  for (int n = 1; n <= family.count; ++n) {
    const XmlNode* node = list ? list->NodeV(L"%s?Num=%d?", family.tag, n) : nullptr;
    Channel& channel = sheet.loaded.emplace_back();
    channel.exists = !family.exists || family.exists(n);
    channel.on = channel.exists && (!family.switched || (node && IsTrue(*node, L"Enabled")));
    for (const ChannelSetting& setting : family.settings) {
      channel.before.push_back(node ? node->Value(setting.element, setting.usual)
                                    : QDWString(setting.usual));
      channel.shown.push_back(ShownText(setting, channel.before.back()));
    }
  }
  sheet.edited = sheet.loaded;
}

bool ChannelsDialog::Sheet::HasChannels() const {
  return std::ranges::any_of(loaded, &Channel::exists);
}

bool ChannelsDialog::Sheet::IsModified() const {
  return !std::ranges::equal(loaded, edited, [](const Channel& before, const Channel& now) {
    return before == now || (!before.on && !now.on);
  });
}

ChannelTexts ChannelsDialog::Sheet::TextsOf(int number) const {
  const Channel& channel = (edited[number - 1].on ? edited : loaded)[number - 1];
  ChannelTexts texts{number, channel.shown, channel.shown};
  for (size_t i = 0; i < family.settings.size(); ++i) {
    if (const auto store = family.settings[i].store) {
      texts.stored[i] = store(channel.shown[i], channel.before[i]);
    }
  }
  return texts;
}

Cell ChannelsDialog::AddHeadings(const Sheet& sheet) {
  std::vector<Cell> cells;
  for (int i = 0; i < (sheet.family.switched ? 2 : 1); ++i) {
    cells.push_back(Sized(kNarrowColumn, Put(Add(kLabel))));
  }
  for (const ChannelSetting& setting : sheet.family.settings) {
    const int heading = Add(kLabel, setting.heading, {.disabled = !sheet.HasChannels()});
    cells.push_back(Sized(PercentOf(setting, sheet.family), Put(heading)));
  }
  return Row(std::move(cells));
}

Cell ChannelsDialog::AddLine(Sheet& sheet) {
  Line& line = sheet.lines.emplace_back();
  std::vector<Cell> cells;
  line.number = Add(kLabel, {}, {.centred = true});
  if (sheet.family.switched) {
    line.on = Add(kCheckBox);
    cells.push_back(Sized(kNarrowColumn, Put(line.on)));
  }
  cells.push_back(Sized(kNarrowColumn, Put(line.number)));
  for (const ChannelSetting& setting : sheet.family.settings) {
    const int id = Add(setting.choices.empty() ? kEdit : kComboBox, {}, setting.traits);
    for (const ChannelSetting::Choice& choice : setting.choices) {
      static_cast<CComboBox&>(Added(id)).AddString(choice.caption.text);
    }
    if (!line.first_field) line.first_field = id;
    cells.push_back(Sized(PercentOf(setting, sheet.family), Put(id)));
  }
  return Row(std::move(cells));
}

FormDialog::Group ChannelsDialog::AddBlocks(Sheet& sheet) {
  constexpr int kBlockWidth = 60, kSettingWidth = 120;  // pixels
  const ChannelFamily& family = sheet.family;
  std::vector<Cell> blocks;
  for (int block = 0; block < family.blocks; ++block) {
    std::vector<Cell> lines{AddHeadings(sheet)};
    for (int i = 0; i < family.per_tab / family.blocks; ++i) {
      lines.insert(lines.end(), {kHalfSmallGap, AddLine(sheet)});
    }
    blocks.push_back(Column(std::move(lines)));
  }
  const int settings = static_cast<int>(family.settings.size());
  return {Row(std::move(blocks)), family.blocks * (kBlockWidth + settings * kSettingWidth)};
}

void ChannelsDialog::AddFrames() {
  constexpr int kFrameMargins = 60;  // pixels
  BeginPage({});
  Groups groups;
  for (Sheet& sheet : sheets_) {
    const int frame = Add(kGroupBox, sheet.family.caption, {.disabled = !sheet.HasChannels()});
    const Group blocks = AddBlocks(sheet);
    groups.push_back(
        {sheet.family.tag,
         {Box(frame, {blocks.layout}), blocks.width + sheet.family.blocks * kFrameMargins}});
  }
  EndPage(InLines(groups, frames_));
}

void ChannelsDialog::AddPage(Sheet& sheet) {
  const ChannelFamily& family = sheet.family;
  BeginPage({family.caption});
  if (family.count > family.per_tab) sheet.tabs = Add(ui::kTabs);
  auto [layout, width] = AddBlocks(sheet);
  // A lone field would be stretched over the width that the other pages need.
  if (family.settings.size() == 1 && family.blocks == 1) layout = Row{25, Sized(50, layout), 25};
  const Arrangement content = ArrangePart(*this, Column{layout});
  sheet.tabs ? EndTabbedPage(sheet, content, width) : EndPage(content, width);
}

void ChannelsDialog::EndTabbedPage(const Sheet& sheet, const Arrangement& content, int width) {
  auto& tabs = static_cast<CTabCtrl&>(Added(sheet.tabs));
  const int per_tab = sheet.family.per_tab;
  for (int first = 0; first < sheet.family.count; first += per_tab) {
    tabs.InsertItem(first / per_tab,
                    QDFormat(QDLoadString(32266_text).Text(), first + 1, first + per_tab));
  }
  EndPage(BehindTabs(tabs, content, width), width + 2 * QDLayout::smallGap.cx);
}

void ChannelsDialog::ShowLines(const Sheet& sheet) {
  int index = sheet.first;
  for (const Line& line : sheet.lines) {
    const Channel& channel = sheet.edited[index++];
    Added(line.number).SetWindowText(QDFormat(L"%d", index));
    Added(line.number).EnableWindow(channel.exists);
    if (line.on) CheckDlgButton(line.on, channel.on);
    for (int i = 0; i < std::ssize(channel.shown); ++i) {
      CWnd& field = Added(line.first_field + i);
      if (channel.exists) ShowField(field, sheet.family.settings[i], channel.shown[i]);
      field.EnableWindow(channel.on);
    }
  }
}

void ChannelsDialog::KeepLines(Sheet& sheet) const {
  int index = sheet.first;
  for (const Line& line : sheet.lines) {
    Channel& channel = sheet.edited[index++];
    if (!channel.exists) continue;
    if (line.on) channel.on = IsDlgButtonChecked(line.on);
    for (int i = 0; i < std::ssize(channel.shown); ++i) {
      channel.shown[i] = FieldText(Added(line.first_field + i), sheet.family.settings[i]);
    }
  }
}

void ChannelsDialog::TurnTo(Sheet& sheet, int tab) {
  KeepLines(sheet);
  sheet.first = tab * sheet.family.per_tab;
  ShowLines(sheet);
}

int ChannelsDialog::ShowChannel(const wchar_t* tag, int number) {
  for (Sheet& sheet : sheets_) {
    if (std::wstring_view(sheet.family.tag) != tag || number > sheet.family.count) continue;
    const int tab = (number - 1) / sheet.family.per_tab;
    if (sheet.tabs) static_cast<CTabCtrl&>(Added(sheet.tabs)).SetCurSel(tab);
    TurnTo(sheet, tab);
    const int id = sheet.lines[number - 1 - sheet.first].first_field;
    ShowPageOf(id);
    return id;
  }
  return 0;
}

bool ChannelsDialog::OnCommand(int id) {
  for (Sheet& sheet : sheets_) {
    if (!sheet.family.switched || !std::ranges::count(sheet.lines, id, &Line::on)) continue;
    KeepLines(sheet);
    ShowLines(sheet);
    return true;
  }
  return FormDialog::OnCommand(id);
}

LRESULT ChannelsDialog::OnNotify(const Notice& notice) {
  for (Sheet& sheet : sheets_) {
    if (notice.event == Event::kSelect && notice.id == sheet.tabs) TurnTo(sheet, notice.item);
  }
  return FormDialog::OnNotify(notice);
}

bool ChannelsDialog::IsValid(const Sheet& sheet) {
  const ChannelFamily& family = sheet.family;
  for (int n = 1; family.check && n <= family.count; ++n) {
    if (!sheet.edited[n - 1].on) continue;
    if (const std::optional<ChannelFault> fault = family.check(sheet.TextsOf(n))) {
      RefuseField(ShowChannel(family.tag, n) + fault->setting, fault->message.text);
      return false;
    }
  }
  return true;
}

bool ChannelsDialog::IsModified() const { return std::ranges::any_of(sheets_, &Sheet::IsModified); }

const XmlNode& ChannelsDialog::WriteList(const Sheet& sheet, XmlNode& node) {
  const ChannelFamily& family = sheet.family;
  XmlDocument written;
  written.Create(ListTag(family));
  for (int n = 1; n <= family.count; ++n) {
    const Channel& channel = sheet.edited[n - 1];
    const std::vector<QDWString> texts = sheet.TextsOf(n).stored;
    const auto is_left_out = [&](const QDWString& text) { return family.sparse && text.IsEmpty(); };
    if (!channel.exists || std::ranges::all_of(texts, is_left_out)) continue;
    XmlNode& entry = *written.Root()->NewChild(family.tag);
    if (family.switched) SetFlag(entry, L"Enabled", channel.on);
    entry.SetValue(L"Num", n);
    for (size_t i = 0; i < texts.size(); ++i) {
      if (!is_left_out(texts[i])) entry.SetValue(family.settings[i].element, texts[i]);
    }
  }
  for (const XmlNode* entry : ChildrenAt(&node, ListTag(family), family.tag)) {
    const bool is_beyond = ReadInt(entry->Value(L"Num")) > family.count;
    if (family.sparse && is_beyond) AppendCopy(*written.Root(), *entry);
  }
  node.EraseTag(ListTag(family));
  return AppendCopy(node, *written.Root());
}

void ChannelsDialog::WriteLists(XmlNode& node) const {
  for (const Sheet& sheet : sheets_) {
    if (!sheet.HasChannels() || !(frames_ || sheet.IsModified())) continue;
    const XmlNode& list = WriteList(sheet, node);
    if (sheet.family.apply) sheet.family.apply(&list);
  }
}

bool ChannelsDialog::Store() {
  WriteLists(*node_);
  QDMainCfg::Get().SetDirty(true);
  return true;
}

void ChannelsDialog::OnOK() {
  for (Sheet& sheet : sheets_) {
    KeepLines(sheet);
    if (!IsValid(sheet)) return;
  }
  if (!IsModified()) return EndDialog(IDCANCEL);
  if (Store()) EndDialog(IDOK);
}
