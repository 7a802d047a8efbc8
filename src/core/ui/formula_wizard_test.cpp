#include "core/ui/formula_wizard.h"

#include "core/driver_services.h"
#include "core/ui/select_driver.h"
#include "driversupport/locked_driver.h"
#include "platform/ui/controls.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/testing/walk.h"
#include "toolsmfc/layout.h"
#include "user/internal_requests.h"
#include "web/plant_testing.h"

namespace {

using ui::User;

ui::Move Choosing(int kind) {
  return [kind](User& user) {
    user.Click(CDlgWizzard::kFirstKind + kind);
    user.Click(IDOK);
  };
}

// A field that holds "a+b" with the b selected.
class FormulaWizard : public testing::Test {
 protected:
  static constexpr int kField = 10;
  static constexpr ui::Control kControls[] = {{kField, ui::kEdit}};

  FormulaWizard() {
    QDLayout::SetupMetrics();
    formulas_.Parse(
        "<formules><formule><text>1</text></formule>"
        "<formule><name>total</name><text>2*3</text></formule></formules>");
    window_.Create(nullptr);
    Reset();
  }
  void Reset() {
    window_.SetDlgItemText(kField, L"a+b");
    window_.Item<CEdit>(kField).SetSel(2, 3);
  }
  bool Run(bool condition = false, int kinds = CDlgWizzard::kAllKinds) {
    return RunFormulaWizard(window_, kField, {kFlagReport, kinds, condition, &formulas_});
  }

  WebPlant plant_{"D1"};
  XmlDocument formulas_;
  CDialog window_{ui::Template({100, 50}, ui::kFixedFrame, kControls)};
};

TEST_F(FormulaWizard, PutsThePieceInPlaceOfTheSelection) {
  const struct {
    int kind;
    std::vector<int> clicks;
    const wchar_t* text;
  } cases[] = {
      {CDlgWizzard::kFormula, {}, L"a+total"},       {CDlgWizzard::kFunction, {}, L"a+sqrt("},
      {CDlgWizzard::kFunction, {7021}, L"a+sqrt()"}, {CDlgWizzard::kOther, {}, L"a+("},
      {CDlgWizzard::kOther, {7028}, L"a+3.1416"},    {CDlgWizzard::kOther, {7036}, L"a+&&"},
      {CDlgWizzard::kOther, {7039}, L"a+||"},
  };
  for (const auto& c : cases) {
    Reset();
    ui::Script script;
    script.On<CDlgWizzard>(Choosing(c.kind).deeds).On<FormulaWizardStep>([&](User& user) {
      if (c.kind == CDlgWizzard::kFunction) user.Pick(FormulaWizardList::kList, L"sqrt");
      for (int id : c.clicks) user.Click(id);
      EXPECT_STREQ(user.Text(FormulaWizardStep::kPreview), c.text);
      user.Click(IDOK);
    });
    EXPECT_TRUE(Run(true));
    EXPECT_STREQ(window_.GetDlgItemText(kField), c.text);
  }
}

TEST_F(FormulaWizard, PutsAVariableInBrackets) {
  plant_.setup.SetVersion(0);
  plant_.setup.SetHttpServerPort(plant_.server.server.Port());
  const auto choose = [](CWnd*, QDDriver*, QDDriverServices::Selection& selection, int, int) {
    selection = {L"D1.V"};
    return true;
  };
  const QDDriverServices::TestEntries dialogs;
  QDDriverServices::Add(LockedDriver(L"D1")->GetRuntimeClass(), nullptr, choose, nullptr);
  ui::Script script;
  script
      .On<CDlgWizzard>([](User& user) {
        EXPECT_STREQ(user.Text(FormulaWizardStep::kPreview), L"a+[Vx]");
        user.Click(IDOK);
      })
      .On<QDSelectDriver>([](User& user, QDSelectDriver& dialog) {
        auto& groups = dialog.Item<CTreeCtrl>(QDSelectDriver::kGroups);
        user.PickNode(QDSelectDriver::kGroups, groups.GetChildItem(groups.GetRootItem()));
        user.Pick(QDSelectDriver::kDevices, L"D1");
        user.Click(IDOK);
      });
  EXPECT_TRUE(Run());
  EXPECT_STREQ(window_.GetDlgItemText(kField), L"a+[D1.V]");
  CancelClientManager(nullptr);
}

TEST_F(FormulaWizard, OffersOnlyWhatTheCallerAllowsAndCancelChangesNothing) {
  ui::Script script;
  script.On<CDlgWizzard>(Choosing(CDlgWizzard::kOther).deeds)
      .On<CDlgAddOtherWizzard>([](User& user, CDlgAddOtherWizzard& step) {
        EXPECT_FALSE(step.Owner()->GetDlgItem(7016)->IsWindowVisible());
        EXPECT_FALSE(step.GetDlgItem(7032)->IsWindowEnabled());
        EXPECT_FALSE(step.GetDlgItem(CDlgAddOtherWizzard::kDecimals)->IsWindowEnabled());
        user.Click(CDlgAddOtherWizzard::kE);
        user.Pick(CDlgAddOtherWizzard::kDecimals, 0);
        EXPECT_STREQ(user.Text(FormulaWizardStep::kPreview), L"a+3");
        user.Click(IDCANCEL);
      })
      .On<CDlgWizzard>([](User& user) { user.Click(IDCANCEL); });
  EXPECT_FALSE(Run(false, CDlgWizzard::kWithoutFormulas));
  EXPECT_STREQ(window_.GetDlgItemText(kField), L"a+b");
}

TEST_F(FormulaWizard, Walk) {
  const auto open = [this] { Run(true); };
  ui::Walk({
      {"formula wizard", open},
      {"formula wizard formulas", open, {Choosing(CDlgWizzard::kFormula)}},
      {"formula wizard functions", open, {Choosing(CDlgWizzard::kFunction)}},
      {"formula wizard symbols", open, {Choosing(CDlgWizzard::kOther)}},
  });
}

}  // namespace
