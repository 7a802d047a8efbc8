#pragma once

#include "plugins/common/documents_setup_forms.h"
#include "tools/texts/text_id.h"

namespace gorran {

inline constexpr FormBox kTopBoxes[] = {
    {L"A"}, {L"DA"}, {L"DV"}, {L"AN", {L"ANI"}}, {L"MD", {L"MDI", L"MDI1"}}};
inline constexpr LimitsForm::Sheet kSheets[] = {{LimitsForm::kGeneral, 1532, 3329_text},
                                                {LimitsForm::kPowers, 1533, 128_text},
                                                {LimitsForm::kFifteenCurrents, 140, 562_text}};
inline constexpr LimitsForm kLimitsForm{kSheets, kTopBoxes};
inline constexpr UnitsForm kUnitsForm{3,
                                      {{{30, {{{L"V"}, {L"HZ"}, {L"D"}}}},
                                        {35, {{{L"A"}, {L"AP-VA"}, {L"CP-IP"}}}},
                                        {35, {{{L"AE"}, {L"CE-IE"}, {L"ARM", {L"ARM1A1"}}}}}}}};

}  // namespace gorran

using QDLimitsXmlCreatorGorran = FormCreator<QDLimitsFormCreator, gorran::kLimitsForm>;
using QDUnitsXmlCreatorGorran = FormCreator<QDUnitsFormCreator, gorran::kUnitsForm>;
