#include "driversupport/devices/common/user_titles.h"

#include "driversupport/variable_titles.h"
#include "tools/format.h"

QDString ChannelTitle(const QDWString& description, int text_id, int number) {
  const QDString text = description.IsEmpty() ? QDFormat("IDS_%05d", text_id)
                                              : QDString(WideToUtf8(description.View()));
  QDString title;
  if (description.IsEmpty() && number != 0) {
    JoinVarParamTitle(title, text, number);
  } else if (text.StartsWith("<text")) {
    // JoinVarTitle would take it for a ready piece of a title.
    Text2Xml(title, text);
    title = QDFormat("<textStr>%s</textStr>", title);
  } else {
    JoinVarTitle(title, text.Text());
  }
  return title;
}

void ForEachDescription(const XmlNode* channels, int count,
                        const std::function<void(int, const QDWString&)>& use) {
  if (!channels) return;
  for (const XmlNode* channel : channels->Childs()) {
    const int number = ReadInt(channel->Value(L"Num"));
    if (number >= 1 && number <= count) use(number, channel->Value(L"Description"));
  }
}
