#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "plugins/co/documents.h"

// Whatever is posted, a controller gets a mode that it has and levels that rise, or nothing.
TEST(Fuzz, COForm) {
  std::string form = "<f>";
  for (const auto& [id, value] : {std::pair("C.MODECO", "2.9"),
                                  {"C.LEVELEXT1CO", "99"},
                                  {"C.LEVELEXT2CO", "1e2"},
                                  {"T@P:C.LEVELALARMCO", "300"}}) {
    form += std::string("<variable><id>") + id + "</id><value>" + value + "</value></variable>";
  }
  ThrowAt(
      [](std::string_view bytes) {
        XmlDocument posted;
        if (!posted.Parse(std::string(bytes).c_str())) return;
        const auto values = co::PostedSettings(*posted.Root(), L"C");
        if (!values) return;
        const auto [alarm, ext2, ext1, mode] = *values;
        EXPECT_TRUE(0 < ext1 && ext1 < ext2 && ext2 < alarm && alarm <= 300);
        EXPECT_TRUE(mode >= 0 && mode <= 3);
      },
      {form + "</f>"});
}
