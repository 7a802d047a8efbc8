#pragma once

#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

// Answers a second that wrk counts over 16 connections; 0 when anything went wrong.
inline double AnswersPerSecond(int port, const std::string& path,
                               const std::string& header = "X: x") {
  const std::string command = "wrk -t4 -c16 -d2s -H '" + header +
                              "' 'http://127.0.0.1:" + std::to_string(port) + path + "' 2>&1";
  FILE* const pipe = popen(command.c_str(), "r");
  double rate = 0;
  char line[2048];
  while (fgets(line, sizeof line, pipe) != nullptr) {
    sscanf(line, "Requests/sec: %lf", &rate);
    if (std::string_view(line).find("Non-2xx") != std::string_view::npos) return 0;
  }
  return pclose(pipe) == 0 ? rate : 0;
}

inline double Median(std::vector<double> values) {
  std::sort(values.begin(), values.end());
  return values[values.size() / 2];
}
