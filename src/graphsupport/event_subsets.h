#pragma once

#include "graphsupport/subset.h"

// The power-quality events of a period: a point each, its value over its duration.
class QDXmlGraphSubsetDEVQ : public QDXmlGraphSubset {
 public:
  using QDXmlGraphSubset::QDXmlGraphSubset;
  bool SharesAxisWith(const QDXmlGraphSubset&) const override { return true; }

 protected:
  void AppendRepresentation(std::string& out, const STagGraphRequestInfo& graph) const override;
  void SendPoints(DocumentStream& stream, const STagGraphRequestInfo& graph) const override;
};

// The voltage of each half cycle around an event, with marks where it begins and ends.
class QDXmlGraphSubsetVEVQ : public QDXmlGraphSubset {
 public:
  using QDXmlGraphSubset::QDXmlGraphSubset;
  void CreateAnnotationXml(std::string& out, const STagGraphRequestInfo& graph) const override;

 protected:
  void AppendRepresentation(std::string& out, const STagGraphRequestInfo& graph) const override;
  void SendPoints(DocumentStream& stream, const STagGraphRequestInfo& graph) const override;
};
