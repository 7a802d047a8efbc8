#include "web/request_path.h"

bool NormalizeRequestPath(const QDString& target, QDString& path) {
  path.Empty();
  path.GetBuffer(target.GetLength(), true);
  const std::string_view text = target.View();
  for (size_t at = 0; at < text.size();) {
    const size_t end = std::min(text.find('/', at), text.size() - 1) + 1;
    const std::string_view segment = text.substr(at, end - at);
    at = end;
    if (segment == "/" || segment == "./") continue;
    if (segment.front() == '.') {
      path.Empty();
      return false;
    }
    path.Append(segment);
  }
  return true;
}
