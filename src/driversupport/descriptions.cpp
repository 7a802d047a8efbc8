#include "driversupport/descriptions.h"

#include <string>
#include <unordered_set>

namespace {

// Shared texts are equal when their addresses are.
auto Fields(const QDVariableDescription& d) {
  return std::make_tuple(d.name, d.title_xml, d.sample_mode, d.measure_units, d.units_factor,
                         d.decimals, d.user_unit_factor, d.user_decimals, d.flags, d.std_type,
                         d.std_code);
}

struct DescriptionHash {
  size_t operator()(const QDVariableDescription& d) const {
    size_t hash = 0;
    std::apply(
        [&hash](auto... field) {
          ((hash = (hash ^ std::hash<decltype(field)>()(field)) * 0x9E3779B97F4A7C15u), ...);
        },
        Fields(d));
    return hash ^ (hash >> 32);
  }
};
struct DescriptionEqual {
  bool operator()(const QDVariableDescription& a, const QDVariableDescription& b) const {
    return Fields(a) == Fields(b);
  }
};

// Elements keep their addresses as a set grows.
template <typename T, typename Hash = std::hash<T>, typename Equal = std::equal_to<T>>
class Pool {
 public:
  const T& Share(const T& value) {
    std::lock_guard lock(mutex_);
    return *values_.insert(value).first;
  }

 private:
  std::mutex mutex_;
  std::unordered_set<T, Hash, Equal> values_;
};

// Never destroyed: variables of static drivers use them to the program's end.
template <typename P>
P& ThePool() {
  static P* const pool = new P;
  return *pool;
}

}  // namespace

const wchar_t* SharedText(const wchar_t* text) {
  return ThePool<Pool<std::wstring>>().Share(text).c_str();
}

const char* SharedText(const char* text) {
  return ThePool<Pool<std::string>>().Share(text).c_str();
}

const QDVariableDescription* SharedDescription(const QDVariableDescription& description) {
  return &ThePool<Pool<QDVariableDescription, DescriptionHash, DescriptionEqual>>().Share(
      description);
}
