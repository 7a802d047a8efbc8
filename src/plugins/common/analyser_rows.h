#pragma once

#include "tools/texts/text_id.h"
#include "usrsupport/documents/analyser_screen.h"
#include "usrsupport/documents/analyser_selection.h"

// The rows that the documents of panel analysers have in common. What a model lacks drops out.
namespace analyser_rows {

using namespace magnitude;
using screen::kBothLimits, screen::kUpperLimits;

constexpr int kHarmonicOrders = 31;

// Screens

using ScreenRow = QDAnalyserScreen::ScreenRow;
using SingleRow = QDAnalyserScreen::SingleRow;
using ScreenBox = QDAnalyserScreen::ScreenBox;
using LimitData = QDXmlCreatorView::SVariableLimitData;

constexpr LimitData kVpn{L"VPN", kBothLimits}, kVpp{L"VPP", kBothLimits}, kHz{L"HZ", kBothLimits};
constexpr LimitData kDv{L"DV", kUpperLimits}, kDa{L"DA", kUpperLimits}, kMd{L"MD", kUpperLimits};
constexpr LimitData kA{L"A", kUpperLimits}, kAn{L"AN", kUpperLimits};
constexpr LimitData kAp{L"AP", kUpperLimits, true}, kCp{L"CP", kUpperLimits, true};
constexpr LimitData kIp{L"IP", kUpperLimits, true}, kVa{L"VA", kUpperLimits, true};
constexpr LimitData kPf{L"PF", screen::kPowerFactor}, kCos{L"COS", screen::kPowerFactor};

constexpr ScreenRow kVoltages[] = {{kVoltage, 123_text, kVpn},
                                   {kLineVoltage, 124_text, kVpp},
                                   {kVoltageDistortion, 125_text, kDv},
                                   {kFrequency, 135_text, kHz, kThreePhase}};
constexpr ScreenRow kCurrents[] = {{kCurrent, 126_text, kA},
                                   {kNeutralCurrent, 169_text, kAn},
                                   {kCurrentDistortion, 127_text, kDa}};
constexpr SingleRow kEnergies[] = {
    {kActiveEnergy, 129_text}, {kCapacitiveEnergy, 130_text}, {kInductiveEnergy, 131_text}};
constexpr ScreenRow kPowers[] = {
    {kActivePower, 129_text, kAp},    {kCapacitivePower, 130_text, kCp},
    {kInductivePower, 131_text, kIp}, {kApparentPower, 132_text, kVa},
    {kPowerFactor, 133_text, kPf},    {kCosPhi, 32961_text, kCos}};
constexpr ScreenRow kDemands[] = {{kDemand, 271_text, kMd}};
constexpr SingleRow kOutputRows[] = {{kDigitalOutput, 573_text, 1}, {kDigitalOutput, 573_text, 2}};

constexpr ScreenBox kOutputBox{571_text, kInstant, {}, kOutputRows};
constexpr ScreenBox kLeftBoxes[] = {{122_text, kMinimum, kVoltages},
                                    {126_text, kMinimum, kCurrents},
                                    {181_text, kInstant, {}, kEnergies}};
constexpr ScreenBox kRightBoxes[] = {
    {128_text, kMinimum, kPowers}, {271_text, kMaximum, kDemands}, kOutputBox};
constexpr QDAnalyserScreen::Harmonics kHarmonics{kCurrentHarmonic, kHarmonicOrders, L"ARM%dA",
                                                 569_text};

constexpr ScreenRow kVoltageBars[] = {{kVoltage, 342_text, kVpn, 0, 2},
                                      {kLineVoltage, 343_text, kVpp, 0, 2},
                                      {kVoltageDistortion, 346_text, kDv, 0, 2}};
constexpr ScreenRow kCurrentBars[] = {{kCurrent, 126_text, kA, 0, 2},
                                      {kNeutralCurrent, 169_text, kAn, 3, 3, L"N"},
                                      {kCurrentDistortion, 347_text, kDa, 0, 2}};
constexpr ScreenRow kFrequencyBar{kFrequency, 135_text, kHz, 3, 3, L"L1"};
constexpr ScreenRow kPowerBars[] = {{kActivePower, 240_text, kAp},
                                    {kCapacitivePower, 344_text, kCp},
                                    {kInductivePower, 345_text, kIp}};
constexpr ScreenRow kFactorBars[] = {
    {kApparentPower, 241_text, kVa}, {kPowerFactor, 133_text, kPf}, {kCosPhi, 32961_text, kCos}};
constexpr SingleRow kEnergyBoxes[] = {
    {kActiveEnergy, 401_text}, {kCapacitiveEnergy, 520_text}, {kInductiveEnergy, 521_text}};

// Selections

using SelectionRow = QDAnalyserSelection::SelectionRow;
using enum QDAnalyserSelection::Cells;

constexpr SelectionRow kSelection[] = {
    {kVoltage, 342_text},
    {kLineVoltage, 343_text},
    {kVoltageDistortion, 346_text},
    {kFrequency, 135_text, kInL1},
    {kCurrent, 126_text},
    {kNeutralCurrent, 169_text},
    {kCurrentDistortion, 347_text},
    {kActivePower, 240_text},
    {kCapacitivePower, 344_text},
    {kInductivePower, 345_text},
    {kApparentPower, 241_text},
    {kPowerFactor, 133_text},
    {kCosPhi, 32961_text},
    {kDemand, 271_text, kNoMinimum},
    {kActiveEnergy, 566_text, kTotal},
    {kCapacitiveEnergy, 567_text, kTotal},
    {kInductiveEnergy, 568_text, kTotal},
};

constexpr SelectionRow kExtremes[] = {
    {kVoltage, 342_text},
    {kLineVoltage, 343_text},
    {kVoltageDistortion, 346_text},
    {kFrequency, 135_text, kInL1},
    {kCurrent, 126_text},
    {kNeutralCurrent, 169_text},
    {kLeakage, 546_text},
    {kCurrentDistortion, 347_text},
    {kActivePower, 240_text},
    {kCapacitivePower, 344_text},
    {kInductivePower, 345_text},
    {kApparentPower, 241_text},
    {kPowerFactor, 133_text},
    {kCosPhi, 32961_text},
    {kDemand, 271_text},
    {kAnalogInput, 565_text, kNumbered, 1},
    {kAnalogInput, 565_text, kNumbered, 2},
    {kAnalogInput, 565_text, kNumbered, 3},
};

}  // namespace analyser_rows
