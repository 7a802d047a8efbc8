#include "fuzz/fuzz.h"
#include "imagelibrary/image_library.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "tools/xml/xml_nodes.h"

namespace {

constexpr wchar_t kTree[] = L"C:\\Images\\images.xcfg";

class FuzzImages : public testing::Test {
 protected:
  FuzzImages() { setup_.SetImagesPath(L"C:\\Images\\"); }

  TemporaryRoot root_;

 private:
  QDMeridaneSetup setup_;
};

void ShowAll(XmlNode& category) {
  for (const QDWString& name : QDImageLibrary::Images(category)) {
    EXPECT_TRUE(QDImageLibrary::Exists(name) && QDImageLibrary::Lists(category, name));
  }
  for (XmlNode* inner : QDImageLibrary::SubCategories(category)) ShowAll(*inner);
}

// Whatever the tree of categories lists: it can be shown, changed and saved, and a picture file
// elsewhere is none of its own.
TEST_F(FuzzImages, Categories) {
  root_.Write(L"C:\\other.img", "");
  ThrowAt(
      [&](std::string_view bytes) {
        root_.Write(kTree, bytes);
        root_.Write(L"C:\\Images\\Pump.img", "");
        QDImageLibrary library;
        ShowAll(library.Root());
        XmlNode& hall = library.AddCategory(library.Root(), L"Hall");
        library.List(hall, L"Pump");
        for (XmlNode* category : QDImageLibrary::SubCategories(library.Root())) {
          if (category != &hall) library.RemoveCategory(library.Root(), *category);
        }
        ASSERT_TRUE(library.Save());
        QDImageLibrary again;
        const XmlNode* const stored =
            QDImageLibrary::SubCategory(again.Root(), hall.Value(L"name"));
        EXPECT_TRUE(stored && QDImageLibrary::Images(*stored).size() == 1);
        EXPECT_EQ(_waccess(L"C:\\other.img", 0), 0);
      },
      {"<root><images><image>Pump</image><image>..\\other</image></images><nodes><node><name>Hall"
       "</name><images><image>pump</image><image>../other</image></images><nodes><node><name>A"
       "</name></node></nodes></node><node><name>B</name><images><image>C:\\other</image></images>"
       "</node></nodes></root>"});
}

// What a user imports is stored whole, or changes nothing.
TEST_F(FuzzImages, Import) {
  const auto encoded = [](CBitmap::Format format) {
    return std::string(CBitmap(3, 2, RGB(255, 0, 0)).Encode(format).View());
  };
  ThrowAt(
      [&](std::string_view bytes) {
        root_.Write(L"C:\\in", bytes);
        QDImageLibrary library;
        const bool taken = library.Import(L"C:\\in", L"New", library.Root()) == 0;
        EXPECT_EQ(QDImageLibrary::ReadImage(L"New").IsValid(), taken);
        EXPECT_EQ(!QDImageLibrary::ReadThumbnail(L"New").IsEmpty(), taken);
        library.Unlist(library.Root(), L"New");
        EXPECT_FALSE(QDImageLibrary::Exists(L"New"));
      },
      {encoded(CBitmap::kPng), encoded(CBitmap::kJpeg)});
}

}  // namespace
