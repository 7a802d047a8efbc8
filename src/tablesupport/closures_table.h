#pragma once

#include "tablesupport/calendar_table.h"

// The billing periods that energy meters have closed: a row a closure, contract and tariff.
class QDXmlTableKVT : public QDXmlCalendarTable {
 public:
  // Keeps the rows of "CONTRACT1" to "CONTRACT3", and of "TARIFF1" to "TARIFF9" or "TARIFFTOTAL".
  // Any other word keeps all.
  void SetContractTariff(const QDString& contract, const QDString& tariff);

 protected:
  void LoadRange(const TimeRange& range) override;
  std::string Title() const override { return TitleWithDevices(); }
  void AppendHeaders(std::string& out) const override;
  void AppendButtons(std::string& out) const override;
  void SendRows(DocumentStream& stream) const override;

 private:
  std::string contract_, tariff_;
  QDLoggerData data_;
  const QDLoggerData::CRecordGroup* records_ = nullptr;
};
