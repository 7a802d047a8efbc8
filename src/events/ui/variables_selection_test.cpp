#include "events/ui/variables_selection.h"

#include "core/main_cfg.h"
#include "events/events_testing.h"
#include "events/events_variables.h"
#include "events/ui/editors_testing.h"
#include "platform/ui/testing/walk.h"

namespace {

using Dialog = CDlgSelectVarEventsVariables;
using Names = std::list<QDWString>;
using Texts = std::vector<std::string>;

class EventVariables : public testing::Test {
 protected:
  EventVariables() {
    plant_.Load(EventXml(1, "Hot", ""));
    driver_.emplace(QDEventSystem::Get().LockEvent(L"Hot"));
    XmlDocument identity;
    identity.Parse("<main><Id>1</Id><Name>R$EVE_A&amp;B</Name></main>");
    driver_->LoadCfg(*identity.Root());
  }
  int Choose(int mask, int maximum) {
    return Dialog(nullptr, &*driver_, names_, mask, maximum).DoModal();
  }
  std::string Document(uint32_t mask) {
    QDDriverLayoutMetrics metrics;
    metrics.SetupMetrics(96, 96, 13);
    QDString xml;
    QDSelectionXmlCreatorEventsVariables(&*driver_, &metrics).CreateSelection(xml, mask, L"");
    EXPECT_TRUE(XmlDocument().Parse(xml));
    return xml.Text();
  }

  EventsPlant plant_;
  QDMainCfg configuration_;
  std::optional<QDDriverVirtualEventsVariables> driver_;
  Names names_{L"R$EVE_A&B.CDIS", L"Other.ST"};
};

TEST_F(EventVariables, AreChosenUpToTheLimit) {
  EXPECT_EQ(Choose(kFlagReport, 0), -1);
  ui::Script script;
  script
      .On<Dialog>([](ui::User& user, Dialog& dialog) {
        EXPECT_TRUE(Narrow(dialog.GetWindowText()).ends_with(" - Event variables - A&B"));
        EXPECT_FALSE(IsEnabled(user, dialog.BoxOf(L"CDIS")));
        user.Click(dialog.ButtonOf({L"CTIM"}));
        user.Click(dialog.BoxOf(L"ST"));
      })
      .OnMessage(32336)
      .On<Dialog>(PressOk);
  EXPECT_EQ(Choose(kFlagEvent, 1), IDOK);
  EXPECT_EQ(names_, Names({L"R$EVE_A&B.CTIM"}));
}

TEST_F(EventVariables, AreOfferedToViewers) {
  const std::string all = Document(kFlagScreen);
  EXPECT_EQ(TextsOf(all, "device"), Texts({"R$EVE"}));
  EXPECT_EQ(TextsOf(all, "textId"),
            Texts({"IDS_32031", "IDS_34103", "IDS_34100", "IDS_34101", "IDS_34102", "IDS_32725"}));
  EXPECT_NE(all.find(">R$EVE_A&amp;B.CACK<"), all.npos);
  EXPECT_EQ(TextsOf(Document(kFlagDiscriminable), "textId"), Texts({"IDS_34296"}));
}

TEST_F(EventVariables, Walk) {
  ui::Walk({{"event variables", [this] { Choose(kFlagEvent | kFlagDiscriminable, 0); }}});
}

}  // namespace
