#include "events/event_changes.h"

#include <algorithm>
#include <cerrno>

#include "platform/system/storage/many_files.h"
#include "tools/log_file.h"

bool EventChanges::Store(QDEventMailQueue& queue) {
  if (!mails.empty()) queue.Add(mails);
  CommitTogether disk;
  const auto has_no_room = [](const Record& one) {
    errno = 0;
    if (one.log.Append(one.activation, one.time, one.status, one.annotation)) return false;
    if (errno == ENOSPC || errno == EDQUOT || errno == EFBIG) return true;
    LogLine(L"A record of the event \"%s\" cannot be written\n", one.log.Name().Text());
    return false;
  };
  records.erase(records.begin(), std::ranges::find_if(records, has_no_room));
  if (!disk.Commit()) LogLine("The logs of the events cannot be written\n");
  if (news) QDEventFeed::Save(*news);
  return !alarms || SaveOpenAlarms(*alarms);
}
