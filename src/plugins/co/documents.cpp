#include "plugins/co/documents.h"

#include "tools/texts/text_id.h"

namespace co {

std::vector<SensorPage> Pages(const std::vector<int>& sensors) {
  if (sensors.empty()) return {};
  size_t count = 1;
  while (sensors.size() / count > kMostOnAPage) ++count;
  if (sensors.size() % count != 0) ++count;

  std::vector<SensorPage> pages;
  SensorPage rest = sensors;
  const auto take = [&](size_t length) {
    pages.push_back(rest.first(length));
    rest = rest.subspan(length);
  };
  while (pages.size() + 1 < count) take(sensors.size() / count);
  if (rest.size() > kMostOnAPage) take(rest.size() / 2);
  take(rest.size());
  return pages;
}

QDText SensorName(int sensor) { return TextId(34592_text, sensor); }

QDText PageCaption(SensorPage page) {
  return SensorName(page.front()) + L" - " + SensorName(page.back());
}

namespace {

const PluginDocuments kDocuments(QDDriverDeviceCO::GetThisClass(), {.screen = WriteScreen,
                                                                    .selection = WriteSelection,
                                                                    .max_min = WriteMaxMinSelection,
                                                                    .read_setup = ReadSetup,
                                                                    .write_setup = WriteSetup});

}  // namespace
}  // namespace co
