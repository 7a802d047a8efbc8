#include "calculated/setup_dialog.h"

#include "calculated/element_dialogs.h"
#include "core/ui/formula_wizard.h"
#include "driversupport/driver_variable.h"
#include "platform/ui/testing/steps.h"
#include "platform/ui/testing/walk.h"
#include "plugins/gmodbus/simulated.h"
#include "support/value.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_testing.h"

namespace {

using ui::Script, ui::User;
using Editor = QDDlgVirtualSetup;
using Group = QDDlgVirtualSetupNewModifyGroup;
using Variable = QDDlgVirtualSetupNewModifyVariable;
constexpr wchar_t kFile[] = L"C:\\Cfg\\default.xcal";

auto Enter(const wchar_t* name, const wchar_t* formula) {
  return [=](User& user) {
    user.Type(Variable::kName, name);
    user.Type(Variable::kTitle, name);
    user.Type(Variable::kFormula, formula);
    user.Click(IDOK);
  };
}

void AddGroup(Script& script, const wchar_t* name) {
  script.On<Editor>(Clicks(Editor::kAddGroup)).On<Group>([name](User& user) {
    user.Type(Group::kName, name);
    user.Click(IDOK);
  });
}

// `more` holds over the usual elements.
std::string Stored(const std::string& name, const std::string& formula,
                   const std::string& more = "") {
  return Format(
      "<variable>%s<id>%s</id><name>%s</name><title>%s</title><value>%s</value></variable>", more,
      name, name, name, formula);
}

std::optional<double> ValueOf(const wchar_t* name) {
  QDDriverVariable variable(name);
  QDValue value;
  if (!variable.Lock() || !variable.ReadValue(value)) return std::nullopt;
  return value.Numeric();
}

// The device "Meter" reads 20 for P and 0 for all else.
class CalculatedVariables : public testing::Test {
 protected:
  CalculatedVariables() {
    plant_.unit.Set(SimulatedModbusUnit::kInputRegisters, 1, 20);
    plant_.Start();
    EXPECT_TRUE(ui::WaitFor([] { return ValueOf(L"Meter.P") == 20; }));
  }

  // The group "G".
  void Store(const std::string& variables) {
    plant_.root.Write(
        kFile, "<variablesGroups><variablesGroup><id>1</id><name>G</name><variables>" + variables +
                   "</variables></variablesGroup></variablesGroups>");
    ResetCalculatedVariables(File().Root());
  }
  static XmlDocument File() {
    XmlDocument file;
    file.Load(kFile);
    return file;
  }
  // True when the steps have changed the file.
  static bool Edit(const std::function<void(Script&)>& steps, int last = IDOK) {
    Script script;
    steps(script);
    script.On<Editor>(Clicks(last));
    return EditCalculatedVariables(nullptr);
  }

  GenericModbusPlant plant_{Register("P", 1) + Register("OFF", 2) +
                            Register("TOP", 3, "<sampleMode>max</sampleMode><save>F</save>") +
                            Register("SET", 4, "<wr>WRITE</wr>")};
};

TEST_F(CalculatedVariables, Walk) {
  Store(Stored("A", "sqrt([Meter.OFF]-1)"));
  const auto editor = [] { EditCalculatedVariables(nullptr); };
  ui::Walk({
      {"calculated variables", editor},
      {"calculated group", editor, {Editor::kAddGroup}},
      {"calculated variable", editor, {Editor::kModifyVariable}},
  });
}

TEST_F(CalculatedVariables, RunAtOnceAndFollowWhatIsForced) {
  EXPECT_TRUE(Edit([](Script& script) {
    AddGroup(script, L"Plant B");
    script.On<Editor>(Clicks(Editor::kAddVariable))
        .On<Variable>(Clicks(Variable::kForced))
        .On<Variable>(Enter(L"price", L"-1.5"))
        .On<Editor>(Clicks(Editor::kAddVariable))
        .On<Variable>(Enter(L"cost", L"[R$CAL_Plant B.PRICE]*[Meter.P]"));
  }));
  XmlDocument file = File();
  XmlNode& price = *file.Node(L"variablesGroup/variables/variable");
  EXPECT_EQ(price.Value(L"id").GetLength(), 36);
  price.Erase(L"id");
  EXPECT_EQ(Texts(price),
            "name=PRICE title=price sampleMode=AVERAGE userDecimals=3 value=-1.5 isForced=T ");
  EXPECT_EQ(ValueOf(L"R$CAL_Plant B.COST"), -30);

  QDDriverVariable forced(L"R$CAL_Plant B.PRICE");
  QDValue two;
  two.SetNumeric(2);
  ASSERT_TRUE(forced.Lock());
  forced.SetValue(two);
  EXPECT_EQ(ValueOf(L"R$CAL_Plant B.COST"), 40);
}

TEST_F(CalculatedVariables, RunAsTheFileHasThemAfterCancelOrAFailedSave) {
  Store(Stored("A", "7"));
  const std::string before = Texts(*File().Root());
  const auto change = [](Script& script) {
    script.On<Editor>(Clicks(Editor::kModifyVariable))
        .On<Variable>(Enter(L"A", L"8"))
        .On<Editor>(Clicks(Editor::kDeleteGroups))
        .OnMessage(34084, IDYES)
        .On<Editor>([](User& user) {
          EXPECT_FALSE(user.Window().GetDlgItem(Editor::kAddVariable)->IsWindowEnabled());
          EXPECT_STREQ(user.Text(Editor::kVariablesBox), L"");
        });
  };
  EXPECT_FALSE(Edit(change, IDCANCEL));
  EXPECT_FALSE(Edit([](Script&) {}));
  EXPECT_EQ(Texts(*File().Root()), before);
  EXPECT_EQ(ValueOf(L"R$CAL_G.A"), 7);

  Script script;
  AddGroup(script, L"H");
  script.On<Editor>(Clicks(Editor::kAddVariable))
      .On<Variable>(Enter(L"B", L"1"))
      .On<Editor>([this](User& user) {
        _wremove(kFile);
        plant_.root.Write(L"C:\\Cfg\\default.xcal\\in the way", "");
        user.Click(IDOK);
      })
      .OnMessage(61702, IDCANCEL)
      .On<Editor>(Clicks(IDCANCEL));
  EXPECT_FALSE(EditCalculatedVariables(nullptr));
  EXPECT_EQ(ValueOf(L"R$CAL_G.B"), std::nullopt);
}

TEST_F(CalculatedVariables, LeaveADamagedFileBesideTheNewOne) {
  plant_.root.Write(kFile, "<variablesGroups><variablesGr");
  EXPECT_TRUE(Edit([](Script& script) { AddGroup(script.OnMessage(61700), L"New"); }));
  std::string damaged;
  ReadFileBytes(L"C:\\Cfg\\default.xcal.1", damaged);
  EXPECT_EQ(damaged, "<variablesGroups><variablesGr");
  EXPECT_STREQ(File().Value(L"variablesGroup/name"), L"New");
}

TEST_F(CalculatedVariables, NameACycleAndRefuseIt) {
  Store(Stored("A", "1") + Stored("B?", "[R$CAL_G.A]+1"));
  EXPECT_FALSE(Edit([](Script& script) {
    script.On<Editor>(Clicks(Editor::kModifyVariable))
        .On<Variable>(Enter(L"RENAMED", L"[R$CAL_G.B?]"))
        .OnMessage((QDLoadString(33827) += L"\n\n") += QDLoadString(32445))
        .On<Variable>([](User& user) {
          EXPECT_STREQ(user.Text(Variable::kFormulaBox), L"Formula (Circular reference)");
          user.Click(IDCANCEL);
        });
  }));
}

TEST_F(CalculatedVariables, ArePastedUnderFreeNamesWithNewIds) {
  Store(Stored("A?", "5", "<title>T</title>") + Stored("B", "6", "<title>T_1</title>"));
  EXPECT_TRUE(Edit([](Script& script) {
    script
        .On<Editor>([](User& user) {
          user.Window().GetDlgItem(Editor::kVariables)->SetFocus();
          user.Press('C', MK_CONTROL);
          user.Press('V', MK_CONTROL);
          user.Press('V', MK_CONTROL);
          user.Window().GetDlgItem(Editor::kGroups)->SetFocus();
          user.Press('V', MK_CONTROL);  // nothing: these are no groups
          user.Press('C', MK_CONTROL);
          user.Press('V', MK_CONTROL);
          user.Pick(Editor::kGroups, 1);
          user.Click(Editor::kModifyVariable);
        })
        .On<Variable>(Enter(L"A?", L"[R$CAL_G.A?]*2"));
  }));
  XmlDocument file = File();
  std::wstring names;
  std::set<QDWString> ids;
  for (const XmlNode* group : file.Root()->Childs()) {
    names += Format(L"%s: ", group->Value(L"name").Text());
    for (const XmlNode* one : group->Node(L"variables")->Childs()) {
      names += Format(L"%s/%s ", one->Value(L"name").Text(), one->Value(L"title").Text());
      EXPECT_TRUE(ids.insert(one->Value(L"id")).second);
    }
  }
  EXPECT_EQ(names, L"G: A?/T B/T_1 A?_1/T_2 A?_2/T_3 G_1: A?/A? B/T_1 A?_1/T_2 A?_2/T_3 ");
  EXPECT_EQ(ValueOf(L"R$CAL_G_1.A?"), 10);
}

TEST_F(CalculatedVariables, RefuseNamesAndValuesThatCannotStand) {
  Store(Stored("A", "1"));
  const struct {
    int field;
    const wchar_t* text;
    int message;
  } cases[] = {
      {Variable::kName, L"", 34096},         {Variable::kName, L"a:b", 33823},
      {Variable::kName, L"a", 34097},        {Variable::kName, L"status", 34097},
      {Variable::kTitle, L"", 34094},        {Variable::kTitle, L"a.b", 33824},
      {Variable::kTitle, L"A", 34095},       {Variable::kFormula, L"", 33826},
      {Variable::kFormula, L"1.2.3", 34420}, {Variable::kFormula, L"1-2", 34420},
      {Variable::kFormula, L"-", 33827},     {Variable::kName, L"M[1", 64755},
  };
  EXPECT_FALSE(Edit([&](Script& script) {
    AddGroup(script, L"G");
    script.OnMessage(34087).On<Group>(Clicks(IDCANCEL));
    script.On<Editor>(Clicks(Editor::kAddVariable)).On<Variable>(Clicks(Variable::kForced));
    for (const auto& c : cases) {
      script.On<Variable>([&c](User& user) {
        for (const int id :
             {int{Variable::kName}, int{Variable::kTitle}, int{Variable::kFormula}}) {
          user.Type(id, id == c.field ? c.text : L"2");
        }
        user.Click(IDOK);
      });
      script.OnMessage(c.message);
    }
    script.On<Variable>(Clicks(IDCANCEL));
  }));
}

TEST_F(CalculatedVariables, KeepTheTextsThatTheUserDidNotTouch) {
  Store(Stored("a_name_of_an_older_release", "1", "<title>Temp. hall</title>"));
  EXPECT_TRUE(Edit([](Script& script) {
    script.On<Editor>(Clicks(Editor::kModifyVariable)).On<Variable>([](User& user) {
      user.Click(Variable::kDecimals + 1);
      user.Click(IDOK);
    });
  }));
  EXPECT_STREQ(File().Value(L"variablesGroup/variables/variable/title"), L"Temp. hall");
  EXPECT_EQ(ValueOf(L"R$CAL_G.a_name_of_an_older_release"), 1);
}

TEST_F(CalculatedVariables, ProposeASampleModeUntilTheUserPicksOne) {
  Store("");
  Edit([](Script& script) {
    script.On<Editor>(Clicks(Editor::kAddVariable))
        .On<Variable>([](User& user, Variable& dialog) {
          user.Click(Variable::kDecimals + 5);
          user.Type(Variable::kFormula, L"[Meter.P]+[Meter.TOP]");
          EXPECT_EQ(dialog.GetCheckedRadio(Variable::kSampleMode), 0);
          EXPECT_TRUE(dialog.GetDlgItem(Variable::kForScreens)->IsWindowEnabled());
          EXPECT_FALSE(dialog.GetDlgItem(Variable::kForTables)->IsWindowEnabled());
          user.Click(Variable::kSampleMode + 3);
          user.Append(Variable::kFormula, L"*2");
          EXPECT_EQ(dialog.GetCheckedRadio(Variable::kSampleMode), 3);
          EXPECT_EQ(dialog.GetCheckedRadio(Variable::kDecimals), 5);
          user.Click(Variable::kWizard);
        })
        .On<CDlgWizzard>(Clicks(IDCANCEL))
        .On<Variable>(Clicks(IDCANCEL));
  });
}

TEST_F(CalculatedVariables, JudgeFormulasAsTheDriverWill) {
  Store(Stored("LIVE", "[Meter.TOP]") + Stored("X", "[R$CAL_G.Y]") + Stored("Y", "[R$CAL_G.X]"));
  using enum FormulaVerdict::Fault;
  constexpr uint32_t kLive = kFlagEvent | kFlagScreen;
  const struct {
    const wchar_t* formula;
    FormulaVerdict::Fault fault;
    bool remark;
    uint32_t uses;
  } cases[] = {
      {L"hoursinperiod", kNone, false, kEveryCalculatedUse},
      {L"[Meter.P]*[R$CAL_G.LIVE]", kNone, false, kLive},
      {L"[Meter.P]/[Meter.OFF]", kNone, true, kLive | kFlagReport | kFlagStandard},
      {L"[Meter.P]+[Meter.SET]", kNone, false, 0},
      {L"1/[Meter.OFF]+[Meter.NONE]", kEvaluation, true, 0},
      {L"1/0", kEvaluation, true, 0},
      {L"[R$CAL_G.X]", kEvaluation, true, 0},
      {L"[R$CAL_G.NEW]", kCircular, true, 0},
      {L"[Meter.P]>1", kSyntax, true, 0},
      {L"[DAY.XDCT@Peak:Meter.P]", kSyntax, true, 0},
  };
  XmlDocument groups = File(), fresh;
  fresh.Create(L"variable");
  for (const auto& c : cases) {
    SCOPED_TRACE(WideToUtf8(c.formula));
    const FormulaVerdict verdict =
        CheckFormula(c.formula, {*groups.Root(), *fresh.Root(), L"G", L"NEW"});
    EXPECT_EQ(verdict.fault, c.fault);
    EXPECT_EQ(!verdict.reason.IsEmpty(), c.remark);
    EXPECT_EQ(verdict.uses, c.uses);
  }
}

}  // namespace
