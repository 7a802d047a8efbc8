#pragma once

#include "graphsupport/subset.h"

// An ordinary logged variable over time: bars for a counter, points for what happens at moments, a
// line for all else.
class QDXmlGraphSubsetSTD : public QDXmlGraphSubset {
 public:
  QDXmlGraphSubsetSTD(const QDWString& id, const tagSVariableInfo& info);

 protected:
  void AppendRepresentation(std::string& out, const STagGraphRequestInfo& graph) const override;
  void AppendOrigin(std::string& out) const override;
  void SendPoints(DocumentStream& stream, const STagGraphRequestInfo& graph) const override;

 private:
  double Shown(double stored) const;
};

// Such a variable is drawn on a scale from 0 to 2, capacitive values beyond 1.
inline bool IsPowerFactor(const tagSVariableInfo& info) { return (info.sample_mode & 0x80) != 0; }
