#pragma once

#include <span>

#include "tools/xml/xml_document.h"

class QDDriver;

// What documents and dialogs of the earth-leakage relays share. Channels count from 1.
namespace relay {

// The DriverType of a Quenby or Rastel that recloses by sequences.
constexpr int kReconnecting = 2;

// "AELI3"
QDWString Code(const wchar_t* family, int channel);
// What the user calls the channel, in the device's node, which may be null. Empty when he has left
// it its usual name.
QDWString Description(const XmlNode* device, int channel);

// An Ostrak has them, a Pelmar has not.
bool HasWorkModes(const QDDriver& driver);
// Those that a channel of these two offers in that work mode.
std::span<const int> DelaysOf(int work_mode);
// The text of a delay that is a setting of the relay; 0 for one in milliseconds.
int DelayName(int delay);

// Per cent of the threshold, by the row that a Quenby or Rastel holds. In one more row the
// pre-alarm follows the main relay.
constexpr int kPreAlarmLevels[] = {0, 50, 60, 70, 80};
constexpr int kPreAlarmOfMain = std::size(kPreAlarmLevels);
// A Rastel's, in ms; the first is the row kFirstPreAlarmDelay.
constexpr int kPreAlarmDelays[] = {20, 100, 200, 300, 400, 500, 750, 1000, 3000, 5000, 10000};
constexpr int kFirstPreAlarmDelay = 2;

}  // namespace relay
