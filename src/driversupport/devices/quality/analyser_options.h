#pragma once

// What a quality analyser has told that it measures and records; nothing before it was identified.
struct AnalyserOptions {
  bool identified = false;
  int max_harmonic = 0;  // 15, 25, 40 or 50
  bool currents = false;
  bool neutral_voltage = false;
  bool neutral_current = false;
  bool voltage_unbalance = false;
  bool current_unbalance = false;
  bool phase_angles = false;
  bool flicker = false;
  bool multi_flicker = false;  // one for each digital input
  bool digital_inputs = false;
  bool wave_form = false;    // in each record
  bool energy_file = false;  // the energies have a file of their own
  bool vnom_690 = false;     // built for 690 V
};
