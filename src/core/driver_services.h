#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <vector>

#include "driversupport/driver.h"

class CDialog;
class CWnd;

// Where the plug-ins leave what they know of their driver classes, so that the main window, the
// variable selection and the web services can ask without knowing the model.
//
// Each plug-in registers at start-up: Add for each class, then the further callbacks that the model
// has. After that the registry is only read, by any thread. Whoever calls holds the driver locked.
class QDDriverServices {
 public:
  using Selection = std::list<QDWString>;
  using Parameters = std::vector<QDWString>;  // "name=value", as the request gave them

  using OptionsDlg = bool (*)(CWnd* parent, QDDriver* driver);
  // Lets the user pick at most `maximum` variables of the kinds in the mask.
  using SelectDlg = bool (*)(CWnd* parent, QDDriver* driver, Selection& selection, int kind_mask,
                             int maximum);
  // These write UTF-8 documents; `metrics` are the viewer's, handed through untouched.
  using VarsViewer = bool (*)(QDDriver* driver, QDString& xml, QDWString& type, void* metrics);
  using VarsSelection = bool (*)(QDDriver* driver, QDString& xml, uint32_t kind_mask,
                                 QDWString& type, void* metrics);
  using SupportVarsValues = bool (*)(QDDriver* driver, QDString& xml);
  using ReadSetup = bool (*)(QDDriver* driver, Parameters& parameters, QDString& xml,
                             void* metrics);
  using WriteSetup = bool (*)(QDDriver* driver, Parameters& parameters,
                              const XmlDocument& document);
  using ChildOptionsDlg = CDialog* (*)(CWnd* parent, QDDriver* driver);

  // Takes a new entry, also for a class that has one: the first entry counts. Null callbacks are
  // those the model does not have. False when all entries are taken.
  static bool Add(const CRuntimeClass* driver_class, OptionsDlg options, SelectDlg select,
                  SelectDlg select_output);
  // False for a class that was never added.
  static bool AddDeviceVarsViewer(const CRuntimeClass* driver_class, VarsViewer callback);
  static bool AddDeviceVarsSelection(const CRuntimeClass* driver_class, VarsSelection callback);
  static bool AddDeviceSupportVarsValues(const CRuntimeClass* driver_class,
                                         SupportVarsValues callback);
  static bool AddDeviceReadSetup(const CRuntimeClass* driver_class, ReadSetup callback);
  static bool AddDeviceWriteSetup(const CRuntimeClass* driver_class, WriteSetup callback);
  static bool AddCreateChildOptionsDlg(const CRuntimeClass* driver_class, ChildOptionsDlg callback);

  // Each asks the driver's very class; false (null) when that class has no such callback. Dialogs
  // belong to the window thread.
  static bool ShowOptionsDlg(CWnd* parent, QDDriver* driver);
  static bool SelectVarDlg(CWnd* parent, QDDriver* driver, Selection& selection, int kind_mask,
                           int maximum);
  static bool SelectOutputVarDlg(CWnd* parent, QDDriver* driver, Selection& selection,
                                 int kind_mask, int maximum);
  static bool ProcessHttpDeviceVarsViewer(QDDriver* driver, QDString& xml, QDWString& type,
                                          void* metrics);
  static bool ProcessHttpDeviceVarsSelection(QDDriver* driver, QDString& xml, uint32_t kind_mask,
                                             QDWString& type, void* metrics);
  static bool ProcessHttpDeviceSupportVarsValues(QDDriver* driver, QDString& xml);
  static bool ProcessHttpDeviceReadSetup(QDDriver* driver, Parameters& parameters, QDString& xml,
                                         void* metrics);
  static bool ProcessHttpDeviceWriteSetup(QDDriver* driver, Parameters& parameters,
                                          const XmlDocument& document);
  static CDialog* CreateChildOptionsDlg(CWnd* parent, QDDriver* driver);

  // For a test: it begins with no entry, and in the end those of before are back.
  class TestEntries {
   public:
    TestEntries();
    ~TestEntries() { restore_(); }

   private:
    const std::function<void()> restore_;
  };
};

// What the plug-ins' WriteSetup answers for the set-ups of units and limits, which cannot be
// written over the web: always false.
bool ProcessHttpDeviceWriteUnitSetup(QDDriver* driver, const XmlNode* root);
bool ProcessHttpDeviceWriteLimitSetup(QDDriver* driver, const XmlNode* root);
