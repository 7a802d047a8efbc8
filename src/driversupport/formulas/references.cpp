#include "driversupport/formulas/references.h"

#include <algorithm>

#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "driversupport/virtual/calculated_variables.h"
#include "support/driver_types.h"

namespace {

bool Contains(const std::vector<QDWString>& names, const QDWString& name) {
  return std::find(names.begin(), names.end(), name) != names.end();
}

}  // namespace

bool QDPolaca::ReachesStartingDevice() const {
  FormulaReferences reached;
  reached.Follow(*this);
  return reached.starting;
}

bool FormulaReferences::Follow(const QDPolaca& formula) {
  std::vector<QDToken> variables;
  formula.GetDeviceVariables(variables);
  time |= formula.AsksForTime();
  return std::ranges::all_of(variables, [this](const QDToken& variable) {
    return AddReferenceFlags(variable.GetValue());
  });
}

bool FormulaReferences::AddReferenceFlags(const QDWString& name) {
  QDWString driver_name, variable_name;
  SplitDriverVariable(name, driver_name, variable_name);
  const bool calculated = driver_name.StartsWith(driver_type::kVirtualCalculated);
  if (calculated && Contains(path, name)) return false;
  if (calculated && Contains(followed, name)) return true;

  const LockedDriver driver(driver_name);
  if (!driver) return false;
  unsigned index = 0;
  const bool found = driver->LockVariable(variable_name, index);
  if (!calculated) {
    // Some devices have their variables only once they communicate.
    tagSVariableInfo info;
    if (found && driver->VariableInfo(index, info)) flags = flags ? flags & info.flags : info.flags;
    devices = true;
    starting |= driver->Status() == kStatusStarting;
    return true;
  }
  const auto* group = dynamic_cast<QDDriverVirtualCalculatedVariables*>(&*driver);
  const wchar_t* text = found && group ? group->VariableFormule(index) : nullptr;
  if (!text || path.size() == kDeepestFormulas) return false;
  QDEvaluator formula(text);
  formula.EnableDiscriminators(false);
  if (formula.AnalizeExpression() != 0) return false;
  path.push_back(name);
  const bool sound = Follow(formula.Translation());
  path.pop_back();
  followed.push_back(name);
  return sound;
}
