#pragma once

// What the devices on the bus of a car park are told and asked. Data and replies are single bytes
// where nothing else is said.
namespace bus_command {

// All devices.
constexpr int kIdentify = 5;  // gives model and firmware
constexpr int kSet4800Baud = 80, kSet9600Baud = 81, kSet19200Baud = 82;

// Sensors and displays.
constexpr int kReadState = 16;
constexpr int kWriteBrightness = 65;  // 1, then the brightness
constexpr int kReadBrightness = 66;

// Sensors.
constexpr int kReadHeight = 6;
constexpr int kWriteHeight = 17;  // gives 0 when it is accepted
constexpr int kShowFree = 25, kShowOccupied = 26, kShowReserved = 27;

// Displays.
constexpr int kShowNumber = 64;  // 4, then four digits
constexpr int kShowSlots = 68;   // eight times a symbol and four digits
constexpr int kWriteRefresh = 69, kReadRefresh = 70;

// Modules.
constexpr int kReadInputs = 32;
constexpr int kReadFirstCounters = 33, kReadLastCounters = 34;
constexpr int kWriteOutputs = 48, kReadOutputs = 49;
constexpr int kWriteBothWays = 97, kReadBothWays = 98;
constexpr int kWriteNoDirection = 99, kReadNoDirection = 100;

}  // namespace bus_command
