#include "platform/system/locks.h"

#include <gtest/gtest.h>

#include "platform/system/threads.h"

TEST(CMutex, IsTakenAgainByItsOwnerAndByNobodyElse) {
  CMutex mutex;
  CSingleLock outer(&mutex, TRUE);
  {
    CSingleLock inner(&mutex);
    EXPECT_FALSE(inner.IsLocked());
    EXPECT_TRUE(inner.Lock(0));
  }
  BOOL taken_by_other = TRUE;
  BOOL freed_by_other = TRUE;
  std::thread([&] {
    taken_by_other = mutex.Lock(20);
    freed_by_other = mutex.Unlock();
  }).join();
  EXPECT_FALSE(taken_by_other || freed_by_other);

  outer.Unlock();
  std::thread([&] { taken_by_other = CSingleLock(&mutex).Lock(0); }).join();
  EXPECT_TRUE(taken_by_other);
  EXPECT_TRUE(outer.Lock(0));
}

// Each thread frees the lock and wants it again at once; still they take turns.
TEST(CMutex, GoesToWhoWaitedLongest) {
  CMutex mutex;
  constexpr int kRounds = 50;
  std::vector<int> turns;
  std::atomic<int> begun{0};
  mutex.Lock();
  std::vector<std::thread> threads;
  for (int id = 0; id < 3; ++id) {
    threads.emplace_back([&, id] {
      ++begun;
      for (int i = 0; i < kRounds; ++i) {
        CSingleLock lock(&mutex, TRUE);
        turns.push_back(id);
        // Held until the two others stand in line again, unless they have finished.
        std::this_thread::sleep_for(std::chrono::microseconds(200));
      }
    });
  }
  while (begun < 3) Sleep(0);
  mutex.Unlock();
  for (auto& thread : threads) thread.join();
  ASSERT_EQ(turns.size(), 3u * kRounds);
  int longest_run = 1;
  for (size_t i = 1, run = 1; i < turns.size() - kRounds; ++i) {
    run = turns[i] == turns[i - 1] ? run + 1 : 1;
    longest_run = std::max(longest_run, static_cast<int>(run));
  }
  EXPECT_LT(longest_run, kRounds / 2);
}

TEST(CMutex, ForgetsAWaiterWhoGaveUp) {
  CMutex mutex;
  mutex.Lock();
  std::thread([&] { EXPECT_FALSE(mutex.Lock(1)); }).join();
  mutex.Unlock();
  BOOL taken = FALSE;
  std::thread([&] { taken = mutex.Lock(0) && mutex.Unlock(); }).join();
  EXPECT_TRUE(taken);
}

TEST(CSemaphore, RefusesOneReleaseTooMany) {
  CSemaphore semaphore(1, 2);
  EXPECT_TRUE(semaphore.Lock(0));
  EXPECT_FALSE(semaphore.Lock(1));
  EXPECT_FALSE(semaphore.Unlock(3));
  EXPECT_FALSE(semaphore.Lock(0));
  EXPECT_TRUE(semaphore.Unlock(2));
  EXPECT_FALSE(semaphore.Unlock());
  EXPECT_TRUE(semaphore.Lock(0) && semaphore.Lock(0));
}

TEST(CSemaphore, WakesAWaiterFromAnotherThread) {
  CSemaphore semaphore(0, 1);
  std::thread other([&] { semaphore.Unlock(); });
  EXPECT_TRUE(semaphore.Lock());
  other.join();
}
