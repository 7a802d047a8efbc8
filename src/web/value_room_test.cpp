#include "web/value_room.h"

#include <gtest/gtest.h>

#include <future>
#include <memory>
#include <string>

namespace {

constexpr int64_t kMuch = 15'000'000, kLittle = 1'000'000;

struct Viewers {
  Viewers() {
    SOCKET ends[2];
    EXPECT_TRUE(OpenSocketPair(ends));
    one.Attach(ends[0]);
    other.Attach(ends[1]);
  }
  QDTcpSocket one, other;
};

}  // namespace

TEST(ValueRoom, GivesOneRequestAtATimeAllThatItNeeds) {
  Viewers viewers;
  ValueRoom small(viewers.one);
  small.Take(kMuch);
  auto large = std::make_unique<ValueRoom>(viewers.one);
  large->Take(kMuch);
  ValueRoom late(viewers.other);
  EXPECT_THROW(late.Take(kMuch), ValueRoom::Full);
  EXPECT_THROW(small.Take(kMuch), ValueRoom::Full);
  large->Take(2 * kMuch);

  std::future<bool> has_room = std::async(std::launch::async, [&] { return late.Await(); });
  large.reset();
  EXPECT_TRUE(has_room.get());
  late.Take(4 * kMuch);
  std::future<bool> has_left = std::async(std::launch::async, [&] { return small.Await(); });
  viewers.one.Close();
  EXPECT_FALSE(has_left.get());
}

TEST(ValueRoom, TheLargeRequestTakesNothingFromTheOthers) {
  Viewers viewers;
  ValueRoom small(viewers.one), large(viewers.one), late(viewers.other);
  small.Take(kMuch);
  large.Take(4 * kMuch);
  late.Take(kLittle);
  late.Take(-kLittle);

  EXPECT_THROW(late.Take(kMuch), ValueRoom::Full);
  std::future<bool> has_room = std::async(std::launch::async, [&] { return late.Await(); });
  small.Take(-kMuch);
  EXPECT_TRUE(has_room.get());
  late.Take(kMuch);
}

TEST(ValueRoom, LetsOthersLoadBesideSlowReaders) {
  Viewers viewers;
  ValueRoom small(viewers.other), reader(viewers.one), late(viewers.other);
  small.Take(kMuch);
  reader.Take(kMuch);
  const std::string answer(16 << 20, 'x');
  const std::future<int> sent = std::async(std::launch::async, [&] {
    return viewers.one.Send(answer.data(), static_cast<int>(answer.size()));
  });

  EXPECT_THROW(late.Take(kMuch), ValueRoom::Full);
  EXPECT_TRUE(late.Await());
  EXPECT_NO_THROW(late.Take(3 * kMuch));
  EXPECT_THROW(late.Take(kMuch), ValueRoom::Full);  // all together have their limit
  EXPECT_TRUE(viewers.one.Valid());
  viewers.one.Close();
}

TEST(ValueRoom, WhoIsRefusedAgainAwaitsMore) {
  Viewers viewers;
  ValueRoom small(viewers.one), large(viewers.one), late(viewers.other);
  small.Take(kMuch);
  large.Take(2 * kMuch);
  viewers.other.Close();  // Await only looks once
  constexpr int64_t kMore = 6 * kLittle;
  EXPECT_THROW(late.Take(kMore), ValueRoom::Full);
  small.Take(-kLittle);
  EXPECT_TRUE(late.Await());
  small.Take(kLittle);
  EXPECT_THROW(late.Take(kMore), ValueRoom::Full);
  small.Take(-kLittle);
  EXPECT_FALSE(late.Await());
  small.Take(-kMore);
  EXPECT_TRUE(late.Await());
}

TEST(ValueRoom, LetsOthersLoadBesideTheLargeRequestAndSlowReaders) {
  Viewers viewers;
  ValueRoom readers(viewers.one), late(viewers.one), next(viewers.other);
  readers.Take(kMuch);
  auto large = std::make_unique<ValueRoom>(viewers.one);
  large->Take(kMuch);
  EXPECT_NO_THROW(late.Take(8 * kLittle));
  EXPECT_THROW(next.Take(2 * kMuch), ValueRoom::Full);
  late.Take(-8 * kLittle);

  // What was refused is kept for who then gets the privilege.
  large.reset();
  EXPECT_TRUE(next.Await());
  EXPECT_THROW(late.Take(8 * kLittle), ValueRoom::Full);
}
