#include "tablesupport/table_creator.h"

#include "documentsupport/history_testing.h"
#include "tablesupport/closures_table.h"

namespace {

class Tables : public StoredHistory {
 protected:
  XmlDocument Table(std::initializer_list<const wchar_t*> codes) const {
    QDXmlCreatorTable creator;
    return Ask(creator, codes);
  }
  // What the rows show.
  static std::string Shown(const XmlDocument& table) {
    return Lines(table, L"row", {L"imageId", L"value", L"date", L"textStr", L"textId"});
  }
  static std::string Button(const XmlDocument& table, int text, const wchar_t* tag = L"params") {
    for (const XmlNode* button : table.Node(L"toolbar")->Childs()) {
      if (ReadInt(button->Value(L"text/textId").Mid(4)) == text) return Lines(button, tag);
    }
    return "none";
  }
};

}  // namespace

TEST_F(Tables, AreOfTheKindOfTheFirstVariableAndLeaveOthersOut) {
  const struct {
    const wchar_t* code;
    const char* frame;
  } cases[] = {{L"V1", "TSTD"},    {L"ARMV1", "TARM"}, {L"FOV1", "TFO"},
               {L"FOXV1", "TXFO"}, {L"BOTH", "TVEVQ"}, {L"DEVQ1", "TDEVQ"},
               {L"TMOV", "TMOVF"}, {L"KVT", "TKVTF"},  {L"HXEVQ", "THXEVQF"}};
  for (const auto& c : cases) {
    const XmlDocument table = Table({L"Missing", c.code, L"V1", L"ARMX", c.code});
    EXPECT_EQ(
        WideToUtf8(table.Value(L"type").View()) + WideToUtf8(table.Value(L"graphAllowed").View()),
        c.frame);
    EXPECT_EQ(Lines(table.Node(L"toolbar/button?type=BGOTO?"), L"params", {L"var", L"device"}),
              WideToUtf8(c.code) + "\n");
  }
}

TEST_F(Tables, ShowValuesInTheUsersUnitAndAddThemUpBeforeRounding) {
  for (int i = 0; i < 4; ++i) device_.Store(L"AE", At(3, 2, 0, 15 * i), 30);
  device_.Store(L"V1", At(3, 2), 230.26);
  period_ = 1800;
  group_by_ = "DAY";
  const XmlDocument table = Table({L"AE", L"V1"});
  EXPECT_EQ(Lines(table, L"header"),
            "DATE|34|IDS_00922|T|T\n"
            "AE|33|A&B <1>|.|AE| (|0.1|1|1| |MWh|)|F|T\n"
            "V1|33|A&B <1>|.|V1| (|V|)|F|T\n");
  EXPECT_EQ(Lines(table, L"row"),
            "02032009000000|-5|AE|0.1|1|1|0.1|V1|230.3|1|1|230.3|"
            "DATE|02032009000000|HH:mm:ss|289267200000\n"
            "02032009003000|-5|AE|0.1|1|1|0.1|DATE|02032009003000|HH:mm:ss|289269000000\n");
  parts_ = kPartInfo | kPartToolbar;
  EXPECT_EQ(Lines(Table({L"AE"}), L"row"), "");
}

TEST_F(Tables, ChooseLongerRowsForLongerPeriods) {
  for (const int minute : {0, 15, 30, 60}) device_.Store(L"V1", At(3, 1, 0, minute), 1);
  period_ = RowPeriod::kAutomatic;
  const struct {
    QDDateTime end;
    int rows;
  } cases[] = {{At(3, 2, 23), 4},
               {At(3, 3), 3},
               {At(3, 11, 23), 3},
               {At(3, 12), 2},
               {At(4, 1, 23), 2},
               {At(4, 2), 1},
               {{2130, 1, 1, 0, 0, 0, 0, 0}, 1},
               {At(2, 1), 0}};
  for (const auto& c : cases) {
    end_ = c.end;
    EXPECT_EQ(std::ranges::count(Lines(Table({L"V1"}), L"row"), '\n'), c.rows) << DateText(c.end);
  }
}

TEST_F(Tables, OfferTheGroupingsAndRowsThatFit) {
  begin_ = At(3, 4);
  end_ = At(3, 5);
  group_by_ = "DAY";
  XmlDocument table = Table({L"V1"});
  EXPECT_EQ(Button(table, 234), "03032009000000|04032009000000|0|DAY|V1\n");
  EXPECT_EQ(Button(table, 413), "04032009000000|05032009000000|0|USER|V1\n");
  EXPECT_EQ(Button(table, 232, L"option"),
            "RADIO|F|IDS_00753|-1\nRADIO|T|IDS_00757|15|900\nRADIO|F|IDS_00757|20|1200\n"
            "RADIO|F|IDS_00757|30|1800\nRADIO|F|IDS_00762|3600\n");
  period_ = 86400;
  table = Table({L"V1"});
  EXPECT_EQ(Button(table, 233),
            "86400|V1\n02032009000000|09032009000000|WEEK\n01032009000000|01042009000000|MONTH\n"
            "01012009000000|01042009000000|3MONTH\n01012009000000|01012010000000|YEAR\n");
}

TEST_F(Tables, LeadBackIntoTheFutureOnlyInSomeKinds) {
  begin_ = QDDateTime(2130, 1, 2, 0, 0, 0, 0, 0);
  end_ = QDDateTime(2130, 1, 3, 0, 0, 0, 0, 0);
  group_by_ = "USER";
  std::string enabled;
  for (const wchar_t* code : {L"V1", L"KVT", L"HXEVQ", L"DEVQ1", L"TMOV"}) {
    enabled += Button(Table({code}), 234, L"enabled");
  }
  EXPECT_EQ(enabled, "F\nF\nT\nT\nT\n");
}

TEST_F(Tables, ListQualityEvents) {
  QDValueComplexEVQ sag = Event(71.26, 1500);
  sag.SetEndForced(true);
  sag.SetAverageValue(80);
  sag.SetPreviousValue(99);
  device_.Store(L"HEVQ1", At(3, 2, 0, 0, 250), sag);
  QDValueComplexXEVQ swell;
  swell.SetEventType(7);
  swell.SetBeginPhase(1);
  swell.SetEndPhase(3);
  device_.Store(L"HXEVQ", At(3, 3), swell);
  device_.Store(L"HXEVQ", At(3, 4), 5);
  group_by_ = "DAY";
  const XmlDocument events = Table({L"HEVQ1"}), extended = Table({L"HXEVQ"});
  EXPECT_EQ(Shown(events),
            "EVENT_SAG|71.3| (|>|1'' 500 ms| - Vm |80| - Va |99|)|02032009000000250\n");
  EXPECT_EQ(Shown(extended), "EVENT_OVERVOLTAGE| (L1 - L3)|03032009000000\n04032009000000\n");
  EXPECT_EQ(Lines(extended, L"row", {L"pattern"}), "HH:mm:ss.SSS\nHH:mm:ss\n");
}

TEST_F(Tables, CountQualityEventsByTheirDuration) {
  device_.Store(L"DEVQ1", At(3, 2), Event(80, 40));
  device_.Store(L"DEVQ2", At(3, 3), Event(60, 20.6));
  device_.Store(L"DEVQ2", At(3, 4), Event(50, 40));
  device_.Store(L"DEVQ1", At(3, 5), Event(70, 40));
  const XmlDocument table = Table({L"DEVQ2", L"DEVQ1"});
  EXPECT_EQ(Shown(table),
            "20 ms| (|1|)|1| (|60|V|)\n40 ms| (|3|)|2| (|70| - |80|%|)|1| (|50|V|)\n");
  EXPECT_EQ(Lines(table, L"row", {L"id", L"orderWeight"}),
            "20|DURATION|20.6|DEVQ2|1060\n40|DURATION|40|DEVQ1|2070|DEVQ2|1050\n");
}

TEST_F(Tables, DescribeAQualityEventAndListItsHalfCycles) {
  QDValueComplexEVQ first = Event(70, 20), second = Event(60, 0);
  first.AddSemicycleVoltage(At(3, 2, 0, 0, 10), 161);
  first.AddSemicycleVoltage({}, 1);
  second.AddSemicycleVoltage(At(3, 2), 230);
  second.AddSemicycleVoltage(At(3, 2, 0, 0, 10), 138);
  device_.Store(L"VEVQ1", At(3, 2), first);
  device_.Store(L"VEVQ2", At(3, 2), second);
  const XmlDocument table = Table({L"VEVQ1", L"VEVQ2"});
  EXPECT_EQ(
      Lines(table, L"title", {L"textStr", L"textId", L"date", L"value"}),
      "<HTML><P align='CENTER'>|02032009000000|"
      "<BR>|A&amp;B &lt;1&gt;|.|VEVQ1|: |IDS_33026| (|20 ms|)|, |70| % Vn (Vm |0| % Vn, Va |0|"
      " % Vn)|<BR>|A&amp;B &lt;1&gt;|.|VEVQ2|: |IDS_33026|, |60| % Vn (Vm |0| % Vn, Va |0|"
      " % Vn)|</P></HTML>\n");
  EXPECT_EQ(Shown(table), "02032009000000000|230\n02032009000000010|161|138\n");
}

TEST_F(Tables, ShowTheHarmonicsNearestToADateAndStepFromRecordToRecord) {
  QDValueComplexARM spectrum;
  for (const int order : {0, 1, 3, 4}) spectrum.AddValue(order == 1 ? -1 : order * 1.11, order);
  for (const QDDateTime& time : {At(1, 5), At(3, 20), At(4, 2)}) {
    device_.Store(L"ARMVN", time, spectrum);
  }
  const XmlDocument table = Table({L"ARMVN", L"ARMV1"});
  EXPECT_EQ(Lines(table, L"title", {L"date"}), "20032009000000\n");
  EXPECT_EQ(Lines(table, L"header", {L"textId", L"textStr"}),
            "IDS_33073\nA&B <1>|.|IDS_33928| (|V|)\nA&B <1>|.|IDS_00808| L1| (|V|)\n");
  EXPECT_EQ(Lines(table, L"row"),
            "HARMONIC_1|-5|HARMONIC|IDS_33073| 1|0\n"
            "HARMONIC_3|-5|HARMONIC|IDS_33073| 3|2|ARMVN|3.3|1|1|3.3\n");
  EXPECT_EQ(Lines(table, L"params"),
            "05012009000000|20032009000000|ARMVN|ARMV1\n02042009000000|20032009000000|ARMVN|ARMV1\n"
            "20032009000000|ARMVN|ARMV1\n");

  begin_ = QDDateTime(2015, 1, 1, 0, 0, 0, 0, 0);
  const XmlDocument empty = Table({L"ARMVN"});
  EXPECT_EQ(Lines(empty, L"title") + Lines(empty, L"row") + Lines(empty, L"params"),
            "01012015000000|ARMVN\n");
}

TEST_F(Tables, MergeTheSamplesOfWaveforms) {
  QDValueComplexFO voltage, current;
  voltage.AddValue(325, 0.125);
  current.AddValue(-2, -1.2345);
  current.AddValue(3, 0.125);
  device_.Store(L"FOV1", At(3, 2), voltage);
  device_.Store(L"FOAN", At(3, 2), current);
  const XmlDocument table = Table({L"FOV1", L"FOAN"});
  // The user wants FOV1 in kV, but samples are never converted.
  EXPECT_EQ(Lines(table, L"header", {L"textId", L"textStr"}),
            "ms\nA&B <1>|.|IDS_33075| L1| (|V|)\nA&B <1>|.|IDS_33077| (|A|)\n");
  EXPECT_EQ(Lines(table, L"row", {L"id", L"value"}),
            "TIME_-1234|TIME|-1.234|FOAN|-2\nTIME_125|TIME|0.125|FOV1|325|FOAN|3\n");

  QDValueComplexXFO dated;
  dated.AddValue(1, At(3, 2));
  dated.AddValue(2, {2009, 3, 2, 0, 0, 0, 4, 5});
  for (const wchar_t* code : {L"FOXV1", L"FOXA1"}) device_.Store(code, At(3, 2), dated);
  EXPECT_EQ(Shown(Table({L"FOXV1", L"FOXA1"})),
            "02032009000000000000|1|1\n02032009000000004005|2|2\n");
}

TEST_F(Tables, FilterClosuresByContractAndTariff) {
  QDValueComplexKVT closures;
  closures.Closures.resize(3);
  closures.Closures[0] = {1, 0, 10, 11, 12, 13, 14, 15, 16, 17, {}, At(3, 9), At(3, 31)};
  closures.Closures[1].Contract = closures.Closures[2].Contract = 2;
  closures.Closures[2].Tariff = 9;
  device_.Store(L"KVT", At(3, 2), closures);
  const auto filtered = [this](const char* contract, const char* tariff) {
    QDXmlCreatorTableEVE creator;
    creator.AddVariable(L"A&B <1>.KVT");
    dynamic_cast<QDXmlTableKVT&>(*creator.XmlTable()).SetContractTariff(contract, tariff);
    return Ask(creator, {});
  };
  EXPECT_EQ(Shown(filtered("CONTRACT1", "ALL")),
            "02032009000000|31032009000000|1|0|11|13|15|10|12|14|16|09032009000000|17\n");
  EXPECT_EQ(Shown(filtered("CONTRACT2", "TARIFFTOTAL")), "02032009000000|2|0|0|0|0|0|0|0|0|0\n");
  const XmlDocument table = filtered("&", "TARIFF9");
  EXPECT_EQ(Shown(table), "02032009000000|2|9|0|0|0|0|0|0|0|0\n");
  EXPECT_EQ(Button(table, 235), "01042009000000|01052009000000|&|TARIFF9|KVT|MONTH\n");
  EXPECT_EQ(Button(table, 34307),
            "01032009000000|01042009000000|KVT|MONTH\nALL|TARIFF9\nCONTRACT1|TARIFF9\n"
            "CONTRACT2|TARIFF9\nCONTRACT3|TARIFF9\n");
  EXPECT_TRUE(Button(table, 34308, L"option")
                  .ends_with("RADIO|T|IDS_32056|9|&|TARIFF9\nRADIO|F|IDS_00209|&|TARIFFTOTAL\n"));
}

TEST_F(Tables, TellWhyAMovementHasNoDuration) {
  const QDDateTime early = At(3, 2, 10), late = At(3, 2, 11, 2), none;
  const struct {
    QDDateTime begin;
    uint32_t begin_flags;
    QDDateTime end;
    uint32_t end_flags;
    const char* row;
  } cases[] = {
      {early, 2, late, 1, "1h 2m 0s|3720"},
      {early, 2, none, 0, "IMAGE_WARNING|IDS_33997|-33997"},
      {early, 2, none, 2, "IMAGE_WARNING|IDS_33999|-33999"},
      {early, 2, late, 0, "IMAGE_ERROR|IDS_33995|-33995"},
      {early, 2, late, 2, "IDS_00190|-190"},
      {early, 0, late, 1, "IMAGE_ERROR|IDS_33995|-33995"},
      {none, 0, late, 1, "IMAGE_WARNING|IDS_33996|-33996"},
      {none, 0, late, 0, "IMAGE_WARNING|IMAGE_ERROR|0"},
      {late, 2, early, 1, "IDS_33998|-33998"},
  };
  for (const auto& c : cases) {
    QDValueComplexInterval movement;
    movement.SetBegin(c.begin, c.begin_flags);
    movement.SetEnd(c.end, c.end_flags);
    begin_ += QDDateTimeSpan(1, 0, 0, 0, 0, 0);
    device_.Store(L"TMOV", begin_, movement);
    const XmlDocument table = Table({L"TMOV"});
    const XmlNode* duration = table.Node(L"row/column?id=DURATION?");
    std::string row =
        Lines(table, L"row", {L"imageId"}) +
        Lines(duration, L"column",
              {Lines(duration, L"textId").empty() ? L"textStr" : L"textId", L"orderWeight"});
    if (row.starts_with('\n')) row.erase(0, 1);
    std::ranges::replace(row, '\n', '|');
    EXPECT_EQ(row, c.row + std::string("|"));
  }
  const XmlDocument table = Table({L"TMOV"});
  EXPECT_EQ(Lines(table, L"title", {L"textStr"}),
            "<HTML><P align='CENTER'>|A&amp;B &lt;1&gt;|<BR>|</P></HTML>\n");
  EXPECT_EQ(Button(table, 235, L"device"), "TMOV\n");
}
