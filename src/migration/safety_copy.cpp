#include "migration/safety_copy.h"

#include <sys/stat.h>

#include "migration/steps.h"

using namespace migration;

namespace {

QDWString Copying() { return CfgFilePath(L"BeforeMigration.copying"); }
QDWString Unfinished() { return CfgFilePath(L"BeforeMigration.unfinished"); }
QDWString Finished() { return CfgFilePath(L"BeforeMigration"); }

// Afterwards `to` has the files of `from` and no others. Sub-folders stay as they are.
void Mirror(const QDWString& from, const QDWString& to) {
  for (const QDWString& name : FilesOf(to, L"*.*")) {
    if (!Exists(Joined(from, name))) RemoveFile(Joined(to, name));
  }
  for (const QDWString& name : FilesOf(from, L"*.*")) {
    const QDWString source = Joined(from, name), target = Joined(to, name);
    std::string bytes, present;
    if (!ReadFileBytes(source, bytes)) {
      if (errno == ENOENT) continue;  // a link to nothing, or a name that the program cannot spell
      Fail(source);
    }
    if (!ReadFileBytes(target, present) || present != bytes) WriteFile(target, bytes);
  }
}

}  // namespace

bool SafetyCopy::IsUnfinished() const { return Exists(Unfinished()); }

bool SafetyCopy::HasFinishedOne() const { return Exists(Finished()); }

void SafetyCopy::Make() const {
  if (!SHPathPrepareForWriteW(Copying())) Fail(Copying());
  // Old files hold passwords as they were typed. Some file systems know no rights.
  chmod(NativePath(Copying()).c_str(), S_IRWXU);
  Mirror(QDMeridaneSetup::Get().CfgPath(), AsFolder(Copying()));
  RenameFile(Copying(), Unfinished());
}

Journal SafetyCopy::OpenJournal() const { return Journal(Joined(Unfinished(), L"\\Elsewhere\\")); }

void SafetyCopy::Restore() const {
  Log(L"it was not finished; what it did is taken back");
  OpenJournal().Undo();
  Mirror(AsFolder(Unfinished()), QDMeridaneSetup::Get().CfgPath());
}

void SafetyCopy::Abandon() const { RenameFile(Unfinished(), Copying()); }

void SafetyCopy::Finish() const {
  QDWString name = Finished();
  for (int number = 2; Exists(name); ++number) name = QDFormat(L"%s.%d", Finished().Text(), number);
  RenameFile(Unfinished(), name);
  Log(L"done; the former configuration is kept in \"%s\"", name);
}
