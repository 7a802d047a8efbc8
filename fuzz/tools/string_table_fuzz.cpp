#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "testing/temporary_root.h"
#include "tools/crc16.h"
#include "tools/texts/string_table.h"

namespace {

// The checksum made right again, so that the damage gets beyond it.
std::string WithChecksum(std::string_view bytes) {
  std::string table(bytes);
  if (table.size() < 2) return table;
  const size_t count = static_cast<uint8_t>(table[0]) << 8 | static_cast<uint8_t>(table[1]);
  const size_t checked = 2 + 8 * count;
  if (table.size() < checked + 2) return table;
  QDCRC16 crc;
  crc.Add(table.data(), checked);
  table[checked] = static_cast<char>(crc.Value() >> 8);
  table[checked + 1] = static_cast<char>(crc.Value());
  return table;
}

}  // namespace

TEST(Fuzz, StringTable) {
  const TemporaryRoot root;
  constexpr wchar_t kPath[] = L"C:\\table.stc";
  const std::string sample("\0\2\0\5\0\0\0\x14\0\3\0\x09\0\0\0\x17\0\3??onetwo", 26);
  ThrowAt(
      [&](std::string_view bytes) {
        root.Write(kPath, WithChecksum(bytes));
        QDStringTableFile table;
        if (!table.SetFile(kPath)) {
          ASSERT_EQ(table.Size(), 0);
          return;
        }
        QDWString text;
        for (int i = 0; i < table.Size(); ++i) table.LoadString(text, table[i].id);
      },
      {sample});
}
