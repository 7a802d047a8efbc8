#include "core/ui/edited_document.h"

#include <gtest/gtest.h>

#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "platform/ui/testing/script.h"
#include "testing/temporary_root.h"

TEST(EditedDocument, StartsEmptyWithoutLosingADamagedFile) {
  const TemporaryRoot root;
  XmlDocument document;
  EXPECT_TRUE(LoadForEditing(nullptr, document, L"C:\\a.xcal", L"groups"));  // missing: no word
  EXPECT_EQ(document.Root()->Tag(), L"groups");

  root.Write(L"C:\\a.xcal", "<groups><half");
  root.Write(L"C:\\a.xcal.1", "an earlier one");
  ui::Script script;
  script.OnMessage(61700);
  EXPECT_TRUE(LoadForEditing(nullptr, document, L"C:\\a.xcal", L"groups"));
  document.Root()->SetValue(L"name", L"New");
  EXPECT_TRUE(SaveEdited(nullptr, document));
  EXPECT_EQ(root.Read(L"C:\\a.xcal.1"), "an earlier one");
  EXPECT_EQ(root.Read(L"C:\\a.xcal.2"), "<groups><half");

  XmlDocument again;
  EXPECT_TRUE(LoadForEditing(nullptr, again, L"C:\\a.xcal", L"groups"));
  EXPECT_EQ(again.Value(L"name"), L"New");
}

namespace {

constexpr ui::Control kControls[] = {{IDOK, ui::kPushButton, L"OK"}};
constexpr ui::Template kDialog{{100, 40}, ui::kFixedFrame, kControls};

class Editor : public CDialog {
 public:
  Editor() : CDialog(kDialog, nullptr) {}
  void OnOK() override {
    ShowWindow(false);  // for a question of its own
    CDialog::OnOK();
  }
};

}  // namespace

TEST(EditedDocument, StaysInItsEditorUntilItIsStored) {
  const TemporaryRoot root;
  XmlDocument document;
  document.Create(L"main");
  document.Root()->SetValue(L"a/name", L"old");
  root.Write(L"C:\\a.xml\\x", "");  // a folder cannot be written
  document.SetFileName(L"C:\\a.xml");
  const auto press_ok = [](ui::User& user) { user.Click(IDOK); };
  ui::Script script;
  script.On<Editor>(press_ok).OnMessage(61702, IDCANCEL).On<Editor>([&](ui::User& user) {
    EXPECT_TRUE(user.Window().IsWindowVisible());
    EXPECT_EQ(document.Value(L"a/name"), L"old");
    EXPECT_FALSE(document.Dirty()) << "nothing is stored behind the user's back";
    document.SetFileName(L"C:\\b.xml");
    user.Click(IDOK);
  });
  EXPECT_TRUE(EditAndSave(nullptr, document, L"a", [](XmlNode& copy) {
    copy.SetValue(L"name", L"new");
    return Editor().DoModal();
  }));
  EXPECT_NE(root.Read(L"C:\\b.xml").find("<name>new<"), std::string::npos);
}
