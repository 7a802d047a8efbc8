#include "driversupport/driver_variable.h"

#include "driversupport/variable_names.h"
#include "platform/system/storage/files.h"
#include "support/discriminator_index.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "tools/numbers.h"

namespace {

constexpr int kFiltered = 1;

}  // namespace

QDVariable& QDVariable::operator=(const QDVariable& other) {
  name_ = other.name_;
  flags_ = other.flags_;
  return *this;
}

void QDVariable::Setup(const wchar_t* name) {
  QDWString copy(name);  // it may be the name this handle has
  Unlock();
  name_ = std::move(copy);
  flags_ = 0;
  if (name_.View().find(L':') == std::wstring_view::npos) return;
  QDWString filter, parameter, device, variable;
  SplitFilterDriverVariable(name_, filter, parameter, device, variable);
  if (!filter.IsEmpty()) flags_ = kFiltered;
}

QDDriverVariable& QDDriverVariable::operator=(const QDDriverVariable& other) {
  if (this == &other) return *this;
  Unlock();
  QDVariable::operator=(other);
  if (other.driver_) {
    // The other's hold keeps the driver alive until this one has its own.
    other.driver_->Lock();
    driver_ = other.driver_;
    index_ = other.index_;
    table_ = other.table_;
  }
  return *this;
}

QDDriverVariable::~QDDriverVariable() { Unlock(); }

bool QDDriverVariable::Lock() {
  Unlock();
  QDWString filter, parameter, device, variable;
  SplitFilterDriverVariable(Name(), filter, parameter, device, variable);
  if (device.IsEmpty()) return false;
  driver_ = QDDriver::LockDriver(device);
  if (!driver_) return false;
  table_ = driver_->TableVersion();
  if (!driver_->LockVariable(variable, index_)) {
    QDDriver::UnlockDriver(std::exchange(driver_, nullptr));
    return false;
  }
  if (!filter.IsEmpty() && !AcceptsFilter(filter, parameter)) {
    Unlock();
    return false;
  }
  return true;
}

// The variable can be split by tariff, and the discriminator knows the type of hour.
bool QDDriverVariable::AcceptsFilter(const QDWString& filter, const QDWString& parameter) {
  tagSVariableInfo info;
  if (!Info(info) || !(info.flags & kFlagDiscriminable)) return false;
  // The name may come from a web request.
  if (!SafeName(filter)) return false;
  XmlDocument index;
  return LoadDiscriminatorIndex(filter, index) &&
         index.Root()->NodeV(L"hour?name=%s?", parameter.Text()) != nullptr;
}

void QDDriverVariable::Unlock() {
  if (!driver_) return;
  driver_->UnlockVariable(index_);
  QDDriver::UnlockDriver(std::exchange(driver_, nullptr));
}

// The user of a device may have defined its variables anew: the same index is then another one.
void QDDriverVariable::FindAgain() const {
  constexpr unsigned kNowhere = UINT32_MAX;
  QDWString filter, parameter, device, variable;
  SplitFilterDriverVariable(Name(), filter, parameter, device, variable);
  table_ = driver_->TableVersion();
  if (!driver_->LockVariable(variable, index_)) index_ = kNowhere;
}

bool QDDriverVariable::Info(tagSVariableInfo& info) {
  return driver_ && driver_->VariableInfo(Id(), info);
}
bool QDDriverVariable::ValueInfo(tagSVariableValueInfo& info) {
  return driver_ && driver_->VariableValueInfo(Id(), info);
}
unsigned QDDriverVariable::FileInfo() { return driver_ ? driver_->VariableFileInfo(Id()) : 0; }
bool QDDriverVariable::HasValue() { return driver_ && driver_->HasValue(Id()); }

void QDDriverVariable::Value(QDValue& value) {
  if (!driver_ || !driver_->Value(Id(), value)) value.Reset();
}

bool QDDriverVariable::ReadValue(QDValue& value) {
  if (driver_) return driver_->ReadValue(Id(), value);
  value.Reset();
  return false;
}

void QDDriverVariable::SetValue(const QDValue& value) {
  if (driver_) driver_->SetValue(Id(), value);
}

QDWString& QDDriverVariable::Format(QDWString& out) {
  tagSVariableInfo info;
  if (!Info(info)) {
    out = L"#";
    return out;
  }
  QDValue value;
  Value(value);
  FormatNumber(out, value.Numeric(), info.decimals, true);
  out.FreeExtra();
  return out;
}
