#pragma once

#include "plugins/common/documents_quadrants.h"

// What documents and dialogs of this analyser list alike.
namespace istra {

using namespace quadrant_rows;

constexpr int kOrders = 15;
constexpr int kGeneralPicture = 485, kPowerPicture = 486, kEnergyPicture = 487;

constexpr SelectionRow kSignedDemands[] = {Plus(kDemand, 271_text, kNoMinimum),
                                           Minus(kDemand, 271_text, kNoMinimum)};
// The Morquel's; it is its first analog input.
constexpr SelectionRow kTemperature[] = {{kAnalogInput, 32750_text, kOneInput, 1}};
constexpr SelectionRow kOutputs[] = {{kDigitalOutput, 573_text, kOutput, 1},
                                     {kDigitalOutput, 573_text, kOutput, 2}};
constexpr SelectionRow kSignedEnergies[] = {
    Plus(kActiveEnergy, 566_text, kTotal),     Plus(kCapacitiveEnergy, 567_text, kTotal),
    Plus(kInductiveEnergy, 568_text, kTotal),  Plus(kApparentEnergy, 32235_text, kTotal),
    Minus(kActiveEnergy, 566_text, kTotal),    Minus(kCapacitiveEnergy, 567_text, kTotal),
    Minus(kInductiveEnergy, 568_text, kTotal), Minus(kApparentEnergy, 32235_text, kTotal),
};

}  // namespace istra
