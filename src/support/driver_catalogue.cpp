#include "support/driver_catalogue.h"

#include <algorithm>
#include <array>

#include "support/driver_types.h"

using namespace driver_type;
using enum CDriverInfo::Allowed;
using enum CDriverInfo::Line;

namespace {

constexpr unsigned kUsual = kSelect | kSetUp | kChangeStation;
constexpr unsigned kFixed = kSelect | kSetUp;
constexpr unsigned kSwitched = kUsual | kAskToForce;
constexpr unsigned kGuarded = kSwitched | kAskToSetUp;
constexpr unsigned kSensor = kUsual | kKeepValues;
constexpr unsigned kShown = kFixed | kKeepValues;
constexpr unsigned kGeneric = kUsual | kShareStation;
constexpr unsigned kServer = kFixed | kShareStation;

constexpr unsigned kTop = 0;  // below no line
constexpr unsigned kRaw = kSerial | kUdp;
constexpr unsigned kPark = kRaw | kBus;
constexpr unsigned kModbusLines = kRaw | kModbus;
constexpr unsigned kEveryLine = kModbusLines | kModule;

constexpr CDriverInfo Connection(const wchar_t* type, const wchar_t* family, int small, int medium,
                                 int large, const wchar_t* kind,
                                 CDriverInfo::Line carries = kNoLine) {
  return {type, family, false, false, small, medium, large, 0, {}, kNoLine, kind, carries};
}

constexpr auto kCatalogue = std::to_array<CDriverInfo>({
    // type, family, analog view, text view, small, medium, large picture, what is allowed, station
    // numbers, lines below which it may stand, own lines, what it is to its children
    {kWendra, L"PROTECTION", true, true, 984, 973, 985, kUsual, {1, 255}, kModbusLines},
    {kQuenby, L"PROTECTION", true, false, 1612, 1602, 1611, kGuarded, {1, 99}, kEveryLine},
    {kPelmar, L"PROTECTION", true, false, 911, 901, 912, kGuarded, {1, 255}, kEveryLine},
    {kOstrak, L"PROTECTION", true, false, 942, 931, 943, kGuarded, {1, 255}, kEveryLine},
    {kMorvath, L"MEASURE", true, true, 790, 774, 793, kUsual, {1, 255}, kEveryLine},
    {kMorvathRS, L"MEASURE", true, true, 790, 774, 793, kUsual, {1, 255}, kTop, L"RS"},
    {kMorvathTCP, L"MEASURE", true, true, 790, 774, 793, kUsual, {1, 255}, kTop, L"UDP"},
    {kCO, L"OTHERS", false, true, 2233, 2228, 2234, kSensor, {1, 255}, kEveryLine},
    Connection(kComGenericModbusTcp, L"CONVERTER", 1730, 1732, 1731, L"GMBTCP", kModbus),
    Connection(kComGenericTcp, L"CONVERTER", 1724, 1726, 1728, L"GTCP", kSerial),
    Connection(kComGenericUdp, L"CONVERTER", 1725, 1727, 1729, L"GUDP", kSerial),
    Connection(kComModbusTcp, L"CONVERTER", 1710, 1712, 1715, L"ModbusTCP", kModbus),
    Connection(kComParking, L"PARKING", 1819, 1820, 1822, L"UDP", kBus),
    Connection(kComSerial, L"CONVERTER", 1708, 1713, 1714, L"RS", kSerial),
    Connection(kComTcp, L"CONVERTER", 1711, 1712, 1715, L"TCP"),
    Connection(kComTcpJandor, L"CONVERTER", 1711, 1712, 1715, L"TCPJandor", kJandor),
    Connection(kComUdp, L"CONVERTER", 1709, 1712, 1715, L"UDP", kUdp),
    {kLomant, L"PROTECTION", true, true, 2115, 2103, 2116, kUsual, {1, 255}, kEveryLine},
    {kFalko, L"MEASURE", true, true, 419, 403, 418, kUsual, {1, 255}, kEveryLine},
    {kFalkoTCP, L"MEASURE", true, true, 419, 403, 418, kFixed, {1, 1}, kTop, L"UDP ModbusTCP"},
    {kEskel, L"MEASURE", true, true, 468, 453, 470, kUsual, {1, 255}, kEveryLine},
    {kEskelTCP, L"MEASURE", true, true, 468, 453, 470, kFixed, {1, 1}, kTop, L"UDP ModbusTCP"},
    {kDunmar, L"MEASURE", true, true, 609, 603, 610, kUsual, {1, 99}, kEveryLine},
    {kVestrin, L"MEASURE", true, true, 469, 454, 466, kUsual, {1, 255}, kEveryLine},
    {kBosk, L"MEASURE", true, true, 659, 653, 660, kUsual, {1, 99}, kEveryLine},
    {kArvel, L"MEASURE", true, true, 1690, 1673, 1689, kUsual, {1, 255}, kEveryLine},
    // Remote editors offer it below a UDP line too.
    {kArvelTCP, L"MEASURE", true, true, 1690, 1673, 1689, kFixed, {1, 255}, kUdp, L"ModbusTCP"},
    {kCorrin, L"MEASURE", true, true, 712, 703, 713, kUsual, {1, 99}, kEveryLine},
    {kMorquel, L"MEASURE", true, true, 496, 488, 494, kUsual, {1, 255}, kEveryLine},
    {kIstrel, L"MEASURE", true, true, 495, 478, 493, kUsual, {1, 255}, kEveryLine},
    {kHadrel, L"INOUT", true, true, 758, 753, 759, kUsual, {1, 255}, kRaw},
    {kGorran, L"MEASURE", true, true, 1537, 1528, 1538, kUsual, {1, 255}, kEveryLine},
    {kVarrow, L"MEASURE", true, true, 808, 802, 809, kFixed, {1, 255}, kEveryLine},
    {kHarrow, L"PARKING", true, false, 1752, 1753, 1756, kShown, {1, 255, 2, 5}, kPark},
    {kUlvane, L"MEASURE", false, true, 515, 512, 516, kUsual, {1, 255}, kEveryLine},
    {kGenericModbus, L"OTHERS", true, true, 1882, 1880, 1886, kGeneric, {1, 255}, kEveryLine},
    {kIpCamera, L"OTHERS", true, false, 1951, 1950, 1952, kShown, {0, 0}, kTop, L"TCP"},
    {kAbrel, L"INOUT", true, true, 859, 856, 860, kUsual, {1, 255}, kModbusLines},
    {kXarel, L"INOUT", true, true, 1926, 1923, 1928, kFixed, {1, 1}, kTop, L"ModbusTCP", kModule},
    {kYalden, L"INOUT", true, true, 1909, 1906, 1910, kUsual, {1, 255}, kEveryLine},
    {kZephan, L"INOUT", true, true, 676, 673, 678, kFixed, {1, 1}, kTop, L"UDP ModbusTCP", kModule},
    {kTalvery, L"PARKING", true, false, 1752, 1753, 1756, kShown, {1, 255, 2}, kRaw},
    {kTamrik, L"MEASURE", true, true, 625, 623, 626, kUsual, {1, 255}, kModbusLines},
    {kSorvan, L"MEASURE", false, true, 2155, 2152, 2156, kUsual, {1, 255}, kEveryLine},
    {kFennick, L"INOUT", false, true, 1657, 1652, 1660, kFixed, {1, 99}, kEveryLine},
    {kGaldor, L"PARKING", false, true, 1782, 1777, 1785, kFixed, {1, 255, 2, 10}, kPark | kModule},
    {kOpcClient, L"OTHERS", true, true, 2257, 2255, 2261, kServer, {1, 255}, kTop, L"TCP"},
    {kNovrel, L"MEASURE", true, true, 1561, 1553, 1563, kUsual, {1, 255}, kEveryLine},
    {kMerdan, L"OTHERS", true, true, 2310, 2308, 2315, kServer, {1, 255}, kTop, L"TCP"},
    {kJandoral, L"QUALITY", true, true, 1159, 1153, 1175, kUsual, {0, 255}, kSerial | kJandor},
    {kJandoralRS, L"QUALITY", true, true, 1159, 1153, 1175, kUsual, {0, 255}, kTop, L"RS"},
    {kJandoralTCP, L"QUALITY", true, true, 1159, 1153, 1175, kUsual, {0, 255}, kTop, L"TCP"},
    {kJandorin, L"QUALITY", true, true, 1159, 1153, 1175, kUsual, {0, 255}, kSerial | kJandor},
    {kJandorinRS, L"QUALITY", true, true, 1159, 1153, 1175, kUsual, {0, 255}, kTop, L"RS"},
    {kJandorinTCP, L"QUALITY", true, true, 1159, 1153, 1175, kUsual, {0, 255}, kTop, L"TCP"},
    {kKestrom, L"QUALITY", true, true, 2059, 2053, 2075, kUsual, {0, 255}, kTop, L"TCP"},
    {kRastel, L"PROTECTION", true, false, 1471, 1461, 1470, kGuarded, {1, 99}, kEveryLine},
    {kDovrin, L"PROTECTION", false, true, 875, 877, 878, kSwitched, {1, 255}, kEveryLine},
    {kCadwel, L"PARKING", true, false, 1742, 1743, 1746, kSensor, {1, 65535, 4, 128}, kPark},
    {kElmara, L"INOUT", true, false, 1505, 1503, 1508, kFixed, {1, 1}, kTop, L"ModbusTCP", kModbus},
    {kBrannoc, L"MEASURE", true, true, 2358, 2354, 2359, kFixed, {1, 255}, kEveryLine},
    // No devices by themselves, so that no editor offers them. A new type goes before these.
    {kQuarnel, L"OTHERS", false, false, 157, 157, 157, kSetUp},
    {kVirtualParking, L"OTHERS", false, false, 1627, 1627, 1627},
    {kVirtualCalculated, L"OTHERS", false, false, 1627, 1627, 1627},
    {kVirtualEvents, L"OTHERS", false, false, 1366, 1366, 1366},
    {kVirtualSystem, L"OTHERS", false, false, 1975, 1975, 1975},
});

constexpr auto CarParkCatalogue() {
  auto rows = kCatalogue;
  for (CDriverInfo& row : rows) {
    if (std::wstring_view(row.type) == kComUdp) {
      row.medium_image = 1734;
      row.large_image = 1733;
    }
  }
  return rows;
}

constexpr auto kCarParkCatalogue = CarParkCatalogue();

}  // namespace

const int kDriverTypes = kCatalogue.size();

std::span<const CDriverInfo> DriverCatalogue(bool car_park) {
  return car_park ? kCarParkCatalogue : kCatalogue;
}

const CDriverInfo& DriverInfo(std::wstring_view type) {
  static constexpr CDriverInfo kUnknown{L"", L"", false, false, 0, 0, 0};
  const auto row = std::ranges::find(kCatalogue, type, &CDriverInfo::type);
  return row == kCatalogue.end() ? kUnknown : *row;
}

const wchar_t* CatalogueWord(const wchar_t* type) {
  const std::wstring_view word(type);
  return word == L"MERDAN" ? kMerdan : word == L"KESTROM" ? kKestrom : type;
}
