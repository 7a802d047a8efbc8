#pragma once

#include "plugins/relays/channels.h"
#include "usrsupport/documents/plugin_documents.h"
#include "xmlsupport/screen_writer.h"

// The documents of the relays, for the table in documents.cpp. "Logging" are Ostrak and Pelmar.
namespace relay {

using Parameters = QDDriverServices::Parameters;

// The user's description, or else the usual name in the viewer's language.
QDText ChannelCaption(const XmlNode* device, int channel);

// documents_logging_screen.cpp, documents_table_screens.cpp
using ScreenProc = bool(QDDriver& driver, const QDDriverLayoutMetrics& metrics, QDString& xml,
                        const QDWString& type);
ScreenProc LoggingScreen, QuenbyScreen, RastelScreen;

// documents_selections.cpp
using SelectionProc = bool(const SelectionRequest& request, QDString& xml);
SelectionProc LoggingSelection, QuenbySelection, RastelSelection;

// documents_support.cpp: what screens show and drivers have no variables for.
using SupportProc = bool(QDDriver* driver, QDString& xml);
SupportProc LoggingSupportValues, QuenbySupportValues, RastelSupportValues;
// Their codes, and the values of the first two. The channel's number follows all but the last.
constexpr wchar_t kLedVar[] = L"LedVar", kInfoVar[] = L"InfoVar";
constexpr wchar_t kShowDetectedVar[] = L"ShowDetectedVar";
constexpr wchar_t kTotalCounterVar[] = L"ReconnectionTotalCounterVar";
enum Led { kLedOff, kLedNormal, kLedPreAlarm, kLedTripped, kLedReconnecting };
enum Info { kNoInfo, kInfoPreAlarm, kInfoReconnecting, kInfoRemoteTrip };

// documents_read_setup.cpp: the form of the channel that the first "ch=" names. True without a
// document when the relay cannot be read now.
using ReadSetupProc = bool(QDDriver* driver, Parameters& parameters, QDString& xml, void* metrics);
ReadSetupProc ReadLoggingSetup, ReadQuenbySetup, ReadRastelSetup;

// documents_write_setup.cpp: what a form has posted for the channel of the last "ch=".
using WriteSetupProc = bool(QDDriver* driver, Parameters& parameters, const XmlDocument& posted);
WriteSetupProc WriteLoggingSetup, WriteQuenbySetup, WriteRastelSetup;

// The numbers of the parameters "ch=", in order.
std::vector<int> ChannelsAsked(const Parameters& parameters);
// A field of these forms has the id "channel3:Relay.threshold".
constexpr std::wstring_view kFieldPrefix = L"channel";
constexpr wchar_t kThresholdField[] = L"threshold", kDelayField[] = L"delay";
constexpr wchar_t kDelayOffField[] = L"delayOff";

}  // namespace relay
