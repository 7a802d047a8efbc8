#pragma once

#include <vector>

#include "driversupport/devices/common/model_device.h"

// An instrument that counts pulses. Input n has the counter "Cn" and the flow "Fn", its rate. Both
// are held and stored in pulses; users see them, and their history, in units of their own choice.
class QDPulseDevice : public QDModelDevice {
 public:
  int Inputs() const { return static_cast<int>(inputs_.size()); }

  bool ReadLast(unsigned index, QDValue& last, bool& is_present) override;
  bool Start() override;
  // Also gives the flows a reading of their counters, every ten seconds.
  void DoOneHzCall(const QDDateTime& now) override;

 protected:
  void LoseValues() override;

  // The titles of counters and flows that nobody has described.
  struct Titles {
    int counter, flow;
    bool numbered;
  };
  // The flows begin disabled, counting in `flow_time` seconds.
  QDPulseDevice(const ModelTables& tables, Titles titles, int flow_time);

  // What a pulse is worth before the user's factor. Any thread.
  virtual double PulseScale() const { return 1; }
  double HistoryFactor(int index) override;

  // The settings of an input (from 0) and their elements "Counter" and "Flow"; null gives the
  // defaults. Any thread.
  void LoadCounter(int input, const XmlNode* node);
  void LoadFlow(int input, const XmlNode* node);
  void SaveCounter(int input, XmlNode& node);
  void SaveFlow(int input, XmlNode& node);
  bool FlowWanted(int input);

  int CounterIndex(int input) const { return first_counter_ + input; }
  // What a pulse of the counter is worth to users.
  double CounterFactor(int input);
  // The counter was set: its flow begins anew, with the next reading.
  void RestartFlow(int input);

 private:
  static constexpr int kFeedSeconds = 10, kUsualWindow = 30;

  struct Quantity {
    QDWString description;
    QDWString unit;
    double factor = 1;  // for each pulse

    void Load(const XmlNode* node);
    void Save(XmlNode& node) const;
  };
  struct Input {
    Quantity counter, flow;
    bool flow_enabled = false;
    int flow_time = 0;               // seconds in which the flow counts
    int flow_window = kUsualWindow;  // the least seconds over which it is measured
  };

  CFlowVariable& Flow(int input) const;
  void Describe(CVariable& variable, const Quantity& quantity, int text_id, int input) const;
  // Under the driver's mutex.
  double ShownFactor(int index) const;
  void FeedFlows(const QDDateTime& now);

  const Titles titles_;
  const int first_counter_, first_flow_;
  std::vector<Input> inputs_;  // guarded by the driver's mutex, but for their number
  int until_feed_ = kFeedSeconds;
};
