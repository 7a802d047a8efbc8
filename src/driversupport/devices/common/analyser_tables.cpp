#include "driversupport/devices/common/analyser_tables.h"

#include "driversupport/devices/common/name_pattern.h"

AnalyserTables::AnalyserTables(const AnalyserModel& model)
    : ModelTables(model.device), model_(model) {
  // By Quantity.
  constexpr const wchar_t* kNames[] = {L"V$*",  L"A$*",  L"VA$*", L"AP$*",
                                       L"CP$*", L"IP$*", L"PF$*", L"COS$*"};
  constexpr const wchar_t* kPhases[] = {L"1", L"2", L"3", L""};
  for (int quantity = 0; quantity <= kCosine; ++quantity) {
    for (ValueKind kind : analyser::kKinds) {
      for (int phase = 0; phase <= kTotal; ++phase) {
        const std::wstring name = ExpandName(kNames[quantity], kind, kPhases[phase], 0);
        indexes_[quantity][false][static_cast<int>(kind)][phase] = Find(name);
        indexes_[quantity][true][static_cast<int>(kind)][phase] = Find(L"N" + name);
      }
    }
  }
}
