#include <gtest/gtest.h>

#include "imagelibrary/image_library_dialog.h"
#include "imagelibrary/image_preview.h"
#include "platform/ui/application.h"
#include "platform/ui/testing/walk.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "tools/format.h"
#include "tools/texts/locale_information.h"

namespace {

using namespace ui;
using namespace std::string_literals;
using Dialog = CDlgManagerImage;

enum { kImages = 5659, kTree = 5676, kAddCategory, kRemoveCategory = 5679, kAddImage };
constexpr wchar_t kTreeFile[] = L"C:\\Images\\images.xcfg";
constexpr COLORREF kRed = RGB(255, 0, 0);

std::string Encoded(int width, int height, COLORREF colour, CBitmap::Format format) {
  return std::string(CBitmap(width, height, colour).Encode(format).View());
}

std::string Words(std::initializer_list<uint32_t> words) {
  return {reinterpret_cast<const char*>(words.begin()), words.size() * 4};
}

// Has one red pixel, whatever it claims.
std::string Bmp(uint32_t width, uint32_t height) {
  return "BM" + Words({58, 0, 54, 40, width, height, 0x180001, 0, 4, 0, 0, 0, 0, 0xFF0000});
}

std::string RedPcx() {
  std::string header(128, 0);
  header.replace(0, 4, "\x0A\x05\x01\x08");
  header[65] = 3;
  header[66] = 1;
  return header + "\xC1\xFF\0\0"s;
}

const std::string kRedGif = "GIF89a\1\0\1\0\x80\0\0\xFF\0\0\0\0\0,\0\0\0\0\1\0\1\0\0\2\2D\1\0;"s;

class ImageLibrary : public testing::Test {
 protected:
  ImageLibrary() { setup.SetImagesPath(L"C:\\Images\\"); }

  // Pump and Valve in "Hall", Pump also in "Yard/Tank".
  void Fill() {
    root.Write(L"C:\\in.png", Encoded(1000, 500, RGB(40, 120, 200), CBitmap::kPng));
    QDImageLibrary library;
    XmlNode& hall = library.AddCategory(library.Root(), L"Hall");
    for (const wchar_t* name : {L"Pump", L"Valve"}) library.Import(L"C:\\in.png", name, hall);
    library.List(library.AddCategory(library.AddCategory(library.Root(), L"Yard"), L"Tank"),
                 L"Pump");
    ASSERT_TRUE(library.Save());
  }

  // As a restart finds it: each category in brackets, with its name and its pictures.
  static std::wstring Stored(XmlNode* category = nullptr) {
    if (!category) return Stored(&QDImageLibrary().Root());
    std::wstring text = category->Value(L"name").Text();
    for (const QDWString& name : QDImageLibrary::Images(*category)) text += Format(L" %s", name);
    for (XmlNode* inner : QDImageLibrary::SubCategories(*category)) {
      text += L"(" + Stored(inner) + L")";
    }
    return text;
  }

  static HTREEITEM Find(User& user, const wchar_t* name, HTREEITEM below = nullptr) {
    auto& tree = user.Window().Item<CTreeCtrl>(kTree);
    tree.Expand(below);
    for (HTREEITEM item = tree.GetChildItem(below); item; item = tree.GetNextSiblingItem(item)) {
      if (tree.GetItemText(item) == name) return item;
      if (HTREEITEM inner = Find(user, name, item)) return inner;
    }
    return nullptr;
  }

  static POINT PlaceOf(User& user, const wchar_t* category) {
    const RECT place = user.Window().Item<CTreeCtrl>(kTree).GetItemRect(Find(user, category));
    return {place.left + 25, place.top + 5};
  }

  static void Drag(User& user, int id, POINT from, const wchar_t* to, int keys = 0) {
    user.MouseDown(id, from);
    for (const int step : {1, 15, 16}) user.MouseMove(id, {from.x + step, from.y});
    user.MouseMove(kTree, PlaceOf(user, to));
    user.MouseUp(kTree, PlaceOf(user, to), keys);
  }

  static int Keep() { return Dialog(nullptr, false, L"").DoModal(); }

  const TemporaryRoot root;
  QDMeridaneSetup setup;
};

TEST_F(ImageLibrary, ImportsEveryKindOfPictureIntoANewCategory) {
  const std::pair<const wchar_t*, std::string> files[] = {
      {L"C:\\e.bmp", Bmp(1, 1)}, {L"C:\\D.jpg", Encoded(30, 20, kRed, CBitmap::kJpeg)},
      {L"C:\\c.gif", kRedGif},   {L"C:\\b.png", Encoded(2048, 1024, kRed, CBitmap::kPng)},
      {L"C:\\a.pcx", RedPcx()},
  };
  Script script;
  script.On<Dialog>([](User& user) { user.Click(kAddCategory), user.EditLabel(L"Hall"); });
  for (const auto& [path, bytes] : files) {
    root.Write(path, bytes);
    script.On<Dialog>([](User& user) { user.Click(kAddImage); }).OnPath(path);
  }
  script.On<Dialog>([](User& user) {
    auto& list = user.Window().Item<CListCtrl>(kImages);
    EXPECT_TRUE(list.IsSelected(0));
    EXPECT_TRUE(ui::WaitFor([&] { return list.GetItemImage(4) > 0; }));
    user.Click(IDCANCEL);
  });
  EXPECT_EQ(Keep(), IDOK);
  EXPECT_EQ(Stored(), L"(Hall a b c D e)");
  for (const wchar_t* name : {L"a", L"b", L"c", L"D", L"e"}) {
    const COLORREF pixel = QDImageLibrary::ReadImage(name).GetPixelColor(0, 0);
    EXPECT_TRUE(GetRValue(pixel) > 245 && GetBValue(pixel) < 10) << name;
  }
  const CBitmap thumbnail = QDImageLibrary::ReadThumbnail(L"b");
  EXPECT_EQ(thumbnail.Pixel(0, 15), kMagenta);
  EXPECT_EQ(thumbnail.Pixel(0, 16), kRed);
  EXPECT_NE(root.Read(L"C:\\Images\\b.ximg").find("<imageId><id>"), std::string::npos);
}

TEST_F(ImageLibrary, FindsPicturesAgainAfterAKill) {
  Fill();
  const std::string before = root.Read(kTreeFile);
  QDImageLibrary library;
  EXPECT_EQ(library.Import(L"C:\\in.png", L"Fan", library.Root()), 0);
  EXPECT_EQ(Stored(), L" Fan(Hall Pump Valve)(Yard(Tank Pump))") << "before its window is closed";
  root.Write(kTreeFile, before);  // killed before the tree was stored
  EXPECT_EQ(Stored(), L" Fan(Hall Pump Valve)(Yard(Tank Pump))");
}

TEST_F(ImageLibrary, ShowsNoPictureByTheThumbnailOfAnother) {
  Fill();
  const auto is_blue = [] {
    const COLORREF pixel = QDImageLibrary::ReadThumbnail(L"Pump").Pixel(16, 16);
    return GetBValue(pixel) > 190 && GetGValue(pixel) < 130;
  };
  root.Write(L"C:\\green.png", Encoded(30, 30, RGB(0, 255, 0), CBitmap::kPng));
  root.Write(L"C:\\Images\\Pump.img~\\x", "");  // in the way of the new picture
  QDImageLibrary library;
  EXPECT_EQ(library.Import(L"C:\\green.png", L"Pump", library.Root()), 61800);
  EXPECT_TRUE(is_blue());

  for (const wchar_t* file : {L"C:\\Images\\Pump.limg", L"C:\\Images\\Pump.ximg"}) {
    ASSERT_TRUE(DeleteFileW(file));  // killed before they were stored
  }
  QDImageLibrary after_kill;
  EXPECT_TRUE(is_blue());
  EXPECT_NE(root.Read(L"C:\\Images\\Pump.ximg"), "");
}

TEST_F(ImageLibrary, KeepsAPictureWhoseReplacementIsRefused) {
  Fill();
  const std::string before = root.Read(L"C:\\Images\\Pump.img");
  const std::pair<std::string, int> cases[] = {
      {"no picture", 34019},
      {Bmp(8000, 6000), 34021},  // more than is ever decoded
      {Bmp(1, 1) + std::string(2 << 20, 0), 34020},
      {Encoded(2049, 10, kRed, CBitmap::kPng), 34021},
  };
  for (const auto& [bytes, message] : cases) {
    root.Write(L"C:\\Pump.bmp", bytes);
    Script script;
    script.On<Dialog>([](User& user) { user.Click(kAddImage), user.Press(VK_ESCAPE); })
        .OnPath(L"C:\\Pump.bmp")
        .OnMessage(33842, IDYES)
        .OnMessage(message);
    EXPECT_EQ(Keep(), IDCANCEL);
    EXPECT_EQ(root.Read(L"C:\\Images\\Pump.img"), before);
  }
}

TEST_F(ImageLibrary, RenamesACategoryOnlyToAFreeAndValidName) {
  Fill();
  const auto rename = [](const wchar_t* name) {
    return [name](User& user) {
      user.PickNode(kTree, Find(user, L"Hall"));
      user.Window().GetDlgItem(kTree)->SetFocus();
      user.Press(VK_F2);
      user.EditLabel(name);
    };
  };
  Script script;
  script.On<Dialog>(rename(L"a/b"))
      .OnMessage(32764)
      .On<Dialog>(rename(L"Yard"))
      .OnMessage(34228)
      .On<Dialog>([](User& user) { user.EditLabel(L"Zone"), user.Close(); });
  EXPECT_EQ(Keep(), IDOK);
  EXPECT_EQ(Stored(), L"(Zone Pump Valve)(Yard(Tank Pump))");
}

TEST_F(ImageLibrary, MovesAndCopiesByDragging) {
  const struct {
    const wchar_t *category, *to;
    bool picture;
    int keys;
    const wchar_t* after;
  } cases[] = {
      {L"Hall", L"Yard", true, 0, L"(Hall Valve)(Yard Pump(Tank Pump))"},
      {L"Hall", L"Tank", true, MK_CONTROL, L"(Hall Pump Valve)(Yard(Tank Pump))"},
      {L"Hall", L"Tank", false, 0, L"(Yard(Tank Pump(Hall Pump Valve)))"},
      {L"Tank", L"Yard", false, MK_CONTROL, L"(Hall Pump Valve)(Yard(Tank Pump)(Tank_1 Pump))"},
      {L"Tank", L"Yard", false, 0, L"(Hall Pump Valve)(Yard(Tank Pump))"},
      {L"Yard", L"Tank", false, 0, L"(Hall Pump Valve)(Yard(Tank Pump))"},
  };
  for (const auto& c : cases) {
    for (const wchar_t* name : {L"Pump", L"Valve"}) {
      DeleteFileW(QDFormat(L"C:\\Images\\%s.img", name));
    }
    root.Write(kTreeFile, "<root></root>");
    Fill();
    Script script;
    script.On<Dialog>([&c](User& user) {
      user.PickNode(kTree, Find(user, c.category));
      const RECT first = user.Window().Item<CListCtrl>(kImages).GetItemRect(0);
      const POINT picture{first.left + first.Width() / 2, first.top + 30};
      Drag(user, c.picture ? kImages : kTree, c.picture ? picture : PlaceOf(user, c.category), c.to,
           c.keys);
      user.Press(VK_ESCAPE);
    });
    Keep();
    EXPECT_EQ(Stored(), c.after);
  }
}

TEST_F(ImageLibrary, RemovesFilesWithThePicturesLastListing) {
  Fill();
  Script script;
  script
      .On<Dialog>([](User& user) {
        user.PickNode(kTree, Find(user, L"Hall"));
        user.Click(kRemoveCategory);
        EXPECT_EQ(FindFiles(L"C:\\Images\\Valve.*").size(), 0u);
        EXPECT_EQ(FindFiles(L"C:\\Images\\Pump.*").size(), 3u);
        user.PickNode(kTree, Find(user, L"Tank"));
        user.Window().Item<CListCtrl>(kImages).Select(0);
        user.Window().GetDlgItem(kImages)->SetFocus();
        user.Press(VK_DELETE);
        user.Close();
      })
      .OnMessage(34225, IDYES)
      .OnMessage(33898, IDYES);
  EXPECT_EQ(Keep(), IDOK);
  EXPECT_EQ(Stored(), L"(Yard(Tank))");
  EXPECT_EQ(FindFiles(L"C:\\Images\\*").size(), 1u);
}

TEST_F(ImageLibrary, RemovesNothingOutsideItsFolder) {
  root.Write(L"C:\\other.img", "kept");
  root.Write(kTreeFile,
             "<root><nodes><node><name>A</name><images><image>..\\other</image></images>"
             "</node></nodes></root>");
  QDImageLibrary library;
  library.RemoveCategory(library.Root(), *QDImageLibrary::SubCategory(library.Root(), L"A"));
  EXPECT_EQ(root.Read(L"C:\\other.img"), "kept");
}

TEST_F(ImageLibrary, PutsADamagedTreeAside) {
  Fill();
  root.Write(kTreeFile, "<root><nodes>");
  EXPECT_EQ(Stored(), L" Pump Valve");
  EXPECT_EQ(root.Read(L"C:\\Images\\images.xcfg.1"), "<root><nodes>");
}

TEST_F(ImageLibrary, OffersTheChoiceAtThePresentPicture) {
  Fill();
  Dialog dialog(nullptr, true, L"Pump");
  Script script;
  script.On<Dialog>([](User& user) {
    auto& tree = user.Window().Item<CTreeCtrl>(kTree);
    EXPECT_EQ(tree.GetItemText(tree.GetSelectedItem()), L"Tank");
    EXPECT_TRUE(user.Window().GetDlgItem(IDOK)->IsWindowEnabled());
    user.PickNode(kTree, Find(user, L"Hall"));
    user.Press(VK_RETURN);  // nothing is selected
    user.Press(VK_DELETE);
    const RECT second = user.Window().Item<CListCtrl>(kImages).GetItemRect(1);
    user.DoubleClickAt(kImages, {second.left + second.Width() / 2, second.top + 30});
  });
  EXPECT_EQ(dialog.DoModal(), IDOK);
  CxImage picture;
  QDWString name;
  EXPECT_TRUE(dialog.GetSelectedImage(picture, name));
  EXPECT_EQ(name, L"Valve");
  EXPECT_EQ(picture.GetWidth(), 1000);
}

TEST_F(ImageLibrary, Walk) {
  Fill();
  const auto open_first = [](User& user) {
    const RECT first = user.Window().Item<CListCtrl>(kImages).GetItemRect(0);
    user.DoubleClickAt(kImages, {first.left + first.Width() / 2, first.top + 30});
  };
  const auto keep = [] { Dialog(nullptr, false, L"Valve").DoModal(); };
  Walk({
      {"images", keep},
      {"images preview", keep, {open_first}},
      {"images choice", [] { Dialog(nullptr, true, L"Valve").DoModal(); }},
  });
}

TEST(ImagePreview, ShrinksAPictureThatDoesNotFit) {
  localeInformationWide.decimalSeparator = L",";
  const CxImage picture(1000, 500, kRed);
  CDlgManagerImageVisualize preview(nullptr, L"Pump", &picture);
  preview.Create(nullptr);
  preview.SetClientSize({500, 500});
  EXPECT_TRUE(preview.GetWindowText().EndsWith(L": Pump (50,00 %)"));
  EXPECT_NE(preview.Grab().Pixel(0, 124), kRed);
  EXPECT_EQ(preview.Grab().Pixel(0, 125), kRed);
  localeInformationWide = {};
}

}  // namespace
