#include "plugins/morvath/documents.h"

#include "driversupport/devices/morvath/morvath.h"
#include "plugins/morvath/quantities.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"

std::vector<int> morvath::ContractsOf(const QDDriver& meter) {
  std::vector<int> contracts;
  for (int contract = 1; contract <= kContracts; ++contract) {
    if (static_cast<const QDDriverDeviceMorvath&>(meter).HasContract(contract)) {
      contracts.push_back(contract);
    }
  }
  return contracts;
}

QDWString morvath::TariffName(int tariff) {
  return tariff == kTotal ? QDLoadString(32312) : QDFormat(L"T%d", tariff);
}

namespace {

const PluginDocuments kDocuments(QDDriverDeviceMorvath::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorMorvath>,
                                  .selection = Selection<QDSelectionXmlCreatorMorvath>});

}  // namespace
