#include "events/events_testing.h"
#include "events/ui/action_dialogs.h"
#include "events/ui/editors_testing.h"
#include "events/ui/formula_dialogs.h"
#include "events/ui/groups_dialog.h"
#include "events/ui/select_dialog.h"
#include "platform/ui/testing/walk.h"
#include "remote/http_testing.h"
#include "tools/texts/locale_information.h"
#include "user/internal_requests.h"

namespace {

using ui::User;
using Events = QDEDlgEventsCfg;
using Event = QDEDlgEventCfg;
using Groups = QDEDlgEventGroupsCfg;
using Kinds = QDEDlgEventActionsWizzard;
using Force = QDEDlgEventActionForceCfg;
using Program = QDEDlgEventActionShellExecuteCfg;
using Mail = QDEDlgEventActionsMailCfg;
using Address = QDEDlgEventActionsMailNewModifyAddressCfg;
using Show = QDEDlgEventActionsScreenReportCfg;
using Which = QDEDlgAnnotationSelectWizzard;
using Argument = QDEDlgEventArgumentCfg;

enum { kConditionLabel = 5650, kUseStop = 5651, kStop = 5652, kDelay = 5659, kGroups = 5670 };
enum { kAddGroup = 5668, kAnnotation = 5671, kCodeButton = 5667, kAddArgument = 5672 };
enum { kValueLabel = 5677, kValue = 5678, kVariable = 5708, kVariableLabel = 5710 };
enum { kFirstCode = 5688, kPreview = 5698, kCommand = 5714, kParameter = 5715 };
enum { kAddress = 5009, kAddAddress = 5726, kMessage = 5729, kInsert = 5730 };

// All that the dialog writes, but for the settings that older releases did not know.
constexpr char kPump[] =
    "<event><id>P</id><name>Pump</name><description>two\nlines</description>"
    "<condition>[Plc.A]==1</condition><timeTable>D</timeTable><notify>T</notify><record>F</record>"
    "<delayToActivate>0</delayToActivate><delayToDeactivate>3</delayToDeactivate>"
    "<annotation>Value old here</annotation>"
    "<eventsGroups><eventsGroup>gone</eventsGroup><eventsGroup>H</eventsGroup></eventsGroups>"
    "<actions><activate><force><id>F</id><variable>[Plc.Out]</variable><value>1</value></force>"
    "<shellExecute><id>S</id><command>horn</command><parameter>1</parameter></shellExecute>"
    "<other>kept</other></activate></actions></event>";
enum { kFireRow, kPumpRow };

bool ListScreens(QDTcpSocket& socket, QDHttpRequest& request) {
  const std::string list =
      "<scadaInformation><screens><screen>Roof</screen><screen>hall</screen></screens>"
      "</scadaInformation>";
  QDHttpResponse response(&socket);
  response.Setup(request.URI() == "/services/scadas/information.xml" ? 200 : 404,
                 QDHttpResponse::kLength, static_cast<int>(list.size()));
  response.Send(list);
  return response.End();
}

class EventDialogs : public testing::Test {
 protected:
  EventDialogs() {
    SetupLocalize();
    plant_.setup.SetHttpServerPort(web_.server.Port());
    plant_.SetMailServer();
    tables_.Parse("<main><days><day><id>D</id><name>Night</name></day></days></main>");
    Configure(kPump);
  }
  ~EventDialogs() override { CancelClientManager(nullptr); }

  void Configure(const std::string& event) {
    const std::string text =
        "<main><eventsGroups><eventsGroup><id>H</id><name>Heat</name></eventsGroup>"
        "<eventsGroup><id>W</id><name>Water</name></eventsGroup></eventsGroups><events>" +
        event +
        "<event><id>I</id><name>Fire</name><condition>[Plc.B]==1</condition>"
        "<timeTable>Night</timeTable></event></events></main>";
    ASSERT_TRUE(events_.Parse(text.c_str()));
  }
  int EditEvents() { return Events(nullptr, &events_, &tables_).DoModal(); }
  int EditFirst() {
    return Event(nullptr, events_.Node(L"events/event"), events_.Node(L"events"),
                 events_.Node(L"eventsGroups"), tables_.Root())
        .DoModal();
  }
  // Of the first event.
  std::string At(const wchar_t* path) const {
    return XmlOf(events_.Node(L"events/event")->Node(path));
  }

  EventsPlant plant_;
  const TestServer web_{4, &ListScreens};
  XmlDocument events_, tables_;
};

TEST_F(EventDialogs, ChangeNothingUnlessTheUserDoesAndConfirms) {
  const std::string before = XmlOf(events_.Root());
  ui::Script script;
  script.On<Events>(Modifies(kPumpRow))
      .On<Event>([](User& user) { ActionsPage(user, kServerActions).DoubleClick(kActions, 0); })
      .On<Force>(PressOk)
      .On<Event>(PressOk)
      .On<Events>(Modifies(kPumpRow))
      .On<Event>([](User& user) {
        User page = ActionsPage(user, kServerActions);
        EXPECT_EQ(RowsOf(page, kActions), "Force,[Plc.Out] = (1)|Run,horn 1");
        page.Pick(kActions, 0);
        page.Click(kDeleteAction);
      })
      .OnMessage(32835, IDYES)
      .On<Event>([](User& user) {
        User page = ActionsPage(user, kServerActions);
        EXPECT_EQ(RowsOf(page, kActions), "Run,horn 1");
        page.Window().GetDlgItem(kActions)->SetFocus();
        page.Press(VK_ESCAPE);
      })
      .OnMessage(L"Do you want to save the changes?", IDNO)
      .On<Events>(Modifies(kPumpRow))
      .On<Event>([](User& user) { user.Append(kName, L"2"), user.Close(); })
      .OnMessage(32472, IDNO)
      .On<Events>(PressOk);
  EXPECT_EQ(EditEvents(), IDCANCEL);
  EXPECT_EQ(XmlOf(events_.Root()), before);
}

TEST_F(EventDialogs, RefuseOrDoubtWhatIsWrongAndWriteTheRest) {
  Configure("<event><id>N</id></event>");
  plant_.setup.SetVersion(0x10);
  plant_.root.Write(L"C:\\Cfg\\default.xpark",
                    "<oxbel><events><eventTime><name>Stay</name></eventTime></events></oxbel>");
  const auto status = [](const wchar_t* condition, const wchar_t* note) {
    return [=](User& user) {
      user.Type(kCondition, condition);
      EXPECT_EQ(Narrow(user.Text(kConditionLabel)), "Condition (" + Narrow(note) + ")");
      user.Click(IDOK);
    };
  };
  ui::Script script;
  for (const auto& [name, text] : {std::pair(L"", 32797),
                                   {L" x", 32764},
                                   {L"Fire", 32796},
                                   {L"FIRE", 32796},
                                   {L"stay", 32796}}) {
    script.On<Event>(Enters(kName, name)).OnMessage(text);
  }
  script.On<Event>(Enters(kName, L"Low")).OnMessage(32813);
  script.On<Event>(status(L"[Plc.A]+1", L"Syntax error"))
      .OnMessage(L"The condition is not valid: Syntax error", IDNO)
      .On<Event>([](User& user) { user.Click(kUseStop), user.Type(kStop, L"[Gone.A]>1"); })
      .On<Event>(status(L"[Plc.A]<1", L"True"))
      .OnMessage(L"The stop condition is not valid: ", IDNO)
      .On<Event>([](User& user) {
        user.Click(kUseStop);
        user.Click(kNotify);
        user.Pick(kMainTabs, 1);
        user.Pick(kTimeTable, L"Night");
        user.Type(kDelay, L"");
        user.Pick(kMainTabs, 0);
        user.Click(IDOK);
      })
      .OnMessage(32804)
      .On<Event>([](User& user) {
        user.Type(kDelay, L"1,5");
        user.Pick(kMainTabs, 0);
        user.Click(IDOK);
      })
      .OnMessage(64811)
      .On<Event>([](User& user) {
        EXPECT_TRUE(user.Window().GetDlgItem(kDelay)->IsWindowVisible());
        Enters(kDelay, L"5s")(user);
      });
  EXPECT_EQ(EditFirst(), IDOK);
  const std::string moments =
      "<activate></activate><while></while><deactivate></deactivate><acknowledge></acknowledge>";
  EXPECT_EQ(At(L""), "<event><id>N</id><actions>" + moments + "</actions><clientActions>" +
                         moments +
                         "</clientActions><name>Low</name><description></description>"
                         "<condition>[Plc.A]&lt;1</condition><timeTable>D</timeTable>"
                         "<notify>T</notify><record>F</record><delayToActivate>5</delayToActivate>"
                         "<delayToDeactivate>0</delayToDeactivate><annotation></annotation>"
                         "<rssActivate>F</rssActivate><rssDeactivate>F</rssDeactivate>"
                         "<rssAcknowledge>F</rssAcknowledge></event>");
}

TEST_F(EventDialogs, AskAboutEachDoubtfulArgumentAndAction) {
  Configure(
      EventXml(1, "E",
               "<timeTable>Night</timeTable><arguments><argument><value>1</value></argument>"
               "<argument><value>1==1</value></argument></arguments>"
               "<actions><deactivate><mail></mail></deactivate></actions><clientActions>"
               "<acknowledge><device><name>Gone</name></device></acknowledge></clientActions>"));
  const wchar_t* const argument = L"Argument 2 is not valid: Syntax error\n\nDo you want";
  const wchar_t* const mail =
      L"Actions of the server\n\nOn deactivation, action \"Send an e-mail\"";
  ui::Script script;
  script.On<Event>(Clicks(kNotify)).On<Event>(PressOk).OnMessage(argument, IDYES);
  script.OnMessage(mail, IDYES).OnMessage(mail, IDYES);
  script.OnMessage(
      L"Actions of the viewers\n\nOn acknowledgement, action \"Device\":\n\nThe device", IDNO);
  script.On<Event>([](User& user, Event& event) {
    EXPECT_TRUE(event.Page(kClientActions, kOnAcknowledge).IsWindowVisible());
    user.Pick(kMainTabs, 0);
    user.Click(kNotify);
    user.Pick(kMainTabs, 3);
    EXPECT_TRUE(event.Page(kClientActions, kOnActivate).IsWindowVisible());
    user.Click(IDOK);
  });
  script.OnMessage(argument, IDYES).OnMessage(mail, IDYES).OnMessage(mail, IDYES);
  EXPECT_EQ(EditFirst(), IDOK);
  EXPECT_EQ(At(L"timeTable"), "<timeTable>D</timeTable>") << "it was named by its name";
}

TEST_F(EventDialogs, TellWhatAForcedValueIsWhileItIsTyped) {
  std::wstring sum = L"0";
  while (sum.size() < 500) sum += L"+[Plc.B]";
  const struct {
    std::wstring variable, value;
    const char *variable_label, *value_label;
    const wchar_t* refusal;
  } cases[] = {
      {L"", L"", "Variable (Empty expression)", "Value (Empty expression)", L"Enter the variable"},
      {L"[Plc.Level]+1", L"1", "Variable (Syntax error)", "Value",
       L"The variable cannot be forced"},
      {L"[Plc.A]", L"1", "Variable (", "Value", L"The variable cannot be forced"},
      {L"[Plc.Out]", L"0.000004", "Variable", "Value (Off)", L"Another action already forces"},
      {L"[Plc.Out]", L"2>1", "Variable", "Value (On)", L"Another action already forces"},
      {L"[Plc.Level]", L"2>1", "Variable", "Value (Syntax error)",
       L"The value is not valid: The value is a condition"},
      {L"[Plc.Level]", L"1/0", "Variable", "Value (", L"The value is not valid"},
      {L"[Plc.Level]", L"0,5", "Variable", "Value (Syntax error: decimals",
       L"The value is not valid: Syntax error: decimals need a point"},
      {L"[Plc.Level]", L"999+1", "Variable", "Value (The output takes",
       L"The value is not valid: The output takes only"},
      {L"[Plc.Level]", sum + L"+12", "Variable", "Value (12)", nullptr},
  };
  ui::Script script;
  script.On<Event>(AddsAction()).On<Kinds>(Clicks(kForceLink));
  for (const auto& c : cases) {
    script.On<Force>([&c](User& user) {
      user.Type(kVariable, c.variable.c_str());
      user.Type(kValue, L"");
      if (!c.value.empty()) user.Paste(kValue, c.value.c_str());
      EXPECT_TRUE(Narrow(user.Text(kVariableLabel)).starts_with(c.variable_label));
      EXPECT_TRUE(Narrow(user.Text(kValueLabel)).starts_with(c.value_label))
          << Narrow(user.Text(kValueLabel));
      user.Click(IDOK);
    });
    if (c.refusal) script.OnMessage(c.refusal);
  }
  script.On<Event>(PressOk);
  EXPECT_EQ(EditFirst(), IDOK);
  EXPECT_EQ(At(L"actions/activate/force?variable=[Plc.Level]?/value"),
            "<value>" + WideToUtf8(sum) + "+12</value>");
  EXPECT_EQ(At(L"actions/activate/other"), "<other>kept</other>");
}

TEST_F(EventDialogs, TakeAProgramOnceAndAMailWithRecipients) {
  ui::Script script;
  script.On<Event>(AddsAction())
      .On<Kinds>(Clicks(kProgramLink))
      .On<Program>(PressOk)
      .OnMessage(32848)
      .On<Program>([](User& user) { user.Type(kCommand, L"horn"), Enters(kParameter, L"1")(user); })
      .OnMessage(32849)
      .On<Program>(PressCancel)
      .On<Event>(AddsAction())
      .On<Kinds>(Clicks(kMailLink))
      .On<Mail>([](User& user) {
        user.Append(kMessage, L"a");
        user.Type(kMessage, L"");
        user.Close();
      })
      .On<Event>(AddsAction())
      .On<Kinds>(Clicks(kMailLink))
      .On<Mail>(PressOk)
      .OnMessage(34164)
      .On<Mail>([](User& user) {
        user.Window().SetDlgItemText(kMessage, L"a\r\nb.");
        user.Window().Item<CEdit>(kMessage).SetSel(3, 3);
        user.Click(kInsert);
      })
      .On<QDEDlgAnnotationWizzard>(PressOk)
      .On<Mail>(PressOk)
      .OnMessage(34163)
      .On<Mail>(Clicks(kAddAddress))
      .On<Address>(Enters(kAddress, L"z@plant"))
      .On<Mail>(Clicks(kAddAddress))
      .On<Address>(Enters(kAddress, L"z@plant"))
      .OnMessage(34168)
      .On<Address>([](User& user) { user.Append(kAddress, L"2"), user.Click(IDOK); })
      .On<Mail>([](User& user) { user.Close(); })
      .OnMessage(32472, IDYES)
      .On<Event>(PressOk);
  EXPECT_EQ(EditFirst(), IDOK);
  const std::string actions = At(L"actions/activate");
  EXPECT_EQ(TextsOf(actions, "shellExecute").size(), 1u);
  EXPECT_EQ(TextsOf(actions, "address"), std::vector<std::string>({"z@plant", "z@plant2"}));
  EXPECT_EQ(events_.Value(L"events/event/actions/activate/mail/message"), L"a\r\nb%n.");
}

TEST_F(EventDialogs, FitASmallScreenWithLargeLetters) {
  ui::Script script;
  script.On<Events>([](User& user) {
    user.Window().SetClientSize({700, 600});
    EXPECT_EQ(user.Window().GetClientRect().Width(), 700);
    user.Close();
  });
  EditEvents();
}

TEST_F(EventDialogs, OfferTheActionsThatFitSideAndMoment) {
  const auto offers = [](const char* links, int chosen) {
    return [=](User& user) {
      std::string shown;
      for (const auto& [id, letter] : {std::pair(5721, 'f'),
                                       {5722, 'x'},
                                       {5724, 's'},
                                       {5725, 'r'},
                                       {5726, 'd'},
                                       {5727, 'b'},
                                       {5728, 'm'}}) {
        if (user.Window().GetDlgItem(id)) shown += letter;
      }
      EXPECT_EQ(shown, links);
      user.Click(chosen);
    };
  };
  const auto adds = [](ActionSide side, EventMoment moment) {
    return [=](User& user) { ActionsPage(user, side, moment).Click(kAddAction); };
  };
  plant_.root.Write(L"C:\\Cfg\\1.Roof.XSCN", "<main/>");
  ui::Script script;
  script.On<Event>(adds(kServerActions, kOnAcknowledge)).On<Kinds>(offers("fxm", IDCANCEL));
  script.On<Event>(adds(kServerActions, kWhileActive)).On<Kinds>(offers("fx", IDCANCEL));
  script.On<Event>(adds(kClientActions, kWhileActive)).On<Kinds>(offers("xb", IDCANCEL));
  script.On<Event>(adds(kClientActions, kOnActivate)).On<Kinds>(offers("xsrdb", kScreenLink));
  script.On<Show>([](User& user) {
    EXPECT_EQ(RowsOf(user), "hall|Roof");
    EXPECT_FALSE(IsEnabled(user, IDOK));
    user.DoubleClick(kRows, 1);
  });
  script.On<Event>(adds(kClientActions, kOnActivate)).On<Kinds>(offers("xb", 5727));
  script.On<Event>([](User& user) {
    User page = ActionsPage(user, kClientActions);
    EXPECT_EQ(RowsOf(page, kActions), "Screen,Roof|Sound,");
    page.Pick(kActions, 1);
    EXPECT_FALSE(IsEnabled(page, kModifyAction));
    page.Window().GetDlgItem(kActions)->SetFocus();
    page.Press(VK_RETURN);
  });
  EXPECT_EQ(EditFirst(), IDOK);
  EXPECT_EQ(At(L"clientActions/activate/screen/name"), "<name>Roof</name>");
}

TEST_F(EventDialogs, NumberGroupsAndArgumentsAsTheAnnotationDoes) {
  enum { kIntegers = 5680, kDecimals = 5681, kPadLeft = 5682, kPadRight = 5683 };
  ui::Script script;
  script.On<Event>(Clicks(kAddGroup))
      .On<QDDlgSelect>([](User& user) {
        EXPECT_EQ(RowsOf(user), "Water");
        user.DoubleClick(kRows, 0);
      })
      .On<Event>([](User& user) {
        EXPECT_EQ(RowsOf(user, kGroups), "2,Heat|3,Water");
        EXPECT_FALSE(IsEnabled(user, kAddGroup));
        user.Pick(kMainTabs, 1);
        user.Click(kAddArgument);
      })
      .On<Argument>(Enters(kValue, L"1>0"))
      .OnMessage(L"The formula is not valid: Syntax error", IDNO)
      .On<Argument>([](User& user) {
        user.Type(kValue, L"[Plc.A]+7");
        user.Click(kPadRight);
        user.Pick(kIntegers, L"12");
        user.Click(kPadLeft);
        user.Pick(kDecimals, L"0");
        EXPECT_FALSE(IsEnabled(user, kPadRight));
        EXPECT_EQ(Narrow(user.Text(kValueLabel)), "Formula (000000000007)");
        user.Click(IDOK);
      })
      .On<Event>([](User& user) { user.DoubleClick(5675, 0); })
      .On<Argument>([](User& user) {
        EXPECT_EQ(Narrow(user.Text(kValueLabel)), "Formula (000000000007)");
        user.Click(IDOK);
      })
      .On<Event>([](User& user) {
        user.Window().Item<CEdit>(kAnnotation).SetSel(6, 9);
        user.Click(kCodeButton);
      })
      .On<QDEDlgAnnotationWizzard>([](User& user) {
        EXPECT_FALSE(user.Window().GetDlgItem(kFirstCode + 2)->IsWindowVisible());
        user.Click(kFirstCode + 7);
        EXPECT_EQ(user.Text(kPreview), L"Value %g0 here");
        user.Click(IDOK);
      })
      .On<Which>([](User& user) {
        for (int clicks = 0; clicks < 2; ++clicks) ClickHeader(user, kRows, 1);
        user.DoubleClick(kRows, 0);
      })
      .On<Event>(Clicks(kCodeButton))
      .On<QDEDlgAnnotationWizzard>([](User& user) { user.Click(kFirstCode + 8), user.Click(IDOK); })
      .On<Which>([](User& user) { user.DoubleClick(kRows, 0); })
      .On<Event>(PressOk);
  EXPECT_EQ(EditFirst(), IDOK);
  EXPECT_EQ(At(L"annotation"), "<annotation>Value %g3%a1 here</annotation>");
  EXPECT_EQ(At(L"arguments/argument/format"), "<format>0&lt;.0</format>");
}

TEST_F(EventDialogs, SortCopyPasteAndDeleteEvents) {
  ui::Script script;
  script
      .On<Events>([](User& user) {
        user.Pick(kRows, kPumpRow);
        for (const int key : {'C', 'V', 'V'}) user.Press(key, MK_CONTROL);
        for (int clicks = 0; clicks < 2; ++clicks) ClickHeader(user, kRows, 2);
        EXPECT_EQ(RowsOf(user),
                  "Pump_2,Night,Yes,No|Pump_1,Night,Yes,No|Pump,Night,Yes,No|Fire,Night,No,No");
        user.Pick(kRows, 2);
        user.Window().Item<CListCtrl>(kRows).Select(3);
        user.Press(VK_DELETE);
      })
      .OnMessage(32792, IDYES)
      .On<Events>([](User& user) {
        EXPECT_EQ(user.Window().Item<CListCtrl>(kRows).GetNextSelected(), 1);
        user.Window().Item<CListCtrl>(kRows).OnContextMenu({});
      })
      .OnMenu(57637)
      .On<Events>(PressOk);
  EXPECT_EQ(EditEvents(), IDOK);
  ASSERT_EQ(events_.Node(L"events")->Size(), 3);
  EXPECT_NE(events_.Value(L"events/event?name=Pump_1?/id"),
            events_.Value(L"events/event?name=Pump_2?/id"));
  EXPECT_EQ(At(L"actions/activate/force/value"), "<value>1</value>");
}

TEST_F(EventDialogs, GatherEventsInGroups) {
  enum { kGroupName = 5090, kMembers = 5608, kAddMembers = 5610, kRemoveMembers = 5611 };
  ui::Script script;
  script.On<Groups>(Clicks(kAddRow))
      .On<QDDlgEventNewModifyGroup>(Enters(kGroupName, L"Heat"))
      .OnMessage(32908)
      .On<QDDlgEventNewModifyGroup>(Enters(kGroupName, L"Air"))
      .On<Groups>([](User& user) {
        EXPECT_FALSE(IsEnabled(user, kAddMembers));
        user.Pick(kRows, 1);
        EXPECT_EQ(RowsOf(user, kMembers), "Pump");
        user.Click(kAddMembers);
      })
      .On<QDDlgSelect>([](User& user) { user.Pick(kRows, 0), user.Click(IDOK); })
      .On<Groups>([](User& user) {
        EXPECT_FALSE(IsEnabled(user, kAddMembers));
        user.Pick(kMembers, 1);
        user.Click(kRemoveMembers);
      })
      .OnMessage(L"Do you want to remove the selected events from the group Heat?", IDYES)
      .On<Groups>([](User& user) { user.Pick(kRows, 2), user.Click(kDeleteRow); })
      .OnMessage(32788, IDYES)
      .On<Groups>(PressOk);
  EXPECT_EQ(Groups(nullptr, &events_).DoModal(), IDOK);
  EXPECT_EQ(TextsOf(XmlOf(events_.Node(L"eventsGroups")), "name"),
            std::vector<std::string>({"Heat", "Air"}));
  EXPECT_EQ(At(L"eventsGroups"), "<eventsGroups><eventsGroup>gone</eventsGroup></eventsGroups>");
  EXPECT_EQ(events_.Value(L"events/event?name=Fire?/eventsGroups/eventsGroup"), L"H");
}

TEST_F(EventDialogs, Walk) {
  XmlDocument feed;
  feed.Parse("<RSS><active>T</active></RSS>");
  QDEventSystem::Get().LoadRssCfg(feed.Root());
  const auto event = [this] { EditFirst(); };
  const auto groups = [this] { Groups(nullptr, &events_).DoModal(); };
  const auto advanced = [](int button) {
    return [button](User& user) { user.Pick(kMainTabs, 1), user.Click(button); };
  };
  // The wizards that lead to these are gone by then.
  XmlDocument actions;
  actions.Parse("<activate><force/><shellExecute/><mail/><screen/></activate>");
  XmlNode* const all = actions.Root();
  const auto force = [all] { Force(nullptr, all->Node(L"force"), all).DoModal(); };
  const auto program = [all] { Program(nullptr, all->Node(L"shellExecute"), all).DoModal(); };
  const auto mail = [all] { Mail(nullptr, all->Node(L"mail")).DoModal(); };
  const auto screen = [all] { Show(nullptr, all->Node(L"screen"), all).DoModal(); };
  const auto code = [] { Which(nullptr, {{nullptr, {L"Heat"}, 0, 1}}, Which::kGroups).DoModal(); };
  ui::Walk({
      {"events", [this] { EditEvents(); }},
      {"event", event},
      {"event groups to add", event, {kAddGroup}},
      {"event argument", event, {advanced(kAddArgument)}},
      {"event code", event, {advanced(kCodeButton)}},
      {"event code of a group", code},
      {"event action kinds", event, {AddsAction(kClientActions)}},
      {"event action force", force},
      {"event action program", program},
      {"event action mail", mail},
      {"event action recipient", mail, {kAddAddress}},
      {"event action screen", screen},
      {"event groups", groups},
      {"event group", groups, {kAddRow}},
  });
}

}  // namespace
