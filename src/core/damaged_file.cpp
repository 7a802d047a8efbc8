#include "core/damaged_file.h"

#include "platform/system/storage/files.h"
#include "tools/format.h"
#include "tools/log_file.h"

QDWString PutAside(const wchar_t* path, const wchar_t* why) {
  QDWString aside;
  for (int number = 1; aside.IsEmpty() || _waccess(aside, 0) == 0; ++number) {
    aside = QDFormat(L"%s.%d", path, number);
  }
  if (_wrename(path, aside) != 0) aside.Empty();
  printlog(L"%s %s%s%s\n", path, why, aside.IsEmpty() ? L"" : L"; it is now ", aside.Text());
  return aside;
}
