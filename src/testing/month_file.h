#pragma once

#include <functional>

#include "driversupport/device.h"
#include "driversupport/history/std_format.h"
#include "driversupport/history/std_layout.h"
#include "platform/system/storage/files.h"
#include "support/packed_date.h"
#include "tools/paths.h"

// Writes a whole month of an analyser's history at once: a record each save period, with a number
// of 32 bits for each storage code. `number` is asked with the end of the period, which dates the
// record, and the place of the code.
inline bool WriteMonthFile(const QDDriverDevice& device, int year, int month,
                           const std::vector<uint16_t>& codes,
                           const std::function<uint32_t(const QDDateTime&, size_t)>& number) {
  StdFileTemplate header("DrvArvel", "Alpha", 1);
  header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, device.Period().TotalSeconds());
  for (const uint16_t code : codes) header.AddRecordVariable(kStdUnsigned32, code);
  const std::vector<uint8_t> bytes = header.Bytes();
  std::string file(bytes.begin(), bytes.end());
  std::vector<uint8_t> record(4 + 4 * codes.size() + 2);
  const QDDateTime begin(year, month, 1, 0, 0, 0, 0, 0);
  for (QDDateTime time = begin; time.Month() == month; time += device.Period()) {
    PutBig32(record.data(), PackStdDate(time, 2000));
    for (size_t i = 0; i < codes.size(); ++i) PutBig32(&record[4 + 4 * i], number(time, i));
    SealBlock(record.data(), record.size());
    file.append(record.begin(), record.end());
  }
  const QDWString path = device.FilePath(begin, QDDriverDevice::kFileStd);
  return CreateDirectoryW(path) && ReplaceFile(path, file);
}
