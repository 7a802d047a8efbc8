#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "tools/string.h"

// A number that outlives the program, in whatever way it ends. Its file in the configuration's
// folder has two numbers of four bytes: the basis that it counts for, then itself. A text that
// belongs to it may follow.
class KeptNumber {
 public:
  struct Kind {
    const wchar_t* extension;
    // What the log tells of a file that is damaged, and of one that cannot be written.
    const wchar_t *if_damaged, *if_unwritten;
    bool holds_for_any_basis = false;
  };

  KeptNumber(const Kind& kind, const wchar_t* id, int basis);

  // Empty without a file, and when it has another basis that matters.
  std::optional<int32_t> Read();
  // Whether the number that was last read was stored for another one.
  bool HadOtherBasis() const { return had_other_basis_; }
  // What was stored with the number that was last read or written.
  const std::string& Text() const { return text_; }
  // Writes only when the file is gone, or holds something else.
  void Write(int32_t number, const std::string& text = {});
  // Asks the disk once until the next Write.
  void Forget();

 private:
  const Kind& kind_;
  const QDWString path_;  // empty for an id that makes no file's name
  const int basis_;
  std::optional<int32_t> stored_;
  std::string text_;
  bool had_other_basis_ = false;
  bool is_damaged_ = false, writes_fail_ = false, is_forgotten_ = false;
};
