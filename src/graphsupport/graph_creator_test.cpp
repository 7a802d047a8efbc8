#include "graphsupport/graph_creator.h"

#include "documentsupport/history_testing.h"

namespace {

class Graphs : public StoredHistory {
 protected:
  XmlDocument Graph(std::initializer_list<const wchar_t*> codes) const {
    QDXmlCreatorGraph creator;
    return Ask(creator, codes);
  }
  static std::string Points(const XmlDocument& graph) {
    return Lines(graph, L"subset", {L"period", L"x", L"y", L"length", L"flags"});
  }
};

}  // namespace

TEST_F(Graphs, WriteAWholeDocument) {
  device_.Store(L"AE", At(3, 2), 1250);
  QDXmlCreatorGraph creator;
  QDHttpResponseText response;
  EXPECT_FALSE(creator.CreateXmlCode(QDHttpRequest(), response));
  creator.Setup(begin_, end_, 3600, kPartValues | kPartInfo, "USER", false);
  EXPECT_TRUE(creator.AddVariable(L"A&B <1>.AE"));
  EXPECT_TRUE(creator.CreateXmlCode(QDHttpRequest(), response));

  const auto font = [](const char* size, const char* style) {
    return Format(
        "<font><name>Arial</name><size>%s</size><style>%s</style><color>FFFFFF</color></font>",
        size, style);
  };
  const std::string black = "<background><type>SOLID</type><color>000000</color></background>";
  const auto scale = [&](int orientation, const char* position, int gap_x, int gap_y) {
    return Format(
        "<graphInfo><texts><draw>T</draw>%s</texts><title><orientation>%d</orientation>%s</title>"
        "<position>%s</position><drawBaseLine>T</drawBaseLine><baseLineColor>FFFFFF</baseLineColor>"
        "<drawTicks>T</drawTicks><ticksColor>FFFFFF</ticksColor><ticksLength>3</ticksLength>"
        "<gapX>%d</gapX><gapY>%d</gapY>%s</graphInfo>",
        font("70.00", "NORMAL"), orientation, font("80.00", "BOLD"), position, gap_x, gap_y, black);
  };
  EXPECT_EQ(
      response.text.View(),
      "<graph><type>GSTD</type><info>VALUES</info><info>GRAPHINFO</info><graphInfo>"
      "<static>T</static><hasZoom>T</hasZoom><hasPan>T</hasPan><hasTooltip>T</hasTooltip>"
      "<hasMagnifyingGlass>T</hasMagnifyingGlass><hasTitle>T</hasTitle></graphInfo>" +
          font("140", "BOLD") + black +
          "<zone><graphInfo><static>T</static><hasLegends>T</hasLegends></graphInfo><axis><xInfo>"
          "<type>DATE</type><title><text><textId>IDS_32430</textId></text></title>"
          "<min>28022009233000</min><max>31032009233000</max>" +
          scale(0, "BOTTOM", 4, 2) +
          "</xInfo><yInfo><type>DOUBLE</type><title><text><textStr>MWh</textStr></text></title>" +
          scale(90, "LEFT", 2, 4) +
          "</yInfo><subset><id>A&amp;B &lt;1&gt;.AE</id><graphInfo><modified>T</modified>"
          "<type>BAR</type><style>SOLID</style></graphInfo><title><text><textStr>AE</textStr></"
          "text>"
          "</title><legend><type>SUM</type><text><textStr>AE</textStr></text>" +
          font("80.00", "NORMAL") +
          "<textPosition>RIGHT</textPosition><borderX>12</borderX><borderY>3</borderY>"
          "<space>6</space><representationWidth>20</representationWidth></legend>"
          "<xDecimals>0</xDecimals><yDecimals>1</yDecimals><period>3600</period>"
          "<value><x>02032009000000</x><y>1.200000</y></value></subset></axis></zone></graph>");
}

TEST_F(Graphs, JoinOnlyWhatCanShareAScale) {
  const auto zones = [this](std::initializer_list<const wchar_t*> codes) {
    const XmlDocument graph = Graph(codes);
    return WideToUtf8(graph.Value(L"type").View()) + " " + Lines(graph, L"zone", {L"id"});
  };
  EXPECT_EQ(zones({L"V1", L"A", L"ARMV1", L"MA", L"V2", L"TMOV"}), "GSTD V1|V2|TMOV\nA\nMA\n");
  EXPECT_EQ(zones({L"ARMX", L"ARMV1", L"ARMVN", L"V1"}), "GARM ARMV1\nARMVN\n");
  EXPECT_EQ(zones({L"FOV1", L"FOAN", L"FOV2"}), "GFO FOV1|FOV2\nFOAN\n");
  EXPECT_EQ(zones({L"BOTH", L"DEVQ1", L"VEVQ1"}), "GDEVQ BOTH|DEVQ1\n");
  parts_ = kPartValues;
  EXPECT_EQ(Lines(Graph({L"A", L"MA", L"PF"}), L"yInfo", {L"type"}), "DOUBLE\nDOUBLE\nPFDOUBLE\n");
}

TEST_F(Graphs, GiveEachKindOfValueItsPoint) {
  QDValueComplex flagged;
  flagged.SetValue(2);
  flagged.SetFlags(5);
  device_.Store(L"MA", At(3, 2), 0.03);
  device_.Store(L"PF", At(3, 2), -0.8);
  device_.Store(L"V1", At(3, 3), flagged);
  device_.Store(L"V1", At(3, 4), QDValueComplexFO());
  device_.Store(L"HEVQ1", At(3, 5, 0, 0, 7), Event(70, 40));
  EXPECT_EQ(Points(Graph({L"MA", L"PF", L"V1", L"HEVQ1"})),
            "900|02032009000000|30\n900|02032009000000|1.2\n900|03032009000000|2|5\n"
            "900|05032009000000007|70|40\n");
}

TEST_F(Graphs, TakeTheChosenStepWhenNoRecordTellsOne) {
  parts_ = kPartValues;
  period_ = RowPeriod::kAutomatic;
  const XmlDocument graph = Graph({L"V1"});
  EXPECT_EQ(Lines(graph, L"xInfo", {L"min", L"max"}), "28022009233000|31032009233000\n");
  EXPECT_EQ(Points(graph), "3600\n");
}

TEST_F(Graphs, DrawWhatTheirCallerHasLoaded) {
  QDLoggerInfo info;
  info.AddVariable(L"A&B <1>.V1");
  QDLoggerData data;
  data.Setup(info);
  data.SetPeriod({0, 0, 15, 0, 0, 0});
  data.NewRecord(At(3, 2)).SetValue(0, 7);
  QDXmlCreatorGraph creator;
  creator.Setup(begin_, end_, 0, kPartValues, "", true, &data);
  for (const wchar_t* name : {L"A&B <1>.V1", L"A&B <1>.V2"}) creator.AddVariable(name);
  QDHttpResponseText response;
  creator.CreateXmlCode(QDHttpRequest(), response);
  XmlDocument graph;
  ASSERT_TRUE(graph.Parse(response.text));
  EXPECT_EQ(Points(graph), "900|02032009000000|7\n900\n");
}

TEST_F(Graphs, PlotEventsByTheirDuration) {
  device_.Store(L"DEVQ1", At(3, 2), Event(180, 40));
  device_.Store(L"DEVQ1", At(3, 3), Event(190, 20.9));
  device_.Store(L"DEVQ1", At(3, 4), Event(170, 20.9));
  const XmlDocument graph = Graph({L"DEVQ1"});
  EXPECT_EQ(Points(graph), "1|20|170|20|190|40|180\n");
  EXPECT_EQ(Lines(graph, L"subtitle"), "01032009000000| - |01042009000000\n");
  EXPECT_EQ(Lines(graph, L"button", {L"period", L"var"}), "0|DEVQ1\n0|DEVQ1\n0|DEVQ1\n0|DEVQ1\n");
}

TEST_F(Graphs, MarkWhereAnEventBeginsAndEnds) {
  QDValueComplexEVQ event = Event(70, 1020.9);
  event.AddSemicycleVoltage(At(3, 2, 0, 0, 10), 161.26);
  device_.Store(L"VEVQ2", At(3, 2), event);
  const XmlDocument graph = Graph({L"VEVQ1", L"VEVQ2"});
  EXPECT_EQ(Points(graph), "0.020\n0.020|02032009000000010|161.3\n");
  EXPECT_EQ(
      Lines(graph, L"annotation"),
      "VERTICAL|ABSOLUTE|02032009000000|1|FFFF00|DOT|3|1|6|2|RIGHT|RELATIVE|90|02032009000000\n"
      "VERTICAL|ABSOLUTE|02032009000001020|1|FFFF00|DOT|3|1|LEFT|RELATIVE|90|"
      "02032009000001020\n");
}

TEST_F(Graphs, ShowTheCaptureNearestToADate) {
  QDValueComplexFO first, second;
  for (const double time : {0.0, 0.1254, 0.5}) first.AddValue(325, time);
  second.AddValue(-1, 0.5);
  device_.Store(L"FOV1", At(3, 20), first);
  device_.Store(L"FOV2", At(3, 20), second);
  device_.Store(L"FOV1", At(4, 2), second);
  const XmlDocument graph = Graph({L"FOV1", L"FOV2"});
  EXPECT_EQ(Lines(graph, L"subtitle"), "20032009000000\n");
  EXPECT_EQ(Lines(graph, L"xInfo", {L"x"}) + Lines(graph, L"yInfo", {L"textStr"}),
            "0|0.125|0.5\nV\n");
  EXPECT_EQ(Points(graph), "0.375|0|325|0.125|325|0.5|325\n1|0.5|-1\n");
  EXPECT_EQ(Lines(graph, L"button", {L"enabled", L"begin", L"end"}),
            "F\nT|02042009000000|20032009000000\nT|20032009000000\n");
}

TEST_F(Graphs, GiveAllChannelsOfADatedCaptureOneRange) {
  QDValueComplexXFO voltage, current;
  voltage.AddValue(1, At(3, 2, 0, 0, -20));
  voltage.AddValue(2, At(3, 2, 0, 0, 5));
  voltage.SetDuration(30);
  current.AddValue(3, At(3, 2, 0, 0, 90));
  current.SetDuration(60);
  device_.Store(L"FOXV1", At(3, 2), voltage);
  device_.Store(L"FOXA1", At(3, 2), current);
  const XmlDocument graph = Graph({L"FOXV1", L"FOXA1"});
  const std::string range = "01032009235959980|02032009000000090\n";
  EXPECT_EQ(Lines(graph, L"xInfo", {L"min", L"max"}), range + range);
  EXPECT_EQ(Lines(graph.Node(L"zone"), L"annotation", {L"xLimit", L"xPosition", L"y"}),
            "02032009000000|RIGHT|90\n02032009000000030|LEFT|90\n02032009000000060|LEFT|85\n");
  EXPECT_EQ(Points(graph),
            "0.025|01032009235959980|1|02032009000000005|2\n1|02032009000000090|3\n");
}
