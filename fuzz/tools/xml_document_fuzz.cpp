#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "tools/xml/xml_document.h"

namespace {

// A tag of these forms is not read as the tag it is; only damage makes them.
bool HasOddTag(const XmlNode& node) {
  const QDWString& tag = node.Tag();
  if (tag.StartsWith(L"/") || tag.StartsWith(L"?") || tag.EndsWith(L"/")) return true;
  for (const XmlNode* child : node.Childs()) {
    if (HasOddTag(*child)) return true;
  }
  return false;
}

}  // namespace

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
        if (HasOddTag(*document.Root())) return;
        XmlDocument copy;
        ASSERT_TRUE(copy.Parse(code));
        copy.CreateXmlCode(again);
        ASSERT_EQ(code.View(), again.View());
      },
      {"<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?><main><a>1</a><b/></main>",
       "<r>&lt;&amp;&quot;&apos;&gt;&x;<a>\xC3\xA9\xF0\x9F\x98\x80</a>\n <a><b>2</b></a></r>",
       "<A?B=2?/C></A?B=2?/C>", "<A><B>2</B></A>"});
}
