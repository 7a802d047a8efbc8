#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "tools/xml/xml_document.h"

TEST(Fuzz, XmlDocument) {
  ThrowAt(
      [](std::string_view bytes) {
        XmlDocument document;
        if (!document.Parse(std::string(bytes).c_str())) {
          ASSERT_FALSE(document.IsOK());
          return;
        }
        document.Value(std::wstring(bytes.begin(), bytes.end()).c_str());
        // What was read is written so that it is read again the same.
        QDString code, again;
        document.CreateXmlCode(code);
        XmlDocument copy;
        ASSERT_TRUE(copy.Parse(code));
        copy.CreateXmlCode(again);
        ASSERT_EQ(code.View(), again.View());
      },
      {"<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?><main><a>1</a><b/></main>",
       "<r>&lt;&amp;&quot;&apos;&gt;&x;<a>\xC3\xA9\xF0\x9F\x98\x80</a>\n <a><b>2</b></a></r>",
       "<A?B=2?/C></A?B=2?/C>", "<A><B>2</B></A>"});
}
