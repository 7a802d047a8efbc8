#include "driversupport/devices/common/kept_number.h"

#include <utility>

#include "platform/system/storage/files.h"
#include "support/data_bytes.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/log_file.h"

namespace {

constexpr size_t kNumberAt = 4, kSize = 8;

QDWString PathOf(const wchar_t* id, const wchar_t* extension) {
  if (!SafeName(id)) return {};
  return QDMeridaneSetup::Get().CfgFile(QDFormat(L"%s.%s", id, extension));
}

}  // namespace

KeptNumber::KeptNumber(const Kind& kind, const wchar_t* id, int basis)
    : kind_(kind), path_(PathOf(id, kind.extension)), basis_(basis) {}

std::optional<int32_t> KeptNumber::Read() {
  stored_.reset();
  text_.clear();
  had_other_basis_ = false;
  if (path_.IsEmpty() || _waccess(path_, 0) != 0) return {};
  std::string file;
  if (!ReadFileBytes(path_, file) || file.size() < kSize) {
    if (!std::exchange(is_damaged_, true)) {
      LogLine(L"%s is damaged: %s\n", path_.Text(), kind_.if_damaged);
    }
    return {};
  }
  const auto* const bytes = reinterpret_cast<const uint8_t*>(file.data());
  had_other_basis_ = static_cast<int32_t>(GetBig32(bytes)) != basis_;
  if (had_other_basis_ && !kind_.holds_for_any_basis) return {};
  const auto number = static_cast<int32_t>(GetBig32(bytes + kNumberAt));
  text_ = file.substr(kSize);
  if (!had_other_basis_) stored_ = number;
  return number;
}

void KeptNumber::Write(int32_t number, const std::string& text) {
  const bool is_stored = stored_ == number && text_ == text;
  if (path_.IsEmpty() || (is_stored && _waccess(path_, 0) == 0)) return;
  uint8_t bytes[kSize];
  PutBig32(bytes, basis_);
  PutBig32(bytes + kNumberAt, number);
  is_forgotten_ = false;
  const bool written =
      ReplaceFile(path_, std::string(reinterpret_cast<const char*>(bytes), kSize) + text);
  if (written) {
    stored_ = number;
    text_ = text;
  }
  if (!written && !writes_fail_) {
    LogLine(L"%s cannot be written: %s\n", path_.Text(), kind_.if_unwritten);
  }
  writes_fail_ = !written;
}

void KeptNumber::Forget() {
  stored_.reset();
  if (!path_.IsEmpty() && !std::exchange(is_forgotten_, true)) DeleteFileW(path_);
}
