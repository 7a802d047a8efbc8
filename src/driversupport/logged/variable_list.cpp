#include "driversupport/logged/variable_list.h"

#include "driversupport/logged/virtual_variable.h"
#include "driversupport/variable_names.h"

QDVariableList& QDVariableList::operator=(const QDVariableList& other) {
  if (this == &other) return *this;
  variables_.clear();
  for (const auto& variable : other.variables_) {
    if (const auto* of_driver = dynamic_cast<const QDDriverVariable*>(variable.get())) {
      variables_.push_back(std::make_unique<QDDriverVariable>(*of_driver));
    } else if (const auto* stored = dynamic_cast<const QDVirtualVariable*>(variable.get())) {
      variables_.push_back(std::make_unique<QDVirtualVariable>(*stored));
    }
  }
  return *this;
}

void QDVariableList::AddVariable(const wchar_t* name) {
  if (*name == 0) return;
  variables_.push_back(std::make_unique<QDDriverVariable>(WithoutBrackets(name)));
}

void QDVariableList::AddVariable(const wchar_t* name, const tagSVariableInfo& info) {
  if (*name == 0) return;
  auto variable = std::make_unique<QDVirtualVariable>();
  variable->Setup(WithoutBrackets(name));
  variable->SetInfo(info);
  variables_.push_back(std::move(variable));
}

int QDVariableList::VariableIndex(const wchar_t* name) const {
  const auto found = std::find_if(
      variables_.begin(), variables_.end(),
      [name](const auto& variable) { return variable->Name().View() == std::wstring_view(name); });
  return found == variables_.end() ? -1 : static_cast<int>(found - variables_.begin());
}

void QDVariableList::Lock() {
  std::erase_if(variables_, [](const auto& variable) { return !variable->Lock(); });
}

void QDVariableList::Unlock() {
  for (const auto& variable : variables_) variable->Unlock();
}

std::unique_ptr<QDVariable> QDVariableList::Delete(Variables::iterator position) {
  std::unique_ptr<QDVariable> variable = std::move(*position);
  variables_.erase(position);
  return variable;
}

std::vector<QDDriver*> QDVariableList::Drivers(Filtered filtered) const {
  std::vector<QDDriver*> drivers;
  for (const auto& variable : variables_) {
    const auto* of_driver = dynamic_cast<const QDDriverVariable*>(variable.get());
    QDDriver* driver = of_driver ? of_driver->Driver() : nullptr;
    if (!driver || (filtered == kWithoutFiltered && (of_driver->Flags() & 1))) continue;
    const std::wstring_view id(driver->Id());
    const bool listed = std::any_of(drivers.begin(), drivers.end(), [&](const QDDriver* other) {
      return other == driver || (!id.empty() && id == other->Id());
    });
    if (!listed) drivers.push_back(driver);
  }
  return drivers;
}
