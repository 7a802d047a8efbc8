#include "fuzz/fuzz.h"

#include <signal.h>
#include <sys/time.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <memory>
#include <random>
#include <string_view>

// Present in sanitized programs only: called when a fault has been reported.
extern "C" __attribute__((weak)) void __sanitizer_set_death_callback(void (*callback)());

namespace {

constexpr uint64_t kKeptSeed = 20100331;
constexpr int kRounds = 20000;
constexpr std::chrono::seconds kUsualTime(3);
constexpr unsigned kLongestCall = 10;   // seconds of the processor, however busy that is
constexpr unsigned kLongestWait = 120;  // seconds
constexpr size_t kLongestInput = 1 << 20;

// What the reader is reading.
std::string_view current;

// The process dies anyway; all that counts is to keep the bytes.
void KeepCurrent() {
  const std::string name = "fuzz-" + std::to_string(getpid()) + ".bin";
  std::ofstream(name, std::ios::binary) << current;
  std::fprintf(stderr, "The %zu bytes that did it are in %s\n", current.size(), name.c_str());
}

void OnSignal(int number) {
  signal(number, SIG_DFL);
  KeepCurrent();
  raise(number);
}

// Both for one call; 0 ends them.
void SetLimits(unsigned computing, unsigned waiting) {
  const itimerval limit = {{}, {static_cast<time_t>(computing), 0}};
  setitimer(ITIMER_PROF, &limit, nullptr);
  alarm(waiting);
}

class Mutator {
 public:
  Mutator(const std::vector<std::string>& samples, uint64_t seed)
      : samples_(samples), random_(seed) {}

  std::string Next() {
    std::string bytes = Sample();
    for (size_t changes = 1 + Below(6); changes > 0; --changes) Change(bytes);
    return bytes;
  }

 private:
  // Below(0) is 0, so that places in an empty text need no care.
  size_t Below(size_t limit) { return limit ? random_() % limit : 0; }
  const std::string& Sample() { return samples_[Below(samples_.size())]; }
  // A byte that means something to the reader, or any other.
  char Byte() {
    const std::string& sample = Sample();
    return Below(4) && !sample.empty() ? sample[Below(sample.size())]
                                       : static_cast<char>(random_());
  }

  void Change(std::string& bytes) {
    const size_t at = Below(bytes.size());
    const size_t length = Below(std::min<size_t>(bytes.size() - at, 64) + 1);
    switch (Below(9)) {
      case 0:
        if (!bytes.empty()) bytes[at] = static_cast<char>(bytes[at] ^ (1 << Below(8)));
        break;
      case 1:
        if (!bytes.empty()) bytes[at] = Byte();
        break;
      case 2:
        bytes.insert(at, 1 + Below(4), Byte());
        break;
      case 3:
        bytes.erase(at, length);
        break;
      case 4:
        bytes.resize(at);
        break;
      case 5:  // lengths and counts at their limits
        bytes.replace(at, std::min<size_t>(bytes.size() - at, 4), 1 + Below(4),
                      Below(2) ? '\xFF' : '\0');
        break;
      case 6: {
        const std::string& other = Sample();
        const size_t from = Below(other.size());
        bytes.insert(at, other, from, Below(other.size() - from) + 1);
        break;
      }
      case 7:
        bytes.insert(at, bytes.substr(at, length));
        break;
      case 8:  // deep nesting, long texts
        if (Below(20) == 0) {
          const std::string part = bytes.substr(at, length);
          std::string many;
          for (size_t i = Below(20000); i > 0 && many.size() < kLongestInput; --i) many += part;
          bytes.insert(at, many);
        }
        break;
    }
  }

  const std::vector<std::string>& samples_;
  std::mt19937_64 random_;
};

uint64_t FromEnvironment(const char* name, uint64_t usual) {
  const char* text = getenv(name);
  return text ? strtoull(text, nullptr, 10) : usual;
}

}  // namespace

void ThrowAt(const std::function<void(std::string_view)>& reader,
             const std::vector<std::string>& samples) {
  if (__sanitizer_set_death_callback) {
    __sanitizer_set_death_callback(&KeepCurrent);
  } else {
    for (const int number : {SIGSEGV, SIGBUS, SIGFPE}) signal(number, &OnSignal);
  }
  for (const int number : {SIGABRT, SIGALRM, SIGPROF}) signal(number, &OnSignal);

  const uint64_t seconds = FromEnvironment("FUZZ_SECONDS", 0);
  const auto end =
      std::chrono::steady_clock::now() + (seconds ? std::chrono::seconds(seconds) : kUsualTime);
  Mutator mutator(samples, FromEnvironment("FUZZ_SEED", kKeptSeed));
  for (int round = 0; (seconds || round < kRounds) && std::chrono::steady_clock::now() < end;
       ++round) {
    const std::string bytes =
        round < static_cast<int>(samples.size()) ? samples[round] : mutator.Next();
    // An own block of just that size: the sanitizer sees a byte read too far.
    const std::unique_ptr<char[]> block(new char[bytes.size()]);
    bytes.copy(block.get(), bytes.size());
    current = {block.get(), bytes.size()};
    SetLimits(kLongestCall, kLongestWait);
    reader(current);
  }
  SetLimits(0, 0);
  current = {};
}
