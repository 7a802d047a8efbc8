#include "driversupport/virtual/calculated_variables.h"

#include "driversupport/formulas/references.h"
#include "driversupport/variable_names.h"
#include "driversupport/virtual/calculated_variable.h"
#include "support/driver_types.h"
#include "support/value.h"
#include "tools/guid.h"
#include "tools/xml/xml_elements.h"
#include "tools/xml/xml_nodes.h"

namespace {

constexpr int kSteadyPeriod = 60;  // seconds between the values that a steady variable is given
constexpr uint32_t kForcedFlags = kCalculatedVariableUses | kFlagForcible;

struct SampleMode {
  const wchar_t* text;
  int mode;
};
constexpr SampleMode kSampleModes[] = {{L"MAX", kSampleMax},
                                       {L"MIN", kSampleMin},
                                       {L"LAST", kSampleLast},
                                       {L"DIFFERENTIAL", kSampleDifferential}};

int SampleModeOf(const QDWString& text) {
  for (const SampleMode& known : kSampleModes) {
    if (text == known.text) return known.mode;
  }
  return kSampleAverage;
}

std::string TitleXml(const QDWString& title) {
  std::string xml;
  AppendElement(xml, "textStr", title);
  return xml;
}

// What a formula is worth before any driver runs; kNoFormulaValue when it can't be computed.
double InitialValue(const QDWString& text) {
  QDEvaluator formula(text);
  double value = 0;
  int type = 0;
  if (formula.AnalizeExpression() == 0) formula.Evaluate(value, type);
  return value;
}

}  // namespace

QDDriverVirtualCalculatedVariables::QDDriverVirtualCalculatedVariables() : QDDriverVirtual(1) {
  SetVariable(0, NewStatus());
  SetStatus(kStatusStarting);
  SetId(Class());
  SetName(Class());
}

const wchar_t* QDDriverVirtualCalculatedVariables::Class() const {
  return driver_type::kVirtualCalculated;
}

bool QDDriverVirtualCalculatedVariables::CanLockDriver(const wchar_t* name) {
  return wcscmp(name, Name()) == 0;
}

bool QDDriverVirtualCalculatedVariables::LoadCfg(const XmlNode& group) {
  SetId(NewGuidText());
  SetName(JoinDriverName(Class(), group.Value(L"name")));
  SetDescription(L"");

  const XmlNode* variables = group.Node(L"variables");
  if (!variables) return false;
  std::vector<std::unique_ptr<CVariable>> made;
  made.push_back(NewStatus());
  for (const XmlNode* variable : variables->Childs()) {
    if (!variable->Value(L"name").IsEmpty()) made.push_back(NewVariable(*variable));
  }
  auto table = std::make_unique<CVariableTable>(static_cast<int>(made.size()));
  for (size_t i = 0; i < made.size(); ++i) table->Set(static_cast<int>(i), std::move(made[i]));
  ExchangeVariables(std::move(table));
  SetStatus(kStatusStarting);
  return true;
}

std::unique_ptr<QDDriver::CVariable> QDDriverVirtualCalculatedVariables::NewVariable(
    const XmlNode& node) const {
  const QDWString name = node.Value(L"name");
  QDWString title = node.Value(L"title");
  if (title.IsEmpty()) title = name;
  const std::string title_xml = TitleXml(title);
  const QDWString units_text = node.Value(L"units");
  const int units = units_text.IsEmpty() ? kUnitsNone : RegisterUnitsText(units_text);
  const int sample_mode = SampleModeOf(node.Value(L"sampleMode"));
  const QDWString formula = node.Value(L"value");

  std::unique_ptr<CVariable> variable;
  if (IsTrue(node, L"isForced")) {
    variable = std::make_unique<COutputVariable>(name, title_xml.c_str(), sample_mode, units, 0, 6,
                                                 kNotStored, 0, 0);
    variable->SetFlags(kForcedFlags);
    const double value = InitialValue(formula);
    if (value != kNoFormulaValue) variable->SetValue(value);
  } else {
    variable = std::make_unique<CCalculatedVariable>(*this, name, title_xml.c_str(), sample_mode,
                                                     units, formula);
  }
  variable->SetUserUnits(0, ReadInt(node.Value(L"userDecimals", L"3")));
  return variable;
}

bool QDDriverVirtualCalculatedVariables::Start() {
  SetStatus(kStatusStarting);
  uint32_t flags = 0;
  for (int i = 1; i < NVars(); ++i) {
    if (CCalculatedVariable* formula = Formula(i)) formula->PrepareFormule();
    flags |= Variable(i)->Flags();
  }
  SetFlags(flags);
  SetStatus(NVars() > 1 ? kStatusCommunicating : kStatusStarting);
  return true;
}

QDDriverVirtualCalculatedVariables::CCalculatedVariable*
QDDriverVirtualCalculatedVariables::Formula(unsigned index) const {
  return dynamic_cast<CCalculatedVariable*>(Variable(static_cast<int>(index)));
}

bool QDDriverVirtualCalculatedVariables::SetValue(unsigned index, const QDValue& value) {
  CSingleLock lock(&mutex_, TRUE);
  if (!QDDriver::SetValue(index, value)) return false;
  for (const ForcedValue& forced : TakeForcedValues()) {
    // A forced value counts even when it is lower than the maximum that the variable may keep.
    Variable(static_cast<int>(forced.index))->SetValueAnew(forced.value);
  }
  return true;
}

bool QDDriverVirtualCalculatedVariables::VariableInfo(unsigned index, tagSVariableInfo& info) {
  if (!QDDriver::VariableInfo(index, info)) return false;
  info.period = IsSteady(index) ? kSteadyPeriod : period_.load();
  return true;
}

bool QDDriverVirtualCalculatedVariables::VariableValueInfo(unsigned index,
                                                           tagSVariableValueInfo& info) {
  if (!QDDriver::VariableValueInfo(index, info)) return false;
  if (info.flags & kFlagForcible) info.minimum = std::numeric_limits<int32_t>::min();
  return true;
}

const wchar_t* QDDriverVirtualCalculatedVariables::VariableFormule(unsigned index) const {
  if (CCalculatedVariable* formula = Formula(index)) return formula->Formule();
  const CVariable* variable = Variable(static_cast<int>(index));
  return variable && variable->CanForce() ? L"1" : nullptr;
}

bool QDDriverVirtualCalculatedVariables::IsSteady(unsigned index) const {
  if (CCalculatedVariable* formula = Formula(index)) return formula->IsSteady();
  const CVariable* variable = Variable(static_cast<int>(index));
  return variable && variable->CanForce();
}

bool QDDriverVirtualCalculatedVariables::FollowsTime(unsigned index) const {
  const CCalculatedVariable* formula = Formula(index);
  return formula && formula->FollowsTime();
}
