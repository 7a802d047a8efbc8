#pragma once

#include "plugins/common/analyser_rows.h"

// What documents and dialogs of this analyser count alike.
namespace falko {

constexpr int kOrders = 15;
constexpr int kOutputs = 2;

// What its cards add to a selection.
constexpr analyser_rows::SelectionRow kCardRows[] = {
    {magnitude::kLeakage, 546_text},
    {magnitude::kAnalogInput, 565_text, analyser_rows::kNumbered, 1},
    {magnitude::kAnalogInput, 565_text, analyser_rows::kNumbered, 2},
    {magnitude::kAnalogInput, 565_text, analyser_rows::kNumbered, 3},
    {magnitude::kDigitalInput, 572_text, analyser_rows::kOutput, 1},
    {magnitude::kDigitalInput, 572_text, analyser_rows::kOutput, 2},
    {magnitude::kDigitalInput, 572_text, analyser_rows::kOutput, 3},
    {magnitude::kDigitalInput, 572_text, analyser_rows::kOutput, 4},
};

}  // namespace falko
