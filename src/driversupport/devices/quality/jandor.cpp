#include "driversupport/devices/quality/jandor.h"

#include "driversupport/connections/driver_connection_rs.h"
#include "driversupport/devices/quality/analyser_station.h"
#include "driversupport/devices/quality/quality_tables.h"

namespace {

// By the code that the analyser tells.
struct Variant {
  int kind;
  bool neutral_voltage;
  bool neutral_current;
};
constexpr Variant kWithNeutral = {QDDriverDeviceJandor::kJandoral, true, true};
constexpr Variant kVariants[] = {{QDDriverDeviceJandor::kJandorin, false, false},
                                 kWithNeutral,
                                 kWithNeutral,
                                 kWithNeutral,
                                 kWithNeutral,
                                 {QDDriverDeviceJandor::kJandorin, true, false},
                                 {QDDriverDeviceJandor::kJandoral, false, false}};

// In the answer with the values of the moment.
enum Place {
  kNeutralVoltage = 447,
  kNeutralCurrent = 455,
  kNeutralVoltageExponent = 463,
  kNeutralCurrentExponent = 465,
  kInputCount = 467,
  kInputBits = 469,
};

}  // namespace

QDDriverDeviceJandor::QDDriverDeviceJandor(int kind)
    : QDQualityAnalyser(JandorModel(), QDJandorSetupFile::kJandor), kind_(kind) {
  SetUnitsText(L"VPNOMI* HEVQ* DEVQ*", L"% Vn");
}

const wchar_t* QDDriverDeviceJandor::Class() const {
  return kind_ == kJandoral ? driver_type::kJandoral : driver_type::kJandorin;
}

bool QDDriverDeviceJandor::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                                     int baud) {
  const bool serial = dynamic_cast<QDDriverConnectionRS*>(&connection) != nullptr;
  if (baud != 0 && (!serial || !CanBaudRateCommunicate(baud))) return false;
  return Analyser(connection).WriteLineSettings(station, baud);
}

bool QDDriverDeviceJandor::Recognise(const AnalyserStation& reply, AnalyserOptions& options) {
  if (!reply.Has(kOptionsD, 2)) return false;
  const auto code = static_cast<size_t>(reply.Hex(kOptionsD, 2));
  if (code >= std::size(kVariants) || kVariants[code].kind != kind_) return RefuseModel();

  options.currents = kind_ == kJandoral;
  options.neutral_voltage = kVariants[code].neutral_voltage;
  options.neutral_current = kVariants[code].neutral_current;
  options.energy_file = OptionBit(reply, kOptionsC, 5);
  options.current_unbalance = options.current_unbalance && options.currents;
  options.flicker = true;
  options.multi_flicker = OptionBit(reply, kOptionsC, 3);
  options.digital_inputs = OptionBit(reply, kOptionsB, 2);
  options.wave_form = !OptionBit(reply, kOptionsA, 3);
  return true;
}

void QDDriverDeviceJandor::UseOptions(const AnalyserOptions& options) {
  QDQualityAnalyser::UseOptions(options);
  EnableVariables(L"VNI", options.neutral_voltage);
  EnableVariables(L"ANI", options.neutral_current);
  EnableVariables(L"FOV*", options.wave_form);
  EnableVariables(L"FOA*", options.wave_form && options.currents);
  EnableOrders(L"ARM#MXCV*", options.max_harmonic);
  EnableOrders(L"ARM#MXPV*", options.max_harmonic);
  for (int i = Tables().Find(L"HZMINT"); i <= Tables().Find(L"CVPLT3EVQ"); ++i) {
    EnableVariable(i, HasSTPFile());
  }

  uint32_t flags = Model().flags;
  if (!options.currents) flags &= ~kFlagDiscriminable;
  if (!options.wave_form) flags &= ~kFlagWaveform;
  SetFlags(flags);
}

bool QDDriverDeviceJandor::HasInputs() const {
  const AnalyserOptions options = Options();
  return options.digital_inputs || options.multi_flicker;
}

void QDDriverDeviceJandor::UseSetup(const QDJandorSetupFile& setup) {
  QDQualityAnalyser::UseSetup(setup);
  const int inputs = HasInputs() ? setup.DigitalInputs() : 0;
  for (int i = 0; i < QDJandorSetupFile::kMostDigitalInputs; ++i) {
    EnableVariable(Tables().Find(L"DI1") + i, i < inputs);
  }
  EnableOrders(L"PST*DI#", HasMultiFlicker() ? inputs : 0);
}

void QDDriverDeviceJandor::DecodeValues(const AnalyserStation& reply) {
  QDQualityAnalyser::DecodeValues(reply);
  Variable(L"VNI")->SetValue(reply.Hex(kNeutralVoltage, 8) * Scale(reply, kNeutralVoltageExponent));
  Variable(L"ANI")->SetValue(reply.Hex(kNeutralCurrent, 8) * Scale(reply, kNeutralCurrentExponent));

  constexpr int kBitDigits = 6;
  const int inputs = reply.Hex(kInputCount, 2);
  if (!HasInputs() || !reply.Has(kInputBits, kBitDigits) ||
      inputs > QDJandorSetupFile::kMostDigitalInputs) {
    return;
  }
  for (int i = 0; i < inputs; ++i) {
    Variable(Tables().Find(L"DI1") + i)->SetValue(reply.Hex(kInputBits, kBitDigits) >> i & 1);
  }
}

QDDriverContainerJandorRS::QDDriverContainerJandorRS(int kind)
    : QDDriverContainer(kind == QDDriverDeviceJandor::kJandoral ? driver_type::kJandoralRS
                                                                : driver_type::kJandorinRS,
                        0, L"RS", kind) {}

QDDriverContainerJandorTCP::QDDriverContainerJandorTCP(int kind)
    : QDDriverContainer(kind == QDDriverDeviceJandor::kJandoral ? driver_type::kJandoralTCP
                                                                : driver_type::kJandorinTCP,
                        0, L"TCP", kind) {}
