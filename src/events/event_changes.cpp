#include "events/event_changes.h"

#include "platform/system/storage/many_files.h"
#include "tools/log_file.h"

bool EventChanges::Store(QDEventMailQueue& queue) {
  if (!mails.empty()) queue.Add(mails);
  CommitTogether disk;
  for (const auto& [log, activation, time, status, annotation] : records) {
    if (log.Append(activation, time, status, annotation)) continue;
    LogLine(L"A record of the event \"%s\" cannot be written\n", log.Name().Text());
  }
  if (!disk.Commit()) LogLine("The logs of the events cannot be written\n");
  if (news) QDEventFeed::Save(*news);
  return !alarms || SaveOpenAlarms(*alarms);
}
