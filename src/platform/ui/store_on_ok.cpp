#include "platform/ui/store_on_ok.h"

#include <utility>

namespace ui {

namespace {

StoreOnOk* innermost = nullptr;

}  // namespace

StoreOnOk::StoreOnOk(Store store)
    : store_(std::move(store)), outer_(std::exchange(innermost, this)) {}

StoreOnOk::~StoreOnOk() { innermost = outer_; }

void StoreOnOk::Begin(CDialog& dialog) {
  if (innermost && !innermost->dialog_) innermost->dialog_ = &dialog;
}

bool StoreOnOk::MayEnd(CDialog& dialog) {
  for (StoreOnOk* one = innermost; one; one = one->outer_) {
    if (one->dialog_ == &dialog) return one->store_(dialog);
  }
  return true;
}

}  // namespace ui
