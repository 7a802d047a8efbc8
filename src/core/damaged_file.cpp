#include "core/damaged_file.h"

#include <cerrno>
#include <cstring>

#include "platform/system/storage/files.h"
#include "tools/format.h"
#include "tools/log_file.h"

QDWString PutAside(const wchar_t* path, const wchar_t* why) {
  QDWString aside;
  if (_waccess(path, 4) != 0) {
    const int reason = errno;
    printlog(L"%s cannot be read: %s\n", path, Utf8ToWide(std::strerror(reason)));
    errno = reason;
    return aside;
  }
  for (int number = 1; aside.IsEmpty() || _waccess(aside, 0) == 0; ++number) {
    aside = QDFormat(L"%s.%d", path, number);
  }
  const int reason = _wrename(path, aside) == 0 ? 0 : errno;
  if (reason != 0) aside.Empty();
  printlog(L"%s %s%s%s\n", path, why, aside.IsEmpty() ? L"" : L"; it is now ", aside.Text());
  errno = reason;
  return aside;
}
