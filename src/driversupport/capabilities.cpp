// What each driver type allows, before any driver of it exists.
#include <string_view>

#include "driversupport/device.h"
#include "driversupport/driver.h"
#include "support/driver_types.h"

using namespace driver_type;

namespace {

enum Allowed : unsigned {
  kSelect = 1,  // may be chosen in the configuration
  kSetUp = 2,   // has a device set-up
  // What the web services ask of every type now: the user's right
  kAskToForce = 4,     // ... to force outputs
  kAskToSetUp = 8,     // ... to write the set-up
  kChangeStation = 16  // the user may change the station number
};
constexpr unsigned kUsual = kSelect | kSetUp | kChangeStation;
constexpr unsigned kFixed = kSelect | kSetUp;

struct TypeRow {
  const wchar_t* type;
  unsigned allowed;
  int min_station, max_station;
};
constexpr TypeRow kTypes[] = {
    {kWendra, kUsual, 1, 255},
    {kQuenby, kUsual | kAskToForce | kAskToSetUp, 1, 99},
    {kPelmar, kUsual | kAskToForce | kAskToSetUp, 1, 255},
    {kOstrak, kUsual | kAskToForce | kAskToSetUp, 1, 255},
    {kMorvath, kUsual, 1, 255},
    {kMorvathRS, kUsual, 1, 255},
    {kMorvathTCP, kUsual, 1, 255},
    {kCO, kUsual, 1, 255},
    {kLomant, kUsual, 1, 255},
    {kFalko, kUsual, 1, 255},
    {kFalkoTCP, kFixed, 1, 1},
    {kEskel, kUsual, 1, 255},
    {kEskelTCP, kFixed, 1, 1},
    {kDunmar, kUsual, 1, 99},
    {kVestrin, kUsual, 1, 255},
    {kBosk, kUsual, 1, 99},
    {kArvel, kUsual, 1, 255},
    {kArvelTCP, kFixed, 1, 255},
    {kCorrin, kUsual, 1, 99},
    {kMorquel, kUsual, 1, 255},
    {kIstrel, kUsual, 1, 255},
    {kHadrel, kUsual, 1, 255},
    {kGorran, kUsual, 1, 255},
    {kVarrow, kFixed, 1, 255},
    {kHarrow, kFixed, 1, 255},
    {kUlvane, kUsual, 1, 255},
    {kGenericModbus, kUsual, 1, 255},
    {kIpCamera, kFixed, 0, 0},
    {kAbrel, kUsual, 1, 255},
    {kXarel, kFixed, 1, 1},
    {kYalden, kUsual, 1, 255},
    {kZephan, kFixed, 1, 1},
    {kTalvery, kFixed, 1, 255},
    {kTamrik, kUsual, 1, 255},
    {kSorvan, kUsual, 1, 255},
    {kFennick, kFixed, 1, 99},
    {kGaldor, kFixed, 1, 255},
    {kOpcClient, kFixed, 1, 255},
    {kNovrel, kUsual, 1, 255},
    {kMerdan, kFixed, 1, 255},
    {kJandoral, kUsual, 0, 255},
    {kJandoralRS, kUsual, 0, 255},
    {kJandoralTCP, kUsual, 0, 255},
    {kJandorin, kUsual, 0, 255},
    {kJandorinRS, kUsual, 0, 255},
    {kJandorinTCP, kUsual, 0, 255},
    {kKestrom, kUsual, 0, 255},
    {kRastel, kUsual | kAskToForce | kAskToSetUp, 1, 99},
    {kDovrin, kUsual | kAskToForce, 1, 255},
    {kCadwel, kUsual, 1, 65535},
    {kElmara, kFixed, 1, 1},
    {kBrannoc, kFixed, 1, 255},
    {kQuarnel, kSetUp, 0, 0},
};

// Types in one list are separated by spaces; the configuration's windows show them in this order.
#define MODBUS_FIRST                                                                   \
  L"Quenby Pelmar Ostrak Morvath Lomant Falko Eskel Dunmar Vestrin Bosk Arvel Corrin " \
  L"Morquel Istrel Gorran Varrow Ulvane GMODBUS "
constexpr wchar_t kSerialChildren[] =
    L"Wendra Quenby Pelmar Ostrak Morvath CO Lomant Falko Eskel Dunmar Vestrin Bosk Arvel Corrin "
    L"Morquel Istrel Hadrel Gorran Varrow Harrow Ulvane GMODBUS Abrel Yalden Talvery Tamrik "
    L"Sorvan Fennick Galdor Novrel Jandoral Jandorin Rastel Dovrin Cadwel Brannoc";
constexpr wchar_t kUdpChildren[] =
    L"Wendra Quenby Pelmar Ostrak Morvath CO Lomant Falko Eskel Dunmar Vestrin Bosk Arvel Corrin "
    L"Morquel Istrel Hadrel Gorran Varrow Harrow Ulvane GMODBUS Abrel Yalden Talvery Tamrik "
    L"Sorvan Fennick Galdor Novrel Rastel Dovrin Cadwel Brannoc";
constexpr wchar_t kModbusTcpChildren[] =
    L"Wendra Quenby Pelmar Ostrak Morvath CO Lomant Falko Eskel Dunmar Vestrin Bosk Arvel Corrin "
    L"Morquel Istrel Gorran Varrow Ulvane GMODBUS Abrel Yalden Tamrik Sorvan Fennick Novrel "
    L"Rastel Dovrin Brannoc";

struct ListRow {
  const wchar_t* type;
  const wchar_t* list;
};
constexpr ListRow kChildren[] = {
    {kComSerial, kSerialChildren},
    {kComGenericTcp, kSerialChildren},
    {kComGenericUdp, kSerialChildren},
    {kComUdp, kUdpChildren},
    {kComModbusTcp, kModbusTcpChildren},
    {kComGenericModbusTcp, kModbusTcpChildren},
    {kComParking, L"Harrow Galdor Cadwel"},
    {kComTcpJandor, L"Jandoral Jandorin"},
    {kXarel, MODBUS_FIRST L"Yalden Fennick Sorvan Novrel Rastel Dovrin Brannoc"},
    {kZephan, MODBUS_FIRST L"Yalden Fennick Sorvan Tamrik Novrel Rastel Dovrin Brannoc"},
    {kElmara,
     L"Wendra " MODBUS_FIRST L"Abrel Yalden Tamrik Sorvan Fennick Novrel Rastel Dovrin Brannoc"},
};
#undef MODBUS_FIRST

constexpr ListRow kConnections[] = {
    {kComGenericModbusTcp, L"GMBTCP"},
    {kComGenericTcp, L"GTCP"},
    {kComGenericUdp, L"GUDP"},
    {kComModbusTcp, L"ModbusTCP"},
    {kComParking, L"UDP"},
    {kComSerial, L"RS"},
    {kComTcp, L"TCP"},
    {kComTcpJandor, L"TCPJandor"},
    {kComUdp, L"UDP"},
    {kMorvathRS, L"RS"},
    {kMorvathTCP, L"UDP"},
    {kFalkoTCP, L"UDP ModbusTCP"},
    {kEskelTCP, L"UDP ModbusTCP"},
    {kArvelTCP, L"ModbusTCP"},
    {kIpCamera, L"TCP"},
    {kXarel, L"ModbusTCP"},
    {kZephan, L"UDP ModbusTCP"},
    {kJandoralRS, L"RS"},
    {kJandorinRS, L"RS"},
    {kJandoralTCP, L"TCP"},
    {kJandorinTCP, L"TCP"},
    {kKestrom, L"TCP"},
    {kElmara, L"ModbusTCP"},
    {kOpcClient, L"TCP"},
    {kMerdan, L"TCP"},
};

const TypeRow& Row(const wchar_t* type) {
  static constexpr TypeRow kUnknown = {L"", 0, 0, 0};
  const auto row = std::find_if(std::begin(kTypes), std::end(kTypes), [type](const TypeRow& r) {
    return std::wstring_view(r.type) == type;
  });
  return row == std::end(kTypes) ? kUnknown : *row;
}

bool Allows(const wchar_t* type, Allowed what) { return (Row(type).allowed & what) != 0; }

template <size_t n>
bool AppendList(const ListRow (&rows)[n], const wchar_t* type, std::vector<QDWString>& out) {
  for (const ListRow& row : rows) {
    if (std::wstring_view(row.type) != type) continue;
    std::wstring_view rest(row.list);
    while (!rest.empty()) {
      const std::wstring_view word = rest.substr(0, rest.find(L' '));
      out.emplace_back(word);
      rest.remove_prefix(std::min(word.size() + 1, rest.size()));
    }
    return true;
  }
  return false;
}

}  // namespace

bool QDDriver::CanSelected(const wchar_t* type) { return Allows(type, kSelect); }
bool QDDriver::HasConfig(const wchar_t* type) { return Allows(type, kSetUp); }
bool QDDriver::CanAuthentifiedForced(const wchar_t* type) { return Allows(type, kAskToForce); }
bool QDDriver::CanAuthentifiedConfig(const wchar_t* type) { return Allows(type, kAskToSetUp); }
bool QDDriverDevice::CanModifyStNum(const wchar_t* type) { return Allows(type, kChangeStation); }
int QDDriver::MinStNum(const wchar_t* type) { return Row(type).min_station; }
int QDDriver::MaxStNum(const wchar_t* type) { return Row(type).max_station; }

bool QDDriver::CanHasChilds(const wchar_t* type, const wchar_t*, std::vector<QDWString>& children) {
  return AppendList(kChildren, type, children);
}
bool QDDriver::CanHasChilds(const XmlNode& driver_node, std::vector<QDWString>& children) {
  return CanHasChilds(driver_node.Value(L"Driver"), driver_node.Value(L"Type"), children);
}
bool QDDriver::HasConnection(const wchar_t* type, std::vector<QDWString>& connections) {
  return AppendList(kConnections, type, connections);
}
