// The program itself, with 10, 500 and 1,000 simulated devices that it polls meanwhile: wrk asks it
// for 30 live values, and lighttpd for a file of the same size. Also, how much longer the lines
// take for a pass while it is asked, and how long the program takes from its start to its first
// answer.
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "measure.h"
#include "testing/generic_plant.h"
#include "testing/installed_program.h"
#include "testing/lighttpd.h"
#include "wrk.h"

namespace {

constexpr int kRounds = 3, kVariables = 30, kDevicesOnLine = 5;
constexpr auto kUntilAllArePolled = std::chrono::seconds(5);

struct Figures {
  double ours, theirs;
  double pass, pass_while_asked;  // milliseconds
  double start;                   // seconds
};

std::string ValuesPath(int lines) {
  std::string path = "/services/user/values.xml";
  for (int i = 0; i < kVariables; ++i) {
    path += "?var=M" + std::to_string(i * lines / kVariables) + "-1.V" + std::to_string(i % 10);
  }
  return path;
}

// The mean of what the lines say of their last pass.
double PassTime(const InstalledProgram& program, int lines) {
  const std::string answer = program.Ask("/services/user/values.xml?var=.PTIME", "-g");
  double sum = 0;
  for (size_t at = 0; (at = answer.find("<value>", at)) != std::string::npos;) {
    at += std::strlen("<value>");
    sum += std::atof(answer.c_str() + at);
  }
  return sum / lines;
}

Figures Measure(int devices) {
  const int lines = devices / kDevicesOnLine;
  const int port = FreePort();
  InstalledProgram program(std::string(MERIDANE_SOURCES) + "/samples/smallest", MERIDANE_TREE);
  std::string plant = "tcp " + std::to_string(port) + " modbus-tcp\n";
  for (int station = 1; station <= kDevicesOnLine; ++station) {
    plant += "unit " + std::to_string(station) + "\ninput 0 count 0 100\n";
  }
  program.Write("plant.txt", plant);
  program.Write(InstalledProgram::kConfiguration,
                "<main><Information><Version>2.7.2a</Version></Information>" +
                    GenericPlant(std::vector<int>(lines, port), kDevicesOnLine, 10) +
                    "<Preferences><HTTP><Port>" + std::to_string(program.http_port) +
                    "</Port></HTTP></Preferences></main>");
  Lighttpd peer;
  if (!program.StartPlant() || !peer.Start()) return {};

  const std::string path = ValuesPath(lines);
  Figures figures{};
  figures.start = Milliseconds([&] {
                    program.Start("RELOAD");
                    while (program.Ask(path, "-g").empty()) {
                    }
                  }) /
                  1000;

  std::this_thread::sleep_for(kUntilAllArePolled);
  peer.Write("values", program.Ask(path, "-g"));
  figures.pass = PassTime(program, lines);
  std::vector<double> mine, theirs, passes;
  for (int round = 0; round < kRounds; ++round) {
    mine.push_back(AnswersPerSecond(program.http_port, path));
    passes.push_back(PassTime(program, lines));
    theirs.push_back(AnswersPerSecond(peer.Port(), "/values"));
  }
  figures.ours = Median(mine);
  figures.theirs = Median(theirs);
  figures.pass_while_asked = Median(passes);
  return figures;
}

}  // namespace

int main(int count, char** arguments) {
  std::vector<int> plants = {10, 500, 1000};
  if (count == 2) plants = {std::atoi(arguments[1])};
  std::puts("devices  answers/s  lighttpd  ratio   pass  while asked  start");
  for (const int devices : plants) {
    const Figures f = Measure(devices);
    std::printf("%7d  %9.0f  %8.0f  %5.2f  %5.0f ms  %6.0f ms  %4.2f s\n", devices, f.ours,
                f.theirs, f.ours / f.theirs, f.pass, f.pass_while_asked, f.start);
  }
}
