#pragma once

// What the controller of a car park is told and asked. Addresses and numbers take two bytes, the
// high one first; a status is 0 when all went well.
namespace controller_command {

constexpr int kSetLamp = 0x10;     // address, the sensor's own command; gives a status
constexpr int kSetOutput = 0x11;   // address, output from 1, 0 or 1
constexpr int kSetNumber = 0x12;   // address, number; gives a status and the address's low byte
constexpr int kBeginSetup = 0x20;  // these three give a status
constexpr int kSetupPiece = 0x21;
constexpr int kEndSetup = 0x22;
constexpr int kSetHeight = 0x23;   // centimetres, address; gives a status
constexpr int kReadStatus = 0x30;  // a byte each for kind and first index; gives count and entries
constexpr int kReadSetupHead = 0x31;
constexpr int kReadIdentity = 0x40;   // the kind's bit, address; gives a byte, model and firmware
constexpr int kSetBrightness = 0x41;  // brightness, address; gives a status
constexpr int kPassOn = 0x50;         // a frame for the bus; gives its reply, or nothing

// The entry of a device in the reply to kReadStatus: its address, and a byte that is 0 while it is
// offline; a sensor's is its state. Places count from that byte on.
constexpr int kSensorStatusSize = 2, kDisplayStatusSize = 3;
// An offline module has nothing more.
constexpr int kModuleCounters = 1, kCounterSetSize = 16;  // two sets of four totals
constexpr int kModuleInputs = kModuleCounters + 2 * kCounterSetSize;
constexpr int kModuleOutputs = kModuleInputs + 1;
constexpr int kModuleStatusSize = kModuleOutputs + 1;

}  // namespace controller_command
