#include "remote/deflate_stream.h"

#include <gtest/gtest.h>

TEST(DeflateStreams, GiveBackWhatWentInThroughSmallBuffers) {
  std::string text;
  for (int i = 0; i < 5000; ++i) text += std::to_string(i * 7919);

  std::string packed;
  unsigned char room[64];
  QDDeflateStream deflate;
  deflate.next_in = reinterpret_cast<Bytef*>(text.data());
  deflate.avail_in = static_cast<uInt>(text.size());
  bool ended = false;
  while (!ended) {
    deflate.next_out = room;
    deflate.avail_out = sizeof room;
    const int result = deflate.avail_in > 0 ? deflate.Deflate() : deflate.Flush();
    ASSERT_TRUE(result == 0 || result == 1);
    packed.append(reinterpret_cast<char*>(room), sizeof room - deflate.avail_out);
    ended = result == 1;
  }
  EXPECT_LT(packed.size(), text.size());

  std::string back;
  QDInflateStream inflate;
  int result = 0;
  for (size_t i = 0; result == 0;) {
    if (inflate.avail_in == 0 && i < packed.size()) {
      inflate.next_in = reinterpret_cast<Bytef*>(&packed[i++]);
      inflate.avail_in = 1;
    }
    inflate.next_out = room;
    inflate.avail_out = sizeof room;
    result = inflate.Inflate();
    back.append(reinterpret_cast<char*>(room), sizeof room - inflate.avail_out);
  }
  EXPECT_EQ(result, 1);
  EXPECT_EQ(back, text);
}

TEST(DeflateStreams, ForeignBytesAreAFailure) {
  char foreign[] = "no stream at all";
  unsigned char room[64];
  QDInflateStream inflate;
  inflate.next_in = reinterpret_cast<Bytef*>(foreign);
  inflate.avail_in = sizeof foreign;
  inflate.next_out = room;
  inflate.avail_out = sizeof room;
  const int result = inflate.Inflate();
  EXPECT_TRUE(result != 0 && result != 1);
}
