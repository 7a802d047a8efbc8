#pragma once

#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"

// Where a model keeps the maps that its users have saved: lists of variables, for other devices.
struct MapLibrary {
  const wchar_t* folder;  // in the configuration folder: L"GMODBUS"
  int load_picture, save_picture;
  bool choice_fills_name = false;  // while saving
};

// Asks for a map's name. After IDOK the file holds the node, or the node is the file's root.
class MapFileDialog : public CDialog {
 public:
  enum { kName = 6850, kMaps = 6851 };
  enum Mode { kLoad, kSave };

  // Library and node outlive the dialog.
  MapFileDialog(CWnd* parent, const MapLibrary& library, XmlNode& map, Mode mode);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  QDWString PathOf(const wchar_t* name) const;
  QDWString Chosen() const;
  void OnChoice();
  void OnChoiceDoubleClick();
  bool Save();
  bool Load();

  const MapLibrary& library_;
  XmlNode& map_;
  const bool saves_;
};
