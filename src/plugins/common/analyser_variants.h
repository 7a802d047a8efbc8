#pragma once

#include "plugins/common/analyser_setup.h"

// What follows from the option bits of the panel analysers that are built for one phase or three.

// The others have shorter lists of everything.
inline bool IsThreePhase(const AnalyserCfg& cfg) { return cfg.Model() == 1 || cfg.Model() == 8; }

inline constexpr AnalyserSetupDialog::SMaxDemandVariable kOnePhaseDemands[] = {
    {242_text, 0}, {240_text, 3}, {241_text, 13}};

// The highest that users may give for the primary of the voltage transformers.
int HighestVoltage(const AnalyserCfg& cfg);
// " (b)": what stands behind the model's name, if anything.
const wchar_t* VariantSuffix(const AlarmAnalyserCfg& cfg);

// What only some firmware can watch.
struct AlarmOptions {
  bool neutral_current = false;
  bool any_phase = false;
};
std::vector<AlarmVariable> AlarmVariablesOf(const AnalyserCfg& cfg, AlarmOptions options = {});
