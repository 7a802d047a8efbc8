#include "driversupport/devices/common/model_tables.h"

#include <stdexcept>
#include <string>

#include "driversupport/descriptions.h"
#include "driversupport/devices/common/name_pattern.h"
#include "driversupport/devices/common/variable_places.h"
#include "driversupport/history/std_format.h"
#include "driversupport/variable_titles.h"
#include "platform/system/text/text.h"

namespace {

// A phase as names and as titles have it.
struct Phase {
  const wchar_t* suffix;
  const char* title[3];
};
constexpr char kL1[] = "IDS_00153", kL2[] = "IDS_00154", kL3[] = "IDS_00155";
constexpr char kThreePhase[] = "IDS_00156";
constexpr Phase kPhases[] = {
    {L"1", {kL1}},       {L"2", {kL2}},       {L"3", {kL3}},       {L"", {kThreePhase}},
    {L"12", {kL1, "2"}}, {L"23", {kL2, "3"}}, {L"31", {kL3, "1"}}, {L"123", {"IDS_00934"}},
};
constexpr Phase kNoPhase = {L"", {}};

std::span<const Phase> PhasesOf(Phases phases) {
  if (phases == Phases::kNone) return {&kNoPhase, 1};
  const bool lines = phases == Phases::kLines || phases == Phases::kLinesTotal;
  const int first = lines ? 4 : phases == Phases::kTotal ? 3 : 0;
  return std::span(kPhases).subspan(first, CountOf(phases));
}

constexpr const char* kTariffTexts[] = {"IDS_00216", "IDS_00219", "IDS_00222"};
constexpr char kNoVariable[] = "the model has no such variable";
constexpr char kBeginText[] = "IDS_34452", kEndText[] = "IDS_34453";

std::string TextId(std::string_view digits) {
  return Format("IDS_%05d", ReadInt(std::string(digits).c_str()));
}

// The part of "157/158/159" for a kind; the last one when there are fewer.
std::string_view ForKind(std::string_view piece, ValueKind kind) {
  int skip = kind == ValueKind::kMaximum ? 1 : kind == ValueKind::kMinimum ? 2 : 0;
  for (size_t bar; skip > 0 && (bar = piece.find('/')) != piece.npos; --skip) {
    piece.remove_prefix(bar + 1);
  }
  return piece.substr(0, piece.find('/'));
}

// See VariableRow::title. A text that begins with a digit has an apostrophe in front ("'1Q"), and
// a text id may end in the mark "~".
std::string MakeTitle(std::string_view pieces, ValueKind kind, const Phase& phase, int number) {
  std::vector<std::string> texts;
  const auto add = [&texts](std::string text) { texts.push_back(std::move(text)); };
  while (!pieces.empty()) {
    const std::string_view whole = pieces.substr(0, pieces.find(' '));
    const std::string_view piece = ForKind(whole, kind);
    if (!texts.empty()) add(" ");
    if (piece == "p") {
      for (const char* text : phase.title) {
        if (text) add(text);
      }
    } else if (piece == "t") {
      add(kTariffTexts[number - 1]);
    } else if (piece[0] == '\'') {
      add(std::string(piece.substr(1)));
    } else if (piece[0] < '0' || piece[0] > '9') {
      std::string text(piece);
      if (text.back() == '#') text.replace(text.size() - 1, 1, std::to_string(number));
      add(std::move(text));
    } else if (piece.back() == '#') {
      QDString numbered;
      JoinVarParamTitle(numbered, TextId(piece).c_str(), number);
      add(numbered.Text());
    } else {
      add(TextId(piece));
      if (piece.back() == '~') add("~");
    }
    pieces.remove_prefix(std::min(whole.size() + 1, pieces.size()));
  }
  if (kind == ValueKind::kBegin || kind == ValueKind::kEnd) {
    add(" ");
    add(kind == ValueKind::kBegin ? kBeginText : kEndText);
  }
  std::vector<const char*> list;
  for (const std::string& text : texts) list.push_back(text.c_str());
  QDString title;
  JoinVarTitle(title, list);
  return title.Text();
}

void AddModule(int module, std::wstring& name, std::string& title) {
  QDString numbered, whole;
  JoinVarParamTitle(numbered, "IDS_34796", module);
  JoinVarTitle(whole, title.c_str(), " ", numbered.Text());
  title = whole.Text();
  name.insert(0, Format(L"M%02d", module));
}

// The n-th bit of a run is a bit of a register like any other.
void PlaceInRun(ModelTables::BlockField& field, int n) {
  field.raw = Raw::kBit;
  field.address += n / 16;
  field.bit = n % 16;
}

// A current has no sign, whatever its register is.
bool LosesSign(Raw raw, const QDVariableDescription& variable) {
  return (raw == Raw::kS16 || raw == Raw::kS32) && !ModelTables::HoldsSign(variable.std_type) &&
         variable.measure_units != kUnitsAmpere;
}

int SampleModeOf(const SampleModes& modes, ValueKind kind) {
  switch (kind) {
    case ValueKind::kMaximum:
      return modes.maximum;
    case ValueKind::kMinimum:
      return modes.minimum;
    case ValueKind::kBegin:
      return kSampleFirst;
    case ValueKind::kEnd:
      return kSampleLast;
    default:
      return modes.instant;
  }
}

bool IsStored(const VariableRow& row, ValueKind kind) {
  if (row.std_type == kNotStored || kind == ValueKind::kBegin || kind == ValueKind::kEnd) {
    return false;
  }
  return kind == ValueKind::kInstant || row.extreme_code_step != 0;
}

int CodeOffset(const VariableRow& row, ValueKind kind) {
  const int steps = kind == ValueKind::kMaximum ? 1 : kind == ValueKind::kMinimum ? 2 : 0;
  return steps * row.extreme_code_step;
}

}  // namespace

bool ModelTables::HoldsSign(uint16_t std_type) {
  return std_type != kStdUnsigned32 && std_type != kStdUnsigned16 && std_type != kStdUnsigned8;
}

ModelTables::ModelTables(const DeviceModel& model) : model_(model) {
  for (const VariableGroup& group : model.variables) AddVariables(group);
  for (int i = 0; i < Size(); ++i) names_.emplace(variables_[i].description->name, i);
  for (const Block& block : model.blocks) ResolveBlock(block);
  for (const UnitGroup& group : model.units) unit_members_.push_back(Matching(group.variables));
  for (const Output& output : model.outputs) Place(output.variable);
  ResolveHistory();
  CheckCounters();
  for (const Spectrum& spectrum : model.spectra) ResolveSpectrum(spectrum);
}

void ModelTables::Refuse(std::wstring_view row, const char* why) const {
  throw std::logic_error(WideToUtf8(model_.type) + ", " + WideToUtf8(row) + ": " + why);
}

// Without its row, a counter's reading would be taken for what each period has consumed.
void ModelTables::CheckCounters() const {
  if (!model_.file_tag || model_.counts_itself) return;
  for (int i = 0; i < Size(); ++i) {
    const QDVariableDescription& variable = *variables_[i].description;
    const bool counts = variable.sample_mode == kSampleDifferential;
    if (counts && variable.std_type != kNotStored && !CounterOf(i)) {
      Refuse(variable.name, "a stored counter needs a row in the model's `counters`");
    }
  }
}

void ModelTables::AddVariables(const VariableGroup& group) {
  if (group.by_number) {
    for (int number = group.first; number <= group.last; ++number) {
      for (const VariableRow& row : group.rows) AddRow(group, row, number);
    }
  } else {
    for (const VariableRow& row : group.rows) {
      for (int number = group.first; number <= group.last; ++number) AddRow(group, row, number);
    }
  }
}

void ModelTables::AddRow(const VariableGroup& group, const VariableRow& row, int number) {
  const ValueKind kind = group.kind;
  const int user_decimals = group.user_decimals < 0 ? row.user_decimals : group.user_decimals;
  uint32_t flags = group.flags ? group.flags : row.flags;
  if (kind != ValueKind::kInstant && row.extreme_code_step == 0) flags = kFlagEvent | kFlagScreen;
  size_t code = 0;
  for (const Phase& phase : PhasesOf(row.phases)) {
    const bool stored = IsStored(row, kind) && row.std_codes[code] != kNoCode;
    std::wstring name = ExpandName(row.name, kind, phase.suffix, number);
    std::string title = row.title ? MakeTitle(row.title, kind, phase, number)
                                  : "<textStr>" + WideToUtf8(name) + "</textStr>";
    if (group.module > 0) AddModule(group.module, name, title);
    QDVariableDescription description = {
        .name = SharedText(name.c_str()),
        .title_xml = SharedText(title.c_str()),
        .sample_mode = SampleModeOf(row.samples, kind),
        .measure_units = row.units,
        .units_factor = row.units_factor,
        .decimals = row.decimals,
        .user_unit_factor = row.units_factor,
        .user_decimals = user_decimals < 0 ? row.decimals : user_decimals,
        .flags = flags,
        .std_type = stored ? row.std_type : kNotStored,
        .std_code = 0,
    };
    if (stored) {
      description.std_code =
          static_cast<uint16_t>(row.std_codes[code] + CodeOffset(row, kind) +
                                row.std_code_step * (number - group.first) + group.code_offset);
    }
    ++code;
    // What a counter read at the ends of a period is worked out, never forced.
    const bool polled = kind != ValueKind::kBegin && kind != ValueKind::kEnd;
    variables_.push_back(
        {SharedDescription(description), polled ? row.variable_class : VariableClass::kPlain});
  }
}

std::unique_ptr<QDDriver::CVariable> ModelTables::MakeVariable(int index) const {
  const Variable& variable = variables_[index];
  switch (variable.variable_class) {
    case VariableClass::kOutput:
      return std::make_unique<QDDriver::COutputVariable>(*variable.description);
    case VariableClass::kMaxDemand:
      return std::make_unique<QDDriver::CMaxdemandVariable>(*variable.description);
    case VariableClass::kFlow:
      return std::make_unique<QDDriver::CFlowVariable>(*variable.description);
    default:
      return std::make_unique<QDDriver::CVariable>(*variable.description);
  }
}

int ModelTables::Find(std::wstring_view name) const {
  const auto found = names_.find(name);
  return found == names_.end() ? -1 : found->second;
}

int ModelTables::Place(std::wstring_view name) const {
  const int place = Find(name);
  if (place < 0) Refuse(name, kNoVariable);
  return place;
}

std::vector<int> ModelTables::Matching(std::wstring_view patterns) const {
  std::vector<int> matching;
  for (int i = 0; i < Size(); ++i) {
    if (NameMatchesAny(patterns, variables_[i].description->name)) matching.push_back(i);
  }
  return matching;
}

void ModelTables::ResolveBlock(const Block& block) {
  std::vector<BlockField>& fields = fields_.emplace_back();
  only_with_.push_back(Matching(block.only_with));
  if (*block.only_with && only_with_.back().empty()) Refuse(block.only_with, kNoVariable);
  for (const FieldGroup& group : block.groups) {
    for (int i = 0; i < group.count; ++i) {
      const int offset = group.offset + i * group.stride;
      for (const Field& field : group.fields) {
        const auto expand = [&](const wchar_t* pattern) {
          return ExpandName(pattern, group.kind, L"", group.first + i);
        };
        const std::wstring name = expand(field.variable);
        if (field.if_there && Find(name) < 0) continue;
        const int variable = Place(name);
        if (LosesSign(field.raw, *variables_[variable].description)) {
          Refuse(name, "it is read with a sign and stored without one");
        }
        const bool splits = field.raw == Raw::kSplitS32 || field.raw == Raw::kS32ByPower ||
                            field.raw == Raw::kS32NegatedByPower;
        fields.push_back({.address = offset + field.at,
                          .variable = variable,
                          .export_variable = splits ? Find(L"N" + name) : -1,
                          .raw = field.raw,
                          .scale = field.scale,
                          .sign_address = field.sign_at + offset,
                          .zero_with = field.zero_with ? Place(expand(field.zero_with)) : -1,
                          .bit = field.bit});
        if (field.raw == Raw::kBitRun) PlaceInRun(fields.back(), i);
      }
    }
  }
}

void ModelTables::ResolveHistory() {
  history_.resize(variables_.size());
  for (const CounterRange& counter : model_.counters) {
    for (int i = 0; i < Size(); ++i) {
      const std::wstring name = variables_[i].description->name;
      if (!NameMatchesAny(counter.variables, name)) continue;
      counters_[i] = &counter;
      counter_list_.push_back(i);
      history_[i].counter = i;
      for (const auto& [ending, kind] :
           {std::pair(L"B", ValueKind::kBegin), {L"E", ValueKind::kEnd}}) {
        const int companion = Find(name + ending);
        if (companion >= 0) history_[companion] = {.end = kind, .counter = i};
      }
    }
  }
  for (int i = 0; i < Size(); ++i) {
    if (variables_[i].variable_class != VariableClass::kFlow) continue;
    history_[i].counter = Find(L"C" + std::wstring(variables_[i].description->name + 1));
    history_[i].rate = true;
  }
  for (const Computed& computed : model_.computed) {
    if (Matching(computed.variable).empty()) Refuse(computed.variable, kNoVariable);
    const bool numbered = std::wstring_view(computed.variable).find(L'#') != std::wstring::npos;
    for (ValueKind kind : {ValueKind::kInstant, ValueKind::kMaximum, ValueKind::kMinimum}) {
      for (int number = numbered; number <= (numbered ? 3 : 0); ++number) {
        ResolveComputed(computed, kind, number);
      }
    }
  }
}

void ModelTables::ResolveComputed(const Computed& computed, ValueKind kind, int number) {
  const int variable = Find(ExpandName(computed.variable, kind, L"", number));
  if (variable < 0 || history_[variable].rule >= 0) return;
  history_[variable].rule = static_cast<int>(computed_.size());
  ComputedRow& row = computed_.emplace_back(ComputedRow{computed.rule, {}, {}});
  const auto find = [&](const wchar_t* part, int place) {
    return Find(ExpandName(part, kind, L"", number > 0 ? number : place));
  };
  for (int i = 0; i < std::ssize(row.parts); ++i) {
    row.parts[i] = find(computed.parts[i] ? computed.parts[i] : computed.parts[0], i + 1);
  }
  for (int i = 0; i < std::ssize(row.reactive); ++i) {
    const int power = computed.reactive[i] ? find(computed.reactive[i], i + 1) : -1;
    row.reactive[i] = power < 0 ? row.parts.back() : power;
  }
}

void ModelTables::ResolveSpectrum(const Spectrum& spectrum) {
  for (const Phase& phase : PhasesOf(Phases::kL123)) {
    const auto find = [&](const wchar_t* pattern, int order) {
      return Place(ExpandName(pattern, ValueKind::kInstant, phase.suffix, order));
    };
    std::vector<int>& harmonics = history_[find(spectrum.variable, 0)].harmonics;
    for (int order = 2; order <= spectrum.last_order; ++order) {
      harmonics.push_back(find(spectrum.harmonics, order));
    }
  }
}

const CounterRange* ModelTables::CounterOf(int index) const {
  const auto found = counters_.find(index);
  return found == counters_.end() ? nullptr : found->second;
}
