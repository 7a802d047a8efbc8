#pragma once

#include <map>
#include <optional>

#include "documentsupport/shown_record.h"
#include "tablesupport/table.h"

// A table that shows what is within one stored record: the one nearest to the begin that was asked
// for. Its toolbar moves from record to record.
class QDXmlRecordTable : public QDXmlTable {
 protected:
  struct Cell {
    const tagSTableVariable* variable;
    double value;  // as stored
  };
  // The cells of each row, by what its first column shows.
  template <typename Position>
  using Rows = std::map<Position, std::vector<Cell>>;

  // The record's date.
  std::string Title() const override;
  // What the record has for the variable; null when that is of another class, or there is none.
  template <typename Complex>
  const Complex* ValueOf(const tagSTableVariable& variable) const {
    const QDLoggerData::CDataRecord* const record = shown_->Record();
    return record ? ComplexAt<Complex>(*record, variable.place) : nullptr;
  }

 private:
  bool Load() final;
  void AppendButtons(std::string& out) const final;

  std::optional<ShownRecord> shown_;
};

// Harmonics: a row an order.
class QDXmlTableARM : public QDXmlRecordTable {
 protected:
  bool Accept(tagSTableVariable& variable) override;
  void AppendHeaders(std::string& out) const override;
  void SendRows(DocumentStream& stream) const override;

 private:
  int max_harmonic_ = 0;
};

// What captures of waveforms share: their samples keep the unit in which they are stored.
class QDXmlWaveformTable : public QDXmlRecordTable {
 protected:
  explicit QDXmlWaveformTable(QDDriverFlags data_kind) : data_kind_(data_kind) {}
  bool Accept(tagSTableVariable& variable) override;
  // The columns of the channels, and the row's end.
  static void EndRow(std::string& out, const std::vector<Cell>& samples);

 private:
  const QDDriverFlags data_kind_;
};

// A row for each time since the capture began.
class QDXmlTableFO : public QDXmlWaveformTable {
 public:
  QDXmlTableFO() : QDXmlWaveformTable(kFlagWaveform) {}

 protected:
  void AppendHeaders(std::string& out) const override;
  void SendRows(DocumentStream& stream) const override;
};

// A row for each date of a sample.
class QDXmlTableXFO : public QDXmlWaveformTable {
 public:
  QDXmlTableXFO() : QDXmlWaveformTable(kFlagExtendedWaveform) {}

 protected:
  void AppendHeaders(std::string& out) const override;
  void SendRows(DocumentStream& stream) const override;
};

// A power-quality event: described in the title, with a row for each half cycle's voltages.
class QDXmlTableVEVQ : public QDXmlRecordTable {
 protected:
  std::string Title() const override;
  void AppendHeaders(std::string& out) const override;
  void SendRows(DocumentStream& stream) const override;
};
