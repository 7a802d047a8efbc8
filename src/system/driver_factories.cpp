// The only place that knows which class serves which driver type. A new one is a new row.
#include "driversupport/connections/driver_connection_rs.h"
#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/devices/analysers/corrin.h"
#include "driversupport/devices/analysers/eskel.h"
#include "driversupport/devices/analysers/falko.h"
#include "driversupport/devices/analysers/gorran.h"
#include "driversupport/devices/analysers/istrel.h"
#include "driversupport/devices/analysers/lomant.h"
#include "driversupport/devices/analysers/novrel.h"
#include "driversupport/devices/analysers/tariff_analyser.h"
#include "driversupport/devices/arvel/arvel.h"
#include "driversupport/devices/gmodbus.h"
#include "driversupport/devices/meters/brannoc.h"
#include "driversupport/devices/meters/dovrin.h"
#include "driversupport/devices/meters/energy_meter.h"
#include "driversupport/devices/meters/tamrik.h"
#include "driversupport/devices/meters/varrow.h"
#include "driversupport/devices/meters/wendra.h"
#include "driversupport/devices/modules/elmara.h"
#include "driversupport/devices/modules/fennick.h"
#include "driversupport/devices/modules/hadrel.h"
#include "driversupport/devices/modules/pulse_concentrator.h"
#include "driversupport/devices/morvath/morvath.h"
#include "driversupport/devices/protection/co.h"
#include "driversupport/devices/protection/ostrak.h"
#include "driversupport/devices/protection/quenby.h"
#include "driversupport/devices/protection/rastel.h"
#include "driversupport/devices/quality/jandor.h"
#include "driversupport/devices/quality/kestrom.h"
#include "driversupport/outside/ipcam.h"
#include "driversupport/outside/merdan.h"
#include "driversupport/outside/opc_client.h"
#include "driversupport/parking/cadwel.h"
#include "driversupport/parking/galdor.h"
#include "driversupport/parking/harrow.h"
#include "driversupport/parking/ilvane.h"
#include "driversupport/parking/parking_connection.h"
#include "driversupport/parking/parking_counter.h"
#include "driversupport/virtual/calculated_variables.h"
#include "driversupport/virtual/system_variables.h"
#include "support/driver_catalogue.h"
#include "support/driver_types.h"
#include "system/comm_system.h"

using namespace driver_type;

namespace {

struct TypeRow {
  const wchar_t* type;
  QDDriver* (*make)();
};

// The arguments choose between types that share a class.
template <typename Driver, int... arguments>
QDDriver* Make() {
  return new Driver(arguments...);
}

constexpr TypeRow kParentTypes[] = {
    {kComSerial, &Make<QDDriverConnectionRS>},
    {kComTcp, &Make<QDDriverConnectionTCP>},
    {kComUdp, &Make<QDDriverConnectionUDP>},
    {kComGenericTcp, &Make<QDDriverConnectionGTCP>},
    {kComGenericUdp, &Make<QDDriverConnectionGUDP>},
    {kComGenericModbusTcp, &Make<QDDriverConnectionGMBTCP>},
    {kComModbusTcp, &Make<QDDriverConnectionModbusTCP>},
    {kComTcpJandor, &Make<QDDriverConnectionTCPJandor>},
    {kComParking, &Make<QDDriverConnectionParking>},
    {kIpCamera, &Make<QDDriverIPCAM>},
    {kMerdan, &Make<QDDriverMerdan>},
    {kOpcClient, &Make<QDDriverOPCClient>},
    {kArvelTCP, &Make<QDDriverContainerArvelTCP>},
    {kMorvathRS, &Make<QDDriverContainerMorvathRS>},
    {kMorvathTCP, &Make<QDDriverContainerMorvathTCP>},
    {kJandoralRS, &Make<QDDriverContainerJandorRS, 0>},
    {kJandorinRS, &Make<QDDriverContainerJandorRS, 1>},
    {kJandoralTCP, &Make<QDDriverContainerJandorTCP, 0>},
    {kJandorinTCP, &Make<QDDriverContainerJandorTCP, 1>},
    {kKestrom, &Make<QDDriverTCPDeviceKestrom>},
    {kElmara, &Make<QDDriverTCPDeviceElmara>},
    {kXarel, &Make<QDDriverTCPDeviceXarel>},
    {kZephan, &Make<QDDriverTCPDeviceZephan>},
    {kEskelTCP, &Make<QDDriverContainerEskelTCP>},
    {kFalkoTCP, &Make<QDDriverContainerFalkoTCP>},
};

constexpr TypeRow kChildTypes[] = {
    {kArvel, &Make<QDDriverDeviceArvel>},        {kGenericModbus, &Make<QDDriverDeviceGMODBUS>},
    {kMorvath, &Make<QDDriverDeviceMorvath>},    {kTamrik, &Make<QDDriverDeviceTamrik>},
    {kAbrel, &Make<QDDriverDeviceAbrel>},        {kBrannoc, &Make<QDDriverDeviceBrannoc>},
    {kDovrin, &Make<QDDriverDeviceDovrin>},      {kFennick, &Make<QDDriverDeviceFennick>},
    {kSorvan, &Make<QDDriverDeviceSorvan>},      {kUlvane, &Make<QDDriverDeviceUlvane>},
    {kVarrow, &Make<QDDriverDeviceVarrow>},      {kWendra, &Make<QDDriverDeviceWendra>},
    {kYalden, &Make<QDDriverDeviceYalden>},      {kEskel, &Make<QDDriverDeviceEskel, 0>},
    {kVestrin, &Make<QDDriverDeviceEskel, 1>},   {kFalko, &Make<QDDriverDeviceFalko>},
    {kGorran, &Make<QDDriverDeviceGorran>},      {kIstrel, &Make<QDDriverDeviceIstrel, 0>},
    {kMorquel, &Make<QDDriverDeviceIstrel, 1>},  {kNovrel, &Make<QDDriverDeviceNovrel>},
    {kBosk, &Make<QDDriverDeviceBosk>},          {kCorrin, &Make<QDDriverDeviceCorrin>},
    {kDunmar, &Make<QDDriverDeviceDunmar>},      {kHadrel, &Make<QDDriverDeviceHadrel>},
    {kLomant, &Make<QDDriverDeviceLomant>},      {kOstrak, &Make<QDDriverDeviceOstrak>},
    {kPelmar, &Make<QDDriverDevicePelmar>},      {kQuenby, &Make<QDDriverDeviceQuenby>},
    {kJandoral, &Make<QDDriverDeviceJandor, 0>}, {kJandorin, &Make<QDDriverDeviceJandor, 1>},
    {kRastel, &Make<QDDriverDeviceRastel>},      {kCO, &Make<QDDriverDeviceCO>},
    {kCadwel, &Make<QDDriverDeviceCadwel>},      {kGaldor, &Make<QDDriverDeviceGaldor>},
    {kHarrow, &Make<QDDriverDeviceHarrow>},      {kTalvery, &Make<QDDriverDeviceIlvane>},
};

constexpr TypeRow kVirtualTypes[] = {
    {kVirtualCalculated, &Make<QDDriverVirtualCalculatedVariables>},
    {kVirtualParking, &Make<QDDriverVirtualParkingCounter>},
    {kVirtualSystem, &Make<QDDriverVirtualSystemVariables>},
};

QDDriver* New(std::span<const TypeRow> rows, std::wstring_view type) {
  for (const TypeRow& row : rows) {
    if (row.type == type) return row.make();
  }
  return nullptr;
}

}  // namespace

QDDriver* QDCommSystem::NewParentDriver(const wchar_t* type) {
  return New(kParentTypes, CatalogueWord(type));
}

QDDriver* QDCommSystem::NewChildDriver(const wchar_t* type) { return New(kChildTypes, type); }

QDDriver* QDCommSystem::NewVirtualDriver(const wchar_t* type) { return New(kVirtualTypes, type); }
