#pragma once

#include "plugins/common/documents_setup_forms.h"
#include "tools/texts/text_id.h"

namespace bosk {

inline constexpr FormBox kTopBoxes[] = {
    {L"A"}, {L"DA", {L"DAI1"}}, {L"DV", {L"DVI1"}}, {L"AN", {L"ANI"}}, {L"MD", {L"MDIT1"}}};
inline constexpr LimitsForm::Sheet kSheets[] = {{LimitsForm::kGeneral, 656, 3329_text},
                                                {LimitsForm::kPowers, 657, 128_text}};
inline constexpr LimitsForm::Sheet kDunmarSheets[] = {{LimitsForm::kGeneral, 606, 3329_text},
                                                      {LimitsForm::kPowers, 607, 128_text}};
inline constexpr LimitsForm kLimitsForm{kSheets, kTopBoxes};
inline constexpr LimitsForm kDunmarLimitsForm{kDunmarSheets, kTopBoxes};
inline constexpr UnitsForm kUnitsForm{3,
                                      {{{30, {{{L"V"}, {L"HZ"}, {L"D", {L"DVI1"}}}}},
                                        {35, {{{L"A"}, {L"AP-VA"}, {L"CP-IP"}}}},
                                        {35, {{{L"AE", {L"AET1"}}, {L"CE-IE", {L"CET1"}}}}}}}};

}  // namespace bosk

using QDLimitsXmlCreatorBosk = FormCreator<QDLimitsFormCreator, bosk::kLimitsForm>;
using QDLimitsXmlCreatorDunmar = FormCreator<QDLimitsFormCreator, bosk::kDunmarLimitsForm>;
using QDUnitsXmlCreatorBosk = FormCreator<QDUnitsFormCreator, bosk::kUnitsForm>;
using QDUnitsXmlCreatorDunmar = QDUnitsXmlCreatorBosk;
