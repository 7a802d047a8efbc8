#include "support/driver_catalogue.h"

#include <array>
#include <string_view>

#include "support/driver_types.h"

using namespace driver_type;

namespace {

constexpr CAllowedChild kModbusTcpChildren[] = {
    {kWendra},  {kQuenby},        {kPelmar},  {kOstrak}, {kMorvath}, {kCO},
    {kLomant},  {kFalko},         {kEskel},   {kDunmar}, {kVestrin}, {kBosk},
    {kArvel},   {kCorrin},        {kMorquel}, {kIstrel}, {kGorran},  {kVarrow},
    {kUlvane},  {kGenericModbus}, {kAbrel},   {kYalden}, {kTamrik},  {kSorvan},
    {kFennick}, {kNovrel},        {kRastel},  {kDovrin}, {kBrannoc}};
constexpr CAllowedChild kSerialChildren[] = {
    {kWendra},   {kQuenby},   {kPelmar},  {kOstrak},        {kMorvath}, {kCO},
    {kLomant},   {kFalko},    {kEskel},   {kDunmar},        {kVestrin}, {kBosk},
    {kArvel},    {kCorrin},   {kMorquel}, {kIstrel},        {kHadrel},  {kGorran},
    {kVarrow},   {kHarrow},   {kUlvane},  {kGenericModbus}, {kAbrel},   {kYalden},
    {kTalvery},  {kTamrik},   {kSorvan},  {kFennick},       {kGaldor},  {kNovrel},
    {kJandoral}, {kJandorin}, {kRastel},  {kDovrin},        {kCadwel},  {kBrannoc}};
constexpr CAllowedChild kParkingChildren[] = {{kHarrow, 5}, {kGaldor, 10}, {kCadwel, 128}};
constexpr CAllowedChild kJandorChildren[] = {{kJandoral}, {kJandorin}};
constexpr CAllowedChild kUdpChildren[] = {
    {kWendra},  {kQuenby},        {kPelmar}, {kOstrak},  {kMorvath}, {kCO},     {kLomant},
    {kFalko},   {kEskel},         {kDunmar}, {kVestrin}, {kBosk},    {kArvel},  {kArvelTCP},
    {kCorrin},  {kMorquel},       {kIstrel}, {kHadrel},  {kGorran},  {kVarrow}, {kHarrow},
    {kUlvane},  {kGenericModbus}, {kAbrel},  {kYalden},  {kTalvery}, {kTamrik}, {kSorvan},
    {kFennick}, {kGaldor},        {kNovrel}, {kRastel},  {kDovrin},  {kCadwel}, {kBrannoc}};
constexpr CAllowedChild kExpansionChildren[] = {
    {kQuenby},        {kPelmar},  {kOstrak}, {kMorvath}, {kCO},     {kLomant},
    {kFalko},         {kEskel},   {kDunmar}, {kVestrin}, {kBosk},   {kArvel},
    {kCorrin},        {kMorquel}, {kIstrel}, {kGorran},  {kVarrow}, {kUlvane},
    {kGenericModbus}, {kYalden},  {kSorvan}, {kFennick}, {kGaldor}, {kNovrel},
    {kRastel},        {kDovrin},  {kBrannoc}};

constexpr std::array<CDriverInfo, kDriverTypes> kCatalogue = {{
    // type, family, analog view, text view, small, medium, large picture, children
    {kWendra, L"PROTECTION", true, true, 984, 973, 985, {}},
    {kQuenby, L"PROTECTION", true, false, 1612, 1602, 1611, {}},
    {kPelmar, L"PROTECTION", true, false, 911, 901, 912, {}},
    {kOstrak, L"PROTECTION", true, false, 942, 931, 943, {}},
    {kMorvath, L"MEASURE", true, true, 790, 774, 793, {}},
    {kMorvathRS, L"MEASURE", true, true, 790, 774, 793, {}},
    {kMorvathTCP, L"MEASURE", true, true, 790, 774, 793, {}},
    {kCO, L"OTHERS", false, true, 2233, 2228, 2234, {}},
    {kComGenericModbusTcp, L"CONVERTER", false, false, 1730, 1732, 1731, kModbusTcpChildren},
    {kComGenericTcp, L"CONVERTER", false, false, 1724, 1726, 1728, kSerialChildren},
    {kComGenericUdp, L"CONVERTER", false, false, 1725, 1727, 1729, kSerialChildren},
    {kComModbusTcp, L"CONVERTER", false, false, 1710, 1712, 1715, kModbusTcpChildren},
    {kComParking, L"PARKING", false, false, 1819, 1820, 1822, kParkingChildren},
    {kComSerial, L"CONVERTER", false, false, 1708, 1713, 1714, kSerialChildren},
    {kComTcp, L"CONVERTER", false, false, 1711, 1712, 1715, {}},
    {kComTcpJandor, L"CONVERTER", false, false, 1711, 1712, 1715, kJandorChildren},
    {kComUdp, L"CONVERTER", false, false, 1709, 1712, 1715, kUdpChildren},
    {kLomant, L"PROTECTION", true, true, 2115, 2103, 2116, {}},
    {kFalko, L"MEASURE", true, true, 419, 403, 418, {}},
    {kFalkoTCP, L"MEASURE", true, true, 419, 403, 418, {}},
    {kEskel, L"MEASURE", true, true, 468, 453, 470, {}},
    {kEskelTCP, L"MEASURE", true, true, 468, 453, 470, {}},
    {kDunmar, L"MEASURE", true, true, 609, 603, 610, {}},
    {kVestrin, L"MEASURE", true, true, 469, 454, 466, {}},
    {kBosk, L"MEASURE", true, true, 659, 653, 660, {}},
    {kArvel, L"MEASURE", true, true, 1690, 1673, 1689, {}},
    {kArvelTCP, L"MEASURE", true, true, 1690, 1673, 1689, {}},
    {kCorrin, L"MEASURE", true, true, 712, 703, 713, {}},
    {kMorquel, L"MEASURE", true, true, 496, 488, 494, {}},
    {kIstrel, L"MEASURE", true, true, 495, 478, 493, {}},
    {kHadrel, L"INOUT", true, true, 758, 753, 759, {}},
    {kGorran, L"MEASURE", true, true, 1537, 1528, 1538, {}},
    {kVarrow, L"MEASURE", true, true, 808, 802, 809, {}},
    {kHarrow, L"PARKING", true, false, 1752, 1753, 1756, {}},
    {kUlvane, L"MEASURE", false, true, 515, 512, 516, {}},
    {kGenericModbus, L"OTHERS", true, true, 1882, 1880, 1886, {}},
    {kIpCamera, L"OTHERS", true, false, 1951, 1950, 1952, {}},
    {kAbrel, L"INOUT", true, true, 859, 856, 860, {}},
    {kXarel, L"INOUT", true, true, 1926, 1923, 1928, kExpansionChildren},
    {kYalden, L"INOUT", true, true, 1909, 1906, 1910, {}},
    {kZephan, L"INOUT", true, true, 676, 673, 678, kExpansionChildren},
    {kTalvery, L"PARKING", true, false, 1752, 1753, 1756, {}},
    {kTamrik, L"MEASURE", true, true, 625, 623, 626, {}},
    {kSorvan, L"MEASURE", false, true, 2155, 2152, 2156, {}},
    {kFennick, L"INOUT", false, true, 1657, 1652, 1660, {}},
    {kGaldor, L"PARKING", false, true, 1782, 1777, 1785, {}},
    {kOpcClient, L"OTHERS", true, true, 2257, 2255, 2261, {}},
    {kNovrel, L"MEASURE", true, true, 1561, 1553, 1563, {}},
    {kMerdan, L"OTHERS", true, true, 2310, 2308, 2315, {}},
    {kJandoral, L"QUALITY", true, true, 1159, 1153, 1175, {}},
    {kJandoralRS, L"QUALITY", true, true, 1159, 1153, 1175, {}},
    {kJandoralTCP, L"QUALITY", true, true, 1159, 1153, 1175, {}},
    {kJandorin, L"QUALITY", true, true, 1159, 1153, 1175, {}},
    {kJandorinRS, L"QUALITY", true, true, 1159, 1153, 1175, {}},
    {kJandorinTCP, L"QUALITY", true, true, 1159, 1153, 1175, {}},
    {kKestrom, L"QUALITY", true, true, 2059, 2053, 2075, {}},
    {kRastel, L"PROTECTION", true, false, 1471, 1461, 1470, {}},
    {kDovrin, L"PROTECTION", false, true, 875, 877, 878, {}},
    {kCadwel, L"PARKING", true, false, 1742, 1743, 1746, {}},
    {kElmara, L"INOUT", true, false, 1505, 1503, 1508, kModbusTcpChildren},
    {kBrannoc, L"MEASURE", true, true, 2358, 2354, 2359, {}},
    // No devices by themselves, so that no editor offers them. A new type goes before these.
    {kQuarnel, L"OTHERS", false, false, 157, 157, 157, {}},
    {kVirtualParking, L"OTHERS", false, false, 1627, 1627, 1627, {}},
    {kVirtualCalculated, L"OTHERS", false, false, 1627, 1627, 1627, {}},
    {kVirtualEvents, L"OTHERS", false, false, 1366, 1366, 1366, {}},
    {kVirtualSystem, L"OTHERS", false, false, 1975, 1975, 1975, {}},
}};

constexpr std::array<CDriverInfo, kDriverTypes> CarParkCatalogue() {
  std::array<CDriverInfo, kDriverTypes> rows = kCatalogue;
  for (CDriverInfo& row : rows) {
    if (std::wstring_view(row.type) == kComUdp) {
      row.medium_image = 1734;
      row.large_image = 1733;
    }
  }
  return rows;
}

constexpr std::array<CDriverInfo, kDriverTypes> kCarParkCatalogue = CarParkCatalogue();

}  // namespace

std::span<const CDriverInfo, kDriverTypes> DriverCatalogue(bool car_park) {
  return car_park ? kCarParkCatalogue : kCatalogue;
}

const wchar_t* CatalogueWord(const wchar_t* type) {
  const std::wstring_view word(type);
  return word == L"MERDAN" ? kMerdan : word == L"KESTROM" ? kKestrom : type;
}
