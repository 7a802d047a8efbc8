#include <fcntl.h>

#include "events/event_system.h"
#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "tools/texts/string_table.h"
#include "web/html_text.h"
#include "web/services.h"

namespace {

constexpr size_t kPiece = 32768;

// What a browser needs to find the program's news feed.
std::string FeedLink() {
  QDString title;
  QDLoadString(32782, title);
  std::string link = R"(<link rel="alternate" type="application/rss+xml" title=")";
  AppendEscaped(link, title.View());
  link += R"(" href="http://)";
  QDString host;
  host.AssignNarrow(QDMeridaneSetup::Get().RssUrl());
  AppendEscaped(link, host.View());
  AppendFormat(link, ":%d/html/events.rss\" />", QDMeridaneSetup::Get().HttpServerPort());
  return link;
}

// Some proxies call a file without a type plain text, and browsers then show its source.
constexpr struct {
  const char* ending;
  const char* type;
} kTypes[] = {{".html", "text/html"},     {".htm", "text/html"},           {".css", "text/css"},
              {".js", "text/javascript"}, {".rss", "application/rss+xml"}, {".xml", "text/xml"},
              {".png", "image/png"},      {".gif", "image/gif"},           {".jpg", "image/jpeg"},
              {".jpeg", "image/jpeg"},    {".bmp", "image/bmp"},           {".ico", "image/x-icon"},
              {".svg", "image/svg+xml"}};

// Null for an ending that is not known: the browser finds out.
const char* TypeOf(std::string_view path) {
  const std::string ending(path.substr(std::min(path.rfind('.'), path.size())));
  for (const auto& row : kTypes) {
    if (CompareNoCase(ending.c_str(), row.ending) == 0) return row.type;
  }
  return nullptr;
}

void BeginFile(WebCall& call, int64_t size, const QDDateTime& written) {
  const char* const type = TypeOf(call.path);
  const int flags =
      QDHttpResponse::kLength | QDHttpResponse::kLastModified | (type ? QDHttpResponse::kType : 0);
  // Nobody may hear of an alarm half a day late.
  if (call.path == "html/events.rss") {
    call.response.Setup(200, flags | QDHttpResponse::kNoCache, static_cast<int>(size), &written,
                        type);
    return;
  }
  const QDDateTime expires = QDDateTime::UTC() + QDDateTimeSpan(0, 12, 0, 0, 0, 0);
  call.response.Setup(200, flags | QDHttpResponse::kExpires, static_cast<int>(size), &written,
                      &expires, type);
}

bool SendStartPage(WebCall& call, int file, int64_t size, const QDDateTime& written) {
  std::string page(static_cast<size_t>(size), '\0');
  if (_read(file, page.data(), page.size()) != size) return false;
  page.insert(FindHeadTagEnd(page), FeedLink());
  BeginFile(call, static_cast<int64_t>(page.size()), written);
  return call.response.Send(page) && call.response.End();
}

bool SendFile(WebCall& call, int file, int64_t size, const QDDateTime& written) {
  BeginFile(call, size, written);
  char piece[kPiece];
  while (size > 0) {
    const size_t wanted = std::min<int64_t>(size, kPiece);
    if (_read(file, piece, wanted) != static_cast<int64_t>(wanted) ||
        !call.response.Send(std::string_view(piece, wanted))) {
      return false;
    }
    size -= static_cast<int64_t>(wanted);
  }
  return call.response.End();
}

}  // namespace

bool ServeStaticFile(WebCall& call) {
  // The path has no segment that begins with a point, and without a backslash, the other separator
  // of stored paths, it cannot leave the folder. That is only sure of what converts as it stands: a
  // damaged byte that drops out would leave the point behind it in front.
  const std::wstring path = Utf8ToWide(call.path);
  const bool stays_inside = path.find(L'\\') == path.npos && WideToUtf8(path) == call.path;
  // The folder lies beside the program's own.
  const std::wstring name = L"../" + path;
  FileInfo info;
  if (!stays_inside || !GetFileInfo(name.c_str(), info) || info.is_folder ||
      info.size > INT32_MAX) {
    return AnswerEmpty(call, 404);
  }
  const ScopedFile file(_wopen(name.c_str(), O_RDONLY));
  if (!file.IsOpen()) return AnswerEmpty(call, 404);

  const QDDateTime written = LastWrite(info);
  if (call.request.HasIfModifiedSince() && call.request.IfModifiedSince() == written) {
    return AnswerEmpty(call, 304);
  }
  const QDEventSystem* const events = QDEventSystem::instance;
  if (events && events->GetRssActive() && call.path == "html/index.html") {
    return SendStartPage(call, file, info.size, written);
  }
  return SendFile(call, file, info.size, written);
}
