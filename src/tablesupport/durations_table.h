#pragma once

#include <map>

#include "tablesupport/calendar_table.h"

// The power-quality events of a period, counted by how long they lasted: a row a duration.
class QDXmlTableDEVQ : public QDXmlCalendarTable {
 protected:
  void LoadRange(const TimeRange& range) override;
  void AppendHeaders(std::string& out) const override;
  void AppendButtons(std::string& out) const override;
  void SendRows(DocumentStream& stream) const override;

 private:
  struct VariableEventStats {
    const tagSTableVariable* variable;
    double minimum, maximum;
    int count = 0;
  };
  struct DurationClass {
    void Add(const tagSTableVariable& variable, double value);

    int count = 0;
    std::vector<VariableEventStats> stats;  // in the order in which the variables came
  };

  static void AppendStats(std::string& out, const VariableEventStats& stats);

  std::map<double, DurationClass> classes_;  // by milliseconds
};
