#include "reports/element_values.h"

#include <set>

#include "driversupport/variable_names.h"

AnalysedFormulas::Formula& AnalysedFormulas::Get(const QDWString& text) {
  const auto [place, is_new] = formulas_.try_emplace(text);
  Formula& formula = place->second;
  if (is_new) {
    formula.evaluator.Set(text);
    rules_.ApplyTo(formula.evaluator);
    formula.type = formula.evaluator.AnalizeExpression();
  }
  return formula;
}

std::vector<QDWString> AnalysedFormulas::VariablesOf(std::vector<QDWString> texts) {
  const XmlNode* named = rules_.formulas ? rules_.formulas->Root() : nullptr;
  std::set<QDWString> variables, followed;
  while (!texts.empty()) {
    const Formula& formula = Get(texts.back());
    texts.pop_back();
    if (formula.type == kNoOperand) continue;
    std::vector<QDToken> tokens;
    formula.evaluator.GetDeviceVariables(tokens);
    for (const QDToken& token : tokens) variables.insert(token.GetValue());
    std::vector<QDWString> names;
    formula.evaluator.GetFormules(&names);
    for (const QDWString& name : names) {
      if (!named || !followed.insert(name).second) continue;
      if (const XmlNode* text = named->NodeV(L"formule?name=%s?/text", name.Text())) {
        texts.push_back(text->Value());
      }
    }
  }
  return {variables.begin(), variables.end()};
}

void ElementValues::UseStored(const std::vector<QDWString>& variables) {
  std::map<QDWString, QDLoggerInfo> devices;
  for (const QDWString& name : variables) {
    places_.AddVariable(name);
    devices[DeviceOfVariable(name)].AddVariable(name);
  }
  // Without a record the formulas would take today's values for those of the period.
  record_ = sums_.NewRecord(period_.begin);
  if (period_.Seconds() <= 0) return;
  // A device at a time: where one of a data set's variables has a date, all take room for it.
  for (const auto& [device, wanted] : devices) {
    QDLoggerData data;
    data.Setup(wanted);
    data.ExpectSteps(period_.end - period_.begin);
    data.SelectData(period_.begin, period_.end);
    const auto* summed = data.DataRecord(period_.begin, period_.end);
    int place = 0;
    for (auto i = data.Info().VarsBegin(); summed && i != data.Info().VarsEnd(); ++i, ++place) {
      if (!summed->IsValid(place)) continue;
      QDValue value;
      summed->Value(place, value);
      record_->SetValue(places_.VariableIndex((*i)->Name()), value);
    }
  }
}

std::optional<double> ElementValues::Number(const QDWString& formula, bool missing_is_zero) {
  return Evaluate(formula, kNumericOperand, missing_is_zero);
}

bool ElementValues::Holds(const QDWString& condition) {
  return Evaluate(condition, kBooleanOperand, false) == 1;
}

std::optional<double> ElementValues::Evaluate(const QDWString& text, int wanted,
                                              bool missing_is_zero) {
  auto& [evaluator, type] = formulas_.Get(text);
  if (type != wanted) return {};
  places_.EnableVariablesDefaultValue(missing_is_zero);
  evaluator.SetPeriod(period_.begin, period_.end);
  evaluator.SetRecordData(record_ ? &*record_ : nullptr, &places_);
  double value = 0;
  int result_type = kNoOperand;
  const int code = evaluator.Evaluate(value, result_type);
  // Without a period its functions give 1; that is no reason to show nothing.
  if (code != 0 && (code != kProvisional || evaluator.LacksValue())) return {};
  return value;
}
