#include "platform/ui/testing/walk.h"

#include <gtest/gtest-spi.h>

#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "platform/ui/item_controls.h"
#include "testing/temporary_root.h"
#include "tools/texts/string_table.h"

namespace {

using namespace ui;

enum { kPages = 10, kField, kInner, kRadio, kOnSecondPage = 20 };
constexpr Control kControls[] = {
    {kPages, kTabs, {}, {.rect = {0, 0, 100, 20}}},
    {kField, kEdit, {}, {.rect = {0, 20, 100, 34}}},
    {kInner, kPushButton, L"More", {.rect = {0, 36, 100, 50}}},
    {kRadio, kRadioButton, L"A", {.group = true, .rect = {0, 52, 40, 62}}},
    {kRadio + 1, kRadioButton, L"B", {.rect = {50, 52, 90, 62}}},
    {kOnSecondPage, kLabel, L"Hi", {.hidden = true, .rect = {0, 64, 22, 74}}},
};
constexpr Template kTable{{100, 80}, kFixedFrame, kControls};

enum class Flaw { kNone, kCutInSpanish, kUnfilled, kKeepsTab, kWrites };

// The flaw is that of the dialog which its button opens.
class Sample : public CDialog {
 public:
  Sample(const TemporaryRoot& root, Flaw own, Flaw inner)
      : CDialog(kTable), root_(root), own_(own) {
    OnClick(kInner, [&root, inner](const Notice&) -> LRESULT {
      return Sample(root, inner, Flaw::kNone).DoModal();
    });
    OnSelect(kPages, [this](const Notice& notice) -> LRESULT {
      return ShowDlgItem(kOnSecondPage, notice.item == 1), 0;
    });
  }
  bool OnInitDialog() override {
    for (int i = 0; i < 2; ++i) Item<CTabCtrl>(kPages).InsertItem(i, L"Page");
    if (own_ == Flaw::kCutInSpanish) SetDlgItemText(kOnSecondPage, QDLoadString(440));
    if (own_ == Flaw::kCutInSpanish) GetDlgItem(kOnSecondPage)->SetClientSize({24, 16});
    if (own_ == Flaw::kUnfilled) SetWindowText(L"Channel %d");
    return true;
  }
  bool PreTranslateKey(int key) override {
    return own_ == Flaw::kKeepsTab && key == VK_TAB && GetDlgItem(kInner)->HasFocus();
  }
  void OnCancel() override {
    if (own_ == Flaw::kWrites) root_.Write(L"C:\\plant\\a.xcfg", "changed");
    CDialog::OnCancel();
  }

 private:
  const TemporaryRoot& root_;
  const Flaw own_;
};

TEST(Walk, FindsWhatIsWrongWithADialog) {
  const struct {
    Flaw flaw;
    const char* failure;
  } cases[] = {
      {Flaw::kNone, nullptr},
      {Flaw::kCutInSpanish, "20 \"Mayo\" is cut"},
      {Flaw::kUnfilled, "is not filled in: Channel %d"},
      {Flaw::kKeepsTab, "Tab does not reach 13"},
      {Flaw::kWrites, "was written: /drive_c/plant/a.xcfg"},
  };
  for (const auto& c : cases) {
    const TemporaryRoot root;
    root.Write(L"C:\\plant\\a.xcfg", "stored");
    testing::TestPartResultArray failures;
    {
      const testing::ScopedFakeTestPartResultReporter catcher(&failures);
      Walk({{"inner", [&] { Sample(root, Flaw::kNone, c.flaw).DoModal(); }, {kInner}}});
    }
    std::string all;
    for (int i = 0; i < failures.size(); ++i) all += failures.GetTestPartResult(i).message();
    EXPECT_TRUE(c.failure ? all.find(c.failure) != all.npos : all.empty()) << all;
  }
}

}  // namespace
