// Opens the editor of devices on a plant of 1,000, all on the line that it shows, and a plain tree
// of the toolkit with as many rows, in turn. Prints the ratio of the median times. Opening ends
// when everything has been painted.
#include <QtWidgets/QDialog>
#include <QtWidgets/QTreeWidget>
#include <QtWidgets/QVBoxLayout>
#include <cstdio>

#include "administration/device_system_dialog.h"
#include "measure.h"
#include "platform/ui/application.h"
#include "support/meridane_setup.h"
#include "testing/generic_plant.h"

namespace {

constexpr int kDevices = 1000;

void OpenOurs(XmlNode* root) {
  QDDlgDeviceSystemCfg dialog(nullptr, root);
  dialog.Create(nullptr);
  ui::PumpMessages();
  dialog.Grab();
}

void OpenPlain(const QIcon& icon) {
  QDialog dialog;
  auto* tree = new QTreeWidget;
  (new QVBoxLayout(&dialog))->addWidget(tree);
  tree->setHeaderLabels({"Name", "Type"});
  auto* line = new QTreeWidgetItem(tree, {"Line 0", "Modbus/TCP"});
  for (int i = 1; i <= kDevices; ++i) {
    (new QTreeWidgetItem(line, {QString("Meter 0-%1").arg(i), "Generic"}))->setIcon(0, icon);
  }
  tree->sortItems(0, Qt::AscendingOrder);
  tree->expandAll();
  dialog.resize(750, 455);
  dialog.show();
  ui::PumpMessages();
  dialog.grab();
}

}  // namespace

int main(int count, char** arguments) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  ui::Application toolkit(count, arguments);
  QDMeridaneSetup setup;
  XmlDocument plant;
  if (!plant.Parse(("<main>" + GenericPlant({502}, kDevices, 0) + "</main>").c_str())) return 1;
  QPixmap picture(16, 16);
  picture.fill(Qt::darkGreen);
  std::vector<double> ours, plain;
  for (int run = 0; run < 31; ++run) {
    ours.push_back(Milliseconds([&] { OpenOurs(plant.Root()); }));
    plain.push_back(Milliseconds([&] { OpenPlain(picture); }));
  }
  std::printf("the editor of %d devices: %.1f ms, a plain tree: %.1f ms, ratio %.2f (goal: 2)\n",
              kDevices, Median(ours), Median(plain), Median(ours) / Median(plain));
}
