#pragma once

#include "driversupport/devices/analysers/lomant.h"
#include "plugins/common/documents_quadrants.h"

// What documents and dialogs of this regulator list alike.
namespace lomant {

using namespace quadrant_rows;

constexpr int kOrders = 32;
constexpr int kGeneralPicture = 2108, kPowerPicture = 2109, kEnergyPicture = 2124,
              kAlarmPicture = 1027;

constexpr SelectionRow kSignedEnergies[] = {
    Plus(kActiveEnergy, 566_text, kTotal),      Plus(kCapacitiveEnergy, 567_text, kTotal),
    Plus(kInductiveEnergy, 568_text, kTotal),   Minus(kActiveEnergy, 566_text, kTotal),
    Minus(kCapacitiveEnergy, 567_text, kTotal), Minus(kInductiveEnergy, 568_text, kTotal),
};

struct Alarm {
  const wchar_t* code;  // its variables' codes begin with it
  int name;
  int title;     // where its limits are shown
  int decimals;  // that the whole numbers of its limits stand for
};
// In the regulator's order.
constexpr Alarm kAlarms[kLomantAlarms] = {
    {L"ALARM_TEMP", 32750_text, 32750_text, 0},
    {L"ALARM_VOLTAGE", 122_text, 34792_text, 0},
    {L"ALARM_THDV", 34752_text, 34752_text, 1},
    {L"ALARM_THDIXI", 34753_text, 34753_text, 0},
    {L"ALARM_THDISTEP", 34754_text, 34754_text, 1},
    {L"ALARM_THDIC", 34755_text, 34755_text, 1},
    {L"ALARM_KVARNC", 34756_text, 34756_text, 0},
    {L"ALARM_COS", 32961_text, 32961_text, 2},
    {L"ALARM_UNDERCURRENT", 34757_text, 34757_text, 0},
    {L"ALARM_LEAKAGE", 34722_text, 34722_text, 0},
    {L"ALARM_LOSTIC", 34723_text, 34723_text, 0},
};

inline QDWString AlarmCode(int alarm, const wchar_t* ending) {
  return QDWString(kAlarms[alarm].code) += ending;
}
inline double Unscaled(int number, int decimals) { return number / std::pow(10.0, decimals); }

}  // namespace lomant
