#pragma once

#include "platform/ui/frame.h"
#include "support/meridane_setup.h"
#include "tools/format.h"

// A docked bar's sizes, in the user's settings of the program.
class BarSettings : public RegistryKey {
 public:
  BarSettings(const wchar_t* profile, int bar)
      : RegistryKey(UserSettings().Subkey(Format(L"%s-SCBar-%d", profile, bar))) {}

  int Read(const wchar_t* name, int usual = 0) const {
    return static_cast<int>(ReadDword(name).value_or(usual));
  }
  void LoadFloatingSize(CDialogBar& bar) const {
    bar.SetFloatingSize({Read(L"sizeFloatCX"), Read(L"sizeFloatCY")});
  }
  void SaveFloatingSize(const CDialogBar& bar) const {
    const SIZE floating = bar.GetFloatingSize();
    if (floating.cx <= 0) return;
    WriteDword(L"sizeFloatCX", floating.cx);
    WriteDword(L"sizeFloatCY", floating.cy);
  }
};
