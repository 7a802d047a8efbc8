#include "usrsupport/documents/plugin_documents.h"

namespace {

// Filled before main, then only read.
std::map<const CRuntimeClass*, Documents>& Known() {
  static std::map<const CRuntimeClass*, Documents> known;
  return known;
}

const Documents& DocumentsOf(QDDriver* driver) {
  static constexpr Documents kNone;
  const auto found = Known().find(driver->GetRuntimeClass());
  return found == Known().end() ? kNone : found->second;
}

const QDDriverLayoutMetrics& Metrics(void* metrics) {
  return *static_cast<const QDDriverLayoutMetrics*>(metrics);
}

bool DeviceVarsViewerProc(QDDriver* driver, QDString& xml, QDWString& type, void* metrics) {
  const auto screen = DocumentsOf(driver).screen;
  return screen && screen(*driver, Metrics(metrics), xml, type);
}

bool DeviceVarsSelectionProc(QDDriver* driver, QDString& xml, uint32_t mask,
                             QDWString& discriminator, void* metrics) {
  const Documents& documents = DocumentsOf(driver);
  const bool any_mask = documents.selection_kinds == UINT32_MAX;
  if (!any_mask && !(mask & driver->Flags())) return false;
  const SelectionRequest request{*driver, Metrics(metrics), mask, discriminator,
                                 mask & kFlagMaxMin && documents.max_min};
  if (request.max_min) return documents.max_min(request, xml);
  return documents.selection && (any_mask || mask & documents.selection_kinds) &&
         documents.selection(request, xml);
}

bool DeviceSupportVarsValuesProc(QDDriver* driver, QDString& xml) {
  const auto values = DocumentsOf(driver).support_values;
  return values && values(driver, xml);
}

bool DeviceReadSetupProc(QDDriver* driver, QDDriverServices::Parameters& parameters, QDString& xml,
                         void* metrics) {
  const auto read = DocumentsOf(driver).read_setup;
  return read && read(driver, parameters, xml, metrics);
}

bool DeviceWriteSetupProc(QDDriver* driver, QDDriverServices::Parameters& parameters,
                          const XmlDocument& posted) {
  if (const auto write = DocumentsOf(driver).write_setup) return write(driver, parameters, posted);
  for (const QDWString& parameter : parameters) {
    if (parameter == L"type=UNIT") return ProcessHttpDeviceWriteUnitSetup(driver, posted.Root());
    if (parameter == L"type=LIMIT") return ProcessHttpDeviceWriteLimitSetup(driver, posted.Root());
  }
  return false;
}

}  // namespace

PluginDocuments::PluginDocuments(const CRuntimeClass* device_class, const Documents& documents) {
  Known().try_emplace(device_class, documents);
}

bool PluginDocuments::Exist(QDDriver& driver) { return Known().contains(driver.GetRuntimeClass()); }

void PluginDocuments::Register(const CRuntimeClass* driver_class) {
  QDDriverServices::AddDeviceVarsViewer(driver_class, &DeviceVarsViewerProc);
  QDDriverServices::AddDeviceVarsSelection(driver_class, &DeviceVarsSelectionProc);
  QDDriverServices::AddDeviceSupportVarsValues(driver_class, &DeviceSupportVarsValuesProc);
  QDDriverServices::AddDeviceReadSetup(driver_class, &DeviceReadSetupProc);
  QDDriverServices::AddDeviceWriteSetup(driver_class, &DeviceWriteSetupProc);
}
