#include "tools/question.h"

#include <utility>

namespace {

std::function<bool(int)>& Asker() {
  static std::function<bool(int)> asker;
  return asker;
}

}  // namespace

bool QDAskYesNo(int text_id) { return Asker() && Asker()(text_id); }

void QDSetQuestionAsker(std::function<bool(int text_id)> asker) { Asker() = std::move(asker); }
