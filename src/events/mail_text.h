#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "tools/dates/date_time.h"

// A mail of plain text, in UTF-8. The addresses hold no line breaks.
struct MailText {
  std::string_view from;
  std::vector<std::string_view> to;
  std::string_view subject;
  std::string_view body;  // its lines may end in any way
  QDDateTime date;        // UTC
  std::string id;         // no other mail in the world has it

  // Head and body as they follow the command DATA, up to the line with the single dot. The body is
  // quoted-printable unless the server takes 8 bits and no line is too long for that.
  std::string AsData(bool server_takes_8_bits) const;
};

std::string Base64Of(std::string_view bytes);
