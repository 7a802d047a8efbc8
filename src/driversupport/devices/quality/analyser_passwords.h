#pragma once

#include <string>

// The password of a quality analyser for which none is set: the setting "DefaultAnalyserPassword".
std::string DefaultAnalyserPassword();
// What an analyser wants to hear before it tells its passwords: the setting "AnalyserAccessCode".
std::string AnalyserAccessCode();

// What stands in front of an analyser's commands.
struct AnalyserPasswords {
  static constexpr size_t kLength = 4;
  // A longer text is cut; a shorter one is taken for a number, and gets zeros in front.
  static std::string FromText(const char* text);

  std::string read = DefaultAnalyserPassword();
  std::string write = read;
};
