#include "platform/system/crash.h"

#include <execinfo.h>
#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <atomic>
#include <cstring>
#include <exception>
#include <iterator>

namespace {

constexpr int kSignals[] = {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGTRAP, SIGABRT};

// The code of every signal; where the signal's cause tells more, of that cause.
struct Code {
  int signal;
  int cause;  // 0: any other
  DWORD code;
};
constexpr Code kCodes[] = {
    {SIGSEGV, 0, 0xC0000005},          {SIGBUS, BUS_ADRALN, 0x80000002},
    {SIGBUS, 0, 0xC0000006},           {SIGILL, ILL_PRVOPC, 0xC0000096},
    {SIGILL, ILL_PRVREG, 0xC0000096},  {SIGILL, 0, 0xC000001D},
    {SIGTRAP, TRAP_TRACE, 0x80000004}, {SIGTRAP, 0, 0x80000003},
    {SIGFPE, FPE_INTDIV, 0xC0000094},  {SIGFPE, FPE_INTOVF, 0xC0000095},
    {SIGFPE, FPE_FLTDIV, 0xC000008E},  {SIGFPE, FPE_FLTOVF, 0xC0000091},
    {SIGFPE, FPE_FLTUND, 0xC0000093},  {SIGFPE, FPE_FLTRES, 0xC000008F},
    {SIGFPE, FPE_FLTSUB, 0xC000008C},  {SIGFPE, 0, 0xC0000090},
};
constexpr DWORD kStackOverflow = 0xC00000FD;
constexpr DWORD kCppException = 0xE06D7363;
constexpr DWORD kAborted = 0x40000015;

std::atomic<CrashFilter> the_filter = nullptr;
std::atomic<pid_t> crashed_thread = 0;
std::atomic<DWORD> abort_code = kAborted;

greg_t Register(const void* context, int which) {
  return static_cast<const ucontext_t*>(context)->uc_mcontext.gregs[which];
}

// A stack that ran out is touched right below where it ends.
bool IsStackOverflow(const siginfo_t& info, const void* context) {
  constexpr intptr_t kNear = 64 * 1024;
  const auto distance = reinterpret_cast<intptr_t>(info.si_addr) - Register(context, REG_RSP);
  return distance > -kNear && distance < 4096;
}

DWORD CodeOf(const siginfo_t& info, const void* context) {
  if (info.si_signo == SIGABRT) return abort_code;
  if (info.si_signo == SIGSEGV && IsStackOverflow(info, context)) return kStackOverflow;
  for (const Code& row : kCodes) {
    if (row.signal == info.si_signo && (row.cause == 0 || row.cause == info.si_code)) {
      return row.code;
    }
  }
  return kAborted;
}

void Handle(int signal, siginfo_t* info, void* context) {
  pid_t nobody = 0;
  if (!crashed_thread.compare_exchange_strong(nobody, gettid())) {
    // The first crash ends the process; one in the filter itself ends it at once.
    if (nobody == gettid()) _exit(1);
    while (true) pause();
  }
  const bool at_address = signal != SIGABRT;
  const CrashInfo crash{
      CodeOf(*info, context),
      at_address ? info->si_addr : reinterpret_cast<const void*>(Register(context, REG_RIP)),
      context};
  if (the_filter.load()(crash)) _exit(1);
  ::signal(signal, SIG_DFL);
  raise(signal);  // comes when this handler has returned
}

void Write(int file, const char* text) {
  // A report that the disk has no room for is cut.
  [[maybe_unused]] const ssize_t written = write(file, text, strlen(text));
}

void WriteHex(int file, const char* name, uint64_t value) {
  char text[] = "                \n";
  for (int digit = 15; digit >= 0; --digit, value >>= 4)
    text[digit] = "0123456789ABCDEF"[value & 15];
  Write(file, name);
  Write(file, " ");
  Write(file, text);
}

void CopyModules(int file) {
  const int modules = open("/proc/self/maps", O_RDONLY | O_CLOEXEC);
  char piece[4096];
  for (ssize_t size; (size = read(modules, piece, sizeof piece)) > 0;) {
    if (write(file, piece, static_cast<size_t>(size)) != size) break;
  }
  close(modules);
}

}  // namespace

void SetUnhandledExceptionFilter(CrashFilter filter) {
  the_filter = filter;
  // The first call loads a library, which a crashed thread must not do.
  void* calls[1];
  backtrace(calls, 1);

  static char stack_memory[64 * 1024];
  stack_t stack{};
  stack.ss_sp = stack_memory;
  stack.ss_size = sizeof stack_memory;
  sigaltstack(&stack, nullptr);

  struct sigaction action {};
  action.sa_sigaction = &Handle;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  for (const int signal : kSignals) sigaction(signal, &action, nullptr);
  std::set_terminate([] {
    if (std::current_exception()) abort_code = kCppException;
    abort();
  });
}

void WriteMiniDump(int file, const CrashInfo& crash) {
  WriteHex(file, "code   ", crash.code);
  WriteHex(file, "address", reinterpret_cast<uint64_t>(crash.address));
  constexpr struct {
    const char* name;
    int which;
  } kRegisters[] = {{"rip", REG_RIP}, {"rsp", REG_RSP}, {"rbp", REG_RBP}, {"rax", REG_RAX},
                    {"rbx", REG_RBX}, {"rcx", REG_RCX}, {"rdx", REG_RDX}, {"rsi", REG_RSI},
                    {"rdi", REG_RDI}, {"r8 ", REG_R8},  {"r9 ", REG_R9},  {"r10", REG_R10},
                    {"r11", REG_R11}, {"r12", REG_R12}, {"r13", REG_R13}, {"r14", REG_R14},
                    {"r15", REG_R15}};
  for (const auto& [name, which] : kRegisters) {
    WriteHex(file, name, static_cast<uint64_t>(Register(crash.context, which)));
  }
  Write(file, "\ncalls\n");
  void* calls[64];
  backtrace_symbols_fd(calls, backtrace(calls, std::size(calls)), file);
  Write(file, "\nmodules\n");
  CopyModules(file);
}
