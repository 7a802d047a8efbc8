#pragma once

#include <string_view>
#include <unordered_map>
#include <vector>

#include "driversupport/devices/common/device_model.h"
#include "driversupport/variable.h"

// A model's tables with every name looked up, made once and shared by all its devices. A slip in
// them throws a std::logic_error that names the row, and so ends every test of the model. Patterns
// of units, counters and switches may match nothing: one table serves several models.
class ModelTables {
 public:
  explicit ModelTables(const DeviceModel& model);
  ModelTables(const ModelTables&) = delete;
  ModelTables& operator=(const ModelTables&) = delete;

  struct BlockField {
    int address;
    int variable;
    int export_variable;  // -1: none
    Raw raw;
    double scale;
    int sign_address;
    int zero_with;  // -1: none
    int bit;
  };
  struct ComputedRow {
    Rule rule;
    std::array<int, 3> parts;
    std::array<int, 2> reactive;  // the last part without one
  };
  // What the history makes of a variable that is not simply stored.
  struct HistoryRow {
    ValueKind end = ValueKind::kInstant;  // kBegin or kEnd of a counter
    int counter = -1;                     // the counter's variable
    int rule = -1;                        // in Computed()
    std::vector<int> harmonics = {};      // of a spectrum: its variables, from order 2 on
    bool rate = false;                    // the counter's increase in a second
  };

  const DeviceModel& Model() const { return model_; }
  int Size() const { return static_cast<int>(variables_.size()); }
  std::unique_ptr<QDDriver::CVariable> MakeVariable(int index) const;
  // -1 when there is none.
  int Find(std::wstring_view name) const;
  // The index of a variable that the model has to have: any other name throws.
  int Place(std::wstring_view name) const;
  // The variables that the patterns, set apart by spaces, give.
  std::vector<int> Matching(std::wstring_view patterns) const;
  const std::vector<BlockField>& Fields(int block) const { return fields_[block]; }
  // The variables of which one has to be enabled for the block to be read; none: it always is.
  const std::vector<int>& OnlyWith(int block) const { return only_with_[block]; }
  const std::vector<int>& UnitMembers(int group) const { return unit_members_[group]; }
  const HistoryRow& History(int index) const { return history_[index]; }
  // Null when the variable is no counter.
  const CounterRange* CounterOf(int index) const;
  // The indexes of all counters.
  const std::vector<int>& Counters() const { return counter_list_; }
  const ComputedRow& ComputedAt(int rule) const { return computed_[rule]; }

  // Whether a column of that type holds negative numbers.
  static bool HoldsSign(uint16_t std_type);

 private:
  struct Variable {
    const QDVariableDescription* description;
    VariableClass variable_class;
  };

  [[noreturn]] void Refuse(std::wstring_view row, const char* why) const;
  void CheckCounters() const;
  void AddVariables(const VariableGroup& group);
  void AddRow(const VariableGroup& group, const VariableRow& row, int number);
  void ResolveBlock(const Block& block);
  void ResolveHistory();
  void ResolveComputed(const Computed& computed, ValueKind kind, int number);
  void ResolveSpectrum(const Spectrum& spectrum);

  const DeviceModel& model_;
  std::vector<Variable> variables_;
  std::unordered_map<std::wstring_view, int> names_;
  std::vector<std::vector<BlockField>> fields_;
  std::vector<std::vector<int>> only_with_;
  std::vector<std::vector<int>> unit_members_;
  std::vector<HistoryRow> history_;
  std::unordered_map<int, const CounterRange*> counters_;
  std::vector<int> counter_list_;
  std::vector<ComputedRow> computed_;
};

// The tables of a model, made when its first device is.
template <const DeviceModel& kModel>
const ModelTables& TablesOf() {
  static const ModelTables tables(kModel);
  return tables;
}
