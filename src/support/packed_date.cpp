#include "support/packed_date.h"

namespace {

constexpr int kYearsOfAFile = 64;
constexpr uint32_t kAfterAll = 0xFFFFFFFF;

uint32_t PackFields(int year, int month, int day, int hour, int minute, int second) {
  if (year < 0) return 0;
  if (year >= kYearsOfAFile) return kAfterAll;
  return static_cast<uint32_t>(year) << 26 | static_cast<uint32_t>(month) << 22 | day << 17 |
         hour << 12 | minute << 6 | second;
}

}  // namespace

uint32_t PackStdDate(const QDDateTime& time, int base_year) {
  if (!time.Valid()) return 0;
  int day, month, years;
  QDDateTime::DateTime2DMY(time.Seconds(), day, month, years);
  return PackFields(1999 + years - base_year, month, day, time.Hour(), time.Minute(),
                    time.Second());
}

QDDateTime UnpackStdDate(uint32_t packed, int base_year) {
  if (!IsStdDate(packed)) return {};
  return QDDateTime(static_cast<int>(packed >> 26) + base_year, packed >> 22 & 0x0F,
                    packed >> 17 & 0x1F, packed >> 12 & 0x1F, packed >> 6 & 0x3F, packed & 0x3F, 0,
                    0);
}

uint32_t EncodeStdDate(double date, int base_year) {
  SYSTEMTIME time;
  if (!VariantTimeToSystemTime(date, &time)) return 0;
  return PackFields(time.wYear - base_year, time.wMonth, time.wDay, time.wHour, time.wMinute,
                    time.wSecond);
}

double DecodeStdDate(uint32_t packed, int base_year) {
  SYSTEMTIME time;
  time.wYear = static_cast<WORD>(static_cast<int>(packed >> 26) + base_year);
  time.wMonth = packed >> 22 & 0x0F;
  time.wDay = packed >> 17 & 0x1F;
  time.wHour = packed >> 12 & 0x1F;
  time.wMinute = packed >> 6 & 0x3F;
  time.wSecond = packed & 0x3F;
  double date = 0;
  SystemTimeToVariantTime(&time, &date);
  return date;
}
