// Simulates the devices of an installation that a file describes (testing/simulated_plant.h), until
// it is ended.
#include <signal.h>

#include <cstdio>
#include <fstream>
#include <iterator>

#include "testing/simulated_plant.h"

int main(int count, char** arguments) {
  // Blocked before any thread begins, so that only the wait below takes them.
  sigset_t ending;
  sigemptyset(&ending);
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) sigaddset(&ending, signal);
  pthread_sigmask(SIG_BLOCK, &ending, nullptr);

  std::ifstream file(count == 2 ? arguments[1] : "");
  if (!file) {
    std::fprintf(stderr, "usage: simulated_plant FILE\n");
    return 2;
  }
  SimulatedPlant plant;
  std::string error;
  if (!plant.Start(std::string(std::istreambuf_iterator<char>(file), {}), error)) {
    std::fprintf(stderr, "%s: %s\n", arguments[1], error.c_str());
    return 1;
  }
  int signal = 0;
  sigwait(&ending, &signal);
}
