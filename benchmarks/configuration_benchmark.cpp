// The configuration of 1,000 devices as a remote editor gets it, beside XmlDocument writing the
// same nodes as they are stored. Both go into a text; the network is the same for either.
#include <cstdio>

#include "core/main_cfg.h"
#include "measure.h"
#include "support/meridane_setup.h"
#include "web/services.h"

namespace {

constexpr int kLines = 100, kDevicesOnLine = 10, kRounds = 201;

std::string Configuration() {
  std::string text = "<main><CommSystem>";
  for (int line = 0; line < kLines; ++line) {
    AppendFormat(text,
                 "<Device><Driver>COM_MBTCP</Driver><Id>%d</Id><Name>Line %d</Name>"
                 "<Address>127.0.0.1</Address><Socket>502</Socket><ChildDevices>",
                 line, line);
    for (int station = 1; station <= kDevicesOnLine; ++station) {
      AppendFormat(text,
                   "<ChildDevice><Driver>Eskel</Driver><Id>76D6FA21-0B4F-54B2-AF84-CA8473%03d%03d"
                   "</Id><Name>Meter %d of line %d</Name><Description>Hall &amp; yard</Description>"
                   "<StNum>%d</StNum><SavePeriod>900</SavePeriod><STDPath></STDPath></ChildDevice>",
                   line, station, station, line, station);
    }
    text += "</ChildDevices></Device>";
  }
  return text += "</CommSystem></main>";
}

}  // namespace

int main() {
  QDMeridaneSetup setup;
  QDMainCfg configuration;
  QDSecurityManager security;
  if (!configuration.Parse(Configuration().c_str())) return 1;
  configuration.Publish();

  QDHttpRequest request;
  std::vector<double> served, written;
  for (int round = 0; round < kRounds; ++round) {
    served.push_back(Milliseconds([&] {
      QDHttpResponseText response;
      WebCall call{request, response, "commsystem/get.xml"};
      ServeConfiguration(call);
      if (!response.text.View().ends_with("</systemConfiguration>")) std::abort();
    }));
    written.push_back(Milliseconds([&] {
      QDString text;
      configuration.CreateXmlCode(text);
    }));
  }
  std::printf("%d devices served in %.3f ms, written in %.3f ms: %.2f times (at most 2)\n",
              kLines * kDevicesOnLine, Median(served), Median(written),
              Median(served) / Median(written));
}
