#include "ctrlsupport/containers.h"
#include "fuzz/fuzz.h"
#include "platform/ui/dialog.h"
#include "platform/ui/testing/script.h"
#include "tools/format.h"
#include "tools/texts/locale_information.h"
#include "tools/xml/xml_nodes.h"

namespace {

// A bitmap of one pixel.
constexpr char kPicture[] =
    "<image64>Qk06AAAAAAAAADYAAAAoAAAAAQAAAAEAAAABABgAAAAAAAQAAAAAAAAAAAAAAAAAAAAAAAAA/wD/AA=="
    "</image64>";
constexpr char kText[] =
    "<text><textStr>T</textStr></text><font><size>80</size><style>BOLD</style></font>";

std::string Control(const char* tag, const char* id, const std::string& more = "") {
  return Format("<%s><size>20</size><id>%s</id>%s</%s>", tag, id, more, tag);
}
std::string Number(const char* id) {
  return Control("edit", id, "<type>NUMERIC</type><value>12.5</value><decimals>1</decimals>");
}
std::string Choice(const char* tag, const char* id) {
  return Control(tag, id,
                 Format("<option>%s<value>1</value><data><factor>100</factor></data></option>"
                        "<option><value>0</value><selected>T</selected></option>",
                        kText));
}
std::string Around(const char* tag, const std::string& controls) {
  return Control(tag, "f:D.x", Control("vertical", "", controls));
}
std::string Document(const std::string& controls) {
  return Format("<s><image><imageId>i</imageId>%s</image><horizontal>%s</horizontal></s>", kPicture,
                controls);
}

}  // namespace

// Whatever another installation describes is built and placed, and gives a result that is XML.
TEST(Fuzz, DescribedDialog) {
  SetupLocalize();
  const std::string check =
      Control("check", "M.V", "<state>CHECKED</state><variable><id>M.W</id></variable>");
  const std::string all = Control(
      "multiCheck", "",
      Format("<check>M.V</check><checked><image><imageId>i</imageId></image></checked>%s", kText));
  const std::string sheet = Format("<sheet>%s<image>%s</image><vertical>%s</vertical></sheet>",
                                   kText, kPicture, check + all);
  const std::vector<std::string> samples = {
      Document(Control("tab", "", "<defaultSheet>1</defaultSheet>" + sheet + sheet)),
      Document(Around("box", check + "<gap><size>-16777216</size></gap>" +
                                 Control("label", "", kText) + Choice("radioButton", "r"))),
      Document(Around("cfgAlarm", Choice("comboBox", "f:D.variable") + Number("f:D.maximum"))),
      Document(
          Around("cfgAnalogInput", Choice("comboBox", "f:D.decimalPoint") + Number("f:D.zero"))),
      Document(Around("cfgAnalogOutput", Choice("comboBox", "f:D.variable") + Number("f:D.zero"))),
      Document(Around("cfgQuorvInput", Choice("comboBox", "f:D.type") + Number("f:D.factor"))),
      Document(Around("cfgMaximeter",
                      Choice("comboBox", "f:D.unit") + Control("resetMaximeter", "f:D.reset"))),
      Document(Around("cfgTransformationRelation", Number("f:D.primaryVoltage"))),
      Document(Around("cfgPassword", Control("check", "f:D.check") +
                                         Control("edit", "f:D.pwd1",
                                                 "<password>T</password><value>MQA=</value>"))),
      Document(
          Control("cfgVarLimit", "h:D.V",
                  "<type>6</type><nominal><value>1</value></nominal><maxDanger>2</maxDanger>")),
  };
  ThrowAt(
      [](std::string_view bytes) {
        XmlDocument document, result;
        if (!document.Parse(std::string(bytes).c_str())) return;
        const XmlNode* element = LayoutElement(*document.Root());
        if (!element) return;
        CDialog dialog({{300, 300}, ui::kSizingFrame});
        ASSERT_TRUE(dialog.Create(nullptr));
        QDCtrlGenericSupport support;
        for (const XmlNode* image : ChildrenAt(document.Root(), L"", L"image")) {
          support.AddImage(*image);
        }
        QDCtrlLayout layout;
        layout.Create(dialog, support, *element, nullptr);
        const SIZE needed = layout.NeededSize();
        EXPECT_TRUE(needed.cx >= 0 && needed.cy >= 0);
        layout.MoveWindow({0, 0, needed.cx, needed.cy});
        result.Create(L"result");
        layout.CreateXml(*result.Root());
        QDString text;
        result.CreateXmlCode(text, true);
        EXPECT_TRUE(document.Parse(text));
      },
      samples);
}
