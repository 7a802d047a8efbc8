#include "tools/xml/xml_document.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <functional>

#include "platform/system/storage/files.h"
#include "testing/processes.h"
#include "testing/temporary_folder.h"
#include "tools/xml/xml_elements.h"

namespace {

using Node = XmlDocument::XmlNode;

std::string Code(const XmlDocument& document) {
  QDString out;
  document.CreateXmlCode(out, false);
  return out.Text();
}

// The document again as text; "refused" when it is none.
std::string Parsed(const std::string& text) {
  XmlDocument document;
  return document.Parse(text.c_str()) ? Code(document) : "refused";
}

std::string Nested(int levels) {
  std::string text;
  for (int i = 0; i < levels; ++i) text += "<a>";
  for (int i = 0; i < levels; ++i) text += "</a>";
  return text;
}

TEST(XmlDocument, ReadsElementsAndWritesThemCompact) {
  struct {
    std::string text, result;
  } cases[] = {
      {"<a><b>1</b><c></c></a>", "<a><b>1</b><c></c></a>"},
      {"<?xml version=\"1.0\"?><a/>", "<a></a>"},
      {"<a>\n  <b>1</b>\n</a>ignored", "<a><b>1</b>\n  \n</a>"},
      {"<a>&lt;&amp;lt;&Xmp;&</a>", "<a>&lt;&amp;lt;&amp;Xmp;&amp;</a>"},
      {"<a>&a<b/>mp;x</a>", "<a><b></b>&amp;x</a>"},
      {"<a>'\"></a>", "<a>&apos;&quot;&gt;</a>"},
      {"<a>\xC3\xA9\xF0\x9F\x98\x80</a>", "<a>\xC3\xA9\xF0\x9F\x98\x80</a>"},
      {"<\xC3\xA9 x><b y/></\xC3\xA9 x>", "<\xC3\xA9 x><b y></b y></\xC3\xA9 x>"},
      {"<a&amp;b></a&amp;b>", "<a&amp;b></a&amp;b>"},
      // What is no character is left out; so is a zero in disguise, which would end the text.
      {"<a>x\xC3</a>", "<a>x</a>"},
      {"<a>\xED\xA0\xBD\xED\xB8\x80</a>", "<a>\xF0\x9F\x98\x80</a>"},
      {"<a>x\xC0\x80y</a>", "<a>xy</a>"},
      {"<a\xFF></a\xFF>", "<a></a>"},
      {Nested(500), Nested(500)},

      {Nested(501), "refused"},
      {"", "refused"},
      {"x<a/>", "refused"},
      {" <a/>", "refused"},
      {"\xEF\xBB\xBF<a/>", "refused"},
      {"<?xml?>\n<a/>", "refused"},
      {"<?xml <a/>", "refused"},
      {"<a", "refused"},
      {"<a>", "refused"},
      {"<a><b></a>", "refused"},
      {"<a></b>", "refused"},
      {"<a></a", "refused"},
      {"<a x=\"1\"></a>", "refused"},
      {"<a><!-- b --></a>", "refused"},
      {"<a><x//></a>", "refused"},
      {"<a><x/\xFF></x/\xFF></a>", "refused"},
      {"<a><\xFF/x></\xFF/x></a>", "refused"},
      {"</a/>", "refused"},
  };
  for (const auto& c : cases) EXPECT_EQ(Parsed(c.text), c.result) << c.text;
}

TEST(XmlDocument, FindsNodesByPath) {
  XmlDocument document;
  ASSERT_TRUE(
      document.Parse("<r><A><B>1</B></A><A><B>2</B></A><A><B>2</B><C>x</C></A>"
                     "<D><E><F>\xC3\xA9</F></E>5</D></r>"));
  struct {
    const wchar_t *path, *value;
  } cases[] = {
      {L"", L""},
      {L"A/B", L"1"},
      {L"//A//B/", L"1"},
      {L"A?C?/C", L"x"},
      {L"A?B=2?/B", L"2"},
      {L"A?B=2?/C", L"none"},  // only the first match is followed
      {L"A?B=1", L"none"},     // not closed
      {L"A?B=1?B", L"none"},
      {L"A?B=3?", L"none"},
      {L"D?E/F=\u00E9?", L"5"},
      {L"a", L"none"},
      {L"A/B/C", L"none"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(document.Value(c.path, L"none"), c.value) << WideToUtf8(c.path);
  }
  EXPECT_EQ(document.Root()->Node(L"/"), document.Root());
  EXPECT_EQ(document.Root()->NodeV(L"A?B=%d?/%s", 1, L"B"), document.Node(L"A/B"));
  EXPECT_EQ(document.Root()->NodeV(L"A?B=%s?", L"1?/B?="), nullptr);
  EXPECT_EQ(XmlDocument().Value(L"A", L"none"), L"none");
}

TEST(XmlDocument, SetsTheTextAtAPathAndMakesWhatIsMissing) {
  XmlDocument document;
  document.Create(L"main");
  Node& root = *document.Root();
  root.SetValue(L"Information/Version", L"2.7.2a");
  root.SetValue(L"Information/Name", "\xC3\xA9<");
  root.SetValue(L"X", 5);
  root.SetValue(L"X", -6);
  root.SetValue(L"Y", 0.5);
  root.SetValue(L"Z", 0xFFFFFFFFu);
  root.SetValue(L"Unit?Name=V?/Factor", 3);
  root.SetValue(L"Unit?Name=A?/Factor", 6);
  root.SetValue(L"Unit?Name=V?/Factor", 4);
  EXPECT_EQ(Code(document),
            "<main><Information><Version>2.7.2a</Version><Name>\xC3\xA9&lt;</Name></Information>"
            "<X>-6</X><Y>0.500000</Y><Z>4294967295</Z>"
            "<Unit><Name>V</Name><Factor>4</Factor></Unit>"
            "<Unit><Name>A</Name><Factor>6</Factor></Unit></main>");
  EXPECT_EQ(document.Value(L"Information/Name"), L"\u00E9<");
}

// The texts of the children, forwards and backwards.
std::wstring Order(const Node& node) {
  std::wstring order;
  for (const Node* child : node.Childs()) order += child->Value();
  order += L'|';
  for (auto at = node.ReverseChildsBegin(); at != node.ReverseChildsEnd(); ++at) {
    order += (*at)->Value();
  }
  return order;
}

TEST(XmlDocument, KeepsTheOrderOfChildrenWhileTheyComeAndGo) {
  struct {
    const char* what;
    std::function<bool(Node&)> erase;
    bool done;
    const wchar_t* left;
  } cases[] = {
      {"the second A", [](Node& r) { return r.EraseTag(L"A", 1); }, true, L"124+|+421"},
      {"a fourth A", [](Node& r) { return r.EraseTag(L"A", 3); }, false, L"1234+|+4321"},
      {"every A", [](Node& r) { return r.EraseTag(L"A"); }, true, L"2+|+2"},
      {"what isn't there", [](Node& r) { return r.EraseTag(L"X"); }, true, L"1234+|+4321"},
      {"the first node", [](Node& r) { return r.Erase(L"A"); }, true, L"234+|+432"},
      {"the last node", [](Node& r) { return r.EraseV(L"%s?C=%d?", L"A", 5); }, true, L"123+|+321"},
      {"a node below", [](Node& r) { return r.Erase(L"A?C?/C"); }, true, L"1234+|+4321"},
      {"itself", [](Node& r) { return r.Erase(L""); }, false, L"1234+|+4321"},
      {"all", [](Node& r) { return r.Reset(), true; }, true, L"+|+"},
      {"another's node",
       [](Node& r) { return r.RemoveChild(r.Node(L"A?C?/C")), r.Node(L"A?C?") != nullptr; }, true,
       L"1234+|+4321"},
  };
  for (const auto& c : cases) {
    XmlDocument document;
    ASSERT_TRUE(document.Parse("<r><A>1</A><B>2</B><A>3</A><A>4<C>5</C></A></r>"));
    EXPECT_EQ(c.erase(*document.Root()), c.done) << c.what;
    document.Root()->NewChild(L"A")->SetValue(L"+");
    EXPECT_EQ(Order(*document.Root()), c.left) << c.what;
  }
}

TEST(XmlDocument, CopiesWholeTrees) {
  XmlDocument first;
  ASSERT_TRUE(first.Parse("<r><A>1<B>2</B></A><A>3</A></r>"));
  first.SetFileName(L"C:\\a.xcfg");

  XmlDocument part(*first.Node(L"A"));
  EXPECT_EQ(part.FileName(), L"C:\\a.xcfg");
  XmlDocument copy(first);
  *copy.Root() = *copy.Node(L"A");  // its own child
  EXPECT_EQ(Code(copy), Code(part));
  *copy.Node(L"B") = *copy.Root();  // its own parent
  *copy.Root() = *copy.Root();
  EXPECT_EQ(Code(copy), "<A><A><B>2</B>1</A>1</A>");

  auto made = std::make_unique<Node>(&copy, L"CD", 1);
  made->NewChild(L"E")->SetValue(L"5");
  EXPECT_EQ(copy.Root()->AddChild(std::move(made))->Value(L"E"), L"5");

  copy = XmlDocument();
  EXPECT_FALSE(copy.IsOK());
  copy = first;
  first.Create(first.Node(L"A/B")->Tag());
  EXPECT_EQ(Code(first), "<B></B>");
  EXPECT_EQ(Code(copy), "<r><A><B>2</B>1</A><A>3</A></r>");
}

TEST(XmlDocument, TakesTextsOfAnyLength) {
  XmlDocument document;
  document.Create(L"r");
  std::string code = "<r>";
  for (int length = 0; length < 2000; length = length * 2 + 1) {
    for (const char letter : {'x', '"'}) {
      const std::string text(length, letter);
      document.Root()->NewChild(L"t")->SetValue(L"", text.c_str());
      code += "<t>";
      for (int i = 0; i < length; ++i) code += letter == 'x' ? "x" : "&quot;";
      code += "</t>";
    }
  }
  code += "</r>";
  EXPECT_EQ(Code(document), code);
  EXPECT_EQ(Parsed(code), code);
}

TEST(XmlText, ReplacesCharactersByEntitiesAndBack) {
  QDString code, text;
  Text2Xml(code, "<\"a\" & 'b'>");
  EXPECT_EQ(code, "&lt;&quot;a&quot; &amp; &apos;b&apos;&gt;");
  Xml2Text(text, code);
  EXPECT_EQ(text, "<\"a\" & 'b'>");
  QDWString wide;
  Xml2Text(wide, L"&amp;lt; &LT; \u013C &");
  EXPECT_EQ(wide, L"&lt; &LT; \u013C &");
  Text2Xml(wide, wide);
  EXPECT_EQ(wide, L"&amp;lt; &amp;LT; \u013C &amp;");
}

TEST(XmlText, LeavesOutWhatNoDocumentCanHold) {
  struct {
    const char* text;
    const char* code;
  } cases[] = {
      {"\x01<\x1F\t\r\n\x7F", " &lt; \t\r\n\x7F"},
      {"\xEF\xBF\xBE\xEF\xBF\xBFx\xEF\xBF\xBD", "  x\xEF\xBF\xBD"},
      {"\xEF\xBF", "\xEF\xBF"},
  };
  for (const auto& c : cases) {
    QDString code;
    Text2Xml(code, c.text);
    EXPECT_EQ(code, c.code);
    std::string answer = "\x01";
    AppendEscaped(answer, c.text);
    EXPECT_EQ(answer, std::string("\x01") + c.code);
  }
  XmlDocument document;
  document.Create(L"t");
  document.Root()->SetValue(L"",
                            "a\vb\xEF\xBF");  // a line break of a word processor, half a letter
  EXPECT_EQ(Code(document), "<t>a b</t>");
}

class XmlFile : public testing::Test {
 protected:
  const TemporaryFolder folder_;
  const std::wstring path_ = StoredPath(folder_.Path() + "/new/Cfg/a.xcfg");
};

TEST_F(XmlFile, SavesAndLoadsTheSameTree) {
  XmlDocument document;
  EXPECT_FALSE(document.SaveAs(path_.c_str())) << "there is no root";
  document.Create(L"main");
  document.Root()->SetValue(L"Version", L"2.7.2a");
  document.SetDirty(true);
  ASSERT_TRUE(document.Save());
  EXPECT_FALSE(document.Dirty());

  std::string bytes;
  ASSERT_TRUE(ReadFileBytes(path_.c_str(), bytes));
  EXPECT_EQ(bytes,
            "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>"
            "<main><Version>2.7.2a</Version></main>");
  XmlDocument loaded;
  ASSERT_TRUE(loaded.Load(path_.c_str()));
  EXPECT_EQ(Code(loaded), Code(document));
  ASSERT_TRUE(loaded.Load(loaded.FileName()));

  EXPECT_FALSE(loaded.Load(StoredPath(folder_.Path() + "/missing").c_str()));
  EXPECT_FALSE(loaded.IsOK());
  EXPECT_TRUE(loaded.FileName().EndsWith(L"missing"));
}

TEST_F(XmlFile, KeepsTheOldFileWhenTheDiskIsFull) {
  XmlDocument document;
  document.Create(L"old");
  ASSERT_TRUE(document.SaveAs(path_.c_str()));
  document.Create(L"new");
  document.Root()->SetValue(std::wstring(5000, L'x').c_str());
  document.SetDirty(true);
  // A limit on the size of files stands for the full disk.
  const pid_t writer = StartCopy([&] {
    signal(SIGXFSZ, SIG_IGN);
    const rlimit limit = {1000, 1000};
    setrlimit(RLIMIT_FSIZE, &limit);
    return document.Save() || !document.Dirty();
  });
  EXPECT_EQ(WaitForEnd(writer), 0);
  EXPECT_TRUE(document.Load(path_.c_str()));
  EXPECT_EQ(Code(document), "<old></old>");
}

TEST_F(XmlFile, IsWholeAfterItsWriterWasKilled) {
  XmlDocument document;
  document.Create(L"0");
  ASSERT_TRUE(document.SaveAs(path_.c_str()));
  for (int i = 0; i < 20; ++i) {
    const pid_t writer = StartCopy([&] {
      for (int n = 0;; ++n) {
        document.Create(std::to_wstring(n).c_str());
        document.Root()->SetValue(std::wstring(100000, L'x').c_str());
        document.Save();
      }
      return 0;
    });
    // It dies at any point of its second save or a later one.
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    XmlDocument seen;
    do {
      ASSERT_TRUE(seen.Load(path_.c_str()));
    } while (seen.Root()->Value().IsEmpty() && std::chrono::steady_clock::now() < limit);
    EndProcess(writer);
    ASSERT_TRUE(seen.Load(path_.c_str()));
    EXPECT_EQ(seen.Root()->Value().GetLength(), 100000);
    ASSERT_TRUE(document.Save());
  }
}

}  // namespace
