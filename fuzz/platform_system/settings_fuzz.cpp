#include "fuzz/fuzz.h"
#include "platform/system/storage/registry.h"
#include "testing/temporary_root.h"

#include <fstream>

// However somebody has edited the file, a setting that is written is read back.
TEST(Fuzz, Settings) {
  const TemporaryRoot root;
  const RegistryKey key(HKEY_CURRENT_USER, L"Software\\Plant");
  ThrowAt(
      [&](std::string_view bytes) {
        std::ofstream(root.Path() + "/user.reg", std::ios::binary) << bytes;
        key.ReadDword(L"Runtime");
        key.Subkeys();
        const std::wstring text = key.ReadString(L"Path", 20).value_or(L"");
        EXPECT_LE(text.size(), 20u);
        ASSERT_TRUE(key.WriteString(L"Copy", text.c_str()));
        EXPECT_EQ(key.ReadString(L"Copy", 20), text.c_str()) << bytes;
      },
      {"[Software\\Plant]\n\"Runtime\"=dword:00000001\r\n\"Path\"=\"C:\\\\\\\"ñ\\n\"\n\n"
       "[Software\\Plant\\Bars]\n\"Copy\"=\"\"\n"});
}
