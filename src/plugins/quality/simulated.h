#pragma once

#include "plugins/testing/analysers.h"
#include "support/driver_types.h"
#include "testing/simulated_analyser.h"

// An analyser on a line of its own.
struct QualityLine {
  explicit QualityLine(SimulatedAnalyser::Model its_model) : model(its_model), analyser(model) {
    line.Add(analyser);
    EXPECT_TRUE(line.OpenTcp());
  }

  const SimulatedAnalyser::Model model;
  SimulatedAnalyser analyser;
  SimulatedLine line{kUnframed};
};

// An installation that communicates with one, after `prepare` has changed it.
struct QualityPlant : QualityLine, PluginPlant {
  using State = SimulatedAnalyser::State;

  explicit QualityPlant(SimulatedAnalyser::Model kind,
                        const std::function<void(State&)>& prepare = {})
      : QualityLine(kind),
        PluginPlant(TypeOf(kind),
                    Format("<Type>TCP</Type><Address>127.0.0.1</Address><Socket>%d</Socket>"
                           "<TimeOut>60000</TimeOut>",
                           line.Port())) {
    if (prepare) analyser.With(prepare);
    Start();
  }

  State Now() {
    return analyser.With([](const State& state) { return state; });
  }

 private:
  static const wchar_t* TypeOf(SimulatedAnalyser::Model kind) {
    return kind == SimulatedAnalyser::kKestrom    ? driver_type::kKestrom
           : kind == SimulatedAnalyser::kJandorin ? driver_type::kJandorinTCP
                                                  : driver_type::kJandoralTCP;
  }
};

constexpr auto kJandoral = SimulatedAnalyser::kJandoral, kJandorin = SimulatedAnalyser::kJandorin,
               kKestrom = SimulatedAnalyser::kKestrom;
