#include "remote/http_request.h"

#include <gtest/gtest.h>

#include "remote/http_date.h"

namespace {

QDHttpRequest Parsed(const std::string& lines) {
  QDHttpRequest request;
  EXPECT_TRUE(request.Parse((lines + "\r\n\r\n").c_str(), -1)) << lines;
  return request;
}

}  // namespace

TEST(QDHttpRequest, ReadsTheRequestLine) {
  const struct {
    const char* line;
    int method;
    const char* uri;
    int version;
  } cases[] = {
      {"GET /html/index.html HTTP/1.1", QDHttpRequest::kGet, "/html/index.html", 11},
      {"PUT /v?var=A.B%20C HTTP/1.0", QDHttpRequest::kPut, "/v?var=A.B C", 10},
      {"POST /%3c%3C%%+ HTTP/1.1", QDHttpRequest::kPost, "/<<%+", 11},
      {"GET /100%", QDHttpRequest::kGet, "/100%", 0},
      {"GET /a%4", QDHttpRequest::kGet, "/a%4", 0},
      {"GET /a%zz%00 HTTP/1.1", QDHttpRequest::kGet, "/a%zz%00", 11},
      {"GET PUT /v HTTP/1.1", QDHttpRequest::kGet, "PUT", 0},
      {"GET ", QDHttpRequest::kGet, "", 0},
      {"HEAD / HTTP/1.1", QDHttpRequest::kUnknownMethod, "", 0},
      {"get / HTTP/1.1", QDHttpRequest::kUnknownMethod, "", 0},
      {"", QDHttpRequest::kUnknownMethod, "", 0},
  };
  for (const auto& c : cases) {
    const QDHttpRequest request = Parsed(c.line);
    EXPECT_EQ(request.Method(), c.method) << c.line;
    EXPECT_STREQ(request.URI(), c.uri);
    EXPECT_EQ(request.Version(), c.version) << c.line;
  }
}

TEST(QDHttpRequest, CutsALongTarget) {
  const QDHttpRequest request = Parsed("GET /" + std::string(5000, 'a') + " HTTP/1.1");
  EXPECT_EQ(request.URI().GetLength(), 4094);
  EXPECT_EQ(request.Version(), 0);
}

TEST(QDHttpRequest, ReadsItsHeaders) {
  const QDHttpRequest request = Parsed(
      "POST /x HTTP/1.1\r\nContent-Length: 12\r\nUser-Agent:  curl/8\r\nX: y\r\n"
      "Referer: /from\r\nAccept-Encoding: gzip\r\nAccept-Encoding: deflate\r\n"
      "Authorization: Digest username=\"ana\"");
  EXPECT_EQ(request.ContentLength(), 12u);
  EXPECT_STREQ(request.UserAgent(), "curl/8");
  EXPECT_STREQ(request.Referer(), "/from");
  EXPECT_TRUE(request.AcceptDeflate());
  EXPECT_TRUE(request.AcceptGZip());
  EXPECT_STREQ(request.Authorization().UserName(), "ana");
  EXPECT_FALSE(request.HasIfModifiedSince());
  // A proxy may write their names in lower case.
  const QDHttpRequest passed_on = Parsed(
      "GET /x HTTP/1.1\r\nuser-agent: curl/8\r\naccept-encoding: deflate\r\n"
      "authorization: Digest username=\"ana\", uri=\"/" +
      std::string(5000, 'a') + "\", response=\"r\"");
  EXPECT_STREQ(passed_on.UserAgent(), "curl/8");
  EXPECT_TRUE(passed_on.AcceptDeflate());
  EXPECT_STREQ(passed_on.Authorization().UserName(), "ana");
  EXPECT_STREQ(passed_on.Authorization().Response(), "r") << "behind a long address";
}

TEST(QDHttpRequest, KnowsTheBodyOfEveryMethod) {
  EXPECT_EQ(Parsed("DELETE /x HTTP/1.1\r\nContent-Length: 7").ContentLength(), 7u);
  EXPECT_EQ(Parsed("PUT /x HTTP/1.1\r\nContent-Length: 99999999999").ContentLength(), UINT32_MAX);
  EXPECT_EQ(Parsed("PUT /x HTTP/1.1\r\nContent-Length: -5").ContentLength(), 0u);
  EXPECT_EQ(Parsed("PUT /x HTTP/1.1\r\nContent-Length: many").ContentLength(), 0u);
  EXPECT_EQ(Parsed("GET /x HTTP/1.1\r\ncontent-length: 7").ContentLength(), 7u);
}

TEST(QDHttpRequest, RefusesAHeadWithoutEnd) {
  QDHttpRequest request;
  for (const char* text : {"", "GET / HTTP/1.1", "GET / HTTP/1.1\r\n", "GET / HTTP/1.1\n\n"}) {
    EXPECT_FALSE(request.Parse(text, -1)) << text;
  }
  EXPECT_FALSE(request.Parse("GET / HTTP/1.1\r\n\r\n", 16));
}

TEST(HttpDate, IsReadAsItIsWritten) {
  const QDDateTime time(2010, 1, 1, 9, 5, 0, 0, 0);
  EXPECT_EQ(HttpDate(time), "Fri, 1 Jan 2010 9:5:0 GMT");
  const struct {
    const char* text;
    bool is_date;
    QDDateTime time;
  } cases[] = {
      {"Fri, 1 Jan 2010 9:5:0 GMT", true, time},
      {"Fri, 01 Jan 2010 09:05:00 GMT", true, time},
      {"Friday, 01-Jan-10 09:05:00 GMT", true, QDDateTime()},
      {"Fri Jan  1 09:05:00 2010", false, {}},
      {"Fri, 1 Xyz 2010 9:5:0 GMT", false, {}},
      {"Fri,1 Jan 2010 9:5:0 GMT", false, {}},
      {"Fri, ", false, {}},
      {"", false, {}},
  };
  for (const auto& c : cases) {
    QDDateTime read;
    EXPECT_EQ(ReadHttpDate(c.text, read), c.is_date) << c.text;
    EXPECT_EQ(read, c.time) << c.text;
  }
}
