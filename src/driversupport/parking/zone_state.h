#pragma once

#include <cstdint>
#include <optional>

#include "tools/string.h"

// The file in the configuration's folder by which a zone without sensors keeps its count when the
// program ends, in whatever way: its places, then its offset, each in four bytes.
class ZoneState {
 public:
  ZoneState(const wchar_t* counter_id, int places);

  // 0 without a file, and when the zone had other places. A damaged file is told in the log.
  int32_t ReadOffset();
  // Writes only when the file is gone, or holds something else.
  void WriteOffset(int32_t offset);

 private:
  const QDWString path_;  // empty for an id that makes no file's name
  const int places_;
  std::optional<int32_t> stored_;
  bool writes_fail_ = false;
};
