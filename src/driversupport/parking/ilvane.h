#pragma once

#include <array>

#include "driversupport/parking/display.h"

// A display of eight numbers, each beside a coloured symbol; its type is "Talvery". A car park's
// controller does not serve it.
//
// Its set-up has "brightness" ("value", "minValue", "maxValue") and "refresh" ("value"); what is
// read also has "Counters", as the configuration has it.
class QDDriverDeviceIlvane : public QDParkingDisplay {
  RUNTIME_CLASS_OF(QDDriverDeviceIlvane, QDParkingDisplay)

  static constexpr int kSlots = 8;
  static constexpr int kSymbols = 10;
  // The dots of a symbol: eight bytes as hexadecimal digits. None for 0 and what is no symbol.
  static const wchar_t* Glyph(int symbol);

  QDDriverDeviceIlvane();

  // ARROW1 to ARROW8 are texts, a Glyph; COLOR1 to COLOR8 too, as "00FF00".
  bool ReadLast(unsigned index, QDValue& last, bool& is_present) override;
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;

  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  // Takes the node "Counters": a "Counter" for each slot that changes, with "Num" (from 0),
  // "Symbol", "ZeroSymbol", "SymbolColor" and "ZeroSymbolColor". Any thread.
  void UpdateCountersCfg(const XmlNode& counters);

  bool Start() override;
  // Polls, then sends all slots.
  int Work(QDDriverConnection& connection) override;
  bool CanSetBaudRate() const override;
  bool SetDeviceCfg(const QDDeviceCfg& cfg) override;

 protected:
  bool KeepsProbedModel() const override { return false; }
  bool KnowsFastRates() const override { return true; }
  bool ReadDeviceCfg(BusStation& station, int model, int firmware, XmlNode& root,
                     QDProgress& progress) override;

 private:
  struct Colour {
    // Of a text that the display does not know it keeps the code.
    void Set(const QDWString& colour);

    QDWString text = L"00FF00";
    int code = 32;
  };
  struct CounterSlot {
    int symbol = 0;
    int zero_symbol = 0;  // 0: a cross while no place is free
    Colour colour, zero_colour;
  };

  static Family TheFamily();
  static bool IsText(unsigned index);
  void WriteCounters(XmlNode& parent);
  // Sets the slot's texts, and gives the byte that stands before its digits.
  BYTE Present(int slot, int places);
  void WorkForceVariables(QDDriverConnection& connection, const std::array<BYTE, kSlots>& symbols);

  std::atomic<int> maximum_;
  // Guarded by the driver's mutex.
  std::array<CounterSlot, kSlots> slots_;
  std::array<QDWString, 2 * kSlots> texts_;  // of the arrows, then of the colours
};
