#include "core/dde_values.h"

#include "driversupport/driver_variable.h"
#include "driversupport/locked_driver.h"
#include "driversupport/value_equality.h"
#include "tools/format.h"
#include "tools/numbers.h"

namespace {

constexpr size_t kLongestTopic = 255;
constexpr size_t kLongestItem = 63;

QDWString DeviceOf(const DdeName& topic) { return QDWString(topic.text.substr(0, kLongestTopic)); }

QDWString VariableOf(const DdeName& topic, const DdeName& item, bool in_capitals) {
  QDWString code(item.text.substr(0, kLongestItem));
  if (in_capitals) code.MakeUpper();
  return QDFormat(L"%s.%s", DeviceOf(topic).View(), code.View());
}

// A spreadsheet's table of one row and one column, which holds a number.
std::string TableOf(double number) {
  constexpr char kHead[] = {0x10, 0, 4, 0, 1, 0, 1, 0, 1, 0, 8, 0};
  return std::string(kHead, sizeof kHead).append(reinterpret_cast<char*>(&number), sizeof number);
}

// A line with its terminating zero.
template <typename Text>
Text LineOf(double number, int decimals) {
  Text text;
  if (QDDDEServer::Get()->UseLocalNumberFormat()) {
    FormatNumber(text, number, decimals, true);
  } else {
    for (const char digit : Format("%f", number)) text += digit;
  }
  for (const char end : {'\r', '\n', '\0'}) text += end;
  return text;
}

std::string Utf16Bytes(std::wstring_view text) {
  std::string bytes;
  for (const wchar_t unit : text) bytes += {static_cast<char>(unit), static_cast<char>(unit >> 8)};
  return bytes;
}

}  // namespace

// A variable that clients follow, and its value as they know it.
class QDDDEValues::QDTopicItem : public std::enable_shared_from_this<QDTopicItem> {
 public:
  QDTopicItem(const Pair& pair, QDDriverVariable& variable) : pair_(pair), name_(variable.Name()) {
    variable.Value(value_);
    TakeDecimals(variable);
    AllItems()[pair_] = this;
  }
  ~QDTopicItem() { AllItems().erase(pair_); }

  // The next Update sends the value, changed or not.
  void Announce() { pending_ = true; }

  void Update() {
    if (!TakeChange() && !std::exchange(pending_, false)) return;
    QDDDEServer::Get()->DDEInstance().DdePostAdvise(pair_.first, pair_.second);
  }

  void Render(DdeMessage& message) const {
    const double number = value_.Numeric();
    if (message.format == kXlTable) {
      message.data = TableOf(number);
    } else if (message.format == CF_UNICODETEXT) {
      message.data = Utf16Bytes(LineOf<QDWString>(number, decimals_).View());
    } else {
      if (message.format != CF_OEMTEXT) message.format = CF_TEXT;
      message.data = LineOf<QDString>(number, decimals_).View();
    }
  }

 private:
  // While the device is missing or has no value, the last one stays.
  bool TakeChange() {
    QDDriverVariable variable(name_);
    QDValue value;
    if (!variable.Lock() || !variable.ReadValue(value) || EqualValues(value, value_)) return false;
    value_ = std::move(value);
    TakeDecimals(variable);
    return true;
  }

  void TakeDecimals(QDDriverVariable& variable) {
    if (tagSVariableInfo info; variable.Info(info)) decimals_ = info.decimals;
  }

  const Pair pair_;
  const QDWString name_;
  QDValue value_;
  int decimals_ = 3;
  bool pending_ = false;
};

std::map<QDDDEValues::Pair, QDDDEValues::QDTopicItem*>& QDDDEValues::AllItems() {
  static std::map<Pair, QDTopicItem*> items;
  return items;
}

bool QDDDEValues::CanConnect(const DdeName& topic) {
  return static_cast<bool>(LockedDriver(DeviceOf(topic)));
}

std::unique_ptr<QDDDEConversation> QDDDEValues::Connect() {
  return std::make_unique<QDDDEValues>();
}

void QDDDEValues::UpdateValues() {
  for (const auto& [pair, item] : AllItems()) item->Update();
}

std::shared_ptr<QDDDEValues::QDTopicItem> QDDDEValues::NewItem(const Pair& pair) {
  if (const auto known = AllItems().find(pair); known != AllItems().end()) {
    return known->second->shared_from_this();
  }
  // The codes of instruments are capitals; those that users give, and remote ones, need not be.
  for (const bool in_capitals : {true, false}) {
    QDDriverVariable variable(VariableOf(pair.first, pair.second, in_capitals));
    if (variable.Lock()) return std::make_shared<QDTopicItem>(pair, variable);
  }
  return nullptr;
}

bool QDDDEValues::AdviseStart(const DdeName& topic, const DdeName& item) {
  const Pair pair(topic, item);
  if (items_.contains(pair)) return true;
  const std::shared_ptr<QDTopicItem> followed = NewItem(pair);
  if (!followed) return false;
  followed->Announce();
  items_[pair] = followed;
  return true;
}

void QDDDEValues::AdviseStop(const DdeName& topic, const DdeName& item) {
  items_.erase({topic, item});
}

bool QDDDEValues::AdviseRequest(DdeMessage& message) {
  const auto item = items_.find({message.topic, message.item});
  if (item == items_.end()) return false;
  item->second->Render(message);
  return true;
}
