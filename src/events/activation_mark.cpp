#include "events/activation_mark.h"

#include "platform/system/text/text.h"
#include "support/data_bytes.h"
#include "tools/crc16.h"
#include "tools/guid.h"

namespace {

// Where the mark lies in the last eight bytes of an id.
constexpr int kNotify = 3, kEvent = 4, kCondition = 6;

uint16_t Checksum(const void* bytes, size_t count) {
  QDCRC16 crc;
  crc.Add(bytes, count);
  return static_cast<uint16_t>(crc.Value());
}

}  // namespace

ActivationMark::ActivationMark(const GUID& event, const QDWString& condition, bool notify)
    : event(Checksum(&event, sizeof event)), notify(notify) {
  const std::string text = WideToUtf8(condition.View());
  this->condition = Checksum(text.data(), text.size());
}

ActivationMark::ActivationMark(const GUID& activation)
    : event(GetBig16(activation.Data4 + kEvent)),
      condition(GetBig16(activation.Data4 + kCondition)),
      notify(activation.Data4[kNotify] != 0) {}

GUID ActivationMark::NewActivation() const {
  GUID id;
  NewGUID(&id);
  id.Data4[kNotify] = notify;
  PutBig16(id.Data4 + kEvent, event);
  PutBig16(id.Data4 + kCondition, condition);
  return id;
}
