#pragma once

#include "platform/system/text/text.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "tools/xml/xml_document.h"

// The text of an element: a box of 30 x 10 mm at that place, and further children.
inline std::string ElementXml(const char* tag, const char* id, const std::string& children = "",
                              int x = 10, int y = 10) {
  return Format("<%s><id>%s</id><x>%d</x><y>%d</y><width>30</width><height>10</height>%s</%s>", tag,
                id, x, y, children, tag);
}

inline std::string FormulaXml(const char* id, const char* formula, const char* more = "") {
  return ElementXml("formule", id, Format("<value>%s</value>%s", formula, more));
}

inline std::string CaseXml(const char* condition, const std::string& child) {
  return Format("<control><condition>%s</condition>%s</control>", condition, child);
}

// Stores a report with the id 7, whose first page "one" holds the elements.
inline void WriteReport(const TemporaryRoot& root, const char* name, const std::string& elements,
                        const std::string& after_page = "") {
  root.Write(QDMeridaneSetup::Get().CfgFile(Utf8ToWide(Format("7.%s.XRPT", name)).c_str()),
             Format("<reportLayout><id>7</id><name>%s</name><page><id>p1</id><name>one</name>%s"
                    "</page>%s</reportLayout>",
                    name, elements, after_page));
}

// Stores the style "Title", whose id is 5: bold and red.
inline void WriteTitleStyle(const TemporaryRoot& root, int size = 24) {
  root.Write(QDMeridaneSetup::Get().CfgFile(L"5.Title.XSTY"),
             Format("<style><font><name>Absent Sans</name><style>BOLD</style><size>%d</size>"
                    "<color>0000FF</color></font></style>",
                    size));
}
