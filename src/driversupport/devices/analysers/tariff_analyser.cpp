// How Dunmar and Bosk are identified, polled and reset.
#include "driversupport/devices/analysers/tariff_analyser.h"

#include "driversupport/counters/counter_readings.h"
#include "driversupport/devices/analysers/tariff_analyser_tables.h"
#include "driversupport/history/std_format.h"

namespace {

constexpr QDDemandDevice::DemandNames kDemands[] = {
    {L"MDIT1", L"MDMXT1"}, {L"MDIT2", L"MDMXT2"}, {L"MDIT3", L"MDMXT3"}};

// The instrument's codes of what its demand is of.
constexpr int kCurrent = 20, kActivePower = 21, kApparentPower = 26;

int CardOfChoice(std::wstring_view text) {
  constexpr std::pair<std::wstring_view, int> kCards[] = {
      {L"485", 3},      {L"232", 0},      {L"ER232", 4},  {L"RED", 1},
      {L"REDMAX", 231}, {L"RED420", 251}, {L"REDC2", 242}};
  constexpr int kUsualCard = 5;  // "ER485"
  for (const auto& [name, card] : kCards) {
    if (name == text) return card;
  }
  return kUsualCard;
}

// How a model's texts begin, and its code. Some are other models by their fourth character.
struct ModelText {
  std::string_view beginning;
  int code;
  int special_code = QDTariffAnalyser::kUnknown;
};

int FindModel(std::span<const ModelText> models, std::string_view text,
              std::string_view special_characters = {}) {
  const bool special = text.size() > 3 && special_characters.find(text[3]) != text.npos;
  for (const ModelText& model : models) {
    if (!text.starts_with(model.beginning)) continue;
    return special && model.special_code != QDTariffAnalyser::kUnknown ? model.special_code
                                                                       : model.code;
  }
  return QDTariffAnalyser::kUnknown;
}

}  // namespace

QDTariffAnalyser::QDTariffAnalyser(const ModelTables& tables) : QDTwoProtocols(tables, kDemands) {
  Variable(L"VDTTM")->SetValue(0);
  TakeDemandVariable(kActivePower);
}

const std::pair<const wchar_t*, QDWString QDTariffAnalyser::Configured::*>
    QDTariffAnalyser::kConfiguredKeys[] = {{L"Model", &Configured::model},
                                           {L"Card", &Configured::card},
                                           {L"Scale", &Configured::scale},
                                           {L"MDVar", &Configured::demand_variable}};

bool QDTariffAnalyser::LoadCfg(const XmlNode& node) {
  if (!QDDemandDevice::LoadCfg(node)) return false;
  LoadWindow(node);
  CSingleLock lock(&mutex_, TRUE);
  for (const auto& [key, text] : kConfiguredKeys) configured_.*text = node.Value(key);
  return true;
}

bool QDTariffAnalyser::SaveCfg(XmlNode& node) {
  if (!QDDemandDevice::SaveCfg(node)) return false;
  SaveWindow(node);
  CSingleLock lock(&mutex_, TRUE);
  for (const auto& [key, text] : kConfiguredKeys) {
    if (!(configured_.*text).IsEmpty()) node.SetValue(key, configured_.*text);
  }
  return true;
}

bool QDTariffAnalyser::ReadVersion(QDDriverConnection& connection, bool probe) {
  // While it is polled, it stays in Modbus.
  const bool in_korvex = KorvexStation::CarriesKorvex(connection) && (!probe || version_pending_);
  KorvexStation korvex = Korvex(connection);
  if (!(in_korvex ? EnterAndAskVersion(connection, korvex)
                  : Station(connection).ReadIdentity(0, 62))) {
    return false;
  }
  if (probe) return true;
  Identification found = FromConfiguration();
  if (in_korvex) found.model = ModelOfVersion(korvex.Text(0, 4));
  if (found.model == kUnknown) return RefuseModel();
  if (in_korvex && !AskIdentification(korvex, found)) return false;

  // A sliding window is reset with each record, which takes Korvex.
  SetCanSlide(in_korvex);
  if (high_scale_.exchange(found.high_scale) != found.high_scale) {
    // All that was read so far had the former scale.
    fresh_values_ = false;
    CSingleLock lock(&mutex_, TRUE);
    ResetVariablesValue();
  }
  TakeDemandVariable(found.demand_variable);
  TakeCard(found.card, IsFourQuadrant(found.model));
  EnableVariables(L"DVI# DAI#", HasTHD(found.model));
  EnableVariables(L"ANI", HasNeutralCurrent(found.model));
  return !in_korvex || korvex.SelectModbus();
}

QDTariffAnalyser::Identification QDTariffAnalyser::FromConfiguration() {
  CSingleLock lock(&mutex_, TRUE);
  const std::string text = WideToUtf8(configured_.model.View());
  int model = text.empty() ? 0 : ModelOfChoice(text);
  if (model == kUnknown) model = ModelOfVersion(text);
  const QDWString& demand = configured_.demand_variable;
  return {.model = model,
          .card = CardOfChoice(configured_.card.View()),
          .demand_variable = demand == L"VA"  ? kApparentPower
                             : demand == L"A" ? kCurrent
                                              : kActivePower,
          .high_scale = configured_.scale == L"HIGH"};
}

// With the scale of all readings, for which a late reply must not pass.
bool QDTariffAnalyser::AskIdentification(KorvexStation& korvex, Identification& found) {
  const auto ask = [&](const char* command, int characters) {
    return Attempt(kTries, [&] { return korvex.AskToWriteBack(command, characters); });
  };
  if (!ask("RPE", 4)) return false;
  found.demand_variable = korvex.Number(2, 2);
  if (!ask("TAR", 5)) return false;
  found.card = korvex.Number(0, 4);
  found.high_scale = korvex.Text(4, 1) == "1";
  // Its twin may have taken its place meanwhile.
  return Attempt(kTries, [&] { return korvex.AskVersion(); }) &&
         ModelOfVersion(korvex.Text(0, 4)) == found.model;
}

void QDTariffAnalyser::TakeDemandVariable(int code) {
  demand_of_current_ = code == kCurrent;
  SetDemandQuantity(demand_of_current_       ? kOfCurrent
                    : code == kApparentPower ? kOfApparentPower
                                             : kOfActivePower);
}

void QDTariffAnalyser::TakeCard(int, bool) {}

double QDTariffAnalyser::FieldScale(int) const { return high_scale_ ? 1 : 0.001; }

void QDTariffAnalyser::DecodeMore(int block, const ModbusStation& reply) {
  if (block == 0) WorkOutTotals();
  if (Model().blocks[block].start == kTariffRegistersAt && !reply.SaysNothing()) {
    DecodeDemands(reply);
  }
}

// Where it cannot tell what it is, a gateway that has not heard it yet may say 0 for it. A record
// of that would have the next one count all that the analyser has ever counted. One whose card
// counts nothing may as well be without voltage, unless it is said to have no reading.
bool QDTariffAnalyser::EndCycle(QDDriverConnection&, int&) {
  const CSingleLock lock(&mutex_, TRUE);
  const auto is_above_0 = [this](int index) { return Variable(index)->Value() > 0; };
  if (!TellsItsIdentity() && (Variable(L"AET1")->Enabled() || !Variable(L"HZI")->HasValue()) &&
      std::ranges::none_of(Tables().Matching(L"VI# HZI"), is_above_0) &&
      std::ranges::none_of(Tables().Counters(), is_above_0)) {
    fresh_values_ = false;
    // Before the first record they were no readings. Later it is an outage of one without load yet.
    for (int i = 0; !HasStored() && i < NVars(); ++i) Variable(i)->ResetStdValue();
  }
  return true;
}

// In the table each total follows its three parts.
void QDTariffAnalyser::WorkOutTotals() {
  const auto value = [this](const wchar_t* first, int phase) {
    return Variable(Tables().Place(first) + phase)->Value();
  };
  const auto set = [this](const wchar_t* first, int phase, double number) {
    Variable(Tables().Place(first) + phase)->SetValue(number);
  };
  const auto sum = [&](const wchar_t* first) {
    return value(first, 0) + value(first, 1) + value(first, 2);
  };
  for (int phase = 0; phase < 3; ++phase) {
    set(L"VAI1", phase, value(L"VI1", phase) * value(L"AI1", phase) * 0.001);
  }
  for (const wchar_t* first : {L"VI1", L"VI12", L"AI1"}) set(first, 3, sum(first) / 3);
  for (const wchar_t* first : {L"API1", L"CPI1", L"IPI1"}) set(first, 3, sum(first));
}

void QDTariffAnalyser::DecodeDemands(const ModbusStation& reply) {
  constexpr int kMaximumAt = 14, kPresentAt = 16;
  const double scale = high_scale_ && !demand_of_current_ ? 1 : 0.001;
  const int tariffs = Variable(L"AET2")->Enabled() ? kAnalyserTariffs : 1;
  for (int tariff = 0; tariff < tariffs; ++tariff) {
    const int at = kTariffRegistersAt + tariff * kTariffRegisters;
    TakePresentDemand(tariff, reply.SignedPair(at + kPresentAt) * scale, true);
    TakeMaximumDemand(tariff, reply.SignedPair(at + kMaximumAt) * scale);
  }
}

// Where the connection carries no Korvex, a reset can never succeed: it counts as done.
bool QDTariffAnalyser::WriteReset(QDDriverConnection& connection, const Reset&) {
  return !KorvexStation::CarriesKorvex(connection) || ResetDeviceMaxDemand(connection, true);
}

bool QDTariffAnalyser::ResetDeviceMaxDemand(QDDriverConnection& connection, bool back_to_modbus) {
  KorvexStation korvex = Korvex(connection);
  if (!korvex.Enter() || !korvex.Order("CMD")) return false;
  if (back_to_modbus) korvex.SelectModbus();
  return true;
}

bool QDTariffAnalyser::SendDeviceReset(int) {
  return Request([this](QDDriverConnection& connection, QDProgress&) {
    if (!ResetDeviceMaxDemand(connection, false)) return false;
    // Asks for the reset once more, which also brings the instrument back to Modbus.
    for (int index : Tables().Matching(L"MD$T#")) ResetVariableValue(index);
    return true;
  });
}

// The instrument counts in steps of its scale.
std::optional<CounterRange> QDTariffAnalyser::CounterOf(int index) const {
  const std::optional<CounterRange> counter = QDDemandDevice::CounterOf(index);
  return counter ? std::optional(InSteps(*counter, FieldScale(index))) : counter;
}

// Nine digits of kilowatt-hours do not fit into 32 bits of thousandths.
uint16_t QDTariffAnalyser::StoredType(int index) const {
  return high_scale_ && Tables().CounterOf(index) ? uint16_t{kStdDouble}
                                                  : QDDemandDevice::StoredType(index);
}

void QDTariffAnalyser::AddHeader(StdFileTemplate& header) const { AddDemandHeader(header); }

QDDriverDeviceDunmar::QDDriverDeviceDunmar() : QDTariffAnalyser(DunmarTables()) {}

int QDDriverDeviceDunmar::GetDunmarModel(std::string_view text) {
  constexpr ModelText kModels[] = {{"B2", 0}, {"B4", 1}, {"BH", 2}, {"Bi", 3}};
  return FindModel(kModels, text);
}

int QDDriverDeviceDunmar::ModelOfChoice(std::string_view text) const {
  constexpr ModelText kModels[] = {{"N6", 0}, {"N8", 1}, {"NV", 2}, {"NJ", 3}};
  return FindModel(kModels, text);
}

QDDriverDeviceBosk::QDDriverDeviceBosk() : QDTariffAnalyser(BoskTables()) {}

int QDDriverDeviceBosk::GetBoskModel(std::string_view text) {
  constexpr ModelText kModels[] = {{"E2", 0},    {"P2", 0},    {"E4", 1}, {"P4", 1},
                                   {"32", 4, 6}, {"34", 5, 7}, {"h2", 8}, {"h4", 9}};
  return FindModel(kModels, text, "8CE");
}

int QDDriverDeviceBosk::ModelOfChoice(std::string_view text) const {
  constexpr ModelText kModels[] = {{"G6", 0},    {"W6", 0},    {"G8", 1}, {"W8", 1},
                                   {"T6", 4, 6}, {"T8", 5, 7}, {"V6", 8}, {"V8", 9}};
  return FindModel(kModels, text, "123");
}

bool QDDriverDeviceBosk::HasEnergy(int card) {
  constexpr int kCounting[] = {1, 4, 5, kTariffsCard, kAlarmsCard, kOutputCard};
  return std::ranges::count(kCounting, card) > 0;
}

int QDDriverDeviceBosk::TariffsOf(int card) const {
  return HasThreeTariff(card) ? kAnalyserTariffs : HasEnergy(card) ? 1 : 0;
}

void QDDriverDeviceBosk::TakeCard(int card, bool four_quadrants) {
  const bool counts = HasEnergy(card), three = HasThreeTariff(card);
  EnableVariables(L"AE IE CE AET1 IET1 CET1 MDMXT1 MDMX", counts);
  EnableVariables(L"NAE NIE NCE NAET1 NIET1 NCET1", counts && four_quadrants);
  EnableVariables(L"AET+ IET+ CET+ MD$T+", three);
  EnableVariables(L"NAET+ NIET+ NCET+", three && four_quadrants);
}
