#pragma once

#include "plugins/common/documents_setup_forms.h"
#include "tools/texts/text_id.h"

namespace corrin {

inline constexpr FormBox kTopBoxes[] = {{L"A"}, {L"DA"}, {L"DV"}};
inline constexpr LimitsForm::Sheet kSheets[] = {{LimitsForm::kGeneral, 139, 3329_text},
                                                {LimitsForm::kFiftyVoltages, 142, 808_text},
                                                {LimitsForm::kFiftyCurrents, 143, 809_text}};
inline constexpr LimitsForm kLimitsForm{kSheets, kTopBoxes};
inline constexpr UnitsForm kUnitsForm{
    2, {{{30, {{{L"V"}, {L"HZ"}}}}, {30, {{{L"D"}, {L"ARM"}}}}, {40, {{{L"A"}}}}}}};

}  // namespace corrin

using QDLimitsXmlCreatorCorrin = FormCreator<QDLimitsFormCreator, corrin::kLimitsForm>;
using QDUnitsXmlCreatorCorrin = FormCreator<QDUnitsFormCreator, corrin::kUnitsForm>;
