#include "events/mail_text.h"

#include <algorithm>

#include "tools/base64.h"
#include "tools/dates/date_text.h"

namespace {

constexpr size_t kLongestLine = 998;
constexpr size_t kLongestQuotedLine = 76;

std::vector<std::string_view> Lines(std::string_view text) {
  std::vector<std::string_view> lines;
  for (size_t end; (end = text.find_first_of("\r\n")) != text.npos;) {
    lines.push_back(text.substr(0, end));
    text.remove_prefix(end + (text.substr(end).starts_with("\r\n") ? 2 : 1));
  }
  lines.push_back(text);
  return lines;
}

// A dot at the beginning is doubled: alone it would end the mail.
void AppendLine(std::string& out, std::string_view line) {
  out.append(line.starts_with('.') ? "." : "").append(line).append("\r\n");
}

void AppendQuotedLine(std::string& out, std::string_view line) {
  std::string quoted;
  for (size_t i = 0; i < line.size(); ++i) {
    const auto byte = static_cast<unsigned char>(line[i]);
    const bool is_plain =
        byte == ' ' ? i + 1 < line.size() : byte > ' ' && byte < 127 && byte != '=';
    const std::string piece = is_plain ? std::string(1, line[i]) : Format("=%02X", byte);
    if (quoted.size() + piece.size() >= kLongestQuotedLine) {
      AppendLine(out, quoted + '=');
      quoted.clear();
    }
    quoted += piece;
  }
  AppendLine(out, quoted);
}

}  // namespace

std::string Base64Of(std::string_view bytes) {
  QDString text;
  EncodeBase64(text, bytes.data(), static_cast<int>(bytes.size()));
  return text.Text();
}

std::string MailText::AsData(bool server_takes_8_bits) const {
  const std::vector<std::string_view> lines = Lines(body);
  const bool is_8_bits = server_takes_8_bits && std::ranges::all_of(lines, [](auto line) {
                           return line.size() < kLongestLine;
                         });
  std::string out = Format("From: %s\r\nTo: ", from);
  for (size_t i = 0; i < to.size(); ++i) out.append(i > 0 ? ", " : "").append(to[i]);
  AppendFormat(out, "\r\nDate: %s\r\n", WideToUtf8(DateTime2RFC822(date, true).View()));
  // Of the sender's domain, as the standard asks. Some servers refuse a mail without an id.
  AppendFormat(out, "Message-ID: <%s@%s>\r\n", id, from.substr(from.rfind('@') + 1));
  AppendFormat(out, "Subject: =?UTF-8?B?%s?=\r\n", Base64Of(subject));
  out += "Content-Type: text/plain; charset=UTF-8\r\nMIME-Version: 1.0 \r\n";
  AppendFormat(out, "Content-Transfer-Encoding: %s\r\n\r\n",
               is_8_bits ? "8bit" : "quoted-printable");
  for (const std::string_view line : lines) (is_8_bits ? AppendLine : AppendQuotedLine)(out, line);
  return out;
}
