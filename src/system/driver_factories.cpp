// The only place that knows which class serves which driver type.
#include "support/driver_types.h"
#include "system/comm_system.h"

using namespace driver_type;

namespace {

struct TypeRow {
  const wchar_t* type;
  QDDriver* (*make)();
};

// The arguments choose between types that share a class.
template <typename Driver, int... arguments>
QDDriver* Make() {
  return new Driver(arguments...);
}

const std::vector<TypeRow> kParentTypes = {};
const std::vector<TypeRow> kChildTypes = {};
const std::vector<TypeRow> kVirtualTypes = {};

QDDriver* New(std::span<const TypeRow> rows, std::wstring_view type) {
  for (const TypeRow& row : rows) {
    if (row.type == type) return row.make();
  }
  return nullptr;
}

// Configurations also hold these two in capitals.
const wchar_t* TypeWord(std::wstring_view type) {
  if (type == L"MERDAN") return kMerdan;
  if (type == L"KESTROM") return kKestrom;
  return type.data();
}

}  // namespace

QDDriver* QDCommSystem::NewParentDriver(const wchar_t* type) {
  return New(kParentTypes, TypeWord(type));
}

QDDriver* QDCommSystem::NewChildDriver(const wchar_t* type) { return New(kChildTypes, type); }

QDDriver* QDCommSystem::NewVirtualDriver(const wchar_t* type) { return New(kVirtualTypes, type); }
