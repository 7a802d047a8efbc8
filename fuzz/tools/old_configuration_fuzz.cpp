#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "testing/temporary_root.h"
#include "tools/old_configuration.h"

TEST(Fuzz, OldConfiguration) {
  const TemporaryRoot root;
  constexpr wchar_t kPath[] = L"C:\\old.cfg";
  ThrowAt(
      [&](std::string_view bytes) {
        root.Write(kPath, "ASCII\r\n" + std::string(bytes));
        QDCfgFile file;
        file.Load(kPath);
        file.Root().Group(Utf8ToWide(bytes).c_str());
      },
      {"A { x = \"1 \\\" \\\\ \\n\" B{ y=\"2\" } } C{}", "A:x='1'/B", "a{", "={}\"\\"});
}
