// A quality analyser's turn: the values of the moment, which it gives in one answer of hexadecimal
// fields, and a piece of one of its files.
#include "driversupport/connections/driver_connection.h"
#include "driversupport/devices/quality/analyser_station.h"
#include "driversupport/devices/quality/quality_analyser.h"
#include "platform/system/threads.h"
#include "support/packed_date.h"

namespace {

// Where the fields stand, counted from the "$". Those of the phases follow each other.
enum Place {
  kClock = 18,
  kVoltage = 26,
  kCurrent = 50,
  kActivePower = 74,
  kInductivePower = 98,
  kCapacitivePower = 122,
  kPowerFactor = 146,
  kFrequency = 170,
  kApparentPower = 178,
  kVoltageDistortion = 202,
  kCurrentDistortion = 214,
  kAngles = 274,
  kVoltageExponent = 314,
  kCurrentExponent = 316,
  kPowerExponent = 318,  // of watts
  kVoltageDistortionExponent = 322,
  kCurrentDistortionExponent = 324,
  kFrequencyExponent = 326,
  kAngleExponent = 328,
  kEventCounters = 330,
  kEnergies = 348,        // each as a whole number and thousandths
  kEnergyExponent = 444,  // by which watt hours are divided
  kEnd = 467,
};
constexpr int kClockBaseYear = 1992;
constexpr double kKilo = 1000;

struct SignedPower {
  Place at;
  const wchar_t* consumed;
  const wchar_t* generated;
};
constexpr SignedPower kPowers[] = {{kActivePower, L"API1", L"NAPI1"},
                                   {kInductivePower, L"IPI1", L"NIPI1"},
                                   {kCapacitivePower, L"CPI1", L"NCPI1"}};
constexpr const wchar_t* kEnergyOrder[] = {L"AE", L"NAE", L"IE", L"NIE", L"CE", L"NCE"};
constexpr const wchar_t* kAngleOrder[] = {L"FDV12", L"FDV13", L"FDVI1", L"FDVI2", L"FDVI3"};

// The n-th of the signed numbers from there on.
double Number(const AnalyserStation& reply, int at, int n = 0) { return reply.Hex(at + 8 * n, 8); }

// One of the two gets the value, the other 0.
void SetOneOf(QDDriver::CVariable& consumed, QDDriver::CVariable& generated, bool generates,
              double value) {
  consumed.SetValue(generates ? 0 : value);
  generated.SetValue(generates ? value : 0);
}

}  // namespace

int QDQualityAnalyser::Work(QDDriverConnection& connection) {
  if (const std::optional<int> answer = PrepareWork(connection)) return *answer;
  AnalyserStation analyser = Analyser(connection);
  if (!analyser.Ask("VPS") || !analyser.Has(0, kEnd)) return CountFailure();
  silence_.NoteValues();
  {
    const CSingleLock lock(&mutex_, TRUE);
    DecodeValues(analyser);
  }
  analyser.CorrectClock(UnpackStdDate(analyser.Hex(kClock, 8), kClockBaseYear));
  CompleteCycle();
  DownloadTurn(analyser);
  SetStatus(kStatusCommunicating);
  return kTurnOver;
}

void QDQualityAnalyser::DownloadTurn(AnalyserStation& analyser) {
  if (downloads_.empty()) return;
  FileDownload& download = downloads_[turn_];
  turn_ = (turn_ + 1) % downloads_.size();
  const bool exists =
      download.Type() == kFileZab ? Options().energy_file : download.Type() != kFileStp;
  const QDDateTime now = QDDateTime::UTC();
  if (!exists || !download.IsDue(now)) return;

  SetStatus(kStatusFetching);
  download.Continue(*this, analyser, now, [&](DownloadedFile& file) {
    const DownloadedFile::Result result = Save(file);
    if (result == DownloadedFile::kStored || result == DownloadedFile::kNotStored) {
      SaveDone(result == DownloadedFile::kStored);
    }
    return result;
  });
}

DownloadedFile::Result QDQualityAnalyser::Save(DownloadedFile& file) {
  return file.Type() == kFileEve ? file.SaveEveFileDownloaded() : file.SaveStdFileDownloaded();
}

void QDQualityAnalyser::DoOneHzCall(const QDDateTime&) {
  const CSingleLock lock(&mutex_, TRUE);
  for (int i = 0; i < std::ssize(indicators_); ++i) {
    // A lost analyser shows no values.
    CVariable& variable = IndicatorVariable(i);
    if (indicators_[i].Expire(GetTickCount()) && variable.HasValue()) variable.SetValue(0);
  }
}

double QDQualityAnalyser::Scale(const AnalyserStation& reply, int at) {
  return std::pow(10.0, static_cast<int8_t>(reply.Hex(at, 2)));
}

QDDriver::CVariable& QDQualityAnalyser::OfPhase(const wchar_t* first, int phase) const {
  return *Variable(Tables().Find(first) + phase);
}

void QDQualityAnalyser::DecodeValues(const AnalyserStation& reply) {
  for (int phase = 0; phase < 3; ++phase) DecodePhase(reply, phase);
  Variable(L"HZI")->SetValue(Number(reply, kFrequency) * Scale(reply, kFrequencyExponent));
  SetOneOf(*Variable(L"VAI"), *Variable(L"NVAI"), Variable(L"NAPI1")->Value() > 0,
           std::abs(Number(reply, kApparentPower)) * Scale(reply, kPowerExponent) / kKilo);
  for (int i = 0; i < std::ssize(kAngleOrder); ++i) {
    Variable(kAngleOrder[i])->SetValue(Number(reply, kAngles, i) * Scale(reply, kAngleExponent));
  }
  DecodeCounters(reply);
}

void QDQualityAnalyser::DecodePhase(const AnalyserStation& reply, int phase) {
  // How the analyser is connected decides which of the two it measures.
  for (CVariable* voltage : {&OfPhase(L"VI1", phase), &OfPhase(L"VI12", phase)}) {
    if (!voltage->Enabled()) continue;
    voltage->SetValue(Number(reply, kVoltage, phase) * Scale(reply, kVoltageExponent));
  }
  OfPhase(L"AI1", phase).SetValue(Number(reply, kCurrent, phase) * Scale(reply, kCurrentExponent));
  for (const SignedPower& power : kPowers) {
    const double value = Number(reply, power.at, phase) * Scale(reply, kPowerExponent) / kKilo;
    SetOneOf(OfPhase(power.consumed, phase), OfPhase(power.generated, phase), value < 0,
             std::abs(value));
  }
  SetOneOf(OfPhase(L"PFI1", phase), OfPhase(L"NPFI1", phase),
           Number(reply, kActivePower, phase) < 0, Number(reply, kPowerFactor, phase) / 100);

  const auto distortion = [&](Place at, Place exponent) {
    return reply.Hex(at + 4 * phase, 4) * Scale(reply, exponent);
  };
  OfPhase(L"DVI1", phase).SetValue(distortion(kVoltageDistortion, kVoltageDistortionExponent));
  OfPhase(L"DAI1", phase).SetValue(distortion(kCurrentDistortion, kCurrentDistortionExponent));
}

void QDQualityAnalyser::DecodeCounters(const AnalyserStation& reply) {
  for (int i = 0; i < std::ssize(kEnergyOrder); ++i) {
    const double count =
        Number(reply, kEnergies, 2 * i) + Number(reply, kEnergies, 2 * i + 1) / 1000;
    Variable(kEnergyOrder[i])->SetValue(count / Scale(reply, kEnergyExponent) / kKilo);
  }
  for (int i = 0; i < std::ssize(indicators_); ++i) {
    indicators_[i].Count(reply.Hex(kEventCounters + 2 * i, 2), GetTickCount());
    IndicatorVariable(i).SetValue(indicators_[i].IsLit() ? 1 : 0);
  }
}
