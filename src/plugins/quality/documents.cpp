#include "driversupport/devices/quality/jandor.h"
#include "driversupport/devices/quality/kestrom.h"
#include "plugins/quality/documents_phasors.h"
#include "plugins/quality/documents_screen.h"
#include "plugins/quality/documents_selection.h"

namespace {

template <const quality::Model& kModel>
constexpr Documents kDocuments{
    .screen =
        [](QDDriver& driver, const QDDriverLayoutMetrics& metrics, QDString& xml,
           const QDWString& type) {
          return QDViewXmlCreatorQuality(kModel, driver, metrics).CreateXmlCode(xml, type);
        },
    .selection = [](const SelectionRequest& request,
                    QDString& xml) { return CreateQualitySelection(kModel, request, xml); },
    .support_values = CreateSupportValues,
};

const PluginDocuments kJandor(QDDriverDeviceJandor::GetThisClass(),
                              kDocuments<quality::kJandorModel>);
const PluginDocuments kKestrom(QDDriverTCPDeviceKestrom::GetThisClass(),
                               kDocuments<quality::kKestromModel>);

}  // namespace
