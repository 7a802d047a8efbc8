#pragma once

#include <vector>

#include "graphsupport/subset.h"

// Two scales, and the series that are drawn against them. It always has a series, and all are of
// one class. Each axis is alone in a zone of the graph.
class QDXmlGraphAxis {
 public:
  explicit QDXmlGraphAxis(const QDXmlGraphSubset& first) : subsets_{&first} {}
  QDXmlGraphAxis(const QDXmlGraphAxis&) = delete;
  QDXmlGraphAxis& operator=(const QDXmlGraphAxis&) = delete;
  virtual ~QDXmlGraphAxis() = default;

  // False, and nothing changed, when it needs other scales. Subsets outlive their axis.
  bool AddSubset(const QDXmlGraphSubset& subset);
  // The <zone> with this <axis>.
  void CreateXmlDocument(DocumentStream& stream, const STagGraphRequestInfo& graph) const;

  STagGraphInfo x_info{STagGraphInfo::kBottom, 0, 4, 2};
  STagGraphInfo y_info{STagGraphInfo::kLeft, 90, 2, 4};

 protected:
  // The horizontal scale's type, title, and range or ticks.
  virtual void AppendXScale(std::string& out, const STagGraphRequestInfo& graph) const = 0;
  virtual const char* YType() const { return "DOUBLE"; }
  virtual bool BeginsAtZero() const { return false; }
  // Those of the series, unless the kind has its own.
  virtual void AppendAnnotations(std::string& out, const STagGraphRequestInfo& graph) const;

  std::vector<const QDXmlGraphSubset*> subsets_;
};

// The range that was asked for.
class QDXmlGraphAxisSTD : public QDXmlGraphAxis {
  using QDXmlGraphAxis::QDXmlGraphAxis;
  void AppendXScale(std::string& out, const STagGraphRequestInfo& graph) const override;
  const char* YType() const override;
};

// A tick for each harmonic order.
class QDXmlGraphAxisARM : public QDXmlGraphAxis {
  using QDXmlGraphAxis::QDXmlGraphAxis;
  void AppendXScale(std::string& out, const STagGraphRequestInfo& graph) const override;
  bool BeginsAtZero() const override { return true; }
};

// A tick for each time of a sample.
class QDXmlGraphAxisFO : public QDXmlGraphAxis {
  using QDXmlGraphAxis::QDXmlGraphAxis;
  void AppendXScale(std::string& out, const STagGraphRequestInfo& graph) const override;
};

// The time of the whole capture, so that all zones match, with marks at its begin and its ends.
class QDXmlGraphAxisXFO : public QDXmlGraphAxis {
  using QDXmlGraphAxis::QDXmlGraphAxis;
  void AppendXScale(std::string& out, const STagGraphRequestInfo& graph) const override;
  void AppendAnnotations(std::string& out, const STagGraphRequestInfo& graph) const override;
};

// Durations.
class QDXmlGraphAxisDEVQ : public QDXmlGraphAxis {
  using QDXmlGraphAxis::QDXmlGraphAxis;
  void AppendXScale(std::string& out, const STagGraphRequestInfo& graph) const override;
};

// Whatever time the half cycles cover.
class QDXmlGraphAxisVEVQ : public QDXmlGraphAxis {
  using QDXmlGraphAxis::QDXmlGraphAxis;
  void AppendXScale(std::string& out, const STagGraphRequestInfo& graph) const override;
};
