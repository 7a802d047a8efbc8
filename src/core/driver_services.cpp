#include "core/driver_services.h"

#include <array>

namespace {

// What one plug-in left for one driver class; null is what the model does not have.
struct Entry {
  const CRuntimeClass* driver_class = nullptr;
  QDDriverServices::OptionsDlg options = nullptr;
  QDDriverServices::SelectDlg select = nullptr;
  QDDriverServices::SelectDlg select_output = nullptr;
  QDDriverServices::VarsViewer vars_viewer = nullptr;
  QDDriverServices::VarsSelection vars_selection = nullptr;
  QDDriverServices::SupportVarsValues support_vars_values = nullptr;
  QDDriverServices::ReadSetup read_setup = nullptr;
  QDDriverServices::WriteSetup write_setup = nullptr;
  QDDriverServices::ChildOptionsDlg child_options = nullptr;
};

std::array<Entry, 66> entries;  // taken from the front

Entry* Find(const CRuntimeClass* driver_class) {
  const auto entry = std::find_if(entries.begin(), entries.end(),
                                  [=](const Entry& e) { return e.driver_class == driver_class; });
  return entry == entries.end() ? nullptr : &*entry;
}

template <typename Callback>
bool Set(const CRuntimeClass* driver_class, Callback Entry::*field, Callback callback) {
  Entry* entry = Find(driver_class);
  if (entry) entry->*field = callback;
  return entry != nullptr;
}

template <typename Result, typename... Parameters, typename... Arguments>
Result Call(Result (*Entry::*field)(Parameters...), QDDriver* driver, Arguments&&... arguments) {
  const Entry* entry = Find(driver->GetRuntimeClass());
  return entry && entry->*field ? (entry->*field)(std::forward<Arguments>(arguments)...) : Result();
}

}  // namespace

bool QDDriverServices::Add(const CRuntimeClass* driver_class, OptionsDlg options, SelectDlg select,
                           SelectDlg select_output) {
  Entry* entry = Find(nullptr);
  if (entry) *entry = {driver_class, options, select, select_output};
  return entry != nullptr;
}

bool QDDriverServices::AddDeviceVarsViewer(const CRuntimeClass* driver_class, VarsViewer callback) {
  return Set(driver_class, &Entry::vars_viewer, callback);
}
bool QDDriverServices::AddDeviceVarsSelection(const CRuntimeClass* driver_class,
                                              VarsSelection callback) {
  return Set(driver_class, &Entry::vars_selection, callback);
}
bool QDDriverServices::AddDeviceSupportVarsValues(const CRuntimeClass* driver_class,
                                                  SupportVarsValues callback) {
  return Set(driver_class, &Entry::support_vars_values, callback);
}
bool QDDriverServices::AddDeviceReadSetup(const CRuntimeClass* driver_class, ReadSetup callback) {
  return Set(driver_class, &Entry::read_setup, callback);
}
bool QDDriverServices::AddDeviceWriteSetup(const CRuntimeClass* driver_class, WriteSetup callback) {
  return Set(driver_class, &Entry::write_setup, callback);
}
bool QDDriverServices::AddCreateChildOptionsDlg(const CRuntimeClass* driver_class,
                                                ChildOptionsDlg callback) {
  return Set(driver_class, &Entry::child_options, callback);
}

bool QDDriverServices::ShowOptionsDlg(CWnd* parent, QDDriver* driver) {
  return Call(&Entry::options, driver, parent, driver);
}
bool QDDriverServices::SelectVarDlg(CWnd* parent, QDDriver* driver, Selection& selection,
                                    int kind_mask, int maximum) {
  return Call(&Entry::select, driver, parent, driver, selection, kind_mask, maximum);
}
bool QDDriverServices::SelectOutputVarDlg(CWnd* parent, QDDriver* driver, Selection& selection,
                                          int kind_mask, int maximum) {
  return Call(&Entry::select_output, driver, parent, driver, selection, kind_mask, maximum);
}
bool QDDriverServices::ProcessHttpDeviceVarsViewer(QDDriver* driver, QDString& xml, QDWString& type,
                                                   void* metrics) {
  return Call(&Entry::vars_viewer, driver, driver, xml, type, metrics);
}
bool QDDriverServices::ProcessHttpDeviceVarsSelection(QDDriver* driver, QDString& xml,
                                                      uint32_t kind_mask, QDWString& type,
                                                      void* metrics) {
  return Call(&Entry::vars_selection, driver, driver, xml, kind_mask, type, metrics);
}
bool QDDriverServices::ProcessHttpDeviceSupportVarsValues(QDDriver* driver, QDString& xml) {
  return Call(&Entry::support_vars_values, driver, driver, xml);
}
bool QDDriverServices::ProcessHttpDeviceReadSetup(QDDriver* driver, Parameters& parameters,
                                                  QDString& xml, void* metrics) {
  return Call(&Entry::read_setup, driver, driver, parameters, xml, metrics);
}
bool QDDriverServices::ProcessHttpDeviceWriteSetup(QDDriver* driver, Parameters& parameters,
                                                   const XmlDocument& document) {
  return Call(&Entry::write_setup, driver, driver, parameters, document);
}
CDialog* QDDriverServices::CreateChildOptionsDlg(CWnd* parent, QDDriver* driver) {
  return Call(&Entry::child_options, driver, parent, driver);
}

QDDriverServices::TestEntries::TestEntries()
    : restore_([before = std::exchange(entries, {})] { entries = before; }) {}

bool ProcessHttpDeviceWriteUnitSetup(QDDriver*, const XmlNode*) { return false; }
bool ProcessHttpDeviceWriteLimitSetup(QDDriver*, const XmlNode*) { return false; }
