#pragma once

#include <map>

#include "migration/journal.h"
#include "migration/names.h"

// Brings an installation of release 2.5 to the forms of 2.7. There connections and devices stood
// side by side, and all was known by its name. Now a device is a child of its connection, things
// are known by ids, names are fit for files, and history lies in a folder for each month.
class QDTransformCfgTo27 {
 public:
  explicit QDTransformCfgTo27(Journal& journal) : journal_(journal) {}

  // Once. Changes the main configuration without saving it, and all other files on the disk.
  void transform(XmlDocument& configuration);

 private:
  // The main configuration: to_27_devices.cpp
  void transformDefaultCommSystemNode(XmlNode& root);
  void ReserveNames(const XmlNode& system);
  XmlNode& AddConnection(XmlNode& system, const XmlNode& old, std::vector<XmlNode*>& pending);
  void AddChildDevice(XmlNode& connection, const XmlNode& device);
  void MergeDevice(XmlNode& connection, const XmlNode& device);
  void transformQuorvInputsCfg(XmlNode& device);
  void transformVirtualDevice2CalculatedVariables(const XmlNode& device, XmlNode& groups,
                                                  XmlNode& root);
  void transformDefaultDeviceGroupsNode(XmlNode& group) const;
  void transformDefaultViewSetupsNode(XmlNode& root) const;
  void transformDefaultUnitSetupsNode(XmlNode& root) const;
  // The name from now on of a device or a connection. Where two had one name, it meant the first
  // that asks.
  QDWString NewName(const QDWString& old_name, const XmlNode* node);
  // The new node of what had that name, or null.
  const XmlNode* deviceNodeByName(const QDWString& old_name) const;
  // Puts the device's id in place of its name, and returns its node; null when there is none.
  const XmlNode* ReferById(XmlNode& holder, const wchar_t* tag) const;

  // The other files: to_27.cpp
  void transformNames(XmlDocument& document) const;
  void transformFiles(const wchar_t* pattern, bool are_styles) const;
  void transformEventFile() const;
  void transformDataFiles(const QDWString& folder);
  void transformSecurityFile() const;
  void transformResource(XmlNode& resources, XmlNode& resource) const;

  // What a virtual device has become.
  struct CalculatedGroup {
    QDWString id;
    QDWString driver_name;
  };

  Journal& journal_;
  UniqueNames names_{UniqueNames::kEachCaseIsItsOwn};  // a valid name stays with its history
  Renames device_renames_{L'.'};
  Renames variable_renames_{L']'};             // their old names have the devices' new ones
  std::map<QDWString, const XmlNode*> nodes_;  // by old name; null for a virtual device
  std::map<QDWString, CalculatedGroup> virtual_devices_;  // by old name
  std::vector<QDWString> own_folders_;  // of the devices that keep their history elsewhere
};
