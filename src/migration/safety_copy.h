#pragma once

#include "migration/journal.h"

// The files of the configuration folder as they were before a migration, in a sub-folder whose name
// tells how far the work has come. Throws a MigrationFailure.
//
//   BeforeMigration.copying      not complete, and worth nothing
//   BeforeMigration.unfinished   complete; the installation may be half converted
//   BeforeMigration              the migration is done. It is kept; a later one gets a number
class SafetyCopy {
 public:
  bool IsUnfinished() const;
  bool HasFinishedOne() const;

  // Makes an unfinished one, before anything is changed.
  void Make() const;

  // For an unfinished copy
  Journal OpenJournal() const;
  // Brings the installation back to what it was. May itself be interrupted at any moment.
  void Restore() const;
  // After Restore, when no conversion follows now.
  void Abandon() const;
  void Finish() const;
};
