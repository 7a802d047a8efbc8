#pragma once

#include "driversupport/driver_variable.h"

// The variables that a request for stored history asks for. A variable's place in the list is its
// index in every record of the answer.
class QDVariableList {
 public:
  using Variables = std::vector<std::unique_ptr<QDVariable>>;

  QDVariableList() = default;
  // Copies of the handles, unbound.
  QDVariableList(const QDVariableList& other) { *this = other; }
  QDVariableList& operator=(const QDVariableList& other);
  virtual ~QDVariableList() = default;

  // Appends a driver's variable by its full name, which may stand in square brackets. An empty name
  // does nothing.
  void AddVariable(const wchar_t* name);
  // Appends a variable that only files know.
  void AddVariable(const wchar_t* name, const tagSVariableInfo& info);

  unsigned NVars() const { return static_cast<unsigned>(variables_.size()); }
  Variables::iterator VarsBegin() { return variables_.begin(); }
  Variables::iterator VarsEnd() { return variables_.end(); }
  Variables::const_iterator VarsBegin() const { return variables_.begin(); }
  Variables::const_iterator VarsEnd() const { return variables_.end(); }
  // The place of the first variable with exactly that full name, or -1.
  int VariableIndex(const wchar_t* name) const;

  // Binds all variables. Those that can't be bound leave the list; the others keep their order.
  void Lock();
  void Unlock();
  // Takes a variable out of the list.
  std::unique_ptr<QDVariable> Delete(Variables::iterator position);
  void DeleteAll() { variables_.clear(); }

  // The drivers of the bound variables, each once, in order of the list; on demand without those
  // that are only asked for by tariff.
  enum Filtered { kWithoutFiltered = 0, kWithFiltered = 1 };
  std::vector<QDDriver*> Drivers(Filtered filtered) const;

 private:
  Variables variables_;
};
