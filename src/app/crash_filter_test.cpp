#include "app/crash_filter.h"

#include <gtest/gtest.h>

#include <csignal>
#include <stdexcept>

#include "platform/system/threads.h"
#include "testing/temporary_root.h"

namespace {

[[gnu::noinline]] int Deeper(int levels) {
  volatile char room[4096];
  room[0] = static_cast<char>(levels);
  return levels == 0 ? 0 : Deeper(levels - 1) + room[0];
}

// The processor is to find it, not the sanitizer.
__attribute__((no_sanitize("undefined"))) void DivideByZero(void*) {
  volatile int zero = 0;
  zero = 10 / zero;  // NOLINT
}

void OnAThread(void (*crash)(void*)) {
  _beginthread(crash, 0, nullptr);
  WaitForThreads(10000);
}

TEST(CrashFilterDeathTest, ReportsWhatHappenedAndEndsTheProgram) {
  TemporaryRoot root;
  const auto dies_by = [](int signal) {
    return [signal](int status) {
      return signal ? testing::KilledBySignal(signal)(status) : testing::ExitedWithCode(1)(status);
    };
  };
  const struct {
    const char* message;
    int signal;  // 0: the program ends by itself
    void (*crash)(void*);
  } cases[] = {
      {"Critical Error: Access Violation", 0,
       [](void*) {
         volatile uintptr_t nowhere = 8;
         *reinterpret_cast<volatile int*>(nowhere) = 1;
       }},
      {"Critical Error: Stack Overflow", 0, [](void*) { Deeper(1'000'000); }},
      {"Critical Error: Integer Divide By Zero", 0, &DivideByZero},
      {"Critical Error: Unknown Error \\(-529697949\\)", SIGABRT,
       [](void*) { throw std::runtime_error("nobody catches it"); }},
  };
  for (const auto& c : cases) {
    EXPECT_EXIT(
        {
          InstallCrashFilter();
          OnAThread(c.crash);
        },
        dies_by(c.signal), c.message);
    const std::string report = root.Read(L"C:\\Merdan.dmp");
    EXPECT_NE(report.find("rip"), std::string::npos);
    EXPECT_NE(report.find("libmeridane_platform_system.so"), std::string::npos);
    std::filesystem::remove(NativePath(L"C:\\Merdan.dmp"));
  }
}

TEST(CrashFilterDeathTest, ReportsACrashAtTheVeryEnd) {
  TemporaryRoot root;
  const auto crash_at_end = [] {
    std::atexit([] { raise(SIGSEGV); });  // runs after all that begins from here on has gone
    InstallCrashFilter();
    std::exit(0);
  };
  EXPECT_EXIT(crash_at_end(), testing::ExitedWithCode(1), "Critical Error: Access Violation");
  EXPECT_NE(root.Read(L"C:\\Merdan.dmp").find("rip"), std::string::npos);
}

}  // namespace
