#include "events/log_names.h"

#include <map>

#include "core/damaged_file.h"
#include "events/event_log.h"
#include "platform/system/storage/files.h"
#include "support/file_names.h"
#include "support/meridane_setup.h"
#include "tools/log_file.h"
#include "tools/xml/xml_nodes.h"

namespace {

struct Renaming {
  QDEventLog from, to;
};

// The way of one file.
struct Move {
  QDWString from, interim, to;
};

bool Exists(const QDWString& path) { return !path.IsEmpty() && _waccess(path, 0) == 0; }

std::vector<Renaming> FindRenamings(const XmlNode* before, const XmlNode* after) {
  std::map<std::wstring, QDWString> new_names;
  for (const XmlNode* event : ChildrenAt(after, L"", L"event")) {
    new_names.try_emplace(event->Value(L"id").Text(), event->Value(L"name"));
  }
  std::vector<Renaming> renamings;
  for (const XmlNode* event : ChildrenAt(before, L"", L"event")) {
    const QDWString name = event->Value(L"name");
    const auto found = new_names.find(event->Value(L"id").Text());
    if (found != new_names.end() && found->second != name) {
      renamings.push_back({{{}, name, false}, {{}, found->second, false}});
    }
  }
  return renamings;
}

QDWString FreeName(const QDWString& path) {
  QDWString name = path;
  while (Exists(name)) name += L'~';
  return name;
}

// Both files of each log that the month has. Where it lacks one, `interim` is empty: what has that
// file's new name must make way all the same.
std::vector<Move> FindMoves(const std::vector<Renaming>& renamings, const QDDateTime& month) {
  std::vector<Move> moves;
  for (const auto& [from, to] : renamings) {
    Move files[2];
    for (const int kind : {QDEventLog::kRecords, QDEventLog::kAnnotations}) {
      Move& move = files[kind];
      from.EventFileName(move.from, month, kind);
      to.EventFileName(move.to, month, kind);
      if (Exists(move.from)) move.interim = FreeName(move.from);
    }
    if (!files[0].interim.IsEmpty() || !files[1].interim.IsEmpty()) {
      moves.insert(moves.end(), std::begin(files), std::end(files));
    }
  }
  return moves;
}

// All files leave their names before any takes a new one.
bool Carry(const std::vector<Move>& moves) {
  for (auto move = moves.begin(); move != moves.end(); ++move) {
    if (move->interim.IsEmpty() || _wrename(move->from, move->interim) == 0) continue;
    if (!Exists(move->from)) continue;  // two events had one name
    LogLine(L"%s cannot be renamed; the logs beside it keep their names\n", move->from.Text());
    while (move-- != moves.begin()) {
      if (!move->interim.IsEmpty()) _wrename(move->interim, move->from);
    }
    return false;
  }
  bool carried = true;
  for (const auto& [from, interim, to] : moves) {
    if (Exists(to)) PutAside(to, L"is in the way of a renamed event's log");
    if (!Exists(interim) || (!to.IsEmpty() && _wrename(interim, to) == 0)) continue;
    const bool is_back = _wrename(interim, from) == 0;
    LogLine(L"%s cannot become %s\n", (is_back ? from : interim).Text(), to.Text());
    carried = false;
  }
  return carried;
}

}  // namespace

bool RenameEventsFilesDataName(const XmlNode* before, const XmlNode* after) {
  const std::vector<Renaming> renamings = FindRenamings(before, after);
  bool renamed = true;
  ForEachMonthBack(QDMeridaneSetup::Get().DataPath(), [&](int year, int month) {
    renamed &= Carry(FindMoves(renamings, QDDateTime(year, month, 1, 0, 0, 0, 0, 0)));
  });
  return renamed;
}
