#include "tools/old_configuration.h"

#include <gtest/gtest.h>

#include "testing/temporary_root.h"

namespace {

constexpr wchar_t kPath[] = L"C:\\plant\\cfg\\Default.cfg";

class OldConfiguration : public testing::Test {
 protected:
  // The groups and options below the root in one line: "A(x=1 B())".
  std::string Load(const std::string& text) {
    root_.Write(kPath, "ASCII\r\n" + text);
    loaded_ = file_.Load(kPath);
    return Describe(file_.Root());
  }
  static std::string Describe(const QDCfgFile::QDGroup& group) {
    std::string text;
    for (const auto& option : group.Options()) {
      text += WideToUtf8(option.name.View()) + "=" + WideToUtf8(option.value.View()) + " ";
    }
    for (const auto& inner : group.Groups()) {
      text += WideToUtf8(inner.Name().View()) + "(" + Describe(inner) + ") ";
    }
    return text;
  }

  const TemporaryRoot root_;
  QDCfgFile file_;
  bool loaded_ = false;
};

}  // namespace

TEST_F(OldConfiguration, ReadsGroupsAndQuotedOptions) {
  EXPECT_EQ(Load("Lines { Line { Na me = \"\xC9 \\\"1\\\"\\x\\\\\" } }\r\nEmpty{}"),
            "Lines(Line(Name=\xC3\x89 \"1\"\\ ) ) Empty() ");
  EXPECT_TRUE(loaded_);
  EXPECT_EQ(Load("A{ x=\"one\r\n line\\n\" =\"no name\" }"), "A(x=one line\n ) ");
  EXPECT_EQ(Load(""), "");
  EXPECT_TRUE(loaded_);
}

TEST_F(OldConfiguration, LeavesOutWhatIsDamaged) {
  const struct {
    const char* what;
    std::string text;
    const char* groups;
    bool loaded;
  } cases[] = {
      {"cut short", "A{x=\"1\"} B{y=\"2\"", "A(x=1 ) ", true},
      {"an open value", "A{} B{ C{} y=\"2 }", "A() ", true},
      {"a group without a name", "A{ {x=\"1\"} } B{}", "B() ", true},
      {"an error outside the groups", "A{} {", "A() ", false},
      {"groups without end",
       [] {
         std::string text;
         for (int i = 0; i < 100000; ++i) text += "a{";
         return text;
       }(),
       "", true},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Load(c.text), c.groups) << c.what;
    EXPECT_EQ(loaded_, c.loaded) << c.what;
  }
  root_.Write(kPath, "ASCII\nA{}");
  EXPECT_FALSE(file_.Load(kPath));
  EXPECT_FALSE(file_.Load(L"C:\\none.cfg"));
}

TEST_F(OldConfiguration, FindsGroupsByPathAndOption) {
  Load("L{N=\"1\" D{v=\"a\"}} L{N=\"a/b\" D{v=\"b\"}}");
  const auto value = [&](const wchar_t* path) -> std::string {
    const auto* group = file_.Root().Group(path);
    return group ? WideToUtf8(group->OptionValue(L"v", L"").View()) : "none";
  };
  EXPECT_EQ(value(L"L/D"), "a");
  EXPECT_EQ(value(L"L:N='a/b'/D"), "b");
  EXPECT_NE(file_.Root().Group(L"L:N='%s'", L"1"), nullptr);
  for (const wchar_t* path :
       {L"D", L"L/X", L"L:N='2'/D", L"L:N=1/D", L"L:N='1'x/D", L"L:N='1", L""}) {
    EXPECT_EQ(value(path), "none") << path;
  }
}

TEST_F(OldConfiguration, BecomesADocumentWithTheOptionsFirst) {
  root_.Write(kPath, "ASCII\r\nA{ B{ y=\"2\" } x=\"<1>\" }");
  XmlDocument document;
  EXPECT_FALSE(QDCfgFile2XmlDocument(L"C:\\none.cfg", L"C:\\new.xcfg", document));
  ASSERT_TRUE(QDCfgFile2XmlDocument(kPath, L"C:\\new.xcfg", document));
  QDString xml;
  document.CreateXmlCode(xml, false);
  EXPECT_STREQ(xml, "<main><A><x>&lt;1&gt;</x><B><y>2</y></B></A></main>");
  EXPECT_STREQ(document.FileName(), L"C:\\new.xcfg");
}

TEST_F(OldConfiguration, TurnsExpressionTreesIntoConditions) {
  const auto equals = [](const char* name) {
    return std::string("<E><Type>E</Type><Expressions><x><type>VARIABLE</type><variable>") + name +
           "</variable></x><x><Type>VALUE</Type><Value>1</Value></x></Expressions></E>";
  };
  const struct {
    std::string xml;
    const wchar_t* condition;
  } cases[] = {
      {"<a><type>AND</type><expressions>" + equals("a") + equals("b") + "</expressions></a>",
       L"([a]==1)&&([b]==1)"},
      {"<a><type>GTE</type></a>", L""},
      {"<a><type>NEW</type><expressions>" + equals("a") + "</expressions></a>", L""},
  };
  for (const auto& c : cases) {
    XmlDocument document;
    ASSERT_TRUE(document.Parse(c.xml.c_str()));
    QDWString condition = L"old";
    Expression2Condition(condition, *document.Root());
    EXPECT_STREQ(condition, c.condition);
  }
}
