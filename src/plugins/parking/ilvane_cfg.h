#pragma once

#include <array>

#include "driversupport/parking/ilvane.h"
#include "plugins/parking/device_cfg.h"

// A multi-display's brightness and refresh time, which lie in the instrument, and the symbols of
// its counters, which lie in the configuration.
class QDDeviceCfgIlvane : public DisplaySetup {
 public:
  // All but the first two are the first of a run.
  enum {
    kCounterTabs = 5028,
    kRefresh = 8113,
    kColour = 8116,
    kZeroSymbol = 8119,
    kZeroPreview = 8121,
    kZeroColour = 8123,
    kSymbol = 8127,
    kPreview = 8137,
  };

  // A symbol as the display shows it.
  class QDSymbolImage : public CWnd {
   public:
    void Show(int symbol, COLORREF colour);
    int FixedHeight() const override;

   protected:
    void OnPaint(CDC& dc) override;

   private:
    int symbol_ = 0;
    COLORREF colour_ = RGB(0, 255, 0);
  };

  explicit QDDeviceCfgIlvane(const OptionsCall& call);

 private:
  // Each is the index of a radio button.
  struct Counter {
    int symbol = 0, colour = 0, zero_symbol = 0, zero_colour = 0;
    bool operator==(const Counter&) const = default;
  };
  using Counters = std::array<Counter, QDDriverDeviceIlvane::kSlots>;

  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override;
  void PutChanges(XmlNode& record) const override;
  void KeepInDevice() override;

  Counters CountersAsRead() const;
  ui::Cell AddSymbols();
  int Refresh() const { return ReadInt(GetDlgItemText(kRefresh)); }
  Counter& Current();
  void ShowCounter();
  void OnChoice();

  Counters counters_;
};
