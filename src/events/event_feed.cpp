#include "events/event_feed.h"

#include <algorithm>

#include "events/event_file.h"
#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "support/version.h"
#include "tools/dates/date_text.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"

namespace {

// From the program's folder, as the web server finds them.
constexpr wchar_t kChannelFile[] = L"..\\html\\channelevents.rss";
constexpr wchar_t kFeedFile[] = L"..\\html\\events.rss";
constexpr int kTitle = 34441_text;

bool IsItem(const XmlNode* node) { return node->Tag() == L"item"; }

void AppendItem(QDString& text, const XmlNode& item) {
  text += "<item>";
  for (const XmlNode* child : item.Childs()) {
    if (child->Tag() == L"guid") {
      // Readers take any other one for an address.
      text += Format(R"(<guid isPermaLink="false">%s</guid>)", WideToUtf8(child->Value().View()))
                  .c_str();
    } else {
      child->CreateXmlCode(text);
    }
  }
  text += "</item>";
}

void SetTime(XmlNode& node, const wchar_t* tag, const QDDateTime& utc) {
  node.SetValue(tag, DateTime2RFC822(utc, true));
}

}  // namespace

QDWString EventStatusText(int status) {
  switch (status) {
    case kEventActivated:
      return QDLoadString(32724_text);
    case kEventDeactivated:
      return QDLoadString(32149_text);
    case kEventAcknowledged:
      return QDLoadString(32858_text);
  }
  return {};
}

void QDEventFeed::LoadRssCfg(const XmlNode* settings) {
  const bool is_active = settings && IsTrue(*settings, L"active");
  is_active_ = is_active;
  if (!is_active) return;
  if (const XmlNode* items = settings->Node(L"items")) most_items_ = ReadInt(items->Value());
  // What was published since the last time may not be in the file yet.
  if (!channel_.Root() && !channel_.Load(kChannelFile)) CreateEventsRSS();
  XmlNode& root = *channel_.Root();
  const QDWString old_link = root.Value(L"link");
  SetLinks();
  // The plant has another address: readers get the feed with it at once, and not with the next item
  // only. Who subscribes before the first item has to find a feed, if an empty one.
  has_news_ |= root.Value(L"link") != old_link || _waccess(kFeedFile, 0) != 0;
  // A feed must have a description. The files of earlier releases have none.
  if (!root.Node(L"description")) root.SetValue(L"description", root.Value(L"title"));
  items_ = static_cast<int>(std::count_if(root.ChildsBegin(), root.ChildsEnd(), IsItem));
}

void QDEventFeed::CreateEventsRSS() {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  channel_.Create(L"channel");
  channel_.SetFileName(kChannelFile);
  XmlNode& root = *channel_.Root();
  root.SetValue(L"title", QDLoadString(kTitle));
  root.NewChild(L"link");
  root.SetValue(L"language", setup.CurrentLanguage());
  root.NewChild(L"docs");
  root.SetValue(L"generator", QDFormat(L"%s %s", setup.ProgramName().Text(), kProgramVersion));
  SetTime(root, L"lastBuildDate", QDDateTime::UTC());
}

void QDEventFeed::SetLinks() {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  QDWString link = QDFormat(L"http://%s:%d", setup.RssUrl().Text(), setup.HttpServerPort());
  channel_.Root()->SetValue(L"link", link);
  channel_.Root()->SetValue(L"docs", link += L"/html");
}

void QDEventFeed::PublishRSS(const QDWString& title, const QDWString& description,
                             const QDDateTime& time, int kind) {
  XmlNode* const root = channel_.Root();
  if (!root) return;
  for (; items_ >= most_items_; --items_) {
    if (!root->EraseTag(L"item", 0)) return;
  }
  XmlNode& item = *root->NewChild(L"item");
  item.SetValue(L"title", title);
  item.SetValue(L"description", description);
  SetTime(item, L"pubDate", time);
  item.SetValue(L"category", EventStatusText(kind));
  // Without one, readers take an alarm that comes again for the old news.
  item.SetValue(L"guid", NewGuidText());
  SetTime(*root, L"lastBuildDate", QDDateTime::UTC());
  ++items_;
  has_news_ = true;
}

std::optional<XmlDocument> QDEventFeed::TakeNews() {
  return std::exchange(has_news_, false) ? std::optional(channel_) : std::nullopt;
}

void QDEventFeed::Save(XmlDocument channel) {
  channel.Save();
  CreateEventsRSSFile(*channel.Root());
}

void QDEventFeed::CreateEventsRSSFile(const XmlNode& root) {
  QDString text(kGrowBy65535);
  text += R"(<?xml version="1.0" encoding="UTF-8"?><rss version="2.0"><channel>)";
  for (const XmlNode* child : root.Childs()) {
    if (!IsItem(child)) child->CreateXmlCode(text);
  }
  for (auto child = root.ReverseChildsBegin(); child != root.ReverseChildsEnd(); ++child) {
    if (IsItem(*child)) AppendItem(text, **child);
  }
  text += "</channel></rss>";
  ReplaceFile(kFeedFile, text.View());
}
