// Parses and writes an element-only document of 5 MB, with our document and with pugixml in turn,
// and prints how long ours takes in terms of pugixml's.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <pugixml.hpp>
#include <string>
#include <vector>

#include "tools/xml_document.h"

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

struct Times {
  double parse;
  double write;
};
double Milliseconds(std::chrono::steady_clock::time_point since) {
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - since)
      .count();
}

Times RunOurs(const std::string& text, size_t& written) {
  const auto begin = std::chrono::steady_clock::now();
  XmlDocument document;
  if (!document.Parse(text.c_str())) std::abort();
  const double parse = Milliseconds(begin);
  QDString out;
  document.CreateXmlCode(out);
  written = out.GetLength();
  return {parse, Milliseconds(begin) - parse};
}

Times RunPugixml(const std::string& text, size_t& written) {
  const auto begin = std::chrono::steady_clock::now();
  pugi::xml_document document;
  if (!document.load_buffer(text.data(), text.size())) std::abort();
  const double parse = Milliseconds(begin);
  StringWriter writer;
  document.save(writer, "", pugi::format_raw);
  written = writer.out.size();
  return {parse, Milliseconds(begin) - parse};
}

// The middle of many runs, free of what else the machine did.
Times Median(std::vector<Times>& runs) {
  const auto middle = [&](double Times::*part) {
    std::nth_element(runs.begin(), runs.begin() + runs.size() / 2, runs.end(),
                     [&](const Times& a, const Times& b) { return a.*part < b.*part; });
    return runs[runs.size() / 2].*part;
  };
  return {middle(&Times::parse), middle(&Times::write)};
}

}  // namespace

int main() {
  const std::string text = MakeDocument();
  std::vector<Times> ours, theirs;
  size_t our_bytes = 0, their_bytes = 0;
  for (int i = 0; i < 51; ++i) {
    ours.push_back(RunOurs(text, our_bytes));
    theirs.push_back(RunPugixml(text, their_bytes));
  }
  const Times us = Median(ours);
  const Times them = Median(theirs);
  std::printf("%zu bytes read, %zu written by us, %zu by pugixml\n", text.size(), our_bytes,
              their_bytes);
  std::printf("          ours     pugixml  ratio\n");
  std::printf("parse  %6.2f ms  %6.2f ms   %.2f\n", us.parse, them.parse, us.parse / them.parse);
  std::printf("write  %6.2f ms  %6.2f ms   %.2f\n", us.write, them.write, us.write / them.write);
  std::printf("both   %6.2f ms  %6.2f ms   %.2f\n", us.parse + us.write, them.parse + them.write,
              (us.parse + us.write) / (them.parse + them.write));
}
