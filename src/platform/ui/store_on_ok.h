#pragma once

#include <functional>

class CDialog;

namespace ui {

// While this lives, the next modal dialog ends with IDOK only once `store` has answered true; after
// false it stays open with all that it holds. Window thread only; scopes may lie within each other.
class StoreOnOk {
 public:
  using Store = std::function<bool(CDialog& dialog)>;

  explicit StoreOnOk(Store store);
  ~StoreOnOk();
  StoreOnOk(const StoreOnOk&) = delete;
  StoreOnOk& operator=(const StoreOnOk&) = delete;

  // Of the dialogs themselves: one begins, and it wants to end.
  static void Begin(CDialog& dialog);
  static bool MayEnd(CDialog& dialog);

 private:
  Store store_;
  CDialog* dialog_ = nullptr;
  StoreOnOk* const outer_;
};

}  // namespace ui
