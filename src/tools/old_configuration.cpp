#include "tools/old_configuration.h"

#include <algorithm>

#include "platform/system/storage/files.h"
#include "platform/system/text/locale.h"

namespace {

constexpr std::string_view kHeader = "ASCII\r\n";
// Far more than any installation has; a damaged file must not take the stack.
constexpr int kDeepestGroup = 500;

// What the text is made of. Every character between tokens that is no part of a name is skipped.
struct Token {
  enum Kind { kGroup, kOption, kGroupEnd, kFileEnd, kError };
  Kind kind;
  std::wstring name;
  std::wstring value;
};

class Reader {
 public:
  explicit Reader(std::string_view text) : text_(text) {}

  Token Next() {
    std::string name;
    while (at_ < text_.size()) {
      const char ch = text_[at_++];
      if (ch == '{') {
        return {name.empty() ? Token::kError : Token::kGroup, SystemAnsiToWide(name), {}};
      }
      if (ch == '}') return {Token::kGroupEnd, {}, {}};
      if (ch == '=') {
        std::string value;
        if (!ReadValue(value)) return {Token::kError, {}, {}};
        if (!name.empty()) return {Token::kOption, SystemAnsiToWide(name), SystemAnsiToWide(value)};
      } else if (IsNameCharacter(ch)) {
        name += ch;
      }
    }
    return {Token::kFileEnd, {}, {}};
  }

 private:
  static bool IsNameCharacter(char ch) {
    return (ch >= 'a' && ch <= 'z') || (ch >= 'A' && ch <= 'Z') || (ch >= '0' && ch <= '9') ||
           ch == '_';
  }
  static bool IsControl(char ch) { return (ch >= 0 && ch < ' ') || ch == 0x7F; }

  // Reads on behind the closing quote; false when there is none.
  bool ReadValue(std::string& value) {
    at_ = std::min(text_.find('"', at_), text_.size());
    while (++at_ < text_.size()) {
      const char ch = text_[at_];
      if (ch == '"') {
        ++at_;
        return true;
      }
      if (ch == '\\') {
        if (++at_ < text_.size()) AppendEscaped(value, text_[at_]);
      } else if (!IsControl(ch)) {
        value += ch;
      }
    }
    return false;
  }
  static void AppendEscaped(std::string& value, char ch) {
    if (ch == '"' || ch == '\\') value += ch;
    if (ch == 'n') value += '\n';
    if (ch == 'r') value += '\r';
  }

  std::string_view text_;
  size_t at_ = 0;
};

// False when the group is damaged or not closed.
bool LoadGroup(Reader& reader, QDCfgFile::QDGroup& group, int depth) {
  if (depth > kDeepestGroup) return false;
  for (;;) {
    const Token token = reader.Next();
    switch (token.kind) {
      case Token::kGroup: {
        QDCfgFile::QDGroup* inner = group.AddGroup(token.name.c_str());
        if (!LoadGroup(reader, *inner, depth + 1)) group.RemoveGroup(inner);
        break;
      }
      case Token::kOption:
        group.Options().push_back({token.name.c_str(), token.value.c_str()});
        break;
      case Token::kGroupEnd:
        return true;
      case Token::kFileEnd:
      case Token::kError:
        return false;
    }
  }
}

// One segment of a path: Name or Name:Option='Value'.
struct Segment {
  std::wstring name;
  std::wstring option;
  std::wstring value;

  bool Matches(const QDCfgFile::QDGroup& group) const {
    if (group.Name() != name.c_str()) return false;
    return option.empty() || group.OptionValue(option.c_str(), L"") == value.c_str();
  }
};

// Takes the first segment off the path; false when the path has another form.
bool TakeSegment(std::wstring_view& path, Segment& segment) {
  size_t end = std::min(path.find_first_of(L":/"), path.size());
  segment.name = path.substr(0, end);
  if (end < path.size() && path[end] == ':') {
    const size_t equals = path.find(L"='", end);
    if (equals == std::wstring_view::npos) return false;
    const size_t quote = path.find(L'\'', equals + 2);
    if (quote == std::wstring_view::npos) return false;
    segment.option = path.substr(end + 1, equals - end - 1);
    segment.value = path.substr(equals + 2, quote - equals - 2);
    end = quote + 1;
    if (segment.option.empty() || (end < path.size() && path[end] != '/')) return false;
  }
  path.remove_prefix(std::min(end + 1, path.size()));
  return true;
}

}  // namespace

const QDCfgFile::QDGroup* QDCfgFile::QDGroup::Group(const wchar_t* path) const {
  std::wstring_view rest(path);
  const QDGroup* group = this;
  do {
    Segment segment;
    if (!TakeSegment(rest, segment)) return nullptr;
    const auto& groups = group->groups_;
    const auto found = std::find_if(groups.begin(), groups.end(),
                                    [&](const QDGroup& g) { return segment.Matches(g); });
    if (found == groups.end()) return nullptr;
    group = &*found;
  } while (!rest.empty());
  return group;
}

QDCfgFile::QDGroup* QDCfgFile::QDGroup::Group(const wchar_t* path) {
  return const_cast<QDGroup*>(std::as_const(*this).Group(path));
}

QDCfgFile::QDGroup* QDCfgFile::QDGroup::AddGroup(const wchar_t* name) {
  return &groups_.emplace_back(name);
}

void QDCfgFile::QDGroup::RemoveGroup(const QDGroup* group) {
  groups_.remove_if([group](const QDGroup& g) { return &g == group; });
}

QDWString QDCfgFile::QDGroup::OptionValue(const wchar_t* name, const wchar_t* fallback) const {
  for (const QDOption& option : options_) {
    if (option.name == name) return option.value;
  }
  return fallback;
}

void QDCfgFile::QDGroup::RemoveOption(const wchar_t* name) {
  const auto option = std::find_if(options_.begin(), options_.end(),
                                   [name](const QDOption& o) { return o.name == name; });
  if (option != options_.end()) options_.erase(option);
}

void QDCfgFile::QDGroup::Reset() {
  groups_.clear();
  options_.clear();
}

void QDCfgFile::Reset(const wchar_t* path) {
  file_name_ = path;
  root_.Reset();
}

bool QDCfgFile::Load(const wchar_t* path) {
  Reset(path);
  std::string bytes;
  if (!ReadFileBytes(path, bytes) || !bytes.starts_with(kHeader)) return false;
  Reader reader(std::string_view(bytes).substr(kHeader.size()));
  for (;;) {
    const Token token = reader.Next();
    if (token.kind == Token::kFileEnd) return true;
    if (token.kind == Token::kError) return false;
    if (token.kind == Token::kGroup) {
      QDGroup* group = root_.AddGroup(token.name.c_str());
      if (!LoadGroup(reader, *group, 1)) root_.RemoveGroup(group);
    }
  }
}
