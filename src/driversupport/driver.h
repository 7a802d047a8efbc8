#pragma once

#include <atomic>
#include <chrono>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "driversupport/codes.h"
#include "driversupport/forced_values.h"
#include "platform/system/guid.h"
#include "platform/system/locks.h"
#include "platform/system/object.h"
#include "tools/dates/date_time.h"
#include "tools/string.h"
#include "tools/xml/xml_document.h"

class QDDriver;
class QDDriverConnection;
class QDEveLoggerData;
class QDLoggerData;
class QDValue;

// What a variable is. The texts live as long as the program.
struct tagSVariableInfo {
  const wchar_t* name = L"";
  const char* title_xml = "";  // a text block, shown in the viewer's language
  int sample_mode = 0;
  int measure_units = 0;
  int units_factor = 0;  // decimal power of the value as read: 3 kilo, -3 milli
  int decimals = 0;
  int user_unit_factor = 0;  // what the user chose to see
  int user_decimals = 0;
  int period = 0;  // seconds between stored values; devices fill it
  uint32_t flags = 0;
};

// What a variable is, and which values it takes.
struct tagSVariableValueInfo : tagSVariableInfo {
  bool forcing = false;  // set by the caller, to get the commands in place of the states
  double maximum = 0;
  double minimum = 0;
  std::vector<QDString> enum_texts;  // text blocks, one for each code
  std::vector<int> enum_codes;
};

// Walks the names of a driver's variables, in table order.
class QDDriverVariableNameIterator {
 public:
  void Setup(int index, const wchar_t* name, QDDriver* driver) {
    index_ = index;
    name_ = name;
    driver_ = driver;
  }
  const wchar_t* Name() const { return name_; }
  int VarIndex() const { return index_; }
  bool operator!=(const QDDriverVariableNameIterator& other) const {
    return index_ != other.index_ || name_ != other.name_;
  }
  QDDriverVariableNameIterator& operator++();

 private:
  int index_ = -1;
  const wchar_t* name_ = nullptr;
  QDDriver* driver_ = nullptr;
};

// A node of the driver tree: a connection, a device, or a virtual driver. It has an identity, a
// table of variables with their values, and the operations that the tree and the polling threads
// call.
//
// Any thread may look a driver up by name (LockDriver), read and force its variables, and give it
// back (UnlockDriver). Whoever owns a driver deletes it through DeleteDriver only.
class QDDriver : public CObject {
  RUNTIME_CLASS_OF(QDDriver, CObject)

  class CVariable;  // these four: driversupport/variable.h
  class COutputVariable;
  class CMaxdemandVariable;
  class CFlowVariable;
  class CVariableTable;

  using ForcedValue = ForcedValues::Value;

  // A driver with a table of `variable_count` empty places, listed among the virtual drivers
  // (calculated and system variables) or among the ordinary ones.
  explicit QDDriver(int variable_count = 0, bool is_virtual = false);
  ~QDDriver() override;
  QDDriver(const QDDriver&) = delete;
  QDDriver& operator=(const QDDriver&) = delete;

  // The registry. Safe from every thread.

  // The driver of this id or name, held until UnlockDriver; null when there is none. Names that
  // begin with "R$" belong to the virtual drivers, which decide by CanLockDriver.
  // A driver can be found from its first SetId or SetName on.
  static QDDriver* LockDriver(const wchar_t* name);
  // Gives back a driver of LockDriver or Lock. Frees it when its owner has deleted it meanwhile.
  static void UnlockDriver(QDDriver* driver);
  // How an owner deletes a driver that has stopped: from now on nobody finds it, and it is freed at
  // once or by the last UnlockDriver. Null does nothing.
  static void DeleteDriver(QDDriver* driver);
  // Holds a driver that the caller knows to be alive; give it back with UnlockDriver.
  void Lock() { ++lock_count_; }
  virtual void Unlock() { --lock_count_; }
  bool Locked() const { return lock_count_ > 0; }

  // The ordinary drivers in order of creation, while the tree does not change.
  static std::list<QDDriver*>::const_iterator DriversBegin();
  static std::list<QDDriver*>::const_iterator DriversEnd();
  // The connection or gateway that has this driver as its child, or null.
  static QDDriver* getParentDriver(QDDriver* driver);
  // Whether a name that begins with "R$" means this virtual driver. It must not lock drivers.
  virtual bool CanLockDriver(const wchar_t* name);

  // Identity. A text handed out stays readable as long as the driver, also after a change.

  void SetId(const wchar_t* id);
  const wchar_t* Id() const;
  void SetName(const wchar_t* name);
  const wchar_t* Name() const;
  void SetFlags(uint32_t flags) { flags_ = flags; }
  uint32_t Flags() const { return flags_; }
  void SetDescription(const wchar_t* description);
  const wchar_t* Description() const;
  // The GUID changes whenever views have to ask anew what the driver offers.
  void InvalidateDriverGUID();
  GUID DriverGUID() const;
  // The word of the driver's type (support/driver_types.h).
  virtual const wchar_t* Class() const = 0;
  // The word of its model. A device with a line of its own has another type, but the same model.
  virtual const wchar_t* ModelClass() const { return Class(); }

  // Values. An unknown index or name answers false.

  // The value of STATUS; 2 without one.
  int Status();
  // False without a variable STATUS. 34 also takes all other values away, except from the types
  // that keep showing their last ones; so does 18 once it has lasted as long as an instrument may
  // be silent until it has 34.
  virtual bool SetStatus(int status);
  // Finds an enabled variable by its exact name; takes the same time in tables of every size.
  virtual bool LockVariable(const wchar_t* name, unsigned& index);
  virtual void UnlockVariable(unsigned& index);
  // The variable's last value, and whether it has it now. False, and nothing is changed, without
  // such a variable. A driver that takes its values from elsewhere overrides this one.
  virtual bool ReadLast(unsigned index, QDValue& last, bool& is_present);
  // These three ask it.
  bool HasValue(unsigned index);
  // The last value, be it an old one.
  bool Value(unsigned index, QDValue& last);
  // Only a present value; false leaves `value` empty.
  bool ReadValue(unsigned index, QDValue& value);
  // Asks for an output to be forced; the newest request replaces one that still waits.
  // False unless the variable is an enabled output that takes such a value.
  virtual bool SetValue(unsigned index, const QDValue& value);
  // Whether an output can do something with that number.
  virtual bool TakesValue(unsigned /*index*/, double /*number*/) { return true; }
  // What is still on its way to an output, as its instrument takes it. Empty once it has arrived or
  // was given up.
  std::optional<double> ForcedOnItsWay(unsigned index) const {
    return forced_values_.OnItsWay(index);
  }
  int NVars() const;
  // Another one once the variables were replaced, and indexes mean others.
  const void* TableVersion() const { return table_; }
  virtual bool VariableInfo(unsigned index, tagSVariableInfo& info);
  virtual bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info);
  virtual uint16_t VariableFileInfo(unsigned index);
  virtual bool ResetVariablesValue();
  virtual bool ResetVariableValue(unsigned index);
  QDDriverVariableNameIterator VariableNamesBegin();
  void IncrementVariableNameIterator(QDDriverVariableNameIterator& iterator);
  static QDDriverVariableNameIterator VariableNamesEnd() { return {}; }

  // The tree, the configuration and the polling thread.

  virtual void Add(QDDriver* child);
  virtual void Remove(QDDriver* child);
  virtual bool isChild(const QDDriver* driver);
  virtual bool LoadCfg(const XmlNode& node);
  virtual bool SaveCfg(XmlNode& node);
  virtual bool Start() = 0;
  virtual void Stop() = 0;
  virtual bool Stopped() = 0;
  virtual void StopWork();
  // One piece of work on the polling thread: 1 asks to be called again, 2 ends the turn.
  virtual int Work(QDDriverConnection& connection);
  // Asked there between the turns of two others: whether it cannot wait for its own.
  virtual bool NeedsTurn(const QDDriverConnection&) const { return false; }
  virtual void OneHzCall(const QDDateTime& now);
  virtual void DoOneHzCall(const QDDateTime& now);
  virtual void UpdateUserUnits(const XmlNode& node);

  // Adds the driver's stored history between two times (UTC). A class that overrides one of them
  // says `using QDDriver::Load;`.
  virtual bool Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to);
  virtual bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                    const wchar_t* path);
  virtual bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to);

  // Elements for the web client, UTF-8.
  virtual void DeviceInfoXml(QDString& out);
  virtual bool getTreeStatusXml(QDString& out);
  virtual bool getTreeStatusInfoXml(QDString& out);

  // What a driver type allows, by its exact word; an unknown word gets false or 0.

  static bool CanSelected(const wchar_t* type);
  static bool HasConfig(const wchar_t* type);
  // Whether the user identifies himself again before forcing outputs, or writing the set-up.
  static bool CanAuthentifiedForced(const wchar_t* type);
  static bool CanAuthentifiedConfig(const wchar_t* type);
  static int MinStNum(const wchar_t* type);
  static int MaxStNum(const wchar_t* type);
  // The driver types that may stand below one; false leaves the list alone.
  static bool CanHasChilds(const wchar_t* type, const wchar_t* sub_type,
                           std::vector<QDWString>& children);
  static bool CanHasChilds(const XmlNode& driver_node, std::vector<QDWString>& children);
  // The kinds of connection that may carry one; false leaves the list alone.
  static bool HasConnection(const wchar_t* type, std::vector<QDWString>& connections);

  // Names of sample modes and units.

  static void SampleModeText(QDWString& out, int mode);
  static int SampleModeFromText(const wchar_t* text);
  // Prefix and unit as shown: "kW". A unit text that does not begin with "#" is shown as it is.
  static void MeasureUnitsText(QDWString& out, const wchar_t* unit, int power);
  static void MeasureUnitsText(QDWString& out, int code, int power);
  static void MeasureUnitsTextCode(QDWString& out, int code);
  // A text that is no "#" code of ours is registered.
  static int MeasureUnitsCode(const wchar_t* text);
  // The code of a user's own unit, the same for equal texts.
  static int RegisterUnitsText(const wchar_t* text);

 protected:
  // Replaces the table by one of n empty places; false for none. The old variables live on as long
  // as the driver, since other threads may be reading them.
  bool CreateVariables(int n);
  void ClearVariables();
  // Fills a place, before the driver can be found by name.
  void SetVariable(int index, std::unique_ptr<CVariable> variable);
  // Puts a whole table built aside in place of the present one, at any time.
  void ExchangeVariables(std::unique_ptr<CVariableTable> table);
  // Null past the table's end or in an empty place.
  CVariable* Variable(int index) const;
  // Null when there is none of that name, enabled or not.
  CVariable* Variable(const wchar_t* name) const;

  // For the polling step: takes over what was asked for since the last call. Keep the result until
  // all of it was written: what has not been asked for again by then counts as arrived.
  bool ForcePending() const { return forced_values_.Waiting(); }
  ForcedValues::Taken TakeForcedValues() { return forced_values_.Take(); }
  // Asks for it again, unless a newer request has come.
  void RetryForcedValue(const ForcedValue& forced) { forced_values_.Retry(forced); }

  // The status takes all values away but itself and VDTTM. Under the lock.
  virtual void LoseValues();

  // Guards the variables' values. A device decodes replies and stores records under it, but never
  // waits for its instrument with it.
  CMutex mutex_;
  ForcedValues forced_values_;

 private:
  friend class QDDriverRegistry;

  // A text that others read while it is replaced; what it was before is kept.
  class KeptText {
   public:
    void Set(const wchar_t* text);
    const wchar_t* Get() const { return current_; }

   private:
    std::atomic<const wchar_t*> current_{L""};
    std::vector<std::unique_ptr<wchar_t[]>> all_;
  };

  // What the registry knows of the driver; guarded by its lock.
  struct Listing {
    bool listed = false;
    bool is_virtual = false;
    bool named = false;    // has been given an id or a name, and can be found
    bool deleted = false;  // its owner is done with it
    uint64_t order = 0;    // of creation
    std::list<QDDriver*>::iterator place;
  };

  Listing listing_;
  KeptText id_;
  KeptText name_;
  KeptText description_;
  mutable std::mutex identity_mutex_;  // guards the GUID and the description's changes
  GUID guid_;
  std::atomic<uint32_t> flags_{0};
  std::atomic<int> lock_count_{0};
  std::optional<std::chrono::steady_clock::time_point> not_open_since_;  // guarded by mutex_
  std::atomic<CVariableTable*> table_{nullptr};
  std::vector<std::unique_ptr<CVariableTable>> tables_;  // the present one is the last
};
