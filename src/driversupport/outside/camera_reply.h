#pragma once

#include <functional>
#include <string>
#include <string_view>

// Finds the JPEG, GIF or PNG pictures in what a camera sends on one connection: a reply that is one
// picture, or one whose parts are pictures. Replies of another status than 200 are passed over.
class CameraReply {
 public:
  // What is kept of a head or a picture, at most.
  static constexpr size_t kLongest = 16 << 20;

  enum Result {
    kWaiting = 1,
    kFailed = 2,    // nothing of use can come on this connection
    kComplete = 6,  // the one picture has come; a stream never is
  };
  using Picture = std::function<void(std::string_view bytes)>;

  CameraReply(bool streaming, Picture picture)
      : streaming_(streaming), picture_(std::move(picture)) {}

  // Takes the next bytes, in pieces of any size, until it has answered something else than
  // kWaiting.
  Result UpdateReceived(std::string_view bytes);
  // The camera has ended the connection, and with it a picture whose length it has not told.
  void End();

 private:
  enum State { kHead, kBody, kBetweenParts, kPartHead, kPart };

  bool Advance();
  bool TakeUpTo(std::string_view mark, std::string& text);
  void TakeHead(const std::string& head);
  void TakeStreamHead(const std::string& head);
  bool TakePart();
  size_t Find(std::string_view mark) const;
  void Drop(size_t count);

  const bool streaming_;
  const Picture picture_;
  State state_ = kHead;
  Result result_ = kWaiting;
  std::string received_;
  size_t searched_ = 0;  // so many of these bytes hold no whole mark
  static constexpr size_t kToTheEnd = -1;
  size_t content_length_ = 0;
  std::string boundary_line_, closing_line_;
};
