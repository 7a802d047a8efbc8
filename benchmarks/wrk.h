#pragma once

#include <string>

#include "testing/processes.h"

// Answers a second that wrk counts over 16 connections; 0 when anything went wrong.
inline double AnswersPerSecond(int port, const std::string& path,
                               const std::string& header = "X: x") {
  const std::string command = "wrk -t4 -c16 -d2s -H '" + header +
                              "' 'http://127.0.0.1:" + std::to_string(port) + path + "' 2>&1";
  int status = -1;
  const std::string report = RunCommand(command, &status);
  const size_t rate = report.find("Requests/sec:");
  if (status != 0 || rate == report.npos || report.find("Non-2xx") != report.npos) return 0;
  return std::stod(report.substr(report.find(':', rate) + 1));
}
