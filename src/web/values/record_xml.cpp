#include "web/values/record_xml.h"

#include "platform/system/text/text.h"
#include "support/value.h"
#include "tools/dates/date_text.h"
#include "web/web_call.h"

namespace {

void Real(std::string& out, const char* tag, double value) {
  AppendFormat(out, "<%s>%f</%s>", tag, value, tag);
}
void Whole(std::string& out, const char* tag, int value) {
  AppendFormat(out, "<%s>%d</%s>", tag, value, tag);
}
void Date(std::string& out, const char* tag, const QDDateTime& time) {
  out.append("<").append(tag).append(">").append(DateText(time));
  out.append("</").append(tag).append(">");
}

void Append(std::string& out, const QDValueComplexFO& wave) {
  for (int i = 0; i < wave.Size(); ++i) {
    out += "<element>";
    Real(out, "msec", wave.MSecond(i));
    Real(out, "value", wave.Value(i));
    out += "</element>";
  }
}

void Append(std::string& out, const QDValueComplexARM& harmonics) {
  for (int i = 0; i < harmonics.Size(); ++i) {
    out += "<element>";
    Whole(out, "harmonic", harmonics.Harmonic(i));
    Real(out, "value", harmonics.Value(i));
    out += "</element>";
  }
}

void Append(std::string& out, const QDValueComplexEVQ& event) {
  Real(out, "value", event.Value());
  Whole(out, "phase", event.Phase());
  Real(out, "duration", event.Duration());
  Real(out, "averageValue", event.AverageValue());
  Real(out, "previousValue", event.PreviousValue());
  Whole(out, "eventType", event.EventType());
  out += event.EndForced() ? "<endForced>T</endForced>" : "<endForced>F</endForced>";
  for (int i = 0; i < event.SemicycleVoltageSize(); ++i) {
    out += "<semicycleVoltage>";
    Date(out, "date", event.SemicycleVoltageDate(i));
    Real(out, "value", event.SemicycleVoltageValue(i));
    out += "</semicycleVoltage>";
  }
}

void Append(std::string& out, const QDValueComplexKVT& value) {
  for (const QDValueComplexKVT::CClosure& closure : value.Closures) {
    Whole(out, "contract", closure.Contract);
    Whole(out, "tariff", closure.Tariff);
    Whole(out, "aeinc", closure.AEINC);
    Whole(out, "ceinc", closure.CEINC);
    Whole(out, "ieinc", closure.IEINC);
    Whole(out, "md", closure.MD);
    Whole(out, "exc", closure.EXC);
    Date(out, "mddate", closure.MDDate);
    Date(out, "enddate", closure.EndDate);
  }
}

void Append(std::string& out, const QDValueComplexXFO& wave) {
  Real(out, "waveformSemicycles", wave.WaveformSemicycles());
  for (int i = 0; i < wave.Size(); ++i) {
    out += "<element>";
    Date(out, "date", wave.Date(i));
    Real(out, "value", wave.Value(i));
    out += "</element>";
  }
}

void Append(std::string& out, const QDValueComplexXEVQ& event) {
  Whole(out, "beginPhase", event.BeginPhase());
  Whole(out, "endPhase", event.EndPhase());
  Real(out, "duration", event.Duration());
  Whole(out, "eventType", event.EventType());
  Whole(out, "endForced", event.EndForced());
  Real(out, "hzNominal", event.HzNominal());
  Real(out, "vNominal", event.VNominal());
  Real(out, "vNominalL1", event.VNominalL1());
  Real(out, "vNominalL2", event.VNominalL2());
  Real(out, "vNominalL3", event.VNominalL3());
  Real(out, "aNominal", event.ANominal());
  Real(out, "pNominal", event.PNominal());
  Real(out, "overvoltageThreshold", event.OvervoltageThreshold());
  Real(out, "sagThreshold", event.SagThreshold());
  Real(out, "interruptionThreshold", event.InterruptionThreshold());
}

void Append(std::string& out, const QDValueComplex& value) {
  Real(out, "value", value.Value());
  Whole(out, "flags", static_cast<int>(value.Flags()));
}

template <typename Kind>
void Field(std::string& out, const char* tag, const std::string& id, const QDValueComplex& value) {
  out.append("<").append(tag).append(">").append(id);
  Append(out, static_cast<const Kind&>(value));
  out.append("</").append(tag).append(">");
}

// Intervals and images have no form here.
void AppendComplex(std::string& out, const std::string& id, const QDValueComplex& value) {
  switch (value.Type()) {
    case QDValueComplex::kPlain:
      return Field<QDValueComplex>(out, "fieldComplex", id, value);
    case QDValueComplex::kWaveform:
      return Field<QDValueComplexFO>(out, "fieldFO", id, value);
    case QDValueComplex::kHarmonics:
      return Field<QDValueComplexARM>(out, "fieldARM", id, value);
    case QDValueComplex::kQualityEvent:
      return Field<QDValueComplexEVQ>(out, "fieldEVQ", id, value);
    case QDValueComplex::kClosures:
      return Field<QDValueComplexKVT>(out, "fieldKVT", id, value);
    case QDValueComplex::kDatedWaveform:
      return Field<QDValueComplexXFO>(out, "fieldXFO", id, value);
    case QDValueComplex::kExtendedQualityEvent:
      return Field<QDValueComplexXEVQ>(out, "fieldXEVQ", id, value);
  }
}

}  // namespace

RecordXml::RecordXml(const QDLoggerInfo& info) {
  for (auto variable = info.VarsBegin(); variable != info.VarsEnd(); ++variable) {
    AppendElement(ids_.emplace_back(), "id", (*variable)->Name());
  }
}

void RecordXml::Append(std::string& out, const QDLoggerData::CDataRecord& record) const {
  out += "<record>";
  Date(out, "dateTime", record.Time());
  for (int i = 0; i < static_cast<int>(ids_.size()); ++i) {
    if (!record.IsValid(i)) continue;
    const QDValue* other = record.OtherValue(i);
    if (other && other->Complex()) {
      AppendComplex(out, ids_[i], *other->Complex());
      continue;
    }
    out.append("<field>").append(ids_[i]);
    Real(out, "value", record.Value(i));
    out += "</field>";
  }
  out += "</record>";
}
