#include "driversupport/driver.h"

#include <string_view>

#include "driversupport/registry.h"
#include "driversupport/variable.h"
#include "driversupport/variable_names.h"
#include "support/driver_catalogue.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "tools/xml/xml_elements.h"

namespace {

// A line that is closed for no longer, as at a restart of its converter, leaves the values.
constexpr std::chrono::seconds kShortBreak(5);

}  // namespace

QDDriverVariableNameIterator& QDDriverVariableNameIterator::operator++() {
  driver_->IncrementVariableNameIterator(*this);
  return *this;
}

void QDDriver::KeptText::Set(const wchar_t* text) {
  const std::wstring_view wanted(text);
  if (wanted == current_.load()) return;
  std::unique_ptr<wchar_t[]> copy(new wchar_t[wanted.size() + 1]);
  std::copy_n(text, wanted.size() + 1, copy.get());
  current_ = copy.get();
  all_.push_back(std::move(copy));
}

QDDriver::QDDriver(int variable_count, bool is_virtual) {
  id_.Set(L"DefaultId");
  name_.Set(L"DefaultName");
  CoCreateGuid(&guid_);
  CreateVariables(variable_count);
  QDDriverRegistry::Get().Add(this, is_virtual);
}

QDDriver::~QDDriver() { QDDriverRegistry::Get().Remove(this); }

bool QDDriver::CanLockDriver(const wchar_t*) { return false; }

void QDDriver::SetId(const wchar_t* id) { QDDriverRegistry::Get().SetId(this, id); }
const wchar_t* QDDriver::Id() const { return id_.Get(); }
void QDDriver::SetName(const wchar_t* name) { QDDriverRegistry::Get().SetName(this, name); }
const wchar_t* QDDriver::Name() const { return name_.Get(); }
void QDDriver::SetDescription(const wchar_t* description) {
  std::lock_guard lock(identity_mutex_);
  description_.Set(description);
}
const wchar_t* QDDriver::Description() const { return description_.Get(); }

void QDDriver::InvalidateDriverGUID() {
  std::lock_guard lock(identity_mutex_);
  CoCreateGuid(&guid_);
}
GUID QDDriver::DriverGUID() const {
  std::lock_guard lock(identity_mutex_);
  return guid_;
}

bool QDDriver::CreateVariables(int n) {
  if (n <= 0) {
    ClearVariables();
    return false;
  }
  ExchangeVariables(std::make_unique<CVariableTable>(n));
  return true;
}

void QDDriver::ClearVariables() {
  CSingleLock lock(&mutex_, TRUE);
  table_ = nullptr;
}

void QDDriver::ExchangeVariables(std::unique_ptr<CVariableTable> table) {
  CSingleLock lock(&mutex_, TRUE);
  forced_values_.Clear();
  table_ = table.get();
  tables_.push_back(std::move(table));
}

void QDDriver::SetVariable(int index, std::unique_ptr<CVariable> variable) {
  table_.load()->Set(index, std::move(variable));
}

QDDriver::CVariable* QDDriver::Variable(int index) const {
  const CVariableTable* table = table_;
  return table && index >= 0 && index < table->Size() ? (*table)[index] : nullptr;
}

QDDriver::CVariable* QDDriver::Variable(const wchar_t* name) const {
  const CVariableTable* table = table_;
  const int index = table ? table->Find(name) : -1;
  return index < 0 ? nullptr : (*table)[index];
}

int QDDriver::NVars() const {
  const CVariableTable* table = table_;
  return table ? table->Size() : 0;
}

bool QDDriver::LockVariable(const wchar_t* name, unsigned& index) {
  const CVariableTable* table = table_;
  const int found = table ? table->Find(name) : -1;
  if (found < 0 || !(*table)[found]->Enabled()) return false;
  index = found;
  return true;
}

void QDDriver::UnlockVariable(unsigned&) {}

QDDriverVariableNameIterator QDDriver::VariableNamesBegin() {
  QDDriverVariableNameIterator iterator;
  iterator.Setup(-1, nullptr, this);
  IncrementVariableNameIterator(iterator);
  return iterator;
}

void QDDriver::IncrementVariableNameIterator(QDDriverVariableNameIterator& iterator) {
  const int next = iterator.VarIndex() + 1;
  const CVariable* variable = Variable(next);
  if (variable) {
    iterator.Setup(next, variable->Name(), this);
  } else {
    iterator = VariableNamesEnd();
  }
}

bool QDDriver::VariableInfo(unsigned index, tagSVariableInfo& info) {
  const CVariable* variable = Variable(index);
  if (!variable) return false;
  variable->Info(info);
  return true;
}

bool QDDriver::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!VariableInfo(index, info)) return false;
  info.enum_texts.clear();
  info.enum_codes.clear();
  info.maximum = 2147483647.0;
  info.minimum = 0;
  return true;
}

uint16_t QDDriver::VariableFileInfo(unsigned) { return 1; }

// Without the driver's lock: drivers that ask each other would wait for ever.
bool QDDriver::ReadLast(unsigned index, QDValue& last, bool& is_present) {
  CVariable* variable = Variable(index);
  if (!variable) return false;
  double number = 0;
  is_present = variable->ReadLast(number);
  last.SetNumeric(number);
  return true;
}

bool QDDriver::HasValue(unsigned index) {
  QDValue value;
  return ReadValue(index, value);
}

bool QDDriver::Value(unsigned index, QDValue& last) {
  bool is_present = false;
  return ReadLast(index, last, is_present);
}

bool QDDriver::ReadValue(unsigned index, QDValue& value) {
  bool is_present = false;
  if (ReadLast(index, value, is_present) && is_present) return true;
  value.Reset();
  return false;
}

// All but the status, for which events may ask at any moment.
bool QDDriver::ResetVariablesValue() {
  const CVariableTable* table = table_;
  const CVariable* const status = Variable(L"STATUS");
  CSingleLock lock(&mutex_, TRUE);
  for (int i = 0; table && i < table->Size(); ++i) {
    CVariable* variable = (*table)[i];
    if (variable && variable != status) variable->Reset();
  }
  return true;
}

bool QDDriver::ResetVariableValue(unsigned index) {
  CVariable* variable = Variable(index);
  if (!variable) return false;
  CSingleLock lock(&mutex_, TRUE);
  variable->ResetValue();
  return true;
}

int QDDriver::Status() {
  unsigned index = 0;
  QDValue value;
  if (!LockVariable(L"STATUS", index)) return kStatusUnknown;
  const bool read = Value(index, value);
  UnlockVariable(index);
  return read ? static_cast<int>(value.Numeric()) : kStatusUnknown;
}

bool QDDriver::SetStatus(int status) {
  CVariable* const status_variable = Variable(L"STATUS");
  if (!status_variable) return false;
  CSingleLock lock(&mutex_, TRUE);
  const auto now = std::chrono::steady_clock::now();
  if (status != kStatusNotOpen) {
    not_open_since_.reset();
  } else if (!not_open_since_) {
    not_open_since_ = now;
  }
  const bool lost = status == kStatusNoCommunication ||
                    (not_open_since_ && now >= *not_open_since_ + kShortBreak);
  if (lost) LoseValues();
  status_variable->SetValue(status);
  return true;
}

void QDDriver::LoseValues() {
  if (DriverInfo(Class()).allowed & CDriverInfo::kKeepValues) return;
  const CVariable* const status = Variable(L"STATUS");
  const CVariable* const time = Variable(L"VDTTM");
  const CVariableTable& table = *table_.load();
  for (int i = 0; i < table.Size(); ++i) {
    CVariable* variable = table[i];
    if (variable && variable != status && variable != time) {
      variable->invalidateInstantaneousValue();
    }
  }
}

bool QDDriver::SetValue(unsigned index, const QDValue& value) {
  CSingleLock lock(&mutex_, TRUE);  // the index means this variable until then
  const CVariable* variable = Variable(index);
  if (!variable || !variable->CanForce() || !variable->Enabled()) return false;
  if (!TakesValue(index, value.Numeric())) return false;
  forced_values_.Ask(index, value.Numeric());
  return true;
}

void QDDriver::Add(QDDriver*) {}
void QDDriver::Remove(QDDriver*) {}
bool QDDriver::isChild(const QDDriver*) { return false; }
void QDDriver::StopWork() {}
int QDDriver::Work(QDDriverConnection&) { return 2; }
void QDDriver::OneHzCall(const QDDateTime&) {}
void QDDriver::DoOneHzCall(const QDDateTime& now) { OneHzCall(now); }
void QDDriver::UpdateUserUnits(const XmlNode&) {}

bool QDDriver::LoadCfg(const XmlNode& node) {
  SetId(node.Value(L"Id"));
  SetName(node.Value(L"Name"));
  SetDescription(node.Value(L"Description"));
  return true;
}

bool QDDriver::SaveCfg(XmlNode& node) {
  node.SetValue(L"Id", Id());
  node.SetValue(L"Name", Name());
  node.SetValue(L"Description", Description());
  return true;
}

bool QDDriver::Load(QDEveLoggerData&, const QDDateTime&, const QDDateTime&) { return false; }
bool QDDriver::Load(QDLoggerData&, const QDDateTime&, const QDDateTime&, const wchar_t*) {
  return false;
}
bool QDDriver::Load(QDLoggerData&, const QDDateTime&, const QDDateTime&) { return false; }

void QDDriver::DeviceInfoXml(QDString& out) {
  QDWString prefix, shown_name;
  SplitDriverName(Name(), prefix, shown_name);
  std::string xml;
  AppendElement(xml, "id", Name());
  AppendElement(xml, "name", shown_name);
  AppendElement(xml, "description", Description());
  AppendElement(xml, "type", ModelClass());
  AppendElement(xml, "typeDescription", QDMeridaneSetup::Get().DriverName(ModelClass()));
  out.Assign(xml);
}

bool QDDriver::getTreeStatusXml(QDString& out) {
  out.Empty();
  return true;
}
bool QDDriver::getTreeStatusInfoXml(QDString& out) {
  out.Empty();
  return true;
}
