#pragma once

#include "driversupport/devices/protection/co.h"
#include "driversupport/devices/protection/co_tables.h"
#include "usrsupport/documents/plugin_documents.h"
#include "xmlsupport/screen_writer.h"

// The documents of the CO controller, and what they share.
namespace co {

bool WriteScreen(QDDriver& driver, const QDDriverLayoutMetrics& metrics, QDString& xml,
                 const QDWString& type);
bool WriteSelection(const SelectionRequest& request, QDString& xml);
bool WriteMaxMinSelection(const SelectionRequest& request, QDString& xml);
// The form of the mode and the levels, as they were polled; empty unless the controller answers.
bool ReadSetup(QDDriver* driver, QDDriverServices::Parameters&, QDString& xml, void* metrics);
// What a form gives the controller of that name. Nothing unless all four are posted, each within
// its range, and the levels rise or are as at present.
std::optional<SettingValues> PostedSettings(const XmlNode& root, const wchar_t* name,
                                            const SettingValues& present = {});
// Sends those, or nothing.
bool WriteSetup(QDDriver* driver, QDDriverServices::Parameters& parameters,
                const XmlDocument& posted);

// The numbers of the sensors on one page.
using SensorPage = std::span<const int>;
constexpr size_t kMostOnAPage = 16;

// Pages of equal length; the last one takes the rest, or the last two where one has no room for it.
std::vector<SensorPage> Pages(const std::vector<int>& sensors);
// "Sensor 7", and "Sensor 7 - Sensor 22".
QDText SensorName(int sensor);
QDText PageCaption(SensorPage page);

}  // namespace co
