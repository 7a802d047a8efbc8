#pragma once

// The registers of Ostrak and Pelmar. A name in the plural is the first of eight, a channel each.
namespace ostrak_register {

enum : int {
  kClock = 0,
  kWriteIndex = 27,
  kVersion = 30,
  kWorkHz = 256,
  kPreAlarmThreshold = 257,
  kPreAlarmRelay = 258,
  kTypes = 259,
  kThresholdValues = 267,
  kDelayValues = 275,
  kRelays = 283,
  kReconnection = 307,
  kReconnectionTimes = 308,
  kReconnectionTypes = 316,
  kReconnectionNumbers = 324,
  kLine = 332,
  kBaud = 333,
  kWorkModes = 520,
  kLatches = 528,
  kDetections = 536,
  kRemoteTrips = 544,
  kRelayThreshold = 552,
  kUserCurrent = 553,
  kUserDelay = 554,
  kModeDelays = 555,
  kOffDelays = 563,
  // These take kCommand.
  kResetAll = 768,
  kResets = 769,
  kOpenEdit = 777,
  kCommitEdit = 778,
  kAbandonEdit = 779,
  kModelCode = 10000,
};
constexpr int kReconnectionSize = 25;
constexpr int kCommand = 0xFFFF, kReconnectionOn = 0x5555, kReconnectionOff = 0xAAAA;

}  // namespace ostrak_register
