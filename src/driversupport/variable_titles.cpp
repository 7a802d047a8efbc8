#include "driversupport/variable_titles.h"

#include "support/text_block.h"
#include "tools/format.h"

void JoinVarTitle(QDString& out, std::span<const char* const> texts) {
  QDString title(kGrowBy255);
  QDString piece;
  for (const char* text : texts) {
    if (!text) break;
    title += JoinXMLText(piece, text, false);
  }
  out = title;
}

void JoinVarParamTitle(QDString& out, const char* text, int parameter) {
  QDString piece;
  JoinXMLText(piece, text, false);
  out = QDFormat("<textParams>%s<paramInteger>%d</paramInteger></textParams>", piece, parameter);
}

QDString LiteralTitle(const wchar_t* text) {
  QDString escaped;
  Text2Xml(escaped, WideToUtf8(text).c_str());
  return QDFormat("<textStr>%s</textStr>", escaped);
}

void WidenText(QDWString& out, const char* text) { out.AssignWidened(text); }
