#pragma once

#include "core/dde_server.h"

// The DDE service of device values: a topic is a device, by its id or name, and an item one of its
// variables. A link holds no device, and so outlasts changes of mode and of the configuration.
class QDDDEValues : public QDDDEConversation {
 public:
  static constexpr wchar_t kService[] = L"RNSTDValues";

  // For QDDDEServer::AddService.
  static bool CanConnect(const DdeName& topic);
  static std::unique_ptr<QDDDEConversation> Connect();

  // Once a second: sends each value that has changed, and the first one of each new link.
  static void UpdateValues();

  bool AdviseStart(const DdeName& topic, const DdeName& item) override;
  void AdviseStop(const DdeName& topic, const DdeName& item) override;
  bool AdviseRequest(DdeMessage& message) override;

 private:
  class QDTopicItem;
  using Pair = std::pair<DdeName, DdeName>;

  static std::shared_ptr<QDTopicItem> NewItem(const Pair& pair);
  // What any conversation follows; each is read once, however many do.
  static std::map<Pair, QDTopicItem*>& AllItems();

  std::map<Pair, std::shared_ptr<QDTopicItem>> items_;
};
