#include "platform/system/threads.h"

#include <gtest/gtest.h>
#include <time.h>

#include "platform/system/object.h"

namespace {

double ProcessorSeconds() {
  timespec used{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &used);
  return static_cast<double>(used.tv_sec) + 1e-9 * static_cast<double>(used.tv_nsec);
}

class Animal : public CObject {
  RUNTIME_CLASS_OF(Animal, CObject)
};
class Horse : public Animal {
  RUNTIME_CLASS_OF(Horse, Animal)
};

}  // namespace

TEST(Threads, AreWaitedForAtTheEnd) {
  std::atomic<int> go{0};
  const auto body = [](void* go) {
    while (*static_cast<std::atomic<int>*>(go) == 0) Sleep(0);
  };
  ASSERT_NE(_beginthread(body, 0, &go), -1);
  EXPECT_FALSE(WaitForThreads(10));
  go = 1;
  EXPECT_TRUE(WaitForThreads(10000));
}

TEST(Threads, WaitingByZeroSleepsCostsNoCore) {
  const double used = ProcessorSeconds();
  const DWORD begin = GetTickCount();
  while (GetTickCount() - begin < 200) Sleep(0);
  EXPECT_LT(ProcessorSeconds() - used, 0.1);
}

TEST(Threads, TicksGoOnOverTheWrap) {
  constexpr DWORD kBefore = 0xFFFFFC00;  // a second, which a busy machine may take
  SetTickCountForTest(kBefore);
  const DWORD before = GetTickCount();
  EXPECT_GE(before, kBefore);
  while (GetTickCount() >= kBefore) Sleep(1);
  EXPECT_LT(GetTickCount() - before, 60000u);
}

TEST(Threads, RandomNumbersHaveFifteenBits) {
  int low = 0x7FFF;
  int high = 0;
  for (int i = 0; i < 10000; ++i) {
    const int number = RandomNumber();
    low = std::min(low, number);
    high = std::max(high, number);
  }
  EXPECT_GE(low, 0);
  EXPECT_LT(low, 100);
  EXPECT_GT(high, 0x7F00);
  EXPECT_LE(high, 0x7FFF);
}

TEST(CObject, KnowsItsClassAndThoseAbove) {
  const Horse horse;
  const CObject& any = horse;
  EXPECT_EQ(any.GetRuntimeClass(), Horse::GetThisClass());
  EXPECT_TRUE(any.IsKindOf(Animal::GetThisClass()) && any.IsKindOf(CObject::GetThisClass()));
  EXPECT_FALSE(Animal().IsKindOf(Horse::GetThisClass()));
  EXPECT_STREQ(any.GetRuntimeClass()->name, "Horse");
}
