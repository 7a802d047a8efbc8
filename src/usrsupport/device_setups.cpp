#include "usrsupport/device_setups.h"

#include "core/main_cfg.h"
#include "tools/xml/xml_nodes.h"

namespace {

XmlNode& Keyed(XmlNode& parent, const wchar_t* tag, const wchar_t* key, const wchar_t* value) {
  XmlNode* child = ChildWith(&parent, tag, key, value);
  if (!child) (child = parent.NewChild(tag))->SetValue(key, value);
  return *child;
}

XmlNode& Section(const wchar_t* tag) {
  XmlNode* section = QDMainCfg::Get().Node(tag);
  return section ? *section : *QDMainCfg::Get().Root()->NewChild(tag);
}

}  // namespace

XmlNode* FindViewSetup(const QDDriver& driver) {
  return ChildWith(QDMainCfg::Get().Node(L"ViewSetups"), L"ViewSetup", L"DriverId", driver.Id());
}
XmlNode* FindUnitSetup(const QDDriver& driver) {
  return ChildWith(QDMainCfg::Get().Node(L"UnitSetups"), L"UnitSetup", L"DriverId", driver.Id());
}

XmlNode& ViewSetupOf(const QDDriver& driver) {
  return Keyed(Section(L"ViewSetups"), L"ViewSetup", L"DriverId", driver.Id());
}
XmlNode& UnitSetupOf(const QDDriver& driver) {
  return Keyed(Section(L"UnitSetups"), L"UnitSetup", L"DriverId", driver.Id());
}
XmlNode& CheckOf(XmlNode& view_setup, const wchar_t* key) {
  return Keyed(view_setup, L"Check", L"Var", key);
}
XmlNode& UnitOf(XmlNode& unit_setup, const wchar_t* name) {
  return Keyed(unit_setup, L"Unit", L"Name", name);
}
