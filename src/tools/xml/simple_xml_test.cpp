#include "tools/xml/simple_xml.h"

#include <gtest/gtest.h>

namespace {

TEST(QDSimpleXml, BuildsElementsInTheOneThatIsOpen) {
  QDSimpleXml xml;
  QDString code("old");
  xml.CreateXmlCode(code);
  EXPECT_EQ(code, "");
  xml.Close(L"nothing");
  xml.Open(L"forgotten");
  xml.Close(L"forgotten");

  xml.Open(L"A");
  xml.Add(L"B", -5);
  xml.Open(L"C");
  xml.Add(L"D", L"\u00E9<");
  xml.Add(L"E", QDString("e"));
  xml.Close(L"any");
  const uint8_t bytes[] = {0x0A, 0xFF};
  xml.Add(L"F", bytes, 2);
  xml.Add(L"G", QDDateTime(2009, 3, 7, 4, 5, 6, 7, 890));
  xml.Add(L"H", GUID{0xABC, 1, 2, {3, 4, 5, 6, 7, 8, 9, 10}});
  xml.CreateXmlCode(code);
  EXPECT_EQ(code,
            "<A><B>-5</B><C><D>\xC3\xA9&lt;</D><E>e</E></C><F>0AFF</F><G>20090307040506007</G>"
            "<H>00000ABC-0001-0002-0304-05060708090A</H></A>");
}

}  // namespace
