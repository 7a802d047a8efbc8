#include "web/value_room.h"

#include <gtest/gtest.h>

#include <future>
#include <memory>

TEST(ValueRoom, GivesOneRequestAtATimeAllThatItNeeds) {
  constexpr int64_t kMuch = 15'000'000;
  SOCKET ends[2];
  ASSERT_TRUE(OpenSocketPair(ends));
  QDTcpSocket viewer, other;
  viewer.Attach(ends[0]);
  other.Attach(ends[1]);
  ValueRoom small(viewer);
  small.Take(kMuch);
  auto large = std::make_unique<ValueRoom>(viewer);
  large->Take(kMuch);
  ValueRoom late(other);
  EXPECT_THROW(late.Take(1), ValueRoom::Full);
  EXPECT_THROW(small.Take(1), ValueRoom::Full);
  large->Take(2 * kMuch);

  std::future<bool> has_room = std::async(std::launch::async, [&] { return late.Await(); });
  large.reset();
  EXPECT_TRUE(has_room.get());
  late.Take(4 * kMuch);
  std::future<bool> has_left = std::async(std::launch::async, [&] { return small.Await(); });
  viewer.Close();
  EXPECT_FALSE(has_left.get());
}
