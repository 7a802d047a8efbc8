#include "web/devices/kind_words.h"

#include "driversupport/codes.h"

namespace {

constexpr uint32_t kTables = 0x1FFC0;
constexpr uint32_t kGraphs = 0x8FC0;

constexpr struct {
  std::string_view word;
  uint32_t kind;
} kWords[] = {
    {"DISCRIMINABLE", kFlagDiscriminable},
    {"EVENT", kFlagEvent},
    {"FORCED", kFlagForcible},
    {"SCADA", kFlagScreen},
    {"REPORT", kFlagReport},
    {"LOGGER", kTables},
    {"TABLE", kTables},
    {"GRAPH", kGraphs},
    {"GSTD", kFlagStandard},
    {"TSTD", kFlagStandard},
    {"GARM", kFlagHarmonics},
    {"TARM", kFlagHarmonics},
    {"GFO", kFlagWaveform},
    {"TFO", kFlagWaveform},
    {"GXFO", kFlagExtendedWaveform},
    {"TXFO", kFlagExtendedWaveform},
    {"GHEVQ", kFlagHalfCycleEvents},
    {"THEVQ", kFlagHalfCycleEvents},
    {"THXEVQ", kFlagExtendedEvents},
    {"GDEVQ", kFlagDurationEvents},
    {"TDEVQ", kFlagDurationEvents},
    {"GVEVQ", kFlagVoltageEvents},
    {"TVEVQ", kFlagVoltageEvents},
    {"TEVE", kFlagDeviceEvents},
    {"TKVT", kFlagClosures},
};

}  // namespace

uint32_t KindOfWord(std::string_view word) {
  for (const auto& row : kWords) {
    if (row.word == word) return row.kind;
  }
  return 0;
}
