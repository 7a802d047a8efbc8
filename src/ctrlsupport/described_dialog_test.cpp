#include "ctrlsupport/cfg_var_limit.h"
#include "ctrlsupport/containers.h"
#include "platform/ui/dialog.h"
#include "platform/ui/testing/walk.h"
#include "tools/base64.h"
#include "tools/pictures.h"
#include "tools/texts/locale_information.h"

namespace {

constexpr int kInner = QDCtrlBase::kInner;

std::string Tag(const std::string& tag, const std::string& content) {
  return "<" + tag + ">" + content + "</" + tag + ">";
}
std::string Text(const std::string& text) { return Tag("text", Tag("textStr", text)); }
// A control in a row of seven millimetres.
std::string Control(const char* tag, const std::string& id, const std::string& more = "") {
  return Tag(tag, more + Tag("id", id) + "<size>-7</size>");
}
std::string Number(const std::string& id, const char* value, const char* decimals = "0") {
  return Control(
      "edit", id,
      Text("L") + "<type>NUMERIC</type>" + Tag("value", value) + Tag("decimals", decimals));
}
std::string Option(const char* value, const std::string& more = "") {
  return Tag("option", more + Text(value) + Tag("value", value));
}
std::string Cfg(const char* tag, const std::string& parts, const std::string& more = "") {
  return Tag(tag, more + "<id>f:D.x</id><size>100</size>" + Tag("vertical", parts));
}
std::string Values(std::initializer_list<std::pair<const char*, const char*>> values) {
  std::string text;
  for (const auto& [id, value] : values)
    text += Tag("variable", Tag("id", id) + Tag("value", value));
  return text;
}

class DescribedDialog : public testing::Test {
 protected:
  DescribedDialog() { SetupLocalize(); }

  void Open(const std::string& controls) {
    if (dialog_.HasWindow()) dialog_.DestroyWindow();
    layout_ = std::make_unique<QDCtrlLayout>();
    support_ = {};
    XmlDocument document;
    ASSERT_TRUE(document.Parse(Tag("vertical", controls).c_str()) && dialog_.Create(nullptr));
    layout_->Create(dialog_, support_, *document.Root(), nullptr);
    layout_->MoveWindow(dialog_.GetClientRect());
  }
  // Windows are numbered in the order of their making.
  QDCtrlBase& Find(const wchar_t* id) {
    for (uintptr_t number = layout_->Handle().number; IsWindow(HWND(number)); ++number) {
      auto* control = dynamic_cast<QDCtrlBase*>(CWnd::FromHandle(HWND(number)));
      if (control && control->Id() == id) return *control;
    }
    throw std::out_of_range(WideToUtf8(id));
  }
  void Click(const wchar_t* id, int place = 0) { ui::User(Find(id)).Click(kInner + place); }
  void Type(const wchar_t* id, const wchar_t* text) { ui::User(Find(id)).Type(kInner, text); }
  void Pick(const wchar_t* id, int index) { ui::User(Find(id)).Pick(kInner, index); }
  std::string Shown(const wchar_t* id) {
    return WideToUtf8(Find(id).GetDlgItemText(kInner).View());
  }

  std::string Result() {
    EXPECT_TRUE(layout_->IsValid());
    XmlDocument result;
    result.Create(L"r");
    layout_->CreateXml(*result.Root());
    QDString text;
    for (const XmlNode* child : result.Root()->Childs()) child->CreateXmlCode(text);
    return text.Text();
  }
  void ExpectRefusal(const wchar_t* message) {
    ui::Script script;
    script.OnMessage(message);
    EXPECT_FALSE(layout_->IsValid());
  }

  CDialog dialog_{{{300, 300}, ui::kSizingFrame}};
  QDCtrlGenericSupport support_;
  std::unique_ptr<QDCtrlLayout> layout_;
};

TEST_F(DescribedDialog, PlacesWhatHasASizeAndTakesTheUnknownForAGap) {
  Open(Control("label", "a", "<size>25</size>" + Text("A")) + "<novel><size>50.7</size></novel>" +
       "<check><id>unplaced</id><state>CHECKED</state></check>" +
       Tag("box", "<size>25</size>" + Text("Box") + Tag("vertical", Control("check", "b"))));
  const double height = dialog_.GetClientRect().Height();
  EXPECT_NEAR(Find(L"a").GetRectIn(dialog_).bottom, height / 4, 3);
  EXPECT_GT(Find(L"b").GetRectIn(dialog_).top, height * 3 / 4);
  EXPECT_FALSE(Find(L"unplaced").IsWindowVisible());
  EXPECT_EQ(Result(), "<variable>unplaced</variable>");
  ui::Inspect(dialog_, "described layout");
}

TEST_F(DescribedDialog, KeepsTabAndPageTogetherAndAsksHiddenPagesToo) {
  const auto sheet = [](const char* id) {
    return Tag("sheet",
               Text(id) + Tag("vertical", Tag("id", id) + Control("check", id + std::string("!"))));
  };
  Open(Tag("tab", "<id>tabs</id><size>100</size><defaultSheet>2</defaultSheet>" + sheet("a") +
                      Tag("sheet", Text("empty")) + sheet("c")));
  EXPECT_EQ(Find(L"tabs").Item<CTabCtrl>(kInner).GetCurSel(), 2);
  Click(L"c!");
  Pick(L"tabs", 1);
  EXPECT_FALSE(Find(L"a").IsWindowVisible() || Find(L"c").IsWindowVisible());
  Pick(L"tabs", 0);
  Click(L"a!");
  EXPECT_EQ(Result(), "<variable>a!</variable><variable>c!</variable>");
}

TEST_F(DescribedDialog, TicksBoxesBeforeAndBehindTheirButtonAndShowsWhetherAllAre) {
  const auto picture = [](const char* state, int number) {
    QDString text;
    EncodedBmpImage(text, number);
    return Tag(state, Tag("image", Tag("image64", text.Text())));
  };
  Open(Control("check", "a", "<variable><id>a2</id></variable><variable>a3</variable>") +
       Control(
           "multiCheck", "all",
           "<check>a</check><check>b</check>" + picture("checked", 73) + picture("unchecked", 72)) +
       Control("multiCheck", "locked", "<check>off</check>") + Control("check", "b") +
       Control("check", "B") + Control("check", "off", "<enabled>F</enabled>"));
  const auto look = [&] {
    Find(L"B").GetDlgItem(kInner)->SetFocus();
    return Find(L"all").Grab().Encode(CBitmap::kPng).GetLength();
  };
  const int incomplete = look();
  Click(L"b");
  Click(L"all");
  Click(L"locked");
  EXPECT_EQ(Result(), Tag("variable", "a") + Tag("variable", "a2") + Tag("variable", "a3") +
                          Tag("variable", "b"));
  EXPECT_NE(look(), incomplete);
  Click(L"all");
  EXPECT_EQ(Result(), "");
}

TEST_F(DescribedDialog, TakesNeitherLargePicturesNorEndlesslyMany) {
  const auto image = [](int side) {
    const QDString png = CBitmap::Load(73).Scaled(side, side).Encode(CBitmap::kPng);
    QDString text;
    EncodeBase64(text, png.Text(), png.GetLength());
    XmlDocument element;
    element.Parse(Tag("image", Tag("image64", text.Text())).c_str());
    return element;
  };
  EXPECT_TRUE(support_.GetImage(image(1000).Root()).IsEmpty());
  const XmlDocument icon = image(32);
  int taken = 0;
  while (taken < 10000 && !support_.GetImage(icon.Root()).IsEmpty()) ++taken;
  EXPECT_TRUE(taken > 1000 && taken < 10000) << taken;
}

TEST_F(DescribedDialog, ChecksAndWritesOnlyFieldsThatWereChanged) {
  Open(Number("n", "1234.5", "2") + Number("whole", "-1") +
       Control("edit", "pw", "<password>T</password><value>MQAyAAAAAAA=</value>") +
       Control("comboBox", "c",
               Option("1") + Option("2.5") + Option("1", "<selected>T</selected>")) +
       Control("radioButton", "r",
               "<size>-15</size>" + Option("3.5") + Option("7", "<selected>T</selected>")));
  EXPECT_EQ(Shown(L"n"), "1234.50");
  EXPECT_EQ(Shown(L"pw"), "12");
  Pick(L"c", 0);
  EXPECT_EQ(Result(), "");

  const std::pair<const wchar_t*, const wchar_t*> refused[] = {
      {L"1.234", L"L\n\nIntroduzca un número con un máximo de 2 decimales"},
      {L"0,001", L"L\n\nIntroduzca un número con un máximo de 2 decimales"},
      {L"", L"L\n\nIntroduzca un valor"},
      {L"-3", L"L\n\nIntroduzca un número entre 0.000 y "},
  };
  for (const auto& [typed, message] : refused) {
    Type(L"n", typed);
    ExpectRefusal(message);
  }
  Type(L"n", L"1x2.5");
  Type(L"whole", L"0.7");
  ExpectRefusal(L"L\n\nIntroduzca un número sin decimales");
  Type(L"whole", L"7");
  Type(L"pw", L"ñ");
  Pick(L"c", 1);
  Click(L"r", 0);
  EXPECT_EQ(Result(),
            "<edit><id>n</id><type>NUMERIC</type><value>12.500</value></edit>"
            "<edit><id>whole</id><type>NUMERIC</type><value>7</value></edit>"
            "<edit><id>pw</id><type>TEXT</type><value>8QAAAA==</value></edit>"
            "<comboBox><id>c</id><value>2.500</value></comboBox>" +
                Values({{"r", "3.50"}}));
}

TEST_F(DescribedDialog, AsksForANumberWhoseUnitWasTypedToo) {
  Open(Number("n", "5", "3"));
  Type(L"n", L"1,125 A");
  EXPECT_EQ(Shown(L"n"), "1,125");
  ui::Script script;
  script.OnMessage(L"1,125 is 1125. Is that right?", IDNO);
  dialog_.SendMessage(WM_COMMAND, IDOK);
}

TEST_F(DescribedDialog, ScalesAnAlarmByItsVariable) {
  Open(Cfg("cfgAlarm",
           Control("comboBox", "f@p:D.variable",
                   Option("1", "<data><factor>1000</factor><maxValue>100</maxValue></data>") +
                       Option("2", "<data><byPulse>T</byPulse>" +
                                       Tag("maximumLabelText", Text("Pulses")) + "</data>") +
                       Option("0")) +
               Control("label", "f:D.maximumLabel") + Number("f:D.maximum", "5000") +
               Number("f:D.delay", "10") + Number("f:Other.minimum", "1")));
  EXPECT_EQ(Shown(L"f:D.maximum"), "5.000");
  Type(L"f:Other.minimum", L"");
  Type(L"f:D.maximum", L"101");
  ExpectRefusal(L"L\n\nIntroduzca un número entre ");
  Type(L"f:D.maximum", L"7.5");
  const auto alarm = [](const std::string& values) {
    return Tag("alarmCfg", "<id>f:D.x</id>" + values);
  };
  EXPECT_EQ(Result(), alarm(Values({{"f@p:D.variable", "1.000"},
                                    {"f:D.maximum", "7500.000"},
                                    {"f:D.delay", "10.000"}})));
  Pick(L"f@p:D.variable", 1);
  Type(L"f:D.maximum", L"8");
  EXPECT_EQ(Shown(L"f:D.maximumLabel"), "Pulses");
  EXPECT_EQ(Result(), alarm(Values({{"f@p:D.variable", "2.000"}, {"f:D.maximum", "8.000"}})));
  Pick(L"f@p:D.variable", 2);
  EXPECT_EQ(Result(), alarm(Values({{"f@p:D.variable", "0.000"}})));
}

TEST_F(DescribedDialog, WritesThePartsThatTheChoiceLeavesOn) {
  const auto selector = [](const char* role, const char* first, const char* second) {
    return Control("comboBox", "f:D." + std::string(role), Option(first) + Option(second));
  };
  const std::string unit = Control("edit", "f:D.unit", "<value>kg</value>");
  const std::string pulses = unit + Number("f:D.factor", "2") + selector("time", "60", "1");
  const struct {
    const char *element, *result;
    std::string parts;
    const wchar_t* watched;
    std::string values;
  } cases[] = {
      {"cfgQuorvInput", "QuorvInputCfg", selector("type", "2", "0") + pulses, L"f:D.type",
       Values({{"f:D.unit", "kg"}, {"f:D.factor", "2.000"}, {"f:D.type", "0.000"}})},
      {"cfgQuorvInput", "QuorvInputCfg", selector("type", "2", "1.9") + pulses, L"f:D.type",
       Values({{"f:D.unit", "kg"},
               {"f:D.factor", "2.000"},
               {"f:D.type", "1.900"},
               {"f:D.time", "60.000"}})},
      {"cfgQuorvInput", "QuorvInputCfg", selector("type", "1", "2") + pulses, L"f:D.type",
       Values({{"f:D.type", "2.000"}})},
      {"cfgMaximeter", "maximeterCfg", selector("unit", "0", "3") + Number("f:D.period", "15"),
       L"f:D.unit", Values({{"f:D.period", "15.000"}, {"f:D.unit", "3.000"}})},
      {"cfgMaximeter", "maximeterCfg", selector("unit", "3", "0") + Number("f:D.period", "15"),
       L"f:D.unit", Values({{"f:D.unit", "0.000"}})},
      {"cfgAnalogOutput", "analogOutputCfg",
       selector("variable", "4", "0") + unit + Number("f:D.zero", "1"), L"f:D.variable",
       Values({{"f:D.variable", "0.000"}})},
  };
  for (const auto& c : cases) {
    Open(Cfg(c.element, c.parts));
    EXPECT_EQ(Result(), "") << c.parts;
    Pick(c.watched, 1);
    EXPECT_EQ(Result(), Tag(c.result, "<id>f:D.x</id>" + c.values));
  }
}

TEST_F(DescribedDialog, ChecksPartsAgainstEachOther) {
  Open(Cfg(
      "cfgAnalogInput",
      Control("edit", "f:D.variable", "<value>Tank</value>") + Number("f:D.zero", "2500") +
          Number("f:D.fullScale", "2000") +
          Control("comboBox", "f:D.decimalPoint", Option("2", "<data><factor>100</factor></data>")),
      Text("Input")));
  ExpectRefusal(L"Input\n\nEl fondo de escala es inferior al valor cero");
  Type(L"f:D.fullScale", L"25");
  EXPECT_EQ(Result(),
            Tag("analogInputCfg", "<id>f:D.x</id>" + Values({{"f:D.variable", "Tank"},
                                                             {"f:D.decimalPoint", "2.000"},
                                                             {"f:D.zero", "2500.000"},
                                                             {"f:D.fullScale", "2500.000"}})));

  Open(Cfg("cfgTransformationRelation",
           Number("f:D.primaryVoltage", "1") + Number("f:D.primaryCurrent", "100") +
               Number("f:D.secondaryVoltage", "44"),
           "<firstFormuleMaxValue>45000</firstFormuleMaxValue>"
           "<secondFormuleMaxValue>600</secondFormuleMaxValue>"));
  Type(L"f:D.primaryVoltage", L"451");
  ExpectRefusal(
      L"Error en la relación de transformación\n\nEl producto entre el primario de tensión y el "
      L"primario de corriente\nha de ser inferior a 45,000.000");
  Type(L"f:D.primaryVoltage", L"450");
  ExpectRefusal(L"Error en la relación de transformación\n\nLa operación");
  Type(L"f:D.secondaryVoltage", L"75");
  EXPECT_TRUE(Result().starts_with("<transformationRelationCfg>"));

  const std::string secret = "<password>T</password>";
  Open(Cfg("cfgPassword", Control("check", "f:D.check") + Control("edit", "f:D.pwd1", secret) +
                              Control("edit", "f:D.pwd2", secret)));
  EXPECT_FALSE(Find(L"f:D.pwd1").IsWindowEnabled());
  Click(L"f:D.check");
  Type(L"f:D.pwd1", L"12");
  ExpectRefusal(L"ERROR TMP1 != TMP2");
  Type(L"f:D.pwd2", L"12");
  EXPECT_EQ(
      Result(),
      "<passwordCfg><id>f:D.x</id><enabled>T</enabled><value>MQAyAAAAAAA=</value></passwordCfg>");
  Click(L"f:D.check");
  EXPECT_EQ(Result(), "");
}

TEST_F(DescribedDialog, JudgesTheLimitsOfAVariable) {
  using enum QDCtrlCfgVarLimit::Limit;
  const struct {
    const char* type;
    QDCtrlCfgVarLimit::Limit limit;
    const wchar_t *typed, *message;
  } cases[] = {
      {"6", kNominal, L"251", L"V\n\nEl valor nominal ha de ser inferior o igual a 250.000"},
      {"6", kMinWarning, L"-1",
       L"V\n\nEl valor pre-alarma mínimo ha de ser superior o igual a 0.000"},
      {"14", kMaxDanger, L"101",
       L"V\n\nEl valor alarma máximo ha de ser inferior o igual a 100.000"},
      {"6", kMaxWarning, L"0.96", L"V\n\nEl valor de alarma máximo ha de ser superior o igual al"},
      {"38", kNominal, L"0.5", L"V\n\nEl valor nominal del factor de potencia"},
      {"38", kMinDanger, L"1.5", L"V\n\nAlarma Mínimo -> Los márgenes"},
      {"38", kMaxWarning, L"-0.95", L"V\n\nMáximo -> El valor de PreAlarma"},
      {"38", kMaxWarning, L"0.5", L"V\n\nLos valores mínimos han de ser inferiores"},
      {"2", kMaxDanger, L"2", nullptr},
  };
  for (const auto& c : cases) {
    Open(Control("cfgVarLimit", "h:D.V",
                 Text("V") + Tag("type", c.type) +
                     "<nominal><value>1</value><maxValue>0</maxValue><minValue>250</minValue>"
                     "</nominal><minDanger>0.8</minDanger><minWarning>0.7</minWarning>"
                     "<maxWarning>0.9</maxWarning><maxDanger>0.95</maxDanger>"));
    EXPECT_EQ(Result(), "");
    ui::User(*static_cast<QDCtrlCfgVarLimit&>(Find(L"h:D.V")).Edit(c.limit)).Type(kInner, c.typed);
    if (c.message) ExpectRefusal(c.message);
  }
  EXPECT_EQ(Result(), Values({{"h@nominal:D.V", "1.000"},
                              {"h@maxWarning:D.V", "0.900"},
                              {"h@maxDanger:D.V", "2.000"}}));
}

}  // namespace
