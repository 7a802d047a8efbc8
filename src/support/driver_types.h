#pragma once

// The driver types as configuration files, web documents and the driver catalogue spell them. Case
// matters.
namespace driver_type {

// Relays
inline constexpr wchar_t kWendra[] = L"Wendra";
inline constexpr wchar_t kQuenby[] = L"Quenby";
inline constexpr wchar_t kPelmar[] = L"Pelmar";
inline constexpr wchar_t kOstrak[] = L"Ostrak";
inline constexpr wchar_t kLomant[] = L"Lomant";
inline constexpr wchar_t kRastel[] = L"Rastel";
inline constexpr wchar_t kDovrin[] = L"Dovrin";

// Meters and analysers
inline constexpr wchar_t kMorvath[] = L"Morvath";
inline constexpr wchar_t kMorvathRS[] = L"MorvathRS";
inline constexpr wchar_t kMorvathTCP[] = L"MorvathTCP";
inline constexpr wchar_t kFalko[] = L"Falko";
inline constexpr wchar_t kFalkoTCP[] = L"FalkoTCP";
inline constexpr wchar_t kEskel[] = L"Eskel";
inline constexpr wchar_t kEskelTCP[] = L"EskelTCP";
inline constexpr wchar_t kDunmar[] = L"Dunmar";
inline constexpr wchar_t kVestrin[] = L"Vestrin";
inline constexpr wchar_t kBosk[] = L"Bosk";
inline constexpr wchar_t kArvel[] = L"Arvel";
inline constexpr wchar_t kArvelTCP[] = L"ArvelTCP";
inline constexpr wchar_t kCorrin[] = L"Corrin";
inline constexpr wchar_t kMorquel[] = L"Morquel";
inline constexpr wchar_t kIstrel[] = L"Istrel";
inline constexpr wchar_t kGorran[] = L"Gorran";
inline constexpr wchar_t kVarrow[] = L"Varrow";
inline constexpr wchar_t kUlvane[] = L"Ulvane";
inline constexpr wchar_t kTamrik[] = L"Tamrik";
inline constexpr wchar_t kSorvan[] = L"Sorvan";
inline constexpr wchar_t kNovrel[] = L"Novrel";
inline constexpr wchar_t kBrannoc[] = L"Brannoc";

// Power quality
inline constexpr wchar_t kJandoral[] = L"Jandoral";
inline constexpr wchar_t kJandoralRS[] = L"JandoralRS";
inline constexpr wchar_t kJandoralTCP[] = L"JandoralTCP";
inline constexpr wchar_t kJandorin[] = L"Jandorin";
inline constexpr wchar_t kJandorinRS[] = L"JandorinRS";
inline constexpr wchar_t kJandorinTCP[] = L"JandorinTCP";
inline constexpr wchar_t kKestrom[] = L"Kestrom";

// Inputs and outputs
inline constexpr wchar_t kHadrel[] = L"Hadrel";
inline constexpr wchar_t kAbrel[] = L"Abrel";
inline constexpr wchar_t kXarel[] = L"Xarel";
inline constexpr wchar_t kYalden[] = L"Yalden";
inline constexpr wchar_t kZephan[] = L"Zephan";
inline constexpr wchar_t kFennick[] = L"Fennick";
inline constexpr wchar_t kElmara[] = L"Elmara";

// Car parks
inline constexpr wchar_t kHarrow[] = L"Harrow";
inline constexpr wchar_t kTalvery[] = L"Talvery";
inline constexpr wchar_t kGaldor[] = L"Galdor";
inline constexpr wchar_t kCadwel[] = L"Cadwel";

// What belongs to no family
inline constexpr wchar_t kCO[] = L"CO";
inline constexpr wchar_t kGenericModbus[] = L"GMODBUS";
inline constexpr wchar_t kIpCamera[] = L"IPCAM";
inline constexpr wchar_t kOpcClient[] = L"OPCCLIENT";
inline constexpr wchar_t kMerdan[] = L"Merdan";  // another installation of this program
inline constexpr wchar_t kQuarnel[] = L"Quarnel";

// Connections
inline constexpr wchar_t kComGenericModbusTcp[] = L"COM_GMBTCP";
inline constexpr wchar_t kComGenericTcp[] = L"COM_GTCP";
inline constexpr wchar_t kComGenericUdp[] = L"COM_GUDP";
inline constexpr wchar_t kComModbusTcp[] = L"COM_MBTCP";
inline constexpr wchar_t kComParking[] = L"COM_PARKING";
inline constexpr wchar_t kComSerial[] = L"COM_RS";
inline constexpr wchar_t kComTcp[] = L"COM_TCP";
inline constexpr wchar_t kComTcpJandor[] = L"COM_TCP_Jandor";
inline constexpr wchar_t kComUdp[] = L"COM_UDP";

// Virtual drivers
inline constexpr wchar_t kVirtualParking[] = L"R$PKC";
inline constexpr wchar_t kVirtualCalculated[] = L"R$CAL";
inline constexpr wchar_t kVirtualEvents[] = L"R$EVE";
inline constexpr wchar_t kVirtualSystem[] = L"R$SYS";

}  // namespace driver_type
