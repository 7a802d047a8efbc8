#pragma once

#include <atomic>
#include <optional>

#include "tools/dates/date_time.h"
#include "tools/xml/xml_document.h"

// What users call an EventStatus; empty for another number.
QDWString EventStatusText(int status);

// The news feed of the events. Its items are kept in html/channelevents.rss, oldest first; readers
// get html/events.rss from the web server. Used under the events' lock, but for GetRssActive.
class QDEventFeed {
 public:
  // Takes the node "Preferences/RSS", or null for no feed, and the items published before.
  void LoadRssCfg(const XmlNode* settings);
  bool GetRssActive() const { return is_active_; }
  int GetRssMaxNumberOfItems() const { return most_items_; }
  int GetRssNumberOfItems() const { return items_; }

  // Adds an item, for which the oldest make room. The description is HTML, the time UTC, the kind
  // an EventStatus.
  void PublishRSS(const QDWString& title, const QDWString& description, const QDDateTime& time,
                  int kind);
  bool HasNews() const { return has_news_; }
  // The feed's file, if anything was published since the last time. Save() replaces both files, and
  // needs no lock.
  std::optional<XmlDocument> TakeNews();
  static void Save(XmlDocument channel);

 private:
  void CreateEventsRSS();
  void SetLinks();
  static void CreateEventsRSSFile(const XmlNode& root);

  std::atomic<bool> is_active_ = false;
  int most_items_ = 20;
  int items_ = 0;
  bool has_news_ = false;
  XmlDocument channel_;
};
