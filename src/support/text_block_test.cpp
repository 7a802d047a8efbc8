#include "support/text_block.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tools/texts/locale_information.h"

namespace {

class TextBlock : public testing::Test {
 protected:
  TextBlock() : before_(localeInformationWide) {
    localeInformationWide.thousandSeparator = L",";
    localeInformationWide.decimalSeparator = L".";
    localeInformationWide.monthNames[2] = L"marzo";
    localeInformationWide.dayNames[5] = L"viernes";
  }
  ~TextBlock() override { localeInformationWide = before_; }

 private:
  QDLocaleInformation<QDWString> before_;
};

TEST_F(TextBlock, IsRenderedForTheViewer) {
  const auto date = [](const std::string& pattern) {
    return "<textDate><date>05032010143007</date><pattern>" + pattern + "</pattern></textDate>";
  };
  const auto number = [](const std::string& value) {
    return "<textValue><value>" + value +
           "</value><decimals>2</decimals><thousandSeparator>T</thousandSeparator>"
           "<rightPadding>1</rightPadding></textValue>";
  };
  const auto params = [](const std::string& text) {
    return "<textParams>" + text + "</textParams>";
  };
  struct {
    std::string xml;
    const wchar_t* text;
  } cases[] = {
      {"Alarm \xC3\xA9", L""},  // text beside the elements says nothing
      {"a < b", L"a < b"},      // no XML
      {"<text><textStr>A</textStr><other>B</other><textStr>C</textStr></text>", L"AC"},
      {"<textId>436</textId>", L""},

      {date("dd/MM/yyyy HH:mm:s"), L"05/03/2010 14:30:7"},
      {date("EEEE d 'de' MMMM"), L"viernes 5 de marzo"},
      {date("E MMM yy '''h''' ''"), L"vie mar 2010 'h' '"},
      {"<textDate><date>5 March</date><pattern>d</pattern></textDate>", L"5 March"},

      {number("1234.5"), L"1,234.50"},
      {number(Format("%f", -std::nan(""))) + number(Format("%f", 1 / 0.0)), L"##"},

      {params("<textStr>Value %.2f kWh (%s)</textStr><paramDouble>3.14159</paramDouble>"
              "<paramStr>A1</paramStr>"),
       L"Value 3.14 kWh (A1)"},
      {params("<textStr>100%%</textStr>"), L"100%"},
      {params("<textId>%d items</textId><paramInteger>7</paramInteger>"), L"7 items"},
      // A text from elsewhere asks for what isn't there.
      {params("<textStr>%s %n %d</textStr><paramInteger>7</paramInteger>"), L"%s %n %d"},
      {params("<textStr>%s%s</textStr><paramOther>7</paramOther><paramStr>x</paramStr>"), L"%sx"},
  };
  for (const auto& c : cases) {
    QDWString text(L"old");
    EXPECT_EQ(ParseXMLText(QDString(c.xml.c_str()), text), c.text) << c.xml;
  }
}

TEST_F(TextBlock, FillsNumbersOnlySoFar) {
  QDWString text;
  ParseXMLText(QDString("<textValue><value>5</value><integers>2000000000</integers>"
                        "<leftPadding>1</leftPadding></textValue>"),
               text);
  EXPECT_EQ(text.GetLength(), 99);
}

TEST_F(TextBlock, IsMadeOfAnyText) {
  struct {
    const char *text, *block, *enveloped;
  } cases[] = {
      {"Alarm", "<textStr>Alarm</textStr>", "<text><textStr>Alarm</textStr></text>"},
      {"IDS_00436", "<textId>IDS_00436</textId>", "<text><textId>IDS_00436</textId></text>"},
      {"a<b", "<textStr>a&lt;b</textStr>", "<text><textStr>a&lt;b</textStr></text>"},
      {"<textStr>a</textStr>", "<textStr>a</textStr>", "<text><textStr>a</textStr></text>"},
      {"<text></text>", "<text></text>", "<text></text>"},
  };
  for (const auto& c : cases) {
    QDString out;
    EXPECT_EQ(JoinXMLText(out, c.text, false), c.block);
    EXPECT_EQ(JoinXMLText(out, c.text, true), c.enveloped);
  }
}

}  // namespace
