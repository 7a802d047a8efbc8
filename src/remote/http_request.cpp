#include "remote/http_request.h"

#include <algorithm>
#include <atomic>
#include <charconv>

#include "platform/system/text/text.h"
#include "remote/http_date.h"

namespace {

struct MethodWord {
  std::string_view word;
  int code;
};
constexpr MethodWord kMethods[] = {
    {"GET ", QDHttpRequest::kGet}, {"PUT ", QDHttpRequest::kPut}, {"POST ", QDHttpRequest::kPost}};

int HexValue(char digit) {
  if (digit >= '0' && digit <= '9') return digit - '0';
  digit |= 0x20;
  return digit >= 'a' && digit <= 'f' ? digit - 'a' + 10 : -1;
}

// Takes one character of the decoded target off the front of `rest`, which is not empty.
char TakeDecoded(std::string_view& rest) {
  if (rest.starts_with("%%")) {
    rest.remove_prefix(2);
    return '%';
  }
  if (rest[0] == '%' && rest.size() > 2 && HexValue(rest[1]) >= 0 && HexValue(rest[2]) >= 0) {
    const char decoded = static_cast<char>(HexValue(rest[1]) << 4 | HexValue(rest[2]));
    if (decoded != 0) {
      rest.remove_prefix(3);
      return decoded;
    }
  }
  const char same = rest[0];
  rest.remove_prefix(1);
  return same;
}

// 10 * major + minor of " HTTP/1.1".
int ReadVersion(std::string_view text) {
  constexpr std::string_view kWord = " HTTP/";
  if (!text.starts_with(kWord)) return 0;
  text.remove_prefix(kWord.size());
  const auto digit = [&](size_t at) {
    return text.size() > at && text[at] >= '0' && text[at] <= '9' ? text[at] - '0' : 0;
  };
  return 10 * digit(0) + digit(2);
}

// Takes a header's value if the line has that name, in any case: proxies write them in lower case.
bool HasName(std::string_view line, std::string_view name, std::string_view& value) {
  if (line.size() < name.size() || CompareNoCase(line.data(), name.data(), name.size()) != 0) {
    return false;
  }
  value = line.substr(name.size());
  value.remove_prefix(std::min(value.find_first_not_of(' '), value.size()));
  return true;
}

// The word is in lower case, the value in any.
bool HasWord(std::string_view value, std::string_view word) {
  const auto is_same = [](char any, char lower) { return ToLowerUnit(any) == lower; };
  return !std::ranges::search(value, word, is_same).empty();
}

// Such a line is no header, but its sender may have meant it to tell the length of a body.
bool HasBlankBeforeColon(std::string_view line) {
  const size_t colon = line.find(':');
  return colon != line.npos && colon > 0 && (line[colon - 1] == ' ' || line[colon - 1] == '\t');
}

}  // namespace

QDString DecodeTarget(std::string_view target) {
  std::string decoded;
  while (!target.empty()) decoded += TakeDecoded(target);
  return QDString(decoded);
}

bool QDHttpRequest::Parse(const char* text, int length) {
  std::string_view rest = length < 0 ? std::string_view(text) : std::string_view(text, length);
  if (!rest.ends_with("\r\n\r\n")) return false;

  static std::atomic<uint64_t> requests = 0;
  number_ = ++requests;
  flags_ = 0;
  method_ = kUnknownMethod;
  for (const MethodWord& method : kMethods) {
    if (!rest.starts_with(method.word)) continue;
    method_ = method.code;
    rest.remove_prefix(method.word.size());
    break;
  }
  authorization_.SetMethod(method_);
  if (method_ != kUnknownMethod) {
    std::string_view target = rest;
    for (const char end : {' ', '\r', '\0'}) target = target.substr(0, target.find(end));
    const size_t whole = target.size();
    std::string decoded(target.substr(0, std::min(target.find('%'), kLongestTarget)));
    target.remove_prefix(decoded.size());
    while (!target.empty() && decoded.size() < kLongestTarget) decoded += TakeDecoded(target);
    uri_.Assign(decoded);
    version_ = ReadVersion(rest.substr(whole - target.size()));
    if (version_ == 10) flags_ |= kIsLast;
  }

  for (size_t end = rest.find('\n'); end != rest.npos; end = rest.find('\n')) {
    rest.remove_prefix(end + 1);
    if (rest.starts_with('\r')) break;
    ParseHeader(rest.substr(0, rest.find('\r')));
  }
  return !(flags_ & kHasTwoLengths);
}

void QDHttpRequest::ParseLength(std::string_view value) {
  constexpr std::string_view kBlanks = " \t";
  value.remove_prefix(std::min(value.find_first_not_of(kBlanks), value.size()));
  if (value.starts_with('+')) value.remove_prefix(1);
  uint32_t length = 0;
  const auto [end, error] = std::from_chars(value.data(), value.data() + value.size(), length);
  if (error == std::errc::result_out_of_range) length = UINT32_MAX;
  const bool has_more = value.find_first_not_of(kBlanks, end - value.data()) != value.npos;
  if (error == std::errc::invalid_argument || has_more) flags_ |= kIsLast;
  if ((flags_ & kHasLength) && length != content_length_) flags_ |= kHasTwoLengths;
  flags_ |= kHasLength;
  content_length_ = length;
}

void QDHttpRequest::ParseHeader(std::string_view line) {
  std::string_view value;
  if (HasName(line, "Transfer-Encoding:", value) || HasBlankBeforeColon(line)) {
    flags_ |= kIsLast;
  } else if (HasName(line, "Content-Length:", value)) {
    ParseLength(value);
  } else if (HasName(line, "Connection:", value)) {
    if (HasWord(value, "close")) flags_ |= kIsLast;
  } else if (method_ == kUnknownMethod) {
    return;
  } else if (HasName(line, "Authorization:", value)) {
    authorization_.Parse(std::string(value).c_str());
  } else if (HasName(line, "If-Modified-Since:", value)) {
    if (ReadHttpDate(value, if_modified_since_)) flags_ |= kHasIfModifiedSince;
  } else if (HasName(line, "Referer:", value)) {
    referer_.Assign(value);
  } else if (HasName(line, "Accept-Encoding:", value)) {
    if (value.find("deflate") != value.npos) flags_ |= kAcceptDeflate;
    if (value.find("gzip") != value.npos) flags_ |= kAcceptGZip;
  } else if (HasName(line, "User-Agent:", value)) {
    user_agent_.Assign(value);
  }
}
