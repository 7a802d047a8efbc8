#pragma once

#include "core/driver_services.h"
#include "xmlsupport/driver_layout_metrics.h"

// The half of a plug-in that answers the web services. It shows no window, runs on many threads at
// once, and keeps nothing between requests.

// What a viewer wants to choose from.
struct SelectionRequest {
  QDDriver& driver;
  const QDDriverLayoutMetrics& metrics;
  uint32_t mask;  // kinds of use
  QDWString discriminator;
  bool max_min;  // the extremes that can be reset, whatever else the mask says
};

// Kinds of use, as tables ask for them.
constexpr uint32_t kLiveKinds = kFlagEvent | kFlagScreen;
constexpr uint32_t kValueKinds = kLiveKinds | kFlagReport | kFlagStandard;
constexpr uint32_t kEveryKind = kLiveKinds | kFlagsLogged;

// Whether a variable with these flags is offered to who asks for these kinds of use, in windows and
// to browsers. A chosen tariff is no use beside others: it only splits what can be split.
constexpr bool ServesOneOf(uint32_t asked, uint32_t flags) {
  const uint32_t uses = asked & ~uint32_t{kFlagDiscriminable};
  return (flags & (uses ? uses : asked)) != 0;
}

// What a model does not have stays null.
struct Documents {
  bool (*screen)(QDDriver& driver, const QDDriverLayoutMetrics& metrics, QDString& xml,
                 const QDWString& type) = nullptr;
  // Asked when the request's mask meets both the driver's flags and `selection_kinds`; with
  // UINT32_MAX there, whatever the mask is.
  bool (*selection)(const SelectionRequest& request, QDString& xml) = nullptr;
  uint32_t selection_kinds = kEveryKind;
  bool (*max_min)(const SelectionRequest& request, QDString& xml) = nullptr;
  QDDriverServices::SupportVarsValues support_values = nullptr;
  QDDriverServices::ReadSetup read_setup = nullptr;
  // Without one, set-ups of units and limits go to the core, and all others are refused.
  QDDriverServices::WriteSetup write_setup = nullptr;
};

// For the table: `.screen = Screen<QDViewXmlCreatorTamrik>`.
template <typename Creator>
bool Screen(QDDriver& driver, const QDDriverLayoutMetrics& metrics, QDString& xml,
            const QDWString& type) {
  return Creator(driver, metrics).CreateXmlCode(xml, type);
}
template <typename Creator>
bool Selection(const SelectionRequest& request, QDString& xml) {
  return Creator(request).CreateXmlCode(xml);
}

// A constant of a plug-in: from the start of the process, these are the documents of the device's
// very class.
class PluginDocuments {
 public:
  PluginDocuments(const CRuntimeClass* device_class, const Documents& documents);

  static bool Exist(QDDriver& driver);
  // Gives the registry's entry of a device's class the callbacks that lead here.
  static void Register(const CRuntimeClass* driver_class);
};
