#include "driversupport/devices/common/pulse_device.h"

#include "driversupport/devices/common/pulse_factor.h"
#include "driversupport/devices/common/user_titles.h"
#include "support/value.h"
#include "tools/xml/xml_nodes.h"

namespace {

QDWString Setting(const XmlNode* node, const wchar_t* key, const wchar_t* missing = L"") {
  return node ? node->Value(key, missing) : QDWString(missing);
}

}  // namespace

QDPulseDevice::QDPulseDevice(const ModelTables& tables, Titles titles, int flow_time)
    : QDModelDevice(tables),
      titles_(titles),
      first_counter_(tables.Find(L"C1")),
      first_flow_(tables.Find(L"F1")),
      inputs_(tables.Matching(L"F#").size()) {
  for (int input = 0; input < Inputs(); ++input) {
    inputs_[input].flow_time = flow_time;
    Flow(input).Disable();
  }
}

bool QDPulseDevice::Start() {
  until_feed_ = kFeedSeconds;
  return QDModelDevice::Start();
}

double QDPulseDevice::ShownFactor(int index) const {
  const int counter = index - first_counter_, flow = index - first_flow_;
  if (counter >= 0 && counter < Inputs()) return PulseScale() * inputs_[counter].counter.factor;
  if (flow >= 0 && flow < Inputs()) return PulseScale() * inputs_[flow].flow.factor;
  return 1;
}

bool QDPulseDevice::ReadLast(unsigned index, QDValue& last, bool& is_present) {
  CSingleLock lock(&mutex_, TRUE);
  if (!QDModelDevice::ReadLast(index, last, is_present)) return false;
  last.SetNumeric(last.Numeric() * ShownFactor(static_cast<int>(index)));
  return true;
}

double QDPulseDevice::HistoryFactor(int index) {
  const ModelTables::HistoryRow& row = Tables().History(index);
  CSingleLock lock(&mutex_, TRUE);
  if (row.rate) return ShownFactor(index) * inputs_[index - first_flow_].flow_time;
  return row.counter >= 0 ? ShownFactor(row.counter) : 1;
}

QDDriver::CFlowVariable& QDPulseDevice::Flow(int input) const {
  return static_cast<CFlowVariable&>(*Variable(first_flow_ + input));
}

void QDPulseDevice::DoOneHzCall(const QDDateTime& now) {
  if (Period().TotalSeconds() > 0 && --until_feed_ <= 0) {
    until_feed_ = kFeedSeconds;
    FeedFlows(now);
  }
  QDModelDevice::DoOneHzCall(now);
}

// A count that is missing or old would show as a standstill, and the next true one as a spike.
void QDPulseDevice::FeedFlows(const QDDateTime& now) {
  if (!IsHeard()) return;
  CSingleLock lock(&mutex_, TRUE);
  for (int input = 0; input < Inputs(); ++input) {
    double count = 0;
    if (Flow(input).Enabled() && Variable(CounterIndex(input))->ReadLast(count)) {
      Flow(input).AddReading(count, now.Seconds());
    }
  }
}

void QDPulseDevice::LoseValues() {
  for (int input = 0; input < Inputs(); ++input) Flow(input).ResetValue();
  QDModelDevice::LoseValues();
}

double QDPulseDevice::CounterFactor(int input) {
  CSingleLock lock(&mutex_, TRUE);
  return ShownFactor(CounterIndex(input));
}

void QDPulseDevice::RestartFlow(int input) {
  CountersWereSet({CounterIndex(input)});
  CSingleLock lock(&mutex_, TRUE);
  Flow(input).ResetValue();
}

void QDPulseDevice::Quantity::Load(const XmlNode* node) {
  description = Setting(node, L"Description");
  unit = Setting(node, L"Unit");
  factor = ReadDouble(Setting(node, L"Factor", L"1").Text());
}

void QDPulseDevice::Quantity::Save(XmlNode& node) const {
  node.SetValue(L"Description", description);
  node.SetValue(L"Unit", unit);
  node.SetValue(L"Factor", PulseFactorText(factor));
}

void QDPulseDevice::Describe(CVariable& variable, const Quantity& quantity, int text_id,
                             int input) const {
  variable.SetTitleXml(
      ChannelTitle(quantity.description, text_id, titles_.numbered ? input + 1 : 0));
  variable.SetMeasureUnits(RegisterUnitsText(quantity.unit));
}

void QDPulseDevice::LoadCounter(int input, const XmlNode* node) {
  CSingleLock lock(&mutex_, TRUE);
  inputs_[input].counter.Load(node);
  Describe(*Variable(CounterIndex(input)), inputs_[input].counter, titles_.counter, input);
}

void QDPulseDevice::LoadFlow(int input, const XmlNode* node) {
  constexpr int kLongestWindow = 900;
  const int window = ReadInt(Setting(node, L"Window"));
  CSingleLock lock(&mutex_, TRUE);
  Input& settings = inputs_[input];
  settings.flow.Load(node);
  settings.flow_enabled = Setting(node, L"Enabled") == L"T";
  settings.flow_time = ReadInt(Setting(node, L"Time", L"60"));
  settings.flow_window = window >= 1 && window <= kLongestWindow ? window : kUsualWindow;

  const CounterRange& range = *Tables().CounterOf(CounterIndex(input));
  Flow(input).SetFlowParameters(settings.flow_time, range.top, range.wraps_above,
                                settings.flow_window);
  Describe(Flow(input), settings.flow, titles_.flow, input);
  EnableVariable(first_flow_ + input, settings.flow_enabled);
}

void QDPulseDevice::SaveCounter(int input, XmlNode& node) {
  CSingleLock lock(&mutex_, TRUE);
  inputs_[input].counter.Save(node);
}

void QDPulseDevice::SaveFlow(int input, XmlNode& node) {
  CSingleLock lock(&mutex_, TRUE);
  const Input& settings = inputs_[input];
  SetFlag(node, L"Enabled", settings.flow_enabled);
  settings.flow.Save(node);
  node.SetValue(L"Time", settings.flow_time);
  node.SetValue(L"Window", settings.flow_window);
}

bool QDPulseDevice::FlowWanted(int input) {
  CSingleLock lock(&mutex_, TRUE);
  return inputs_[input].flow_enabled;
}
