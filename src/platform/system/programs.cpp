#include "platform/system/programs.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/storage/files.h"
#include "platform/system/text/text.h"

// The rules of Windows for the parameters of a program: a backslash matters only before a quote.
std::vector<std::wstring> SplitParameters(std::wstring_view line) {
  std::vector<std::wstring> all;
  bool quoted = false;
  bool inside = false;
  for (size_t i = 0; i < line.size(); ++i) {
    if (!quoted && (line[i] == L' ' || line[i] == L'\t')) {
      inside = false;
      continue;
    }
    if (!inside) all.emplace_back();
    inside = true;
    size_t slashes = 0;
    while (i + slashes < line.size() && line[i + slashes] == L'\\') ++slashes;
    const bool at_quote = i + slashes < line.size() && line[i + slashes] == L'"';
    all.back().append(at_quote ? slashes / 2 : slashes, L'\\');
    i += slashes;
    if (!at_quote) {
      if (slashes > 0) {
        --i;  // the unit after them is read next
      } else {
        all.back() += line[i];
      }
    } else if (slashes % 2 == 1) {
      all.back() += L'"';
    } else {
      quoted = !quoted;
    }
  }
  return all;
}

std::wstring QuoteParameter(std::wstring_view parameter) {
  if (!parameter.empty() && parameter.find_first_of(L" \t\"") == parameter.npos) {
    return std::wstring(parameter);
  }
  std::wstring quoted = L"\"";
  size_t slashes = 0;  // at its end
  for (const wchar_t unit : parameter) {
    if (unit == L'"') quoted.append(slashes + 1, L'\\');
    slashes = unit == L'\\' ? slashes + 1 : 0;
    quoted += unit;
  }
  return quoted.append(slashes, L'\\') + L'"';
}

namespace {

// The path of this machine when the text names a file that can be run, else empty.
std::string ProgramFile(const std::wstring& text) {
  FileInfo info;
  const std::string path = NativePath(text.c_str());
  const bool runs =
      GetFileInfo(text.c_str(), info) && !info.is_folder && access(path.c_str(), X_OK) == 0;
  return runs ? path : std::string();
}

// The program is what stands in quotes, or else the shortest beginning that names a file. `rest`
// becomes what follows it.
std::string TakeProgram(std::wstring_view line, std::wstring_view& rest) {
  while (!line.empty() && line[0] == L' ') line.remove_prefix(1);
  const bool quoted = !line.empty() && line[0] == L'"';
  if (quoted) line.remove_prefix(1);
  const wchar_t end_sign = quoted ? L'"' : L' ';
  const size_t first_end = std::min(line.find(end_sign), line.size());
  for (size_t end = first_end;; end = std::min(line.find(end_sign, end + 1), line.size())) {
    rest = line.substr(std::min(end + (quoted ? 1 : 0), line.size()));
    const std::string file = ProgramFile(std::wstring(line.substr(0, end)));
    if (!file.empty()) return file;
    if (quoted || end == line.size()) break;
  }
  rest = line.substr(std::min(first_end + (quoted ? 1 : 0), line.size()));
  const std::wstring name(line.substr(0, first_end));
  const bool is_path = name.find_first_of(L"\\/:") != std::wstring::npos;
  return is_path ? NativePath(name.c_str()) : WideToUtf8(name);
}

// Runs it as a grandchild, which the system reaps.
int Start(const std::string& program, const std::vector<std::string>& parameters) {
  std::vector<char*> arguments{const_cast<char*>(program.c_str())};
  for (const std::string& text : parameters) arguments.push_back(const_cast<char*>(text.c_str()));
  arguments.push_back(nullptr);
  int result[2];
  if (program.empty()) return ENOENT;
  if (pipe2(result, O_CLOEXEC) != 0) return errno;
  const ScopedFile read_end(result[0]);
  ScopedFile write_end(result[1]);

  const pid_t child = fork();
  if (child < 0) return errno;
  if (child == 0) {
    // Other threads may have held any lock: only calls that a signal handler may make.
    setsid();
    if (fork() != 0) _exit(0);
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    execvp(arguments[0], arguments.data());
    const int error = errno;
    if (write(write_end, &error, sizeof error) < 0) _exit(126);
    _exit(127);
  }
  while (waitpid(child, nullptr, 0) < 0 && errno == EINTR) continue;
  write_end.Close();
  int error = 0;
  return _read(read_end, &error, sizeof error) == sizeof error ? error : 0;
}

}  // namespace

int StartProgram(const wchar_t* command_line) {
  std::wstring_view rest;
  const std::string program = TakeProgram(command_line, rest);
  std::vector<std::string> parameters;
  for (const std::wstring& text : SplitParameters(rest)) parameters.push_back(WideToUtf8(text));
  return Start(program, parameters);
}

bool OpenDocument(const wchar_t* document) {
  const std::wstring text(document);
  const bool is_address = text.find(L"://") != std::wstring::npos;
  FileInfo info;
  if (!is_address && !GetFileInfo(document, info)) return false;
  return Start("xdg-open", {is_address ? WideToUtf8(text) : NativePath(document)}) == 0;
}
