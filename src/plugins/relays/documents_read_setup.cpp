// The forms that show a channel's set-up as the relay tells it now. Only thresholds and delays can
// be changed in them.
#include "driversupport/devices/protection/ostrak.h"
#include "driversupport/devices/protection/quenby.h"
#include "driversupport/devices/protection/rastel.h"
#include "plugins/relays/documents.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "xmlsupport/creator_view.h"
#include "xmlsupport/input_controls.h"

using namespace screen;

namespace relay {
namespace {

using Option = QDDriverControlComboBox::STagOption;
using Options = std::vector<Option>;
using Dependency = QDDriverControlDependency::STagDependency;

constexpr STagFont kFont{.horizontal_align = kLeft};
constexpr int kComboLine = LAYOUT_SIZE_BUTTON;

Piece Text(QDText text) { return Label(std::move(text), kFont); }
Piece Frame(QDText title, Piece layout) { return Box(std::move(title), std::move(layout), kFont); }
QDText Captioned(int caption, const QDText& value) { return TextId(caption) + L": " + value; }

// The text for a value of 0 or 1.
QDText Either(int value, int zero, int one) {
  return value == 0 ? TextId(zero) : value == 1 ? TextId(one) : L"???";
}

// Amperes of mA and seconds of ms, with the decimals that they need.
QDText Thousandths(int value, int fewest_decimals = 0) {
  const int decimals = value % 1000 == 0 ? 0 : value % 100 == 0 ? 1 : value % 10 == 0 ? 2 : 3;
  return {value / 1000.0, std::max(decimals, fewest_decimals)};
}

QDText DelayText(int delay) {
  return DelayName(delay) ? TextId(DelayName(delay)) : Thousandths(delay);
}

// Each option's value is its row.
Options RowsOf(const std::vector<int>& table, const std::function<QDText(int)>& text) {
  Options options;
  for (const int entry : table)
    options.push_back({static_cast<double>(options.size()), text(entry)});
  return options;
}

class ChannelForm : public QDXmlCreator {
 public:
  // `warning` is the second question before the form is posted.
  ChannelForm(QDDriver& driver, const QDDriverLayoutMetrics& metrics, int channel, int channels,
              int warning)
      : QDXmlCreator(driver, metrics), channel_(channel), channels_(channels), warning_(warning) {}

  bool CreateXmlCode(QDString& xml) {
    xml = "";
    if (driver_.Status() != kStatusCommunicating) return true;
    if (channel_ < 1 || channel_ > channels_) return false;
    const Piece form = CreateForm();
    if (!form) return true;
    WriteDocument(xml, "readSetup", [&](QDScreenWriter& out) {
      for (const int question : {326_text, warning_}) out.Texts(TextId(question), "requestMsg");
      dependencies_.CreateXmlDocument(out);
      WriteOutermost(out, form);
    });
    return true;
  }

 protected:
  // Asks the relay; none when it has nothing to tell.
  virtual Piece CreateForm() = 0;

  QDWString IdOf(const wchar_t* field) const {
    return QDFormat(L"%s%d:%s", kFieldPrefix.data(), channel_, FullName(field).Text());
  }

  // What the list does not hold is shown as it is.
  Piece Combo(int text, const wchar_t* field, Options options, int present) const {
    if (!std::ranges::count(options, present, &Option::value)) {
      options.push_back({present, QDFormat(L"? (%d)", present)});
    }
    for (Option& option : options) option.selected = option.value == present;
    QDDriverControlComboBox combo;
    combo.id = IdOf(field);
    combo.text = TextId(text);
    combo.font = kFont;
    combo.options = std::move(options);
    return combo;
  }

  // While one of these options of the threshold is chosen, the delay is fixed at that option.
  void FixDelay(const std::vector<int>& thresholds, const std::vector<int>& delays) {
    Dependency& dependency = dependencies_.dependencies.emplace_back();
    for (const double value : thresholds) {
      dependency.from.push_back({IdOf(kThresholdField), QDFormat(L"%.3f", value), true});
    }
    for (const double value : delays) {
      dependency.to.push_back({IdOf(kDelayField), QDFormat(L"%.3f", value), false});
    }
  }

  const int channel_;

 private:
  const int channels_, warning_;
  QDDriverControlDependency dependencies_;
};

class LoggingForm : public ChannelForm {
 public:
  LoggingForm(QDDriver& driver, const QDDriverLayoutMetrics& metrics, int channel)
      : ChannelForm(driver, metrics, channel, QDLoggingRelay::kChannels, 32207_text),
        relay_(static_cast<QDLoggingRelay&>(driver)),
        cfg_(channel) {}

 private:
  // A value below its caption. Without them it only keeps the place.
  struct Entry {
    int caption = 0;
    Piece value = {};
    int height = kLabelLine;  // of a Pelmar's value
  };
  using Column = std::vector<Entry>;

  Piece CreateForm() override {
    if (!relay_.ServiceReadChannel(cfg_) || cfg_.Type() == 0) return {};
    FixDelay({kPersonalProtection}, {QDLoggingRelay::kDelays[0]});
    const std::vector<Column> columns = Columns();
    const int count = static_cast<int>(columns.size());
    Horizontal row{kGap};
    for (int i = 0; i < count; ++i) {
      const Piece column =
          HasWorkModes(relay_) ? OstrakColumn(columns[i]) : PelmarColumn(columns[i]);
      row.Add({{100 / count + (i == 1 ? 100 % count : 0), column}, kGap});
    }
    return PaddedDown(PaddedAcross(Frame(ChannelCaption(DeviceNode(), channel_), row)));
  }

  std::vector<Column> Columns() const {
    const Entry type{32140_text, Text(Either(cfg_.Type() - 1, 32184_text, 32185_text))};
    const Entry mode{32197_text, Text(Either(cfg_.WorkMode(), 32212_text, 32213_text))};
    const Entry output{32142_text, Text(Either(cfg_.Relay(), 32131_text, 32132_text))};
    const Entry threshold = Choice(32141_text, kThresholdField, Thresholds(), cfg_.Threshold());
    const Entry delay =
        Choice(32139_text, kDelayField, Delays(DelaysOf(cfg_.WorkMode())), cfg_.Delay());
    if (cfg_.WorkMode() != 0) {
      const Options delays_off = Delays(QDLoggingRelay::kDelaysOff);
      return {{type,
               output,
               {32214_text, Text(Either(cfg_.Latch() != 0, 32215_text, 32216_text))},
               {32220_text, Text(Either(cfg_.RelayDetection() != 0, 32221_text, 32222_text))}},
              {mode, threshold, delay,
               Choice(32223_text, kDelayOffField, delays_off, cfg_.DelayOFF())}};
    }
    std::vector<Column> columns{{type, threshold, delay, output}};
    if (HasWorkModes(relay_)) columns = {{type, mode, output}, {threshold, delay, {}}};
    if (relay_.HasReconnection()) columns.push_back(Reconnection());
    return columns;
  }

  Column Reconnection() const {
    Column column{{32144_text, Text(QDFormat(L"%d", cfg_.ReconnectionNumber())), kComboLine},
                  {32143_text, Text(QDFormat(L"%d", cfg_.ReconnectionTime())), kComboLine},
                  {32145_text, Text(Either(cfg_.ReconnectionType(), 714_text, 32146_text))}};
    if (!HasWorkModes(relay_)) column.insert(column.begin(), Entry());
    return column;
  }

  Entry Choice(int caption, const wchar_t* field, Options options, int present) const {
    return {caption, Combo(caption, field, std::move(options), present), kComboLine};
  }

  static Option UserOption(int value, const QDText& number, const wchar_t* end) {
    return {value, TextId(32159_text) + L" (" + number + end};
  }

  Options Thresholds() const {
    const int times = cfg_.Type() == 1 ? 1 : 10;
    Options options;
    for (const int entry : QDLoggingRelay::kThresholds) {
      options.push_back({entry * times, Thousandths(entry * times)});
    }
    const int user = cfg_.UserCurrent();
    if (user >= options.front().value && user <= options.back().value) {
      options.push_back(UserOption(user, Thousandths(user), L" A)"));
    }
    return options;
  }

  Options Delays(std::span<const int> delays) const {
    Options options;
    for (const int delay : delays) options.push_back({delay, DelayText(delay)});
    const int user = cfg_.UserDelay();
    if (user > 0) options.push_back(UserOption(user, {user / 1000.0, -3}, L" s)"));
    return options;
  }

  Piece OstrakColumn(const Column& entries) const {
    const int gap = 100 / (static_cast<int>(entries.size()) + 1);
    Vertical column{kGap, gap};
    for (const Entry& entry : entries) {
      if (entry.value) {
        column.AddControlAndLabel(entry.value, Text(TextId(entry.caption)), LAYOUT_SIZE_TWO_LINES,
                                  2);
      } else {
        column.Add({HeightOfSize(metrics_, LAYOUT_SIZE_TWO_LINES)});
      }
      column.Add({gap});
    }
    return column.Add({kGap});
  }

  Piece PelmarColumn(const Column& entries) const {
    const int line = HeightOfSize(metrics_, kLabelLine);
    Vertical column{kGap, 20};
    for (const auto& [caption, value, height] : entries) {
      if (value) {
        column.Add(
            {{kLabelLine, Text(TextId(caption))}, LAYOUT_GAP_LABEL_EDIT, {height, value}, 20});
      } else {
        column.Add({line, LAYOUT_GAP_LABEL_EDIT, line, 20});
      }
    }
    return column.Add({kGap});
  }

  QDLoggingRelay& relay_;
  QDLoggingRelay::CChannelCfg cfg_;
};

class TableForm : public ChannelForm {
 protected:
  TableForm(QDDriver& driver, const QDDriverLayoutMetrics& metrics, int channel, int channels)
      : ChannelForm(driver, metrics, channel, channels, 32897_text) {}

  Piece ThresholdBox(Options options, int row) const {
    return RowBox(32887_text, Combo(32887_text, kThresholdField, std::move(options), row), L"A");
  }
  Piece DelayBox(Options options, int row) const {
    return RowBox(32888_text, Combo(32888_text, kDelayField, std::move(options), row), L"s");
  }

  // Number, intervals and reset time of that row. Where it means no reconnection, they say so:
  // with their captions, or alone. A row that the table lacks is not known.
  static Piece SequenceBox(int title, const QDTableRelay::Sequences& table, size_t row,
                           bool keeps_captions) {
    const bool known = row < table.size(), reconnects = !known || table[row].count > 0;
    QDWString whole = L"?- ?- ?";
    if (known) QDTableRelay::ReconnectionSequenceString(table[row], whole);
    std::wstring_view rest = whole.View();
    Vertical column{25};
    for (const int caption : {32144_text, 32959_text, 32960_text}) {
      const std::wstring_view part = rest.substr(0, rest.find(L'-'));
      rest.remove_prefix(std::min(part.size() + std::wstring_view(L"- ").size(), rest.size()));
      const QDText value = reconnects ? QDText(QDWString(part)) : TextId(358_text);
      column.Add(
          {{kLabelLine, Text(reconnects || keeps_captions ? Captioned(caption, value) : value)},
           25});
    }
    return Frame(TextId(title), PaddedAcross(column));
  }

  static QDText Polarity(int value) { return TextId(value == 0 ? 32885_text : 32886_text); }

  static std::vector<int> RowsWithin(const std::vector<int>& table, int lowest, int highest) {
    std::vector<int> rows;
    for (int i = 0; i < std::ssize(table); ++i) {
      if (table[i] >= lowest && table[i] <= highest) rows.push_back(i);
    }
    return rows;
  }

 private:
  static Piece RowBox(int title, const Piece& combo, const wchar_t* unit) {
    const Horizontal row{LAYOUT_GAP_MEDIUM, {90, combo}, kGap, {10, Text(unit)}, LAYOUT_GAP_MEDIUM};
    return Frame(TextId(title), Vertical{50, {kComboLine, row}, 50});
  }
};

class QDReadChannelSetupXmlCreatorQuenby : public TableForm {
 public:
  QDReadChannelSetupXmlCreatorQuenby(QDDriver& driver, const QDDriverLayoutMetrics& metrics,
                                     int channel)
      : TableForm(driver, metrics, channel, QDDriverDeviceQuenby::kChannels) {}

 private:
  Piece CreateForm() override {
    auto& relay = static_cast<QDDriverDeviceQuenby&>(driver_);
    QDDriverDeviceQuenby::CChannelCfg cfg(channel_);
    if (!relay.ServiceReadChannel(cfg)) return {};
    const std::vector<int> thresholds = relay.ThresholdCurrentTable();
    const std::vector<int> delays = relay.DelayTimeTable();
    FixDelay(RowsWithin(thresholds, 1, kPersonalProtection), {0});
    FixDelay(RowsWithin(thresholds, 0, 0), {0});

    const bool reconnecting = cfg.Type() == kReconnecting;
    const int share = reconnecting ? 30 : 50;
    Vertical column{kHalfGap,
                    {share, ThresholdBox(RowsOf(thresholds, ThresholdText), cfg.ThresholdIndex())},
                    kHalfGap,
                    {share, DelayBox(RowsOf(delays, LoadedDelayText), cfg.DelayIndex())},
                    kHalfGap};
    if (reconnecting) {
      const Piece sequence = SequenceBox(32288_text, relay.ReconnectionSequenceTable(),
                                         cfg.ReconnectionSequenceIndex(), true);
      column.Add({{40, sequence}, kHalfGap});
    }
    column.Add({{kLabelLine, Text(Captioned(32884_text, Polarity(cfg.Polarity())))}, kHalfGap});
    return PaddedAcross(PaddedDown(Box(ChannelCaption(DeviceNode(), channel_),
                                       Horizontal{kHalfGap, {100, column}, kHalfGap})));
  }

  static QDText ThresholdText(int milliamperes) {
    return milliamperes == 0 ? QDText(QDLoadString(32149_text)) : Thousandths(milliamperes, 1);
  }
  static QDText LoadedDelayText(int delay) {
    return DelayName(delay) ? QDText(QDLoadString(DelayName(delay))) : Thousandths(delay);
  }
};

class QDReadChannelSetupXmlCreatorRastel : public TableForm {
 public:
  QDReadChannelSetupXmlCreatorRastel(QDDriver& driver, const QDDriverLayoutMetrics& metrics,
                                     int channel)
      : TableForm(driver, metrics, channel, 1),
        relay_(static_cast<QDDriverDeviceRastel&>(driver)) {}

 private:
  Piece CreateForm() override {
    const std::vector<int> thresholds = relay_.ThresholdCurrentTable();
    if (thresholds.empty() || !relay_.ServiceReadChannel(cfg_)) return {};
    const std::vector<int> protecting = RowsWithin(thresholds, 1, kPersonalProtection);
    if (!protecting.empty()) FixDelay(protecting, {0});
    const auto amperes = [](int milliamperes) { return Thousandths(milliamperes); };
    const Piece threshold = ThresholdBox(RowsOf(thresholds, amperes), cfg_.FiredCurrent());
    const Piece delay = DelayBox(RowsOf(relay_.DelayTimeTable(), DelayText), cfg_.FiredDelay());
    if (cfg_.HasReconnection()) {
      const Horizontal choices{{50, threshold}, kGap, {50, delay}};
      return PaddedAcross(Vertical{kGap, {20, choices}, kGap, {80, ReconnectionBox()}, kGap});
    }
    Vertical left{kGap};
    for (const Piece& box :
         {FactBox(32129_text, QDFormat(L"%d Hz", int{cfg_.WorkHz()})),
          FactBox(32884_text, Polarity(cfg_.InductivePolarity())), threshold, delay}) {
      left.Add({{25, box}, kGap});
    }
    return Horizontal{kGap, {50, left}, kGap, {50, PaddedDown(PreAlarmBox())}, kGap};
  }

  static Piece FactBox(int title, const QDText& fact) {
    return Frame(TextId(title), Vertical{50, {kLabelLine, Label(fact)}, 50});
  }

  QDText PreAlarmLevel() const {
    const int row = cfg_.PreAlarmThreshold();
    if (row == kPreAlarmOfMain) return TextId(32991_text);
    if (row == 0 || row > kPreAlarmOfMain) return TextId(32149_text);
    return QDFormat(L"%d %%", kPreAlarmLevels[row]);
  }

  QDText PreAlarmDelay() const {
    const int i = cfg_.PreAlarmDelay() - kFirstPreAlarmDelay;
    if (i < 0 || i >= std::ssize(kPreAlarmDelays)) return L"? s";
    return QDText(kPreAlarmDelays[i] / 1000.0, -3) + L" s";
  }

  Piece PreAlarmBox() const {
    const QDText mode = TextId(cfg_.PreAlarmWorkMode() != 0 ? 32892_text : 714_text);
    const Vertical column{
        kGap,     {25, Text(Captioned(32133_text, PreAlarmLevel()))},
        kHalfGap, {25, Text(Captioned(32891_text, Polarity(cfg_.PreAlarmPolarity())))},
        kHalfGap, {25, Text(Captioned(32890_text, PreAlarmDelay()))},
        kHalfGap, {25, Text(Captioned(32197_text, mode))},
        kGap};
    return Frame(TextId(32190_text), PaddedAcross(column));
  }

  Piece ReconnectionBox() const {
    const QDText mode = TextId(cfg_.ReconnectionWorkMode() != 0 ? 714_text : 32958_text);
    const QDText latch = TextId(cfg_.ReconnectionLatchPolarity() == 0 ? 32131_text : 32132_text);
    const Piece leakage = SequenceBox(32940_text, relay_.ReconnectionDifferentialSequenceTable(),
                                      cfg_.ReconnectionDifferentialTime(), false);
    const Piece breaker = SequenceBox(32941_text, relay_.ReconnectionShortCircuitSequenceTable(),
                                      cfg_.ReconnectionShortCircuitTime(), false);
    const Vertical column{kGap, {kLabelLine, Text(Captioned(32197_text, mode))},
                          kGap, {kLabelLine, Text(Captioned(32957_text, latch))},
                          kGap, {50, leakage},
                          kGap, {50, breaker},
                          kGap};
    return Frame(TextId(32953_text), PaddedAcross(column));
  }

  QDDriverDeviceRastel& relay_;
  QDDriverDeviceRastel::CDeviceCfg cfg_;
};

template <typename Form>
bool ReadSetup(QDDriver& driver, const Parameters& parameters, QDString& xml, const void* metrics) {
  const std::vector<int> asked = ChannelsAsked(parameters);
  return !asked.empty() &&
         Form(driver, *static_cast<const QDDriverLayoutMetrics*>(metrics), asked.front())
             .CreateXmlCode(xml);
}

}  // namespace

bool ReadLoggingSetup(QDDriver* driver, Parameters& parameters, QDString& xml, void* metrics) {
  return ReadSetup<LoggingForm>(*driver, parameters, xml, metrics);
}

bool ReadQuenbySetup(QDDriver* driver, Parameters& parameters, QDString& xml, void* metrics) {
  return ReadSetup<QDReadChannelSetupXmlCreatorQuenby>(*driver, parameters, xml, metrics);
}

bool ReadRastelSetup(QDDriver* driver, Parameters& parameters, QDString& xml, void* metrics) {
  return ReadSetup<QDReadChannelSetupXmlCreatorRastel>(*driver, parameters, xml, metrics);
}

}  // namespace relay
