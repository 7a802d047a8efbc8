#pragma once

#include <map>
#include <optional>

#include "driversupport/outside/outside_device.h"
#include "platform/system/network/opc.h"

// A user's variable and the item of the OPC server that holds it.
struct OpcVariable : UserVariable {
  explicit OpcVariable(const XmlNode& node);

  bool numeric;
  QDWString group, item;
  bool scaled;  // a whole number that has its decimals in it
  bool has_sign;
  AnalogInput analog;
  int bits;  // of a counter

  std::wstring ItemId() const;
  // The variable's value when its item holds this.
  double Decode(const OpcVariant& raw) const;
  // What its item holds when the variable shows that.
  double Encode(double shown) const;
};

// The items of one OPC server that its user has chosen: read, forced and stored like the registers
// of an instrument.
class QDDriverOPCClient : public QDOutsideDevice {
  RUNTIME_CLASS_OF(QDDriverOPCClient, QDOutsideDevice)

  class CDeviceCfg : public VariablesCfg<OpcVariable> {
   public:
    const QDWString& ServerAddress() const { return address_; }

   private:
    friend QDDriverOPCClient;
    QDWString address_;
  };

  ~QDDriverOPCClient() override { Halt(); }

  const wchar_t* Class() const override;
  // Stores a record when one is due and a whole cycle was read.
  void OneHzCall(const QDDateTime& now) override;

  // A Link.
  int OpcStatus() const { return link_; }
  // False for VDTTM and STATUS.
  bool isNumeric(unsigned index) const;

  bool GetDeviceCfg(CDeviceCfg& cfg, bool = true);
  // Changes nothing: the variables come from the configuration.
  bool SetDeviceCfg(const CDeviceCfg&) { return true; }

 protected:
  const OpcVariable* Definition(unsigned index) const override;
  CounterRange CounterOf(const UserVariable& variable) const override;
  std::wstring HowRead(const UserVariable& variable) const override;
  void LoadSetup(const XmlNode& node) override;
  void Prepare() override;
  void Close() override;
  void DoWork() override;
  bool Write(unsigned index, double value) override;
  bool IsAway(unsigned index) const override;
  std::optional<double> RawNumber(unsigned index, double shown) const override;

 private:
  // The indexes of the variables that one step reads.
  using COPCBlock = std::vector<unsigned>;

  struct Setup {
    QDWString address;
    std::vector<OpcVariable> variables;
    std::vector<COPCBlock> blocks;

    void calculateOPCBlocks(int items_per_block);
  };

  bool Connect();
  bool ServerRuns();
  void LoseServer();
  bool Subscribe(const COPCBlock& block);
  bool Read(const COPCBlock& block);
  void ReadNextBlock();

  KeptSetup<Setup> setup_;
  std::atomic<bool> cycle_read_{false};  // since OneHzCall looked last
  // The thread's own.
  std::optional<DaSession> read_session_, write_session_;
  std::optional<DaSubscription> read_subscription_;  // of the block that is next
  std::map<unsigned, bool> given_;  // whether the last read gave an item that has once been there
};
