#include "platform/ui/common_dialogs.h"

#include <QtWidgets/QColorDialog>
#include <QtWidgets/QFileDialog>

#include "platform/system/storage/files.h"
#include "platform/ui/native.h"

// The toolkit's own dialogs, never the desktop's: they look alike everywhere and can be tested.

namespace {

int Show(QDialog& dialog) {
  dialog.setFont(ui::ToQt(CFont()));
  const ui::ModalScope scope({&dialog, nullptr, [&dialog](int) { dialog.reject(); }});
  const int answer = dialog.exec();
  ui::RethrowPending();
  return answer;
}

bool AskPath(CWnd* parent, const wchar_t* title, const std::vector<ui::FileKind>& kinds,
             QFileDialog::FileMode mode, QFileDialog::AcceptMode accept, QDWString& path) {
  QFileDialog dialog(ui::OwnerFor(parent), ui::ToQt(title));
  dialog.setOption(QFileDialog::DontUseNativeDialog);
  dialog.setOption(QFileDialog::ShowDirsOnly, mode == QFileDialog::Directory);
  dialog.setFileMode(mode);
  dialog.setAcceptMode(accept);
  QStringList filters;
  QString chosen;
  for (const ui::FileKind& kind : kinds) {
    const QString name = ui::ToQt(kind.name).section(" (*", 0, 0);  // it may tell its patterns too
    filters << name + " (" + ui::ToQt(kind.patterns).replace(';', ' ') + ")";
    if (kind.chosen) chosen = filters.last();
  }
  if (!filters.isEmpty()) dialog.setNameFilters(filters);
  if (!chosen.isEmpty()) dialog.selectNameFilter(chosen);
  if (!path.IsEmpty()) {
    const QFileInfo present(QString::fromStdString(NativePath(path)));
    dialog.setDirectory(present.isDir() ? present.absoluteFilePath() : present.absolutePath());
    if (!present.isDir()) dialog.selectFile(present.fileName());
  }
  if (Show(dialog) != QDialog::Accepted || dialog.selectedFiles().isEmpty()) return false;
  path = StoredPath(dialog.selectedFiles()[0].toStdString()).c_str();
  return true;
}

}  // namespace

namespace ui {

bool AskColour(CWnd* parent, COLORREF& colour) {
  QColorDialog dialog(ToQt(colour), OwnerFor(parent));
  dialog.setOption(QColorDialog::DontUseNativeDialog);
  if (Show(dialog) != QDialog::Accepted) return false;
  colour = FromQt(dialog.currentColor());
  return true;
}

bool AskOpenFile(CWnd* parent, const wchar_t* title, const std::vector<FileKind>& kinds,
                 QDWString& path) {
  return AskPath(parent, title, kinds, QFileDialog::ExistingFile, QFileDialog::AcceptOpen, path);
}

bool AskSaveFile(CWnd* parent, const wchar_t* title, const std::vector<FileKind>& kinds,
                 QDWString& path) {
  return AskPath(parent, title, kinds, QFileDialog::AnyFile, QFileDialog::AcceptSave, path);
}

bool AskFolder(CWnd* parent, const wchar_t* title, QDWString& folder) {
  return AskPath(parent, title, {}, QFileDialog::Directory, QFileDialog::AcceptOpen, folder);
}

}  // namespace ui
