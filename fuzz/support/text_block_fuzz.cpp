#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "support/text_block.h"

TEST(Fuzz, TextBlock) {
  ThrowAt(
      [](std::string_view bytes) {
        QDWString text;
        ParseXMLText(QDString(std::string(bytes).c_str()), text);
        QDString block;
        JoinXMLText(block, QDString(std::string(bytes).c_str()), true);
      },
      {"<textParams><textStr>%.2f %s %d %%</textStr><paramDouble>3.1</paramDouble>"
       "<paramStr>A</paramStr><paramInteger>7</paramInteger></textParams>",
       "<textDate><date>05032010143000</date><pattern>EEEE dd-MMM-yy 'de' HH:mm:ss</pattern>"
       "</textDate><textId>IDS_00436</textId>",
       "<textValue><value>1234.5</value><integers>9</integers><decimals>2</decimals>"
       "<thousandSeparator>T</thousandSeparator><leftPadding>1</leftPadding></textValue>"});
}
