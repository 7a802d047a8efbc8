#include "plugins/iomodules/channels_dialog.h"

#include "core/main_cfg.h"
#include "tools/numbers.h"
#include "xmlsupport/creator_view.h"

using namespace iomodule;
using namespace ui;

namespace {

// By field.
constexpr struct {
  int heading, share;
  Kind kind;
  int limit;
} kColumns[] = {{284_text, 28, kEdit, 0},
                {295_text, 18, kEdit, 0},
                {542_text, 18, kEdit, 10},
                {543_text, 18, kEdit, 10},
                {544_text, 18, kComboBox, 0}};

constexpr int kWidth = 640;       // pixels
constexpr int kNumberWidth = -6;  // millimetres

// A number, and behind it a control for each column.
Cell InColumns(const Cell& number, std::span<const int> ids) {
  std::vector<Cell> cells{Sized(kNumberWidth, number)};
  for (size_t i = 0; i < ids.size(); ++i) {
    const int share = ids.size() == 1 ? 100 : kColumns[i].share;
    cells.insert(cells.end(), {kHalfSmallGap, Sized(share, Put(ids[i]))});
  }
  return Row(std::move(cells));
}

QDWString NumberText(double value) {
  constexpr int kUpToThreeDecimals = -3;
  QDWString text;
  FormatNumber(text, value, kUpToThreeDecimals, true);
  return text;
}

}  // namespace

ModuleChannelsDialog::ModuleChannelsDialog(const OptionsCall& call, const Module& module)
    : FormDialog(call.parent), module_(module), device_(call.device), node_(call.node) {}

// --- Showing

bool ModuleChannelsDialog::OnInitDialog() {
  SetWindowText(Words(32256_text).text);
  BeginPage({});
  const Cell inputs = AddFamily(module_.inputs), outputs = AddFamily(module_.outputs);
  EndPage({module_.scaled ? Cell(Column{inputs, outputs}) : Cell(Row{inputs, outputs}), kWidth});
  Finish();
  return true;
}

Cell ModuleChannelsDialog::AddFamily(const Family& family) {
  std::vector<Line> lines;
  for (int n = 1; n <= family.count; ++n) {
    lines.push_back({&family, FindVariable(device_, family.Code(n)).has_value(), Load(family, n)});
  }
  const Traits look{.disabled = std::ranges::none_of(lines, &Line::present)};
  const int frame = Add(kGroupBox, family.title, look);
  std::vector<int> headings;
  for (int i = 0; i < Fields(); ++i) headings.push_back(Add(kLabel, kColumns[i].heading, look));
  std::vector<Cell> rows{InColumns(Put(Add(kLabel)), headings)};
  for (Line& line : lines) {
    rows.insert(rows.end(), {kHalfSmallGap, AddLine(line)});
    lines_.push_back(line);
  }
  return Box(frame, {Column(std::move(rows))});
}

Cell ModuleChannelsDialog::AddLine(Line& line) {
  const int number = Add(kLabel, QDFormat(L"%d", line.loaded.number), {.disabled = !line.present});
  for (int i = 0; i < Fields(); ++i) {
    line.ids[i] =
        Add(kColumns[i].kind, {}, {.limit = kColumns[i].limit, .disabled = !line.present});
  }
  if (line.present) SetDlgItemText(line.ids[kDescription], line.loaded.description);
  if (const std::optional<Scale>& scale = line.loaded.scale; scale && line.present) {
    SetDlgItemText(line.ids[kUnit], scale->unit);
    SetDlgItemText(line.ids[kZero], NumberText(scale->zero));
    SetDlgItemText(line.ids[kFullScale], NumberText(scale->full_scale));
    auto& types = static_cast<CComboBox&>(Added(line.ids[kType]));
    for (const wchar_t* type : kSignalTypes) types.AddString(type);
    types.SetCurSel(scale->type);
  }
  return InColumns(Put(number), std::span(line.ids).first(Fields()));
}

ChannelSetup ModuleChannelsDialog::Load(const Family& family, int number) const {
  ChannelSetup channel{number, {}, module_.scaled ? std::optional(Scale()) : std::nullopt};
  const XmlNode* entry = family.Entry(node_, number);
  if (!entry) return channel;
  channel.description = entry->Value(L"Description");
  if (!module_.scaled) return channel;
  channel.scale = {entry->Value(L"Unit"), ReadDouble(entry->Value(L"Zero")),
                   ReadDouble(entry->Value(L"FullScale", L"100"))};
  for (int type = 0; type < std::ssize(kSignalTypes); ++type) {
    if (entry->Value(L"Type") == kSignalTypes[type]) channel.scale->type = type;
  }
  return channel;
}

int ModuleChannelsDialog::FieldOf(const wchar_t* code, Field field) const {
  for (const Line& line : lines_) {
    if (line.family->Code(line.loaded.number) == code) return line.ids[field];
  }
  return 0;
}

// --- Storing

ChannelSetup ModuleChannelsDialog::Typed(const Line& line) const {
  // A field that was left alone keeps the decimals that it does not show.
  const auto number = [&](Field field, double loaded) {
    const QDWString text = GetDlgItemText(line.ids[field]);
    return text == NumberText(loaded) ? loaded : ReadUserNumber(text);
  };
  ChannelSetup typed{line.loaded.number, GetDlgItemText(line.ids[kDescription])};
  if (const std::optional<Scale>& loaded = line.loaded.scale) {
    typed.scale = {GetDlgItemText(line.ids[kUnit]), number(kZero, loaded->zero),
                   number(kFullScale, loaded->full_scale),
                   std::max(0, static_cast<CComboBox&>(Added(line.ids[kType])).GetCurSel())};
  }
  return typed;
}

bool ModuleChannelsDialog::IsValid(const Line& line) {
  const std::optional<Scale> scale = Typed(line).scale;
  if (!scale) return true;
  const QDWString zero = GetDlgItemText(line.ids[kZero]);
  const QDWString top = GetDlgItemText(line.ids[kFullScale]);
  const struct {
    bool good;
    Field field;
    Words reason;
  } checks[] = {
      {!zero.IsEmpty(), kZero, 32258_text},
      {!top.IsEmpty(), kFullScale, 32259_text},
      {IsValidNumber(zero.Text(), -1), kZero, 32325_text},
      {IsValidNumber(top.Text(), -1), kFullScale, 32326_text},
      {scale->zero <= kLargestScale, kZero, {679_text, kLargestScale}},
      {scale->full_scale <= kLargestScale, kFullScale, {679_text, kLargestScale}},
      {scale->IsInOrder(*line.family), kZero, 553_text},
  };
  for (const auto& check : checks) {
    if (check.good) continue;
    Words message(line.family->outputs ? 548_text : 560_text, line.loaded.number);
    RefuseField(line.ids[check.field], message.text += check.reason.text);
    return false;
  }
  return true;
}

const XmlNode* ModuleChannelsDialog::Store(const Family& family) {
  XmlNode* list = nullptr;
  for (const Line& line : lines_) {
    if (!line.present || line.family != &family) continue;
    if (!list) {
      node_->EraseTag(family.ListTag());
      list = node_->NewChild(family.ListTag());
    }
    Typed(line).Store(*node_, family);
  }
  return list;
}

void ModuleChannelsDialog::OnOK() {
  bool changed = false;
  for (const Line& line : lines_) {
    if (!line.present) continue;
    if (!IsValid(line)) return;
    changed |= Typed(line) != line.loaded;
  }
  if (!changed) return EndDialog(IDCANCEL);
  const XmlNode *inputs = Store(module_.inputs), *outputs = Store(module_.outputs);
  QDMainCfg::Get().SetDirty(true);
  module_.update(device_, inputs, outputs);
  EndDialog(IDOK);
}
