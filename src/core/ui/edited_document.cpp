#include "core/ui/edited_document.h"

#include "core/damaged_file.h"
#include "platform/system/storage/files.h"
#include "platform/ui/message_box.h"
#include "platform/ui/store_on_ok.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"

namespace {

// A message, and below it the file as this machine calls it.
QDWString About(const QDWString& message, const wchar_t* path) {
  return QDFormat(L"%s\n\n%s", message.Text(), Utf8ToWide(NativePath(path)));
}

}  // namespace

bool LoadForEditing(CWnd* parent, XmlDocument& document, const wchar_t* path, const wchar_t* root) {
  if (document.Load(path)) return true;
  if (_waccess(path, 0) == 0) {
    const QDWString aside = PutAside(path);
    if (aside.IsEmpty()) {
      AfxMessageBox(About(QDLoadString(61701), path), MB_ICONERROR, parent);
      return false;
    }
    AfxMessageBox(About(QDLoadString(61700), aside), MB_ICONWARNING, parent);
  }
  document.Create(root);
  return true;
}

bool AskToSaveAgain(CWnd* parent, const wchar_t* path) {
  return AfxMessageBox(About(QDLoadString(61702), path), MB_RETRYCANCEL | MB_ICONERROR, parent) ==
         IDRETRY;
}

bool EditUntilStored(CWnd* parent, const std::function<int()>& edit,
                     const std::function<bool(CWnd* parent)>& store) {
  bool is_stored = false;
  const ui::StoreOnOk scope([&](CDialog& dialog) { return is_stored = store(&dialog); });
  if (edit() != IDOK) return false;
  return is_stored || store(parent);
}
