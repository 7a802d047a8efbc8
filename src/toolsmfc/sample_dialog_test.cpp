#include <gtest/gtest.h>

#include "platform/ui/dialog.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/message_box.h"
#include "platform/ui/testing/script.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/hyperlink.h"
#include "toolsmfc/image_button.h"
#include "toolsmfc/numeric_combo_box.h"

namespace {

using namespace ui;

// One control of each kind, as a device's set-up might have them.
constexpr ListColumn kColumns[] = {{L"", 0}, {L"", 90, true}};
constexpr Control kControls[] = {
    {100, kLabel},
    {101, kEdit, {}, {.limit = 64}},
    {102, kLabel},
    {103, kComboBox},
    {104, kLabel},
    {105, kNumericComboBox},
    {106, kPushButton},
    {110, kGroupBox},
    {Run(111, 3), kRadioButton, {}, {.group = true}},
    {120, kGroupBox},
    {Run(121, 3), kCheckBox},
    {130, kTabs},
    {131, kList, {}, {.multiple = true, .columns = kColumns, .columnCount = 2}},
    {132, kTree},
    {140, kMultiline},
    {150, kHyperlink},
    {151, kHyperlink, {}, {.disabled = true}},
    {160, kProgress},
    {IDOK, kImageButton, {}, {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, {}, {.image = 72}},
    {161, kImageButton, {}, {.image = 85, .disabled = true}},
};
constexpr Template kTable{{300, 330}, kSizingFrame, kControls};

struct Words {
  int id;
  const wchar_t *english, *spanish;
};
constexpr Words kWords[] = {
    {100, L"Name", L"Nombre"},
    {102, L"Connection", L"Conexión de comunicaciones"},
    {104, L"Recording period (s)", L"Período de almacenamiento (s)"},
    {106, L"...", L"..."},
    {110, L"Representation", L"Representación"},
    {111, L"Analogue", L"Analógica"},
    {112, L"Text", L"Únicamente texto"},
    {113, L"Both", L"Ambas representaciones"},
    {120, L"Recorded values", L"Valores almacenados"},
    {121, L"Maximum", L"Valores máximos"},
    {122, L"Minimum", L"Valores mínimos"},
    {123, L"Harmonics", L"Descomposición armónica"},
    {140, L"Main switchboard, second floor.\nAnswers at 19200 baud.",
     L"Cuadro general de distribución, segunda planta.\nResponde a 19200 baudios."},
    {150, L"Variables", L"Configuración de variables"},
    {151, L"Limits", L"Límites máximos y mínimos"},
    {IDOK, L"OK", L"Aceptar"},
    {IDCANCEL, L"Cancel", L"Cancelar"},
    {161, L"Remove", L"Eliminar"},
};

class SampleDialog : public CDialog {
 public:
  explicit SampleDialog(bool spanish) : CDialog(kTable), spanish_(spanish) {
    OnSelect(130, &SampleDialog::ShowPage);
  }

  bool OnInitDialog() override {
    SetWindowText(Say(L"Set-up of the analyser", L"Configuración del analizador"));
    for (const Words& words : kWords) SetDlgItemText(words.id, Say(words.english, words.spanish));
    SetDlgItemText(101, L"Main 1");
    auto& lines = Item<CComboBox>(103);
    lines.AddString(L"COM3, 19200");
    lines.AddString(L"192.168.1.20");
    lines.SetCurSel(0);
    SetDlgItemText(105, L"900");
    CheckRadio(111, 0);
    CheckDlgButton(121, true);
    CImageList icons(16, 16);
    for (const int picture : {103, 104, 105, 108}) icons.Add(CBitmap::Load(picture));
    auto& tabs = Item<CTabCtrl>(130);
    tabs.SetImageList(icons);
    tabs.InsertItem(0, Say(L"Values", L"Valores instantáneos"), 2);
    tabs.InsertItem(1, Say(L"Groups", L"Agrupaciones de equipos"), 0);
    auto& list = Item<CListCtrl>(131);
    list.SetImageList(icons);
    for (int i = 0; i < 4; ++i) {
      list.InsertItem(i, Say(L"Voltage", L"Tensión de fase a neutro"), i == 2 ? 3 : 2, i);
      list.SetItemText(i, 1, i == 2 ? L"-" : L"231.4 V");
    }
    list.Select(1);
    auto& tree = Item<CTreeCtrl>(132);
    tree.SetImageList(icons);
    HTREEITEM top = tree.InsertItem(Say(L"Plant", L"Planta"), nullptr, 0, 1);
    tree.InsertItem(L"Main 1", top, 0, 1);
    tree.InsertItem(L"Main 2", top, 0, 1);
    tree.Expand(top);
    Item<QDHyperlink>(150).SetImage(1719, kMagenta);
    Item<QDHyperlink>(151).SetImage(1718, kMagenta);
    auto& bar = Item<CProgressCtrl>(160);
    bar.SetRange32(0, 100);
    bar.SetPos(40);
    Arrange(*this,
            Column{LabelAbove(100, 101), Row{LabelAbove(102, 103, 106), LabelAbove(104, 105)},
                   Row{Box(110, {Put(111), Put(112), Put(113)}),
                       Box(120, {Put(121), Put(122), Put(123)})},
                   Put(130), Put(140), Row{Sized(50, Put(150)), Sized(50, Put(151))}, Put(160),
                   Row{Put(IDOK), Put(161), Put(IDCANCEL)}});
    ShowPage();
    return true;
  }

  // The pages lie inside the tabs' edge.
  void OnSize(int, int) override {
    RECT page = Item<CTabCtrl>(130).PageRect();
    const RECT tabs = GetDlgItem(130)->GetRectIn(*this);
    page.Offset(tabs.left, tabs.top);
    GetDlgItem(131)->MoveWindow(page);
    GetDlgItem(132)->MoveWindow(page);
  }

 private:
  const wchar_t* Say(const wchar_t* english, const wchar_t* spanish) const {
    return spanish_ ? spanish : english;
  }
  void ShowPage() {
    const int page = Item<CTabCtrl>(130).GetCurSel();
    ShowDlgItem(131, page == 0);
    ShowDlgItem(132, page == 1);
  }
  bool spanish_;
};

TEST(SampleDialog, ShowsEveryControlWhole) {
  for (const bool spanish : {false, true}) {
    SampleDialog dialog(spanish);
    Script script;
    script
        .On<SampleDialog>([](User& user, SampleDialog& d) {
          EXPECT_EQ(LayoutFaults(d), std::vector<QDString>());
          user.Pick(130, 1);
          EXPECT_TRUE(d.GetDlgItem(132)->IsWindowVisible());
        })
        .On<SampleDialog>([spanish](User&, SampleDialog& d) {
          EXPECT_EQ(LayoutFaults(d), std::vector<QDString>());
          AfxMessageBox(spanish ? L"El equipo no responde. ¿Desea guardar la configuración de "
                                  L"todos modos y comprobarla más adelante?"
                                : L"The device does not answer. Store its set-up nevertheless?",
                        MB_YESNO | MB_ICONQUESTION, &d);
        })
        .On<CDialog>([](User& user) {
          EXPECT_EQ(LayoutFaults(user.Window()), std::vector<QDString>());
          user.Click(IDYES);
        })
        .On<SampleDialog>([](User& user) { user.Press(VK_ESCAPE); });
    EXPECT_EQ(dialog.DoModal(), IDCANCEL);
  }
}

}  // namespace
