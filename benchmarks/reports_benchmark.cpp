// The state of a report of 200 formulas over 10 devices and a month, beside loading that month
// once; and repainting a page of 500 elements while one is dragged, beside plain QPainter.
#include <QtGui/QPainter>
#include <QtWidgets/QWidget>
#include <cstdio>

#include "core/main_cfg.h"
#include "driversupport/devices/arvel/arvel.h"
#include "measure.h"
#include "platform/system/storage/files.h"
#include "platform/ui/application.h"
#include "platform/ui/frame.h"
#include "remote/http_request.h"
#include "remote/http_response.h"
#include "reports/report_server.h"
#include "reports/text_elements.h"
#include "reports/ui/canvas.h"
#include "support/meridane_setup.h"
#include "testing/month_file.h"
#include "testing/temporary_folder.h"
#include "tools/format.h"

namespace {

constexpr int kDevices = 10, kFormulas = 200, kElements = 500, kRounds = 41;
constexpr struct {
  const wchar_t* name;
  uint16_t code;
} kVariables[] = {{L"VI1", 4},  {L"VI2", 5},   {L"VI3", 6},   {L"AI1", 8},   {L"AI2", 9},
                  {L"AI3", 10}, {L"API1", 12}, {L"API2", 14}, {L"API3", 16}, {L"AE", 2072}};
const QDDateTime kBegin(2023, 5, 1, 0, 0, 0, 0, 0), kEnd(2023, 6, 1, 0, 0, 0, 0, 0);

template <typename Ours, typename Peer>
void Compare(const char* what, Ours ours, const char* peer_name, Peer peer, double goal) {
  std::vector<double> our_times, peer_times;
  for (int round = 0; round < kRounds; ++round) {
    our_times.push_back(Milliseconds(ours));
    peer_times.push_back(Milliseconds(peer));
  }
  std::printf("%s %.2f ms, %s %.2f ms: %.2f times (at most %g)\n", what, Median(our_times),
              peer_name, Median(peer_times), Median(our_times) / Median(peer_times), goal);
}

QDWString Variable(int i) {
  return QDFormat(L"D%d.%s", i % kDevices, kVariables[i / kDevices % std::size(kVariables)].name);
}

void StartWithAMonth(QDDriverDeviceArvel& device, int number) {
  XmlDocument cfg;
  cfg.Parse(Format("<D><Id>%d</Id><Name>D%d</Name><SavePeriod>900</SavePeriod>"
                   "<STDPath>C:\\data%d\\</STDPath></D>",
                   number + 1, number, number)
                .c_str());
  std::vector<uint16_t> codes;
  for (const auto& variable : kVariables) codes.push_back(variable.code);
  const auto value = [&](const QDDateTime& time, size_t place) -> uint32_t {
    return place + 1 == codes.size() ? time.Seconds() - kBegin.Seconds() : 2200 + std::rand() % 200;
  };
  if (!device.LoadCfg(*cfg.Root()) || !device.Start() ||
      !WriteMonthFile(device, 2023, 5, codes, value)) {
    std::abort();
  }
}

void MeasureState() {
  QDDriverDeviceArvel devices[kDevices];
  for (int i = 0; i < kDevices; ++i) StartWithAMonth(devices[i], i);
  std::string report = "<reportLayout><page>";
  for (int i = 0; i < kFormulas; ++i) {
    AppendFormat(report, "<formule><value>[%s]*0.18+%d</value></formule>",
                 WideToUtf8(Variable(i).View()), i);
  }
  SHPathPrepareForWriteW(QDMeridaneSetup::Get().CfgPath());
  ReplaceFile(DocumentPath(L"1", L"Month", L".XRPT"), report + "</page></reportLayout>");
  QDReportServer server;
  server.Start();
  const auto state = [&] {
    QDHttpResponseText response;
    server.ProcessHttpServiceReportsReportState(L"Month", {}, kBegin, kEnd, {}, response);
    if (response.text.Find("<textValue>") < 0 || response.text.Find('#') >= 0) std::abort();
  };
  const auto load = [] {
    QDLoggerInfo info;
    for (int i = 0; i < kDevices * std::ssize(kVariables); ++i) info.AddVariable(Variable(i));
    QDLoggerData data;
    data.Setup(info);
    data.SelectData(kBegin, kEnd);
  };
  Compare("state of 200 formulas", state, "loading the month", load, 1.3);
}

class NoFrame final : public CanvasFrame {
  HWND FrameWindow() const override { return {}; }
  void EditorBarCaption(int, QDWString&) const override {}
  bool IsEditorBarVisible(int) const override { return false; }
  void ToggleEditorBar(int) override {}
};

// The same boxes and texts.
class PlainPage : public QWidget {
 public:
  explicit PlainPage(const QDEditTemplateWnd& canvas) : view_(canvas.View()) {
    for (const auto& element : canvas.Page().elements) {
      texts_.emplace_back(Place(element->box),
                          QString::fromWCharArray(static_cast<QDCardLabel&>(*element).text));
    }
    resize(canvas.GetClientRect().Width(), canvas.GetClientRect().Height());
  }

 private:
  QRect Place(const PageBox& box) const {
    const RECT place = view_.ToPixels(box);
    return {place.left, place.top, place.Width(), place.Height()};
  }
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    QFont font("Arial");
    font.setPixelSize(qRound(10 * view_.zoom * 96 / 72));
    painter.setFont(font);
    painter.fillRect(rect(), Qt::gray);
    painter.fillRect(Place({0, 0, 210, 297}), Qt::white);
    for (const auto& [place, text] : texts_) {
      painter.setPen(Qt::black);
      painter.drawText(place, Qt::AlignCenter | Qt::TextSingleLine, text);
      painter.setPen(Qt::lightGray);
      painter.drawRect(place);
    }
  }

  const PageView view_;
  std::vector<std::pair<QRect, QString>> texts_;
};

void MeasureDrag() {
  std::string text = "<page>";
  for (int i = 0; i < kElements; ++i) {
    const int row = i / 10;
    AppendFormat(text,
                 "<label><x>%d</x><y>%f</y><width>20</width><height>5</height>"
                 "<text><textStr>Meter %d</textStr></text></label>",
                 5 + i % 10 * 20, 5 + row * 5.7, i);
  }
  XmlDocument page;
  page.Parse((text + "</page>").c_str());
  CFrameWnd window;
  window.Create(L"", {0, 0, 900, 1100});
  NoFrame frame;
  QDEditTemplateWnd canvas(ReportEditorKind(), frame);
  canvas.SetTemplate(*page.Root());
  canvas.Create(window);
  window.SetView(&canvas);
  window.ShowWindow();
  ui::PumpMessages();
  PlainPage plain(canvas);
  plain.show();
  ui::PumpMessages();

  POINT mouse = canvas.View().ToPixels(15, 7);
  canvas.OnLButtonDown(mouse, MK_LBUTTON);
  const auto drag = [&] {
    mouse = {mouse.x + 5, mouse.y + 5};
    canvas.OnMouseMove(mouse, MK_LBUTTON);
    canvas.UpdateWindow();
  };
  Compare(
      "a step of a drag among 500", drag, "plain QPainter", [&] { plain.repaint(); }, 2);
  if (canvas.Page().elements.front()->box.x < 20) std::abort();
}

}  // namespace

int main(int argc, char** argv) {
  const TemporaryFolder folder;
  setenv("MERIDANE_ROOT", folder.Path().c_str(), 1);
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const ui::Application application(argc, argv);
  QDMeridaneSetup setup;
  setup.SetCfgPath(L"C:\\Cfg\\");
  QDMainCfg configuration;
  configuration.Create(L"main");
  configuration.Publish();
  MeasureState();
  MeasureDrag();
}
