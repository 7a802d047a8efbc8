#include "support/variable_codes.h"

#include <string>

namespace {

// What follows a magnitude's letters.
enum Form : uint8_t {
  kPhased,    // kind and phase
  kNumbered,  // kind and the number of an input or output
  kComplete,  // nothing
};

struct Magnitude {
  int code;
  const wchar_t* letters;
  Form form = kPhased;
};

constexpr Magnitude kGeneral[] = {
    {0, L"V"},
    {1, L"V"},
    {2, L"VN"},
    {3, L"DV"},
    {4, L"HZ"},
    {5, L"A"},
    {6, L"AN"},
    {7, L"AEL"},
    {8, L"DA"},
    {9, L"AP"},
    {10, L"NAP"},
    {11, L"CP"},
    {12, L"NCP"},
    {13, L"IP"},
    {14, L"NIP"},
    {15, L"VA"},
    {16, L"NVA"},
    {17, L"PF"},
    {18, L"NPF"},
    {19, L"COS"},
    {20, L"NCOS"},
    {21, L"MD"},
    {22, L"NMD"},
    {23, L"MDAP"},
    {24, L"NMDAP"},
    {25, L"MDVA"},
    {26, L"NMDVA"},
    {27, L"MDA"},
    {28, L"AE"},
    {29, L"NAE"},
    {30, L"PAE"},
    {31, L"PNAE"},
    {32, L"CE"},
    {33, L"NCE"},
    {34, L"PCE"},
    {35, L"PNCE"},
    {36, L"CE2Q"},
    {37, L"CE4Q"},
    {38, L"IE"},
    {39, L"NIE"},
    {40, L"PIE"},
    {41, L"PNIE"},
    {42, L"IE1Q"},
    {43, L"IE3Q"},
    {44, L"VAE"},
    {45, L"NVAE"},
    {46, L"AI", kNumbered},
    {47, L"AO", kNumbered},
    {48, L"DI", kNumbered},
    {49, L"DO", kNumbered},
    {54, L"C", kNumbered},
    {55, L"F", kNumbered},
    {56, L"ME", kComplete},
    {57, L"PK", kComplete},
    {58, L"VL", kComplete},
    {59, L"ST", kComplete},
    {60, L"RC", kComplete},
    {61, L"RN", kComplete},
    {62, L"RT", kComplete},
    {66, L"QUADRANT", kComplete},
    {67, L"ALARM", kComplete},
    {68, L"ALEVEI"},
    {69, L"ALEVES"},
    {70, L"ALEVEO"},
    {71, L"FDV12", kComplete},
    {72, L"FDV13", kComplete},
    {73, L"FDVI"},
    {74, L"PST"},
    {75, L"PLT"},
    {76, L"KDV"},
    {77, L"KAV"},
    {78, L"KDA"},
    {79, L"KAA"},
    {80, L"STCBE"},
    {81, L"STCBV"},
    {82, L"STCIS"},
    {83, L"STCIV"},
    {117, L"VPNOM"},
    {118, L"HEVQ"},
    {119, L"DEVQ"},
    {120, L"VEVQ"},
    {121, L"FOA"},
    {122, L"FOV"},
    {143, L"DOP", kNumbered},
    {154, L"FWA"},
    {155, L"KFA"},
    {156, L"CFV"},
    {157, L"T"},
    {158, L"DVN"},
    {159, L"DAN"},
    {173, L"ACP"},
    {174, L"CO"},
    {197, L"FOXA"},
    {198, L"FOXV"},
};

// Behind "ARM" and the order.
constexpr Magnitude kHarmonic[] = {
    {50, L"A"}, {51, L"V"}, {52, L"AN"}, {53, L"VN"}, {84, L"MXCV"}, {85, L"MXPV"}, {172, L"AC"},
};

constexpr Magnitude kContract[] = {
    {17, L"PF"},     {21, L"MD"},     {28, L"AE"},     {29, L"NAE"},    {36, L"CE2Q"},
    {37, L"CE4Q"},   {42, L"IE1Q"},   {43, L"IE3Q"},   {144, L"AEINC"}, {145, L"IEINC"},
    {146, L"CEINC"}, {147, L"AEABS"}, {148, L"IEABS"}, {149, L"CEABS"}, {150, L"MDDT"},
    {151, L"EXC"},   {153, L"REXC"},
};

constexpr Magnitude kChannel[] = {
    {7, L"AELI"}, {49, L"DO"}, {59, L"ST"}, {63, L"AELD"}, {64, L"HST"}, {65, L"RST"},
};

constexpr Magnitude kMultiFlicker[] = {{48, L"DI"}, {116, L"PST"}};

// The phase stands between the letters and the ending.
struct Statistic {
  int code;
  const wchar_t* letters;
  const wchar_t* ending = nullptr;  // null: the letters are the whole code
};
constexpr Statistic kStatistics[] = {
    {86, L"HZMINT"},        {87, L"HZINFT"},         {88, L"HZSUPT"},        {89, L"HZMAXT"},
    {90, L"HZMINV"},        {91, L"HZINFV"},         {92, L"HZSUPV"},        {93, L"HZMAXV"},
    {108, L"UBSUPT"},       {109, L"UBSUPV"},        {110, L"NREGTOT"},      {111, L"NREGEVQ"},
    {112, L"CVHZ"},         {113, L"CVHZEVQ"},       {114, L"CVPLT"},        {94, L"V", L"MINT"},
    {95, L"V", L"INFT"},    {96, L"V", L"SUPT"},     {97, L"V", L"MAXT"},    {98, L"V", L"MINV"},
    {99, L"V", L"INFV"},    {100, L"V", L"SUPV"},    {101, L"V", L"NMAXV"},  {102, L"PLT", L"SUPT"},
    {103, L"PLT", L"SUPV"}, {104, L"PST", L"SUPT"},  {105, L"PST", L"SUPV"}, {106, L"DV", L"SUPT"},
    {107, L"DV", L"SUPV"},  {115, L"CVPLT", L"EVQ"},
};

constexpr Magnitude kParking[] = {
    {67, L"ALARM", kComplete},
    {123, L"STATE", kComplete},
    {124, L"MODE", kComplete},
    {125, L"BUSYDATE", kComplete},
    {126, L"BUSYTIME", kComplete},
    {127, L"ALARMTIME", kComplete},
    {128, L"HANDICAPPED", kComplete},
    {129, L"MOVEMENTS", kComplete},
    {130, L"OCCUPANCY", kComplete},
    {131, L"VALUE", kComplete},
    {133, L"BRIGHT", kComplete},
    {132, L"CDP", kNumbered},
    {134, L"EMPTY", kNumbered},
    {135, L"FULL", kNumbered},
    {136, L"EMPTYPERCENT", kNumbered},
    {137, L"FULLPERCENT", kNumbered},
    {138, L"EMPTYTOTAL", kNumbered},
    {139, L"FULLTOTAL", kNumbered},
    {140, L"EMPTYTOTALPERCENT", kNumbered},
    {141, L"FULLTOTALPERCENT", kNumbered},
    {142, L"TOTAL", kNumbered},
};

constexpr Magnitude kAlarm[] = {
    {160, L"ALARM_TEMP"},   {161, L"ALARM_VOLTAGE"},  {162, L"ALARM_THDV"},
    {163, L"ALARM_THDIXI"}, {164, L"ALARM_THDISTEP"}, {165, L"ALARM_THDIC"},
    {166, L"ALARM_KVARNC"}, {167, L"ALARM_COS"},      {168, L"ALARM_UNDERCURRENT"},
};

template <typename Row, size_t kCount>
const Row* Find(const Row (&rows)[kCount], int code) {
  for (const Row& row : rows) {
    if (row.code == code) return &row;
  }
  return nullptr;
}

// `out` becomes the letters of a known code, else empty. Returns the code's row, or null.
template <size_t kCount>
const Magnitude* Begin(QDWString& out, const Magnitude (&rows)[kCount], int code) {
  const Magnitude* magnitude = Find(rows, code);
  out = magnitude ? magnitude->letters : L"";
  return magnitude;
}

// One of a list of suffixes, or none.
template <size_t kCount>
void AppendChoice(QDWString& out, const wchar_t* const (&choices)[kCount], int choice) {
  if (choice >= 0 && choice < static_cast<int>(kCount)) out += choices[choice];
}

void AppendNumber(QDWString& out, int number) {
  if (number > 0) out += std::to_wstring(number).c_str();
}

void AppendPhase(QDWString& out, int phase) { AppendChoice(out, {L"1", L"2", L"3"}, phase); }

}  // namespace

QDWString& JoinVarName(QDWString& out, int code, int kind, int index, bool tariff) {
  constexpr int kVoltageBetweenPhases = 1;
  const Magnitude* magnitude = Begin(out, kGeneral, code);
  const Form form = magnitude ? magnitude->form : kPhased;
  if (form == kComplete) return out;

  AppendChoice(out, {L"I", L"MX", L"MN"}, kind);
  if (tariff) {
    AppendChoice(out, {L"T1", L"T2", L"T3", L"T4", L"T5", L"T6", L"T7", L"T8", L"T9"}, index);
  } else if (form == kNumbered) {
    AppendNumber(out, index);
  } else if (code == kVoltageBetweenPhases) {
    AppendChoice(out, {L"12", L"23", L"31", L"123"}, index);
  } else {
    AppendPhase(out, index);
  }
  return out;
}

QDWString& JoinArmonicVarName(QDWString& out, int code, int order, int phase) {
  const Magnitude* magnitude = Find(kHarmonic, code);
  out = magnitude ? L"ARM" : L"";
  AppendNumber(out, order);
  if (magnitude) out += magnitude->letters;
  AppendPhase(out, phase);
  return out;
}

QDWString& JoinContractVarName(QDWString& out, int code, int contract, int tariff) {
  Begin(out, kContract, code);
  AppendChoice(out, {L"", L"C1", L"C2", L"C3"}, contract);
  AppendChoice(out, {L"TOT", L"T1", L"T2", L"T3", L"T4", L"T5", L"T6", L"T7", L"T8", L"T9"},
               tariff);
  return out;
}

QDWString& JoinChannelVarName(QDWString& out, int code, int channel) {
  Begin(out, kChannel, code);
  AppendChoice(out, {L"0", L"1", L"2", L"3", L"4", L"5", L"6", L"7", L"8"}, channel);
  return out;
}

QDWString& JoinMultiFlickerVarName(QDWString& out, int code, int index, int phase) {
  constexpr int kFlicker = 116;
  Begin(out, kMultiFlicker, code);
  AppendPhase(out, phase);
  if (code == kFlicker) out += L"DI";
  AppendNumber(out, index);
  return out;
}

QDWString& JoinSTPVarName(QDWString& out, int code, int phase) {
  const Statistic* statistic = Find(kStatistics, code);
  out = statistic ? statistic->letters : L"";
  if (statistic && !statistic->ending) return out;
  AppendPhase(out, phase);
  if (statistic) out += statistic->ending;
  return out;
}

QDWString& JoinParkingVarName(QDWString& out, int code, int index) {
  const Magnitude* magnitude = Find(kParking, code);
  if (magnitude) out = magnitude->letters;
  if (!magnitude || magnitude->form == kNumbered) AppendNumber(out, index);
  return out;
}

QDWString& JoinAlarmVarName(QDWString& out, int code, int kind) {
  if (const Magnitude* magnitude = Find(kAlarm, code)) out = magnitude->letters;
  AppendChoice(out, {L"_VALUE", L"_OUT", L"_RELAY", L"_DT"}, kind);
  return out;
}
