#pragma once

#include <optional>
#include <vector>

#include "events/event_feed.h"
#include "events/event_log.h"
#include "events/mail_queue.h"
#include "events/open_alarms.h"

// What events have done and have still to store. It is gathered under their lock, and stored
// without: no alarm waits for the disk that another one needs.
struct EventChanges {
  struct Record {
    QDEventLog log;
    GUID activation;
    QDDateTime time;
    EventStatus status;
    QDString annotation;
  };

  std::vector<QDEventMail> mails;
  std::vector<Record> records;  // in the order in which they came
  std::optional<OpenAlarms> alarms;
  std::optional<XmlDocument> news;

  bool IsEmpty() const { return mails.empty() && records.empty() && !alarms && !news; }
  // The mails go first: after a kill an alarm is rather mailed twice than not at all. The open
  // alarms go last, as what the logs have had since is taken from there. False when these could not
  // be stored. Leaves the records for which the disk has no room.
  bool Store(QDEventMailQueue& queue);
};
