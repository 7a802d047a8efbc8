#pragma once

#include <optional>
#include <string>

// An instrument's end of one ZModem transfer, with checks of 16 bits. It shares nothing with the
// program's own frames, so that both cannot be wrong together.
class SimulatedZModem {
 public:
  // One that takes a file, and one that hands one over.
  SimulatedZModem() = default;
  SimulatedZModem(std::string name, std::string file)
      : sends_(true), name_(std::move(name)), file_(std::move(file)) {}

  // Takes the frame with which `received` begins, and gives the answer. Nothing, and all stays,
  // while the frame is not whole.
  std::optional<std::string> Take(std::string& received);

  bool Sends() const { return sends_; }
  // Whether all of the file has gone over the line.
  bool IsWhole() const { return whole_; }
  const std::string& Name() const { return name_; }
  const std::string& File() const { return file_; }

 private:
  struct Frame;
  std::string AnswerAsSender(const Frame& frame);
  std::string AnswerAsReceiver(const Frame& frame);

  bool sends_ = false;
  std::string name_, file_;
  bool whole_ = false;
  bool finishing_ = false;
};
