#include "driversupport/devices/quality/quality_analyser.h"

#include "driversupport/devices/common/name_pattern.h"
#include "driversupport/devices/quality/analyser_station.h"
#include "driversupport/devices/quality/quality_tables.h"
#include "driversupport/variable_titles.h"
#include "platform/system/threads.h"
#include "tools/texts/text_id.h"

QDQualityAnalyser::QDQualityAnalyser(const QualityModel& model, QDJandorSetupFile::Model setup)
    : QDModelDevice(model.tables), model_(model), setup_model_(setup) {
  SetPeriod({0, 0, 0, timing_.measurements, 0, 0});
  Variable(L"VDTTM")->SetValue(0);
  SetUnitsText(L"FDV12 FDV13 FDVI*", L"°");
  for (const auto& [name, other_phase] : {std::pair(L"FDV12", "2"), {L"FDV13", "3"}}) {
    QDString title;
    JoinVarTitle(title, "IDS_33020", " ", "IDS_00153", other_phase);
    Variable(name)->SetTitleXml(title);
  }
}

void QDQualityAnalyser::SetUnitsText(std::wstring_view patterns, const wchar_t* unit) {
  const int code = RegisterUnitsText(unit);
  for (const int index : Tables().Matching(patterns)) Variable(index)->SetMeasureUnits(code);
}

bool QDQualityAnalyser::Start() {
  QDModelDevice::Start();
  indicators_ = {};
  downloads_.clear();
  for (const FileType type : model_.files) downloads_.emplace_back(type);
  turn_ = 0;
  transfer_.cancelled = false;
  running_ = true;
  return true;
}

void QDQualityAnalyser::Stop() {
  QDModelDevice::Stop();
  if (running_.exchange(false)) transfer_.cancelled = true;
}

void QDQualityAnalyser::StopWork() {
  constexpr DWORD kLongest = 5000, kStep = 10;
  QDQualityAnalyser::Stop();
  const DWORD begin = GetTickCount();
  while (transfer_.running && GetTickCount() - begin < kLongest) Sleep(kStep);
}

AnalyserOptions QDQualityAnalyser::Options() const {
  const std::lock_guard lock(found_mutex_);
  return options_;
}

AnalyserPasswords QDQualityAnalyser::Passwords() const {
  const std::lock_guard lock(found_mutex_);
  return passwords_;
}

QDQualityAnalyser::Timing QDQualityAnalyser::Timings() const {
  const std::lock_guard lock(found_mutex_);
  return timing_;
}

void QDQualityAnalyser::KeepPasswords(const AnalyserStation& analyser) {
  const std::lock_guard lock(found_mutex_);
  passwords_ = analyser.Passwords();
}

AnalyserStation QDQualityAnalyser::Analyser(QDDriverConnection& connection) {
  return {connection, StNum(), Passwords(), transfer_};
}

const HistoryRun& QDQualityAnalyser::RunOf(int index) const {
  static constexpr HistoryRun kOthers = {L"", L"", Loader::kPlain};
  for (const HistoryRun& run : model_.runs) {
    if (index >= Tables().Find(run.first) && index <= Tables().Find(run.last)) return run;
  }
  return kOthers;
}

int QDQualityAnalyser::FileOf(int index) const {
  const HistoryRun& run = RunOf(index);
  return run.loader == Loader::kEnergy && Options().energy_file ? kFileZab : run.file;
}

uint16_t QDQualityAnalyser::VariableFileInfo(unsigned index) {
  const int file = Variable(index) ? FileOf(index) : HistoryRun::kNoFile;
  return file == HistoryRun::kNoFile ? 0 : static_cast<uint16_t>(1 << file);
}

bool QDQualityAnalyser::VariableInfo(unsigned index, tagSVariableInfo& info) {
  constexpr int kDay = 86400;
  if (!QDModelDevice::VariableInfo(index, info)) return false;
  const int file = FileOf(index);
  info.period = !RunOf(index).periodic ? 0
                : file == kFileH24     ? kDay
                : file == kFileStp     ? 7 * kDay
                : file == kFileZab     ? Timings().energies
                                       : Timings().measurements;
  return true;
}

bool QDQualityAnalyser::ReadVersion(QDDriverConnection& connection, bool probe) {
  AnalyserStation analyser = Analyser(connection);
  // One that is away is asked once: its line waits four seconds for each question.
  if (!analyser.ReadPassword(Answers() ? AnalyserStation::kTries : 1)) return false;
  KeepPasswords(analyser);
  if (probe) return true;
  if (!ReadOptions(analyser) || !analyser.ResetCaptures()) return false;
  analyser.CorrectClock(analyser.ReadClock());
  return CheckSetup(analyser);
}

bool QDQualityAnalyser::OptionBit(const AnalyserStation& reply, OptionByte byte, int bit) {
  return (reply.Hex(byte, 2) >> bit & 1) != 0;
}

bool QDQualityAnalyser::ReadOptions(AnalyserStation& analyser) {
  constexpr int kHighestOrders[] = {40, 15, 25, 50};
  if (!analyser.Ask("TAR")) return false;
  AnalyserOptions options = {
      .identified = true,
      .max_harmonic = kHighestOrders[analyser.Hex(kOptionsA, 2) & 3],
      .currents = true,
      .voltage_unbalance = !OptionBit(analyser, kOptionsA, 2),
      .current_unbalance = OptionBit(analyser, kOptionsC, 5),
      .phase_angles = OptionBit(analyser, kOptionsB, 0),
      .vnom_690 = OptionBit(analyser, kOptionsC, 4),
  };
  if (!Recognise(analyser, options)) return false;
  {
    const std::lock_guard lock(found_mutex_);
    options_ = options;
  }
  UseOptions(options);
  if (!OptionBit(analyser, kOptionsB, 4)) analyser.Order("WUT1");
  return true;
}

void QDQualityAnalyser::UseOptions(const AnalyserOptions& options) {
  EnableVariables(
      L"AI* API* CPI* IPI* PFI* NAPI* NCPI* NIPI* NPFI* DAI* VAI NVAI ARMA* "
      L"AE CE IE NAE NCE NIE AEB CEB IEB NAEB NCEB NIEB AEE CEE IEE NAEE NCEE NIEE",
      options.currents);
  EnableVariables(L"FDV12 FDV13", options.phase_angles);
  EnableVariables(L"FDVI*", options.phase_angles && options.currents);
  EnableVariables(L"KDV KAV", options.voltage_unbalance);
  EnableVariables(L"KDA KAA", options.current_unbalance);
  EnableOrders(L"ARM#V*", options.max_harmonic);
  EnableOrders(L"ARM#A*", options.currents ? options.max_harmonic : 0);
}

void QDQualityAnalyser::EnableOrders(const wchar_t* pattern, int highest) {
  for (int order = 1; order <= kHighestHarmonic; ++order) {
    for (const wchar_t* phase : {L"1", L"2", L"3"}) {
      const int index = Tables().Find(ExpandName(pattern, ValueKind::kInstant, phase, order));
      if (index >= 0) EnableVariable(index, order <= highest);
    }
  }
}

// An analyser that doesn't take its new list still has values to show.
bool QDQualityAnalyser::CheckSetup(AnalyserStation& analyser) {
  QDJandorSetupFile setup(setup_model_);
  if (!setup.Read(analyser)) {
    return setup.Status() == QDJandorSetupFile::kOldFormat && RefuseModel();
  }
  UseSetup(setup);
  if (!setup.CheckValidFile(Options())) {
    setup.CreateValidFile(Options());
    setup.Write(analyser);
  }
  return true;
}

void QDQualityAnalyser::UseSetup(const QDJandorSetupFile& setup) {
  uint32_t number = 0;  // its serial number may have letters
  for (const unsigned char character : setup.SerialNumber()) number = 31 * number + character;
  TakeSerialNumber(number);
  const bool star = setup.Connection() != 0;
  EnableVariables(L"VI1 VI2 VI3", star);
  EnableVariables(L"VI12 VI23 VI31", !star);

  Timing timing;
  if (setup.Period() > 0) timing.measurements = setup.Period();
  if (setup.ZABPeriod() > 0) timing.energies = setup.ZABPeriod();
  if (setup.NominalHz() > 0) timing.frequency = setup.NominalHz();
  SetPeriod({0, 0, 0, timing.measurements, 0, 0});
  const std::lock_guard lock(found_mutex_);
  timing_ = timing;
}

bool QDQualityAnalyser::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestWithProgress(605_text, false, [&](QDDriverConnection& connection, QDProgress&) {
    return ReadDeviceCfg(connection, cfg);
  });
}

bool QDQualityAnalyser::SetDeviceCfg(CDeviceCfg& cfg) {
  if (!cfg.PasswordChanged() && !cfg.SetupFileChanged()) return CanRequest();
  return RequestWithProgress(606_text, false, [&](QDDriverConnection& connection, QDProgress&) {
    return WriteDeviceCfg(connection, cfg);
  });
}

bool QDQualityAnalyser::ReadDeviceCfg(QDDriverConnection& connection, CDeviceCfg& cfg) {
  AnalyserStation analyser = Analyser(connection);
  cfg.passwords_ = analyser.Passwords();
  cfg.SetStNum(StNum());
  cfg.SetId(Name());
  QDJandorSetupFile& setup = cfg.SetupFile() = QDJandorSetupFile(setup_model_);
  Attempt(request_tries_,
          [&] { return setup.Read(analyser) || setup.Status() == QDJandorSetupFile::kOldFormat; });
  return setup.IsValid();
}

bool QDQualityAnalyser::WriteDeviceCfg(QDDriverConnection& connection, CDeviceCfg& cfg) {
  AnalyserStation analyser = Analyser(connection);
  if (cfg.PasswordChanged()) {
    if (!Attempt(request_tries_, [&] { return analyser.WritePasswords(cfg.passwords_); })) {
      version_pending_ = true;  // the analyser may have taken them even if this fails
      return false;
    }
    KeepPasswords(analyser);
  }
  if (!cfg.SetupFileChanged()) return true;
  // Without its options we would have it record next to nothing.
  if (!Options().identified) return false;
  QDJandorSetupFile& setup = cfg.SetupFile();
  setup.CreateValidFile(Options());
  if (!Attempt(request_tries_, [&] { return setup.Write(analyser); })) {
    version_pending_ = true;  // the analyser may have taken it even if this fails
    return false;
  }
  UseSetup(setup);
  InvalidateDriverGUID();
  return true;
}
