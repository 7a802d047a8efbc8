#include "app/crash_filter.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <string>

#include "platform/system/crash.h"
#include "platform/system/storage/files.h"

namespace {

struct Message {
  DWORD code;
  const char* text;
};
constexpr Message kMessages[] = {
    {0x80000002, "Critical Error: Data Type Misalignment"},
    {0x80000003, "Critical Error: Breakpoint encountered"},
    {0x80000004, "Critical Error: Single Step"},
    {0xC0000005, "Critical Error: Access Violation"},
    {0xC0000006, "Critical Error: In Page Error"},
    {0xC000001D, "Critical Error: Illegal Instruction"},
    {0xC0000025, "Critical Error: Noncontinuable Exception"},
    {0xC0000026, "Critical Error: Invalid Disposition"},
    {0xC000008C, "Critical Error: Array Bounds Exceeded"},
    {0xC000008D, "Critical Error: Float Denormal Operand"},
    {0xC000008E, "Critical Error: Float Divide By Zero"},
    {0xC000008F, "Critical Error: Float Inexact Result"},
    {0xC0000090, "Critical Error: Float Invalid Operation"},
    {0xC0000091, "Critical Error: Float Overflow"},
    {0xC0000092, "Critical Error: Float Stack Check"},
    {0xC0000093, "Critical Error: Float Underflow"},
    {0xC0000094, "Critical Error: Integer Divide By Zero"},
    {0xC0000095, "Critical Error: Integer Overflow"},
    {0xC0000096, "Critical Error: Private Instruction"},
    {0xC00000FD, "Critical Error: Stack Overflow"},
};

// Known from the start on: nothing can be allocated once the program has crashed. Never destroyed:
// it may crash at its very end.
struct Paths {
  std::string report, message_program;
};
Paths& OurPaths() {
  static Paths* const paths = new Paths;
  return *paths;
}

// "Critical Error: Unknown Error (-529697949)"
void WriteUnknown(char* text, int32_t code) {
  text = stpcpy(text, "Critical Error: Unknown Error (");
  if (code < 0) *text++ = '-';
  char digits[10];
  int count = 0;
  uint32_t rest = code < 0 ? 0u - static_cast<uint32_t>(code) : static_cast<uint32_t>(code);
  do {
    digits[count++] = static_cast<char>('0' + rest % 10);
  } while ((rest /= 10) > 0);
  while (count > 0) *text++ = digits[--count];
  memcpy(text, ")", 2);
}

void Tell(const char* text) {
  for (const char* part : {text, "\n"}) {
    [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, part, strlen(part));
  }
  // The window thread may be the one that crashed, so another program shows the message.
  const char* const arguments[] = {OurPaths().message_program.c_str(), text, nullptr};
  const pid_t child = _Fork();
  if (child == 0) {
    execv(arguments[0], const_cast<char* const*>(arguments));
    _exit(1);
  }
  if (child > 0) waitpid(child, nullptr, 0);
}

bool Filter(const CrashInfo& crash) {
  const int file = open(OurPaths().report.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  if (file >= 0) {
    WriteMiniDump(file, crash);
    close(file);
  }
  for (const Message& message : kMessages) {
    if (message.code != crash.code) continue;
    Tell(message.text);
    return true;
  }
  char unknown[64];
  WriteUnknown(unknown, static_cast<int32_t>(crash.code));
  Tell(unknown);
  return false;
}

}  // namespace

void InstallCrashFilter() {
  OurPaths().report = NativePath(L"C:\\Merdan.dmp");
  const std::wstring program = GetModuleFileNameW();
  OurPaths().message_program =
      NativePath((program.substr(0, program.rfind(L'\\') + 1) + L"crash_message").c_str());
  SetUnhandledExceptionFilter(&Filter);
}
