#pragma once

#include "plugins/testing/documents.h"

// An installation with a panel analyser, whose ratios are 400/110 V and 100 A. Then Start.
struct AnalyserPlant : PluginPlant {
  // `firmware` has six characters; `options` are the option bits that are set.
  AnalyserPlant(const wchar_t* type, uint32_t serial_number, const char* firmware,
                const std::vector<int>& options)
      : PluginPlant(type) {
    Identify(unit, serial_number, firmware, options);
    for (const auto& [at, value] : {std::pair(1101, 400), {1102, 110}, {1103, 100}})
      Hold(at, value);
  }

  static void Identify(SimulatedModbusUnit& analyser, uint32_t serial_number, const char* firmware,
                       const std::vector<int>& options) {
    constexpr auto kRead = SimulatedModbusUnit::kInputRegisters;
    analyser.Set32(kRead, 10000, serial_number);
    for (int i = 0; i < 3; ++i)
      analyser.Set(kRead, 1400 + i, firmware[2 * i] << 8 | firmware[2 * i + 1]);
    for (const int option : options) analyser.Set(SimulatedModbusUnit::kCoils, option ^ 7, 1);
  }
  void Hold(int address, int value) {
    unit.Set(SimulatedModbusUnit::kInputRegisters, address, value);
  }
};

// The registers that a unit was given.
inline std::vector<int> Written(const SimulatedModbusUnit& unit, int first, int count) {
  std::vector<int> registers;
  for (int at = first; at < first + count; ++at)
    registers.push_back(unit.Get(SimulatedModbusUnit::kHoldingRegisters, at));
  return registers;
}

inline testing::AssertionResult Holds(const std::string& outline, const std::string& part) {
  if (outline.find(part) != outline.npos) return testing::AssertionSuccess();
  return testing::AssertionFailure() << part << "\nis not in\n" << outline;
}

inline std::string Sheet(const XmlDocument& document, size_t index) {
  const std::vector<const XmlNode*> sheets = All(*document.Root(), L"sheet");
  return index < sheets.size() ? Outline(*sheets[index]) : "no such sheet";
}

// "#825 #128 ": those of a document's tabs.
inline std::string Captions(const XmlDocument& document) {
  std::string captions;
  for (const XmlNode* sheet : All(*document.Root(), L"sheet"))
    captions += Outline(*sheet->Node(L"text")) + " ";
  return captions;
}

// "50 33 33 34 ": the shares of the boxes that a sheet shows.
inline std::string BoxShares(const XmlDocument& screen, size_t sheet) {
  std::string shares;
  for (const XmlNode* box : All(*All(*screen.Root(), L"sheet")[sheet], L"box")) {
    if (!box->Node(L"hide")) shares += WideToUtf8(box->Value(L"size").View()) + " ";
  }
  return shares;
}

inline void SetNominal(PluginPlant& plant, const wchar_t* key, int nominal) {
  plant.configuration.Root()->SetValue(
      Format(L"ViewSetups/ViewSetup?DriverId=2?/Check?Var=%s?/Nominal", key).c_str(), nominal);
  plant.configuration.Publish();
}

// "VPN VPP ": the keys that have limits.
inline std::string LimitKeys(const PluginPlant& plant) {
  std::string keys;
  for (const XmlNode* key : All(*plant.configuration.Root(), L"Var"))
    keys += WideToUtf8(key->Value().View()) + " ";
  return keys;
}
