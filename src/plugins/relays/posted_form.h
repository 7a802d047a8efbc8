#pragma once

#include <cstdint>
#include <map>
#include <optional>

#include "plugins/relays/documents.h"

namespace relay {

// What a posted form says of one channel of the relay of that name: the channel of the last "ch=".
// The drivers check the channel, and the values against their tables.
class PostedForm {
 public:
  PostedForm(const wchar_t* relay, const Parameters& parameters, const XmlDocument& posted);

  int Channel() const { return channel_; }
  bool Has(const wchar_t* field) const { return texts_.contains(field); }
  // Cut to a whole number. Nothing when it is missing, no number, below 0 or above `highest`: taken
  // for 0, it could switch a channel off.
  std::optional<int> Get(const wchar_t* field, int highest = UINT16_MAX) const;

 private:
  int channel_ = -1;
  std::map<QDWString, QDWString> texts_;  // by field
};

}  // namespace relay
