#include "events/time_tables.h"

#include <algorithm>

#include "tools/log_file.h"

namespace {

constexpr int kLastYear = 9999;

int DateKey(int year, int month, int day) { return (year * 100 + month) * 100 + day; }

}  // namespace

bool QDTimeTable::LoadXml(const XmlNode& node) {
  id_ = node.Value(L"id");
  name_ = node.Value(L"name");
  return !id_.IsEmpty() && !name_.IsEmpty();
}

bool QDTimeTableDay::ParseTime(const QDWString& text, uint16_t& minutes) {
  if (text.GetLength() < 2) return false;
  const auto hour = static_cast<unsigned>(ReadInt(text.Left(2)));
  const auto minute = static_cast<unsigned>(ReadInt(text.Right(2)));
  if (hour > 24 || minute > 59 || (hour == 24 && minute != 0)) return false;
  minutes = static_cast<uint16_t>(hour * 60 + minute);
  return true;
}

bool QDTimeTableDay::LoadXml(const XmlNode& node) {
  for (const XmlNode* child : node.Childs()) {
    Slot slot{};
    if (child->Tag() == L"slot" && ParseTime(child->Value(L"from"), slot.from) &&
        ParseTime(child->Value(L"to"), slot.to) && slot.from <= slot.to) {
      slots_.push_back(slot);
    }
  }
  std::ranges::stable_sort(slots_, {}, &Slot::from);
  return QDTimeTable::LoadXml(node);
}

bool QDTimeTableDay::IsActive(const QDDateTime& time) const {
  const int minute = time.Hour() * 60 + time.Minute();
  for (const Slot& slot : slots_) {
    if (minute < slot.to) return minute < slot.from;
  }
  return true;
}

void QDTimeTableOfDays::LoadDays(const XmlNode& parent, int count, int before) {
  for (int day = 1; day <= count; ++day) {
    if (const XmlNode* name = parent.NodeV(L"day%d", day)) names_[before + day] = name->Value();
  }
}

// Links are made one by one, and none that closes a circle: so there never is one.
void QDTimeTableOfDays::Link(const Lookup& find) {
  for (const auto& [day, name] : names_) {
    const QDTimeTable* const table = find(name);
    std::set<const QDTimeTable*> seen;
    if (LeadsTo(table, this, seen)) {
      LogLine(L"The time table \"%s\" cannot use \"%s\", which leads back to it\n", Name().Text(),
              table->Name().Text());
    } else if (table) {
      tables_[day] = table;
    }
  }
}

bool QDTimeTableOfDays::LeadsTo(const QDTimeTable* from, const QDTimeTable* to,
                                std::set<const QDTimeTable*>& seen) {
  if (from == to) return true;
  const auto* const days = dynamic_cast<const QDTimeTableOfDays*>(from);
  return days && seen.insert(from).second &&
         std::ranges::any_of(days->tables_,
                             [&](const auto& day) { return LeadsTo(day.second, to, seen); });
}

bool QDTimeTableOfDays::IsActive(const QDDateTime& time) const {
  const auto day = tables_.find(DayKey(time));
  return day == tables_.end() || day->second->IsActive(time);
}

bool QDTimeTableWeek::LoadXml(const XmlNode& node) {
  LoadDays(node, 7, 0);
  return QDTimeTable::LoadXml(node);
}

bool QDTimeTableCalendar::LoadXml(const XmlNode& node) {
  std::set<int> years;
  for (const XmlNode* child : node.Childs()) {
    const QDWString text = child->Value(L"year");
    const int year = std::clamp(ReadInt(text), 0, kLastYear);
    if (child->Tag() != L"year" || text.View() != std::to_wstring(year)) continue;
    if (!years.insert(year).second) continue;
    for (int month = 1; month <= 12; ++month) {
      if (const XmlNode* days = child->NodeV(L"month%d", month)) {
        LoadDays(*days, 31, DateKey(year, month, 0));
      }
    }
  }
  return QDTimeTable::LoadXml(node);
}

int QDTimeTableCalendar::DayKey(const QDDateTime& time) const {
  return DateKey(time.Year(), time.Month(), time.Day());
}
