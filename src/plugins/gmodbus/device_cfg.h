#pragma once

#include "plugins/common/map_editor.h"

// The register map: numbers and coils, and behind a button the size of a request and the order of
// words.
class QDDeviceCfgGMODBUS : public MapEditor {
 public:
  enum { kAdvanced = 5015, kMaxRegisters = 5017, kLittleEndian = 6604 };

  explicit QDDeviceCfgGMODBUS(const OptionsCall& call);
  void OnDestroy() override;

 private:
  bool ReadDriver(XmlNode& variables) override;
  bool EditVariable(XmlNode& variable) override;
  void Reload() override;
  ui::Cell AddSettings(const ui::Cell& load, const ui::Cell& save) override;
  void ShowSettings(const XmlNode& map) override;
  void WriteSettings(XmlNode& map) const override;
  bool SettingsChanged() const override;
  void ShowAdvanced();
  void OnAdvanced();

  bool advanced_;
};
