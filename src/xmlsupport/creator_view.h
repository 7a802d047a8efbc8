#pragma once

#include <memory>

#include "driversupport/driver.h"
#include "xmlsupport/value_controls.h"

// The numbers by which JoinVarName knows quantities; those that several models show.
namespace magnitude {
enum : int {
  kVoltage = 0,
  kLineVoltage = 1,
  kVoltageDistortion = 3,
  kFrequency = 4,
  kCurrent = 5,
  kNeutralCurrent = 6,
  kLeakage = 7,
  kCurrentDistortion = 8,
  kActivePower = 9,
  kCapacitivePower = 11,
  kInductivePower = 13,
  kApparentPower = 15,
  kPowerFactor = 17,
  kCosPhi = 19,
  kDemand = 21,
  kActiveEnergy = 28,
  kPartialEnergy = 30,
  kCapacitiveEnergy = 32,
  kInductiveEnergy = 38,
  kApparentEnergy = 44,
  kAnalogInput = 46,
  kDigitalInput = 48,
  kDigitalOutput = 49,
  kCurrentHarmonic = 50,
  kVoltageHarmonic = 51,
  kFlicker = 74,
  kWeightedFlicker = 154,
  kCapacitorHarmonic = 172,
  kCapacitorBankPower = 173,
};
// Kinds of value, and the phase that stands for all three.
constexpr int kNoKind = -1, kInstant = 0, kMaximum = 1, kMinimum = 2;
constexpr int kNoPhase = -1, kThreePhase = 3;
}  // namespace magnitude

// "VMX1"; of the harmonic magnitudes `kind` is the order: "ARM5A2".
QDWString VariableCode(int magnitude, int kind, int phase);

// A variable that a driver has now.
struct FoundVariable {
  screen::Shown shown;  // in the user's unit
  tagSVariableInfo info;
  QDWString Unit() const;
};
std::optional<FoundVariable> FindVariable(QDDriver& driver, const wchar_t* code);

// What writes one document about one driver. It serves one request, on that request's thread, while
// the driver is held; it reads the configuration as it was when it was made.
class QDXmlCreator {
 public:
  QDXmlCreator(QDDriver& driver, const QDDriverLayoutMetrics& metrics);
  virtual ~QDXmlCreator() = default;

 protected:
  // "Meter 1.VI1"
  QDWString FullName(const wchar_t* code) const;
  std::optional<FoundVariable> Find(const wchar_t* code) const {
    return FindVariable(driver_, code);
  }
  bool IsStarting() const { return driver_.Status() == kStatusStarting; }
  // The driver's element below "CommSystem", or null.
  const XmlNode* DeviceNode() const;
  // `xml` becomes the document: below the root "id" and "device", and what `content` writes.
  void WriteDocument(QDString& xml, std::string_view root,
                     const std::function<void(QDScreenWriter&)>& content) const;

  QDDriver& driver_;
  const QDDriverLayoutMetrics& metrics_;
  const std::shared_ptr<const XmlDocument> configuration_;
};

// The base of every model's screen: rows and boxes of values and bars, coloured by the user's
// limits. What lacks all its variables comes back as no piece.
class QDXmlCreatorView : public QDXmlCreator {
 public:
  struct SVariableLimitData {
    const wchar_t* key = L"";  // the "Var" of its "Check"
    int kinds = screen::kNoLimits;
    bool triple_last = false;  // the three-phase value has three times the nominal
  };
  // One quantity.
  struct SVariableData {
    int magnitude;
    int kind;
    int first_phase, last_phase;
    QDText label;
    SVariableLimitData limits = {};
  };

  QDXmlCreatorView(QDDriver& driver, const QDDriverLayoutMetrics& metrics);
  // `type` is the form that the viewer asks for: "ANALOG", "TEXT", or none.
  virtual bool CreateXmlCode(QDString& xml, const QDWString& type) = 0;

 protected:
  using Piece = screen::Piece;
  using Pieces = screen::Pieces;

  // Controls

  // The user's limits of that key; none where he has set none.
  screen::Limits LimitsOf(const SVariableLimitData& data, bool three_phase = false) const;
  QDDriverControlValue Value(const FoundVariable& variable, const screen::Limits& limits = {},
                             const STagFont& font = screen::kValueFont) const;
  // With the numbers of the maximum and the minimum below it, where the driver has these codes.
  QDDriverControlBar Bar(const FoundVariable& variable, QDText text, const screen::Limits& limits,
                         const wchar_t* maximum = L"", const wchar_t* minimum = L"") const;
  // The label and " (kV)", if the variable has a unit: as one more piece of text, or as three.
  static QDText WithUnit(QDText label, const FoundVariable& variable);
  static QDText WithUnitPieces(QDText label, const FoundVariable& variable);

  // Rows and boxes

  // A label, and a value for each phase.
  Piece CreateVariableLayout(const SVariableData& data);
  // A label and the value of the first phase, without limits.
  static constexpr int kUsualLabelShare = 36;
  Piece CreateOneVariableLayout(const SVariableData& data, int label_share = kUsualLabelShare);
  // The rows that are there, evenly spread in a frame.
  Piece CreateBoxLayout(const QDText& title, const Pieces& rows);
  // A bar for each phase.
  Piece CreateAnalogBox(const SVariableData& data);
  // One for the first phase; centred, it fills the box.
  Piece CreateOneVariableAnalogBox(const SVariableData& data, const wchar_t* bar_text,
                                   bool centred = false);
  // The one to three boxes that are there, side by side; a third of the width each unless
  // stretched.
  static Piece LayoutAnalogBoxes(const Pieces& boxes, bool stretch = false);
  // Boxes below one another, as high as their weights say. A missing one keeps its place.
  static Piece AdjustBoxsLayout(const Pieces& boxes, const std::vector<int>& weights);

  const XmlNode* const view_setup_;  // null when the user has set nothing

 private:
  QDDriverControlBar PhaseBar(const SVariableData& data, int phase, const FoundVariable& variable,
                              const wchar_t* text, bool three_phase) const;
};

// The bases of forms for limits and units. No form has fields for them yet: every builder gives
// nothing, and its place stays a gap.
class QDXmlCreatorLimits : public QDXmlCreator {
 public:
  using QDXmlCreator::QDXmlCreator;
  virtual bool CreateXmlCode(QDString& xml, const QDWString& type) = 0;

 protected:
  virtual screen::Piece CreateBandaBox(const QDText& title, const wchar_t* key, const wchar_t* unit,
                                       double maximum, double minimum, bool power_factor);
  virtual screen::Piece CreateTopBox(const QDText& title, const wchar_t* key, const wchar_t* unit,
                                     double maximum, double minimum);
  virtual screen::Piece CreateArmonicLayout(int order, bool voltage, double maximum,
                                            double minimum);
};

class QDXmlCreatorUnits : public QDXmlCreator {
 public:
  struct Option {
    const wchar_t *text, *value;
  };
  using QDXmlCreator::QDXmlCreator;
  virtual bool CreateXmlCode(QDString& xml, const QDWString& type) = 0;

 protected:
  virtual screen::Piece CreateBox(const QDText& title, const wchar_t* key,
                                  const std::vector<Option>& options, const wchar_t* unit,
                                  int most_decimals, const wchar_t* decimals);
};
