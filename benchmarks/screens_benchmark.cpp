// Builds the screens of an analyser with 31 harmonics and limits on everything, and prints how long
// that takes in terms of pugixml, which only parses and writes the finished document.
#include <cstdio>
#include <pugixml.hpp>
#include <string>

#include "core/driver_services.h"
#include "core/main_cfg.h"
#include "driversupport/devices/analysers/eskel.h"
#include "measure.h"
#include "support/meridane_setup.h"
#include "usrsupport/documents/plugin_documents.h"

namespace {

struct StringWriter : pugi::xml_writer {
  std::string out;
  void write(const void* data, size_t size) override {
    out.append(static_cast<const char*>(data), size);
  }
};

void SetLimits(QDMainCfg& configuration) {
  std::vector<std::string> keys = {"VPN", "VPP", "HZ", "A",  "AN", "DA", "DV",
                                   "MD",  "PF",  "AP", "IP", "CP", "VA", "COS"};
  for (int order = 1; order <= 15; ++order) keys.push_back(Format("ARM%dA", order));
  std::string text = "<main><ViewSetups><ViewSetup><DriverId>1</DriverId>";
  for (const std::string& key : keys) {
    text += "<Check><Var>" + key + "</Var><Nominal>1</Nominal><MaxW>0.9</MaxW><MaxD>1</MaxD>" +
            "<MinW>0.7</MinW><MinD>0.8</MinD></Check>";
  }
  if (!configuration.Parse((text + "</ViewSetup></ViewSetups></main>").c_str())) std::abort();
  configuration.Publish();
}

void Compare(QDDriver& analyser, QDWString form) {
  QDDriverLayoutMetrics metrics;
  metrics.SetupMetrics(96, 96, 13);
  std::vector<double> ours, theirs;
  QDString xml;
  for (int i = 0; i < 201; ++i) {
    ours.push_back(Milliseconds([&] {
      if (!QDDriverServices::ProcessHttpDeviceVarsViewer(&analyser, xml, form, &metrics))
        std::abort();
    }));
    theirs.push_back(Milliseconds([&] {
      pugi::xml_document document;
      StringWriter writer;
      if (!document.load_buffer(xml.Text(), xml.GetLength())) std::abort();
      document.save(writer, "", pugi::format_raw);
    }));
  }
  std::printf("%-7ls %7d  %5.2f ms  %5.2f ms  %5.2f\n", form.Text(), xml.GetLength(), Median(ours),
              Median(theirs), Median(ours) / Median(theirs));
}

}  // namespace

int main() {
  // Freed memory stays with the process: asking the system for it anew would cost both sides more
  // than their work, and pugixml most.
  mallopt(M_TRIM_THRESHOLD, 1 << 30);
  mallopt(M_MMAP_THRESHOLD, 1 << 24);

  const QDMeridaneSetup setup;
  QDMainCfg configuration;
  SetLimits(configuration);
  QDDriverServices::Add(QDDriverDeviceEskel::GetThisClass(), nullptr, nullptr, nullptr);
  PluginDocuments::Register(QDDriverDeviceEskel::GetThisClass());
  QDDriverDeviceEskel analyser;
  analyser.SetId(L"1");
  analyser.SetName(L"Main switchboard");
  analyser.SetStatus(kStatusCommunicating);
  std::printf("form      bytes      ours   pugixml  ratio (goal: 3 at most)\n");
  Compare(analyser, L"TEXT");
  Compare(analyser, L"ANALOG");
}
