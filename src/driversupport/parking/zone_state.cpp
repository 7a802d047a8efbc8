#include "driversupport/parking/zone_state.h"

#include "platform/system/storage/files.h"
#include "support/data_bytes.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/log_file.h"

namespace {

constexpr size_t kOffsetAt = 4, kSize = 8;

QDWString PathOf(const wchar_t* id) {
  return SafeName(id) ? QDMeridaneSetup::Get().CfgFile(QDFormat(L"%s.vpc", id)) : QDWString();
}

}  // namespace

ZoneState::ZoneState(const wchar_t* counter_id, int places)
    : path_(PathOf(counter_id)), places_(places) {}

int32_t ZoneState::ReadOffset() {
  stored_.reset();
  if (path_.IsEmpty() || _waccess(path_, 0) != 0) return 0;
  std::string file;
  if (!ReadFileBytes(path_, file) || file.size() < kSize) {
    LogLine(L"%s is damaged: its zone of the car park counts anew\n", path_.Text());
    return 0;
  }
  const auto* const bytes = reinterpret_cast<const uint8_t*>(file.data());
  if (static_cast<int32_t>(GetBig32(bytes)) != places_) return 0;
  stored_ = static_cast<int32_t>(GetBig32(bytes + kOffsetAt));
  return *stored_;
}

void ZoneState::WriteOffset(int32_t offset) {
  if (path_.IsEmpty() || (stored_ == offset && _waccess(path_, 0) == 0)) return;
  uint8_t bytes[kSize];
  PutBig32(bytes, places_);
  PutBig32(bytes + kOffsetAt, offset);
  const bool written = ReplaceFile(path_, {reinterpret_cast<const char*>(bytes), kSize});
  if (written) stored_ = offset;
  if (!written && !writes_fail_) {
    LogLine(L"%s cannot be written: its zone of the car park may lose its count\n", path_.Text());
  }
  writes_fail_ = !written;
}
