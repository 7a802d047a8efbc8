#include "driversupport/outside/camera_reply.h"

namespace {

TEST(CameraReply, FindsThePicturesInPiecesOfAnySize) {
  using enum CameraReply::Result;
  const std::string ok = "HTTP/1.1 200 OK\r\n", jpeg = "content-TYPE: image/JPEG\r\n";
  const std::string one = ok + jpeg + "Content-Length: 4\r\n\r\nA\r\nBmore";
  const std::string token(300, 't'), line = "\r\n--" + token;
  const std::string stream =
      ok + "Content-Type: multipart/x-mixed-replace; boundary=--" + token + "\r\n\r\n--" + token +
      "\r\n" + jpeg + "Content-Length: 1\r\n\r\nfirst" + line + "x" + line +
      "\r\nContent-Type: text/plain\r\n\r\nwords" + line + "\r\n" + jpeg + "\r\n" + line +
      "\r\nContent-Type: image/png\r\n\r\nlast" + line + "--";
  std::string quoted = stream;
  quoted.replace(quoted.find("--" + token), token.size() + 2, "\"" + token + "\"; x=1");
  const struct {
    bool streaming;
    std::string bytes;
    CameraReply::Result result;
    std::vector<std::string> pictures;
  } cases[] = {
      {false, one, kComplete, {"A\r\nB"}},
      {false, "HTTP/1.1 100 Continue\r\n\r\n" + one, kComplete, {"A\r\nB"}},
      {false, "HTTP/1.1 401 No\r\n" + jpeg + "Content-Length: 1\r\n\r\nA", kWaiting, {}},
      {false, ok + "\r\n", kFailed, {}},
      {false, ok + jpeg + "\r\nA\r\nB", kWaiting, {"A\r\nB"}},  // to the connection's end
      {false, ok + jpeg + "\r\n", kWaiting, {}},
      {false, ok + "Content-Type: text/html\r\nContent-Length: 1\r\n\r\nA", kFailed, {}},
      {false, ok + jpeg + "Content-Length: 16777217\r\n\r\n", kFailed, {}},
      {false, ok + jpeg + "Content-Length: 4294967297\r\n\r\nA", kFailed, {}},
      {true, stream, kWaiting, {"first" + line + "x", "last"}},
      {true, quoted, kWaiting, {"first" + line + "x", "last"}},
      {true,
       ok + "Content-Type: multipart/mixed\r\n\r\n--\r\n" + jpeg + "\r\nA\r\n--\r\n",
       kWaiting,
       {}},
      {true, one, kWaiting, {}},
  };
  for (const auto& c : cases) {
    for (const size_t piece : {1, 7, 10000}) {
      std::vector<std::string> pictures;
      CameraReply reply(c.streaming, [&](std::string_view bytes) { pictures.emplace_back(bytes); });
      CameraReply::Result result = kWaiting;
      for (size_t at = 0; at < c.bytes.size() && result == kWaiting; at += piece) {
        result = reply.UpdateReceived(c.bytes.substr(at, piece));
      }
      reply.End();
      EXPECT_EQ(result, c.result) << c.bytes;
      EXPECT_EQ(pictures, c.pictures) << c.bytes;
    }
  }
}

}  // namespace
