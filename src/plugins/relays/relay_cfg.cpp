#include "plugins/relays/relay_cfg.h"

#include <cmath>
#include <set>

#include "driversupport/devices/common/user_titles.h"
#include "platform/ui/item_controls.h"
#include "tools/format.h"
#include "tools/numbers.h"

using namespace ui;

namespace relay {

RelayCfgDialog::RelayCfgDialog(const OptionsCall& call, QDCfgRecord& read, int channels)
    : DeviceSetupDialog(call),
      relay_(static_cast<QDLeakageRelay&>(call.device)),
      read_(read),
      channels_(channels) {
  OnSelect(kChannelTabs, &RelayCfgDialog::OnChannelTab);
}

Words RelayCfgDialog::Number(double value, int decimals) { return NumberText(value, decimals); }

Cell RelayCfgDialog::AddField(int id, const Words& caption, SetupField field,
                              std::initializer_list<Control> controls) {
  for (int i = 0; field.setting && i < (field.setting->of_channel ? channels_ : 1); ++i) {
    const int value = field.setting->get(read_, i);
    const Words text = field.kind == kThousandths ? Number(value / 1000.0, -3) : Number(value, 0);
    field.entries.push_back({value, value, text.text, text.text});
  }
  if (!caption.IsEmpty()) field.controls.push_back(Add(kLabel, caption));
  Add(controls);
  for (const Control& control : controls) field.controls.push_back(control.ids.first);

  std::vector<Cell> cells;
  for (const int control : field.controls) {
    if (!cells.empty()) cells.push_back(kLabelEditGap);
    cells.push_back(Put(control));
  }
  fields_.emplace(id, std::move(field));
  return Column(std::move(cells));
}

Cell RelayCfgDialog::AddList(int id, const Words& caption, const Setting& setting,
                             Choices choices) {
  OnSelect(id, &RelayCfgDialog::OnField);
  return AddField(id, caption, {kList, setting, std::move(choices)}, {{id, kComboBox}});
}

Cell RelayCfgDialog::AddRadios(int id, const Words& caption, const Setting& setting,
                               const Choices& two) {
  OnClick(Run(id, 2), &RelayCfgDialog::OnField);
  return AddField(id, caption, {kRadios, setting, two},
                  {{id, kRadioButton, two[0].text.text.Text(), {.group = true}},
                   {id + 1, kRadioButton, two[1].text.text.Text()}});
}

Cell RelayCfgDialog::AddCheck(int id, const Words& caption, const Setting& setting) {
  OnClick(id, &RelayCfgDialog::OnField);
  return AddField(id, {}, {kCheck, setting, {}}, {{id, kCheckBox, caption.text.Text()}});
}

Cell RelayCfgDialog::AddNumber(int id, const Words& caption, const Setting& setting, int limit,
                               bool thousandths) {
  return AddField(
      id, caption, {thousandths ? kThousandths : kNumber, setting, {}},
      {{id, kEdit, {}, {.limit = limit, .digits = !thousandths, .number = thousandths}}});
}

Cell RelayCfgDialog::AddChannelName(bool named) {
  SetupField field{kText, std::nullopt, {}};
  for (int n = 1; n <= channels_; ++n) {
    field.entries.push_back({.text = named ? Words(32147_text, n).text : QDWString()});
  }
  ForEachDescription(node_.Node(L"Channels"), channels_, [&](int n, const QDWString& text) {
    if (!text.IsEmpty()) field.entries[n - 1].text = text;
  });
  for (Entry& entry : field.entries) entry.text_read = entry.text;
  return AddField(kChannelName, 284_text, std::move(field), {{kChannelName, kEdit}});
}

Cell RelayCfgDialog::AddBox(const Words& title, const std::function<Cell()>& content) {
  const int frame = Add(kGroupBox, title);
  return Box(frame, {content()});
}

void RelayCfgDialog::AddChannelTabs() {
  const Control tabs[] = {{kChannelTabs, ui::kTabs}};
  Add(tabs);
  for (int i = 0; i < channels_; ++i) {
    Item<CTabCtrl>(kChannelTabs).InsertItem(i, Words(32147_text, i + 1).text);
  }
}

void RelayCfgDialog::EndFields(const Cell& relay, int width) {
  BeginUse();
  EndPage({relay, width});
}

void RelayCfgDialog::EndFields(const Cell& relay, const Cell& channel, int width) {
  BeginUse();
  const Arrangement above = ArrangePart(*this, relay), page = ArrangePart(*this, channel);
  auto& tabs = Item<CTabCtrl>(kChannelTabs);
  tabs.MoveWindow({0, 0, width, page.height});
  const SIZE gap = QDLayout::smallGap;
  const int tabs_top = above.height + gap.cy, page_top = tabs_top + tabs.PageRect().top + gap.cy;
  const auto place = [=, &tabs](const RECT& room) {
    above.place({room.left, room.top, room.right, room.top + above.height});
    tabs.MoveWindow({room.left, room.top + tabs_top, room.right, room.bottom});
    page.place(
        {room.left + gap.cx, room.top + page_top, room.right - gap.cx, room.bottom - gap.cy});
  };
  EndPage({page_top + page.height + gap.cy, place}, width);
}

const RelayCfgDialog::Entry& RelayCfgDialog::EntryOf(int id, int i) const {
  const std::vector<Entry>& entries = fields_.at(id).entries;
  return entries.at(entries.size() > 1 ? i : 0);
}

RelayCfgDialog::Entry& RelayCfgDialog::EntryOf(int id, int i) {
  return const_cast<Entry&>(std::as_const(*this).EntryOf(id, i));
}

void RelayCfgDialog::Reinterpret(int id, int i, int value) {
  Entry& entry = EntryOf(id, i);
  entry.read = entry.value = value;
}

RelayCfgDialog::Choices RelayCfgDialog::ChoicesOf(int id, int) const {
  return fields_.at(id).choices;
}

bool RelayCfgDialog::Offers(int id, int i, int value) const {
  return std::ranges::count(ChoicesOf(id, i), value, &Choice::value) > 0;
}

bool RelayCfgDialog::IsTouched(int id, int i) const {
  const Entry& entry = EntryOf(id, i);
  return IsInUse(id, i) &&
         (!entry.was_in_use || entry.value != entry.read || entry.text != entry.text_read);
}

bool RelayCfgDialog::IsChanged(int id) const {
  const SetupField& field = fields_.at(id);
  for (int i = 0; i < std::ssize(field.entries); ++i) {
    const Entry& entry = field.entries[i];
    if (field.kind == kText ? entry.text != entry.text_read
                            : entry.value != entry.read && IsInUse(id, i)) {
      return true;
    }
  }
  return false;
}

void RelayCfgDialog::BeginUse() {
  for (auto& [id, field] : fields_) {
    for (int i = 0; i < std::ssize(field.entries); ++i)
      field.entries[i].was_in_use = IsInUse(id, i);
  }
  ShowFields();
}

void RelayCfgDialog::KeepTexts() {
  constexpr double kBeyondAnyRange = 1e6;
  for (const auto& [id, field] : fields_) {
    if (field.kind < kNumber) continue;
    Entry& entry = EntryOf(id, channel_);
    entry.text = GetDlgItemText(id);
    if (field.kind == kText) continue;
    const double typed = std::fmin(std::fmax(ReadUserNumber(entry.text), -1), kBeyondAnyRange);
    entry.value = static_cast<int>(std::lround(field.kind == kThousandths ? typed * 1000 : typed));
  }
}

void RelayCfgDialog::ShowFields() {
  for (const auto& [id, field] : fields_) {
    const Entry& entry = EntryOf(id, channel_);
    for (const int control : field.controls) EnableDlgItem(control, IsInUse(id, channel_));
    if (field.kind == kList) {
      ShowList(id);
    } else if (field.kind == kRadios) {
      const auto chosen = std::ranges::find(field.choices, entry.value, &Choice::value);
      CheckRadio(id, static_cast<int>(chosen - field.choices.begin()));
    } else if (field.kind == kCheck) {
      CheckDlgButton(id, entry.value != 0);
    } else {
      SetDlgItemText(id, entry.text);
    }
  }
  // Another delay, which the relay had before, stays until the user chooses.
  if (NeedsFirstDelay() && Item<CComboBox>(kDelay).GetCurSel() == 0) EnableDlgItem(kDelay, false);
}

void RelayCfgDialog::ShowList(int id) {
  auto& list = Item<CComboBox>(id);
  const int value = Value(id, channel_);
  list.ResetContent();
  for (const Choice& choice : ChoicesOf(id, channel_))
    list.AddString(choice.text.text, choice.value);
  const int row = list.FindItemData(value);
  list.SetCurSel(row >= 0 ? row : list.AddString(QDFormat(L"? (%d)", value), value));
}

void RelayCfgDialog::OnField(int control) {
  const auto& [id, field] = *std::ranges::find_if(fields_, [control](const auto& one) {
    return std::ranges::count(one.second.controls, control);
  });
  KeepTexts();
  int chosen = 0;
  if (field.kind == kList) {
    const auto& list = Item<CComboBox>(id);
    chosen = static_cast<int>(list.GetItemData(list.GetCurSel()));
  } else {
    chosen = field.kind == kRadios ? field.choices.at(control - id).value : IsDlgButtonChecked(id);
  }
  OnChanged(id, std::exchange(EntryOf(id, channel_).value, chosen));
  if ((id == kType || id == kThreshold || id == kDelay) && NeedsFirstDelay()) {
    SetValue(kDelay, channel_, ChoicesOf(kDelay, channel_).front().value);
  }
  ShowFields();
}

void RelayCfgDialog::TurnTo(int i) {
  if (i < 0 || i >= channels_) return;
  KeepTexts();
  channel_ = i;
  ShowFields();
}

bool RelayCfgDialog::IsValid() {
  KeepTexts();
  return true;
}

bool RelayCfgDialog::RefuseChannel(int id, int i, const Words& message) {
  Item<CTabCtrl>(kChannelTabs).SetCurSel(i);
  TurnTo(i);
  return Refuse(id, message);
}

DeviceSetupDialog::Change RelayCfgDialog::IsModified() {
  Change change = kNoChange;
  for (const auto& [id, field] : fields_) {
    if (IsChanged(id)) change = std::max(change, field.setting ? kInstrumentChange : kNodeChange);
  }
  return change;
}

void RelayCfgDialog::Store(QDCfgRecord& cfg) const {
  for (const auto& [id, field] : fields_) {
    for (int i = 0; field.setting && i < std::ssize(field.entries); ++i) {
      if (IsInUse(id, i)) field.setting->set(cfg, i, field.entries[i].value);
    }
  }
}

void RelayCfgDialog::PutChanges(const QDCfgRecord& wanted, QDCfgRecord& present) {
  // A delay is meant for its current, and a current for its range: these go together.
  constexpr int kTrip[] = {kType, kWorkMode, kThreshold, kDelay, kDelayOff};
  const auto each = [this](const auto& use) {
    for (auto& [id, field] : fields_) {
      for (int i = 0; field.setting && i < std::ssize(field.entries); ++i) {
        use(id, *field.setting, i, field.entries[i]);
      }
    }
  };
  std::set<int> trips;  // the channels
  each([&](int id, const Setting& setting, int i, Entry& entry) {
    entry.was_sent |= setting.get(wanted, i) != setting.get(read_, i);
    if (entry.was_sent && std::ranges::count(kTrip, id) > 0) trips.insert(i);
  });
  each([&](int id, const Setting& setting, int i, const Entry& entry) {
    const bool is_trip = std::ranges::count(kTrip, id) > 0;
    if (is_trip ? trips.contains(i) : entry.was_sent)
      setting.set(present, i, setting.get(wanted, i));
  });
}

void RelayCfgDialog::KeepInDevice() {
  if (!fields_.contains(kChannelName)) return;
  if (XmlNode* old = node_.Node(L"Channels")) node_.RemoveChild(old);
  XmlNode& channels = *node_.NewChild(L"Channels");
  for (int i = 0; i < channels_; ++i) {
    XmlNode& channel = *channels.NewChild(L"Channel");
    channel.SetValue(L"Num", i + 1);
    channel.SetValue(L"Description", TextOf(kChannelName, i).Text());
  }
  relay_.UpdateChannelDescription(channels);
}

}  // namespace relay
