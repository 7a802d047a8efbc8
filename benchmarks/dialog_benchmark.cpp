// Opens a dialog of 300 controls as a table of ours and as the same widgets of the plain toolkit,
// in turn, and prints the ratio of the median times. Opening ends when everything has been painted.
#include <QtWidgets/QCheckBox>
#include <QtWidgets/QComboBox>
#include <QtWidgets/QDialog>
#include <QtWidgets/QLabel>
#include <QtWidgets/QLineEdit>
#include <QtWidgets/QPushButton>
#include <cstdio>

#include "measure.h"
#include "platform/ui/application.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"

namespace {

constexpr int kOfEach = 60;
constexpr ui::Control kControls[] = {
    {ui::Run(1000, kOfEach), ui::kLabel, ui::Numbered(1)},
    {ui::Run(2000, kOfEach), ui::kEdit, ui::Numbered(1), {.limit = 64}},
    {ui::Run(3000, kOfEach), ui::kCheckBox, ui::Numbered(1)},
    {ui::Run(4000, kOfEach), ui::kComboBox},
    {ui::Run(5000, kOfEach), ui::kPushButton, ui::Numbered(1)},
};
constexpr ui::Template kTable{{600, 560}, ui::kFixedFrame, kControls};

RECT Place(int kind, int i) {
  const int left = 8 + (i % 4) * 220 + kind * 43;
  const int top = 8 + i / 4 * 28;
  return {left, top, left + 41, top + 24};
}

class Ours : public CDialog {
 public:
  Ours() : CDialog(kTable) {}
  bool OnInitDialog() override {
    for (int kind = 0; kind < 5; ++kind) {
      for (int i = 0; i < kOfEach; ++i) {
        GetDlgItem(1000 * (kind + 1) + i)->MoveWindow(Place(kind, i));
      }
    }
    for (int i = 0; i < kOfEach; ++i) Item<CComboBox>(4000 + i).AddString(L"COM3");
    return true;
  }
};

void OpenOurs() {
  Ours dialog;
  dialog.Create(nullptr);
  dialog.UpdateWindow();
  ui::PumpMessages();
  dialog.DestroyWindow();
  ui::PumpMessages();
}

void OpenPlain() {
  auto* dialog = new QDialog;
  dialog->setFixedSize(900, 910);
  for (int i = 0; i < kOfEach; ++i) {
    const QString text = QString::number(i + 1);
    auto* combo = new QComboBox(dialog);
    combo->addItem(QStringLiteral("COM3"));
    QWidget* widgets[] = {new QLabel(text, dialog), new QLineEdit(text, dialog),
                          new QCheckBox(text, dialog), combo, new QPushButton(text, dialog)};
    for (int kind = 0; kind < 5; ++kind) {
      const RECT place = Place(kind, i);
      widgets[kind]->setGeometry(place.left, place.top, place.Width(), place.Height());
    }
  }
  dialog->show();
  dialog->repaint();
  ui::PumpMessages();
  dialog->close();
  dialog->deleteLater();
  ui::PumpMessages();
}

}  // namespace

int main(int argc, char** argv) {
  const ui::Application application(argc, argv);
  std::vector<double> ours;
  std::vector<double> plain;
  for (int round = 0; round < 60; ++round) {
    ours.push_back(Milliseconds(&OpenOurs));
    plain.push_back(Milliseconds(&OpenPlain));
  }
  const double mine = Median(ours);
  const double peer = Median(plain);
  std::printf("300 controls: %.2f ms, plain toolkit %.2f ms, ratio %.2f (at most 1.5)\n", mine,
              peer, mine / peer);
}
