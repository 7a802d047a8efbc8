#include "plugins/bosk/variables.h"

#include "tools/texts/text_id.h"

namespace {

using Variables = std::vector<AlarmVariable>;
using enum AlarmVariable::Kind;
constexpr int kPhases[] = {153_text, 154_text, 155_text, 156_text};
constexpr int kTariffNames[] = {216_text, 219_text, 222_text};
constexpr int kNoPhase = 32253_text;

// The codes 0 to 30.
Variables Measured(const TariffAnalyserCfg& cfg, const TariffOptions& options) {
  const int volts = options.dunmar ? 1000 : 1;
  const AlarmVariable::Kind power = cfg.HasFourQuadrant() ? kSigned : kPlain;
  Variables rows{{0, 281_text, kNoPhase, 1}};
  for (int i = 0; i < 4; ++i) {
    rows.insert(rows.end(), {{6 * i + 1, 122_text, kPhases[i], volts, L"(V)"},
                             {6 * i + 2, 126_text, kPhases[i], 1000, L"(A)"},
                             {6 * i + 3, 240_text, kPhases[i], 1000, L"(kW)", power},
                             {6 * i + 4, 345_text, kPhases[i], 1000, L"(kVar)", power},
                             {6 * i + 5, 344_text, kPhases[i], 1000, L"(kVar)", power},
                             {6 * i + 6, 133_text, kPhases[i], 100, L"", kPowerFactor}});
  }
  rows.insert(rows.end(), {{25, 135_text, kNoPhase, 10, L"(Hz)"},
                           {26, 241_text, 156_text, 1000, L"(Kva)", power},
                           {27, 122_text, 929_text, volts, L"(V)"},
                           {28, 122_text, 930_text, volts, L"(V)"},
                           {29, 122_text, 931_text, volts, L"(V)"},
                           {30, 635_text, kNoPhase, volts, L"(V)"}});
  return rows;
}

// Seven codes for each tariff, from 32 on.
void AddTariff(Variables& rows, int tariff, const TariffAnalyserCfg& cfg,
               const TariffOptions& options) {
  const int first = 32 + 7 * tariff, name = kTariffNames[tariff];
  if (options.energy) {
    rows.insert(rows.end(), {{first, 547_text, name, 1000, L"(kWh)", kCounter},
                             {first + 1, 568_text, name, 1000, L"(kvarLh)", kCounter},
                             {first + 2, 567_text, name, 1000, L"(kvarCh)", kCounter}});
  }
  rows.push_back({first + 3, 294_text, name, 1000, L"(Kw/Kva/Aav)",
                  cfg.HasFourQuadrant() && !options.dunmar ? kSigned : kPlain});
  if (options.energy && cfg.HasFourQuadrant()) {
    rows.insert(rows.end(), {{first + 4, 639_text, name, 1000, L"(kWh)", kCounter},
                             {first + 5, 651_text, name, 1000, L"(kvarLh)", kCounter},
                             {first + 6, 645_text, name, 1000, L"(kvarCh)", kCounter}});
  }
}

// A Dunmar's codes from 53 on.
void AddExtended(Variables& rows, const TariffAnalyserCfg& cfg) {
  if (cfg.HasNeutralCurrent()) rows.push_back({53, 272_text, kNoPhase, 1000, L"(A)"});
  for (int i = 0; cfg.HasTHD() && i < 6; ++i) {
    rows.push_back({54 + i, i < 3 ? 346_text : 347_text, kPhases[i % 3], 10, L"%", kPercentage});
  }
}

}  // namespace

Variables TariffAlarmVariables(const TariffAnalyserCfg& cfg, const TariffOptions& options) {
  Variables rows = Measured(cfg, options);
  const int tariffs = options.three_tariffs && !options.dunmar ? 3 : 1;
  for (int tariff = 0; tariff < tariffs; ++tariff) AddTariff(rows, tariff, cfg, options);
  if (options.dunmar) AddExtended(rows, cfg);
  return rows;
}

Variables TariffOutputVariables(const TariffAnalyserCfg& cfg, const TariffOptions& options) {
  Variables rows = Measured(cfg, options);
  if (options.dunmar) AddExtended(rows, cfg);
  return rows;
}
