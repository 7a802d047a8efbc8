#pragma once

#include "documentsupport/channels.h"
#include "graphsupport/subset.h"

// One channel of what the first record has captured: harmonics or a waveform.
class QDXmlGraphChannelSubset : public QDXmlGraphSubset {
 public:
  QDXmlGraphChannelSubset(const QDWString& id, const tagSVariableInfo& info, Channel channel);
  bool SharesAxisWith(const QDXmlGraphSubset& other) const override;

 private:
  const Channel channel_;
};

// Harmonics: a bar an order.
class QDXmlGraphSubsetARM : public QDXmlGraphChannelSubset {
 public:
  using QDXmlGraphChannelSubset::QDXmlGraphChannelSubset;

 protected:
  void AppendRepresentation(std::string& out, const STagGraphRequestInfo& graph) const override;
  void SendPoints(DocumentStream& stream, const STagGraphRequestInfo& graph) const override;
};

// A waveform over milliseconds. Its samples keep the unit in which they are stored.
class QDXmlGraphSubsetFO : public QDXmlGraphChannelSubset {
 public:
  static constexpr int kTimeDecimals = 3;

  using QDXmlGraphChannelSubset::QDXmlGraphChannelSubset;
  int ShownFactor() const override { return Info().units_factor; }

 protected:
  void AppendRepresentation(std::string& out, const STagGraphRequestInfo& graph) const override;
  int XDecimals() const override { return kTimeDecimals; }
  void SendPoints(DocumentStream& stream, const STagGraphRequestInfo& graph) const override;
};

// Such a curve over the dates of its samples.
class QDXmlGraphSubsetXFO : public QDXmlGraphSubsetFO {
 public:
  using QDXmlGraphSubsetFO::QDXmlGraphSubsetFO;

 protected:
  void SendPoints(DocumentStream& stream, const STagGraphRequestInfo& graph) const override;
};
