#pragma once

#include <initializer_list>
#include <optional>
#include <vector>

#include "tools/xml/xml_document.h"

// One numbered channel of a posted set-up form:
//
//   <analogInputCfg><id>analogInput3:Plant.cfg</id>
//     <variable><id>analogInput3:Plant.zero</id><value>4</value></variable></analogInputCfg>
//
// It points into the form.
class PostedItem {
 public:
  // Those of a kind ("analogInput") that are numbered from 1 to `count`, in the form's order.
  static std::vector<PostedItem> AllOf(const XmlNode& form, const wchar_t* kind, int count);

  int Number() const { return number_; }
  // The one that the item's own id names.
  const QDWString& Device() const { return device_; }
  // What it last gives that field of that device; nothing when that is no value.
  std::optional<QDWString> Value(const wchar_t* device, const wchar_t* field) const;
  // Whether those that it gives of these fields are numbers; an empty one is 0.
  bool HasNumbers(const wchar_t* device, std::initializer_list<const wchar_t*> fields) const;

 private:
  const XmlNode* node_ = nullptr;
  QDWString name_, device_;
  int number_ = 0;
};
