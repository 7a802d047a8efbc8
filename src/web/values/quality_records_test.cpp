// From the files of quality analysers on the network to what browsers get.
#include "core/main_cfg.h"
#include "remote/http_testing.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "testing/simulated_analyser.h"
#include "testing/temporary_root.h"
#include "user/security_manager.h"
#include "web/process_http_request.h"

namespace {

// An analyser whose clock is behind, on a port of its own.
struct NetworkAnalyser {
  explicit NetworkAnalyser(SimulatedAnalyser::Model model) : analyser(model) {
    analyser.With([](auto& state) { state.clock_ahead = -31; });
    line.Add(analyser);
    EXPECT_TRUE(line.OpenTcp());
  }
  std::string Element(const char* type, const char* name) const {
    return Format(
        "<Device><Driver>%s</Driver><Id>%s</Id><Name>%s</Name><StNum>1</StNum><Type>TCP</Type>"
        "<Address>127.0.0.1</Address><Socket>%d</Socket><TimeOut>60000</TimeOut>"
        "<STDPath>C:\\data\\</STDPath></Device>",
        type, name, name, line.Port());
  }
  // The diary is the last of its files to be fetched.
  bool HasHandedOverAll() {
    return analyser.With([](const auto& state) {
      return state.Count("SZPSTD-PROG.EVE") > 0 && state.commands.back() == "VPS";
    });
  }

  SimulatedAnalyser analyser;
  SimulatedLine line{kUnframed};
};

void RecordAsJandor(SimulatedAnalyser::State& state, int64_t time) {
  state.files["STD"] = {{{0x5000 + 310, 600}, {426, 2}, {367, 3}}, {4, 0x4000 + 501, 0xE000}};
  state.files["STD"].Add(time, {231, 47, 107, -107});
  state.files["EVQ"] = {{{0x2000 + 489, 1}, {386, 1000}},
                        {0x5000 + 342, 343, 344, 382, 0x5000 + 896}};
  state.files["EVQ"].Add(time, {2, 500, 12, 634, 6}, AnalyserFile::VoltageBlock({0x4001, 146}));
  state.files["EVE"].Add(time, {5});
}

void RecordAsKestrom(SimulatedAnalyser::State& state, int64_t time) {
  const std::string block = AnalyserFile::SampleBlock(1, 2, {{0, 318, 0, -318}});
  state.files["EVQ"] = {{{0x2000 + 489, 2}}, {0x5000 + 342, 343, 362, 344, 0x5000 + 896}};
  // Its events are those of a fourth phase, which stands for all three.
  state.files["EVQ"].Add(time, {0x3002, 500, 0, 73, 1.0 * block.size()}, block);
  state.files["EVE"].Add(time, {6});
}

std::string DateText(const QDDateTime& time) {
  return Format("%02d%02d%04d%02d0000", time.Day(), time.Month(), time.Year(), time.Hour());
}

TEST(QualityRecords, ShowInValuesTablesAndGraphs) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  const QDSecurityManager security;
  const QDDateTimeSpan hour(0, 1, 0, 0, 0, 0);
  QDDateTime time = QDDateTime::UTC() - QDDateTimeSpan(2, 0, 0, 0, 0, 0);
  time.AdjustToPeriod(hour);
  NetworkAnalyser jandor(SimulatedAnalyser::kJandoral), kestrom(SimulatedAnalyser::kKestrom);
  jandor.analyser.With([&](auto& state) { RecordAsJandor(state, time.Seconds() + time.kEpoch); });
  kestrom.analyser.With([&](auto& state) { RecordAsKestrom(state, time.Seconds() + time.kEpoch); });

  QDMainCfg configuration;
  ASSERT_TRUE(configuration.Parse(("<main><CommSystem>" + jandor.Element("JandoralTCP", "J") +
                                   kestrom.Element("KESTROM", "K") + "</CommSystem></main>")
                                      .c_str()));
  configuration.Publish();
  QDCommSystem system;
  ASSERT_TRUE(system.LoadCfg(*configuration.Node(L"CommSystem")));
  system.Start();
  for (NetworkAnalyser* one : {&jandor, &kestrom}) {
    EXPECT_TRUE(WaitFor([&] { return one->HasHandedOverAll(); }));
    EXPECT_GE(one->analyser.With([](const auto& state) { return state.Count("WCL"); }), 1);
  }

  const std::string around = "?begin=" + DateText(time - hour) + "?end=" + DateText(time + hour);
  const std::pair<std::string, const char*> cases[] = {
      {"user/values.xml?var=J.VI2", "230.200000"},
      {"user/values.xml?var=K.AE", "1234.567000"},
      {"logger/table.xml?var=J.VI1" + around, "231.000000"},
      {"logger/graph.xml?var=J.VI1" + around, "231.000000"},
      {"logger/table.xml?var=J.ARMV1" + around, "4.700000"},
      {"logger/graph.xml?var=J.FOV1" + around, "-321.000000"},
      {"logger/table.xml?var=J.HEVQ1" + around, "63.400000"},
      {"logger/graph.xml?var=J.DEVQ1" + around, "63.400000"},
      {"logger/graph.xml?var=J.VEVQ1" + around, "146.000000"},
      {"logger/table.xml?var=J.TEVE" + around, "IDS_33205"},
      {"logger/table.xml?var=K.HXEVQ" + around, "730"},
      {"logger/graph.xml?var=K.FOXV1" + around, "-318.000000"},
      {"logger/table.xml?var=K.TEVE" + around, "IDS_33206"},
  };
  {
    const TestServer server(2, &OneAtATime<&ProcessHttpRequest>);
    for (const auto& [path, shown] : cases) {
      const std::string xml =
          RunClient("curl -sg --compressed '" + server.Url("/services/" + path) + "'");
      EXPECT_NE(xml.find(shown), xml.npos) << path << "\n" << xml;
    }
  }
  system.Reset();
}

}  // namespace
