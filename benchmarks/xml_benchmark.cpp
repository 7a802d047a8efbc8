// Parses and writes an element-only document of 5 MB, with our document and with pugixml in turn,
// and prints how long ours takes in terms of pugixml's.
#include <cstdio>
#include <pugixml.hpp>
#include <string>
#include <vector>

#include "measure.h"
#include "tools/xml/xml_document.h"

namespace {

constexpr size_t kBytes = 5 * 1000 * 1000;

// Devices as a configuration holds them.
std::string MakeDocument() {
  std::string text =
      "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?><main><CommSystem>";
  for (int i = 0; text.size() < kBytes; ++i) {
    const std::string n = std::to_string(i);
    text += "<ChildDevice><Id>B2A4C6E8-0000-4000-8000-" + n + "</Id><Name>Line " + n +
            "</Name><Description>Hall &amp; yard, n\xC3\xBAmero " + n +
            "</Description><Driver>Arvel</Driver><StNum>" + std::to_string(i % 247 + 1) +
            "</StNum><Port>3</Port><Unit><Name>V</Name><Factor>-3</Factor><Decimals>1</Decimals>"
            "</Unit><Enabled>T</Enabled><Comment></Comment></ChildDevice>";
  }
  return text + "</CommSystem></main>";
}

struct StringWriter : pugi::xml_writer {
  std::string out;
  void write(const void* data, size_t size) override {
    out.append(static_cast<const char*>(data), size);
  }
};

// Milliseconds of many runs.
struct Times {
  std::vector<double> parse, write;
};

size_t RunOurs(const std::string& text, Times& times) {
  XmlDocument document;
  QDString out;
  times.parse.push_back(Milliseconds([&] {
    if (!document.Parse(text.c_str())) std::abort();
  }));
  times.write.push_back(Milliseconds([&] { document.CreateXmlCode(out); }));
  return out.GetLength();
}

size_t RunPugixml(const std::string& text, Times& times) {
  pugi::xml_document document;
  StringWriter writer;
  times.parse.push_back(Milliseconds([&] {
    if (!document.load_buffer(text.data(), text.size())) std::abort();
  }));
  times.write.push_back(Milliseconds([&] { document.save(writer, "", pugi::format_raw); }));
  return writer.out.size();
}

void Compare(const char* what, double ours, double theirs) {
  std::printf("%s  %6.2f ms  %6.2f ms   %.2f (at most 1.5)\n", what, ours, theirs, ours / theirs);
}

}  // namespace

int main() {
  const std::string text = MakeDocument();
  Times ours, theirs;
  size_t our_bytes = 0, their_bytes = 0;
  for (int i = 0; i < 51; ++i) {
    our_bytes = RunOurs(text, ours);
    their_bytes = RunPugixml(text, theirs);
  }
  std::printf("%zu bytes read, %zu written by us, %zu by pugixml\n", text.size(), our_bytes,
              their_bytes);
  std::printf("          ours     pugixml  ratio\n");
  const double parse = Median(ours.parse), write = Median(ours.write);
  const double their_parse = Median(theirs.parse), their_write = Median(theirs.write);
  Compare("parse", parse, their_parse);
  Compare("write", write, their_write);
  Compare("both ", parse + write, their_parse + their_write);
}
