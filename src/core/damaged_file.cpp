#include "core/damaged_file.h"

#include <cerrno>
#include <cstring>

#include "platform/system/storage/files.h"
#include "tools/format.h"
#include "tools/log_file.h"

namespace {

template <typename Put>
QDWString Keep(const wchar_t* path, const wchar_t* why, const wchar_t* result, Put put) {
  QDWString aside;
  if (_waccess(path, 4) != 0) {
    const int reason = errno;
    LogLine(L"%s cannot be read: %s\n", path, Utf8ToWide(std::strerror(reason)));
    errno = reason;
    return aside;
  }
  for (int number = 1; aside.IsEmpty() || _waccess(aside, 0) == 0; ++number) {
    aside = QDFormat(L"%s.%d", path, number);
  }
  const int reason = put(aside) ? 0 : errno;
  if (reason != 0) aside.Empty();
  LogLine(L"%s %s%s%s\n", path, why, aside.IsEmpty() ? L"" : result, aside.Text());
  errno = reason;
  return aside;
}

}  // namespace

QDWString PutAside(const wchar_t* path, const wchar_t* why) {
  return Keep(path, why, L"; it is now ",
              [&](const wchar_t* aside) { return _wrename(path, aside) == 0; });
}

QDWString CopyAside(const wchar_t* path, const wchar_t* why) {
  return Keep(path, why, L"; it was kept as ",
              [&](const wchar_t* aside) { return CopyFileW(path, aside); });
}
