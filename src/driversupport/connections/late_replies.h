#pragma once

#include <algorithm>
#include <chrono>
#include <optional>
#include <string>
#include <vector>

#include "platform/system/network/wake_signal.h"

// What one station was asked and has not answered yet. Its replies carry no number, so that one
// which comes late could be taken for that to a later request. Two things tell them apart: how they
// begin, and their order, as an instrument answers in turn.
//
// Nobody can notice, and each may be one wrong reading:
// - a reply that comes a little later than kLatest, or a second time, a moment after the first.
//   Where all replies of a station begin the same, the latter may last for kUnchecked;
// - a second master on the line, or two instruments with one number.
class LateReplies {
 public:
  using Time = WakeSignal::Clock::time_point;
  using milliseconds = std::chrono::milliseconds;

  struct Request {
    std::string bytes;
    std::string reply_head;  // the first bytes of its reply, as far as known
    bool for_more = false;   // more registers are asked for than wanted

    bool operator==(const Request& other) const { return bytes == other.bytes; }
    bool IsAnsweredLike(const Request& other) const {
      return reply_head.starts_with(other.reply_head) || other.reply_head.starts_with(reply_head);
    }
    // Whether the reply to one request could be taken for the reply to the other.
    bool IsLike(const Request& other) const {
      return bytes != other.bytes && IsAnsweredLike(other);
    }
  };

  // Whether the late reply to an earlier request could be taken for the reply to this one.
  bool CanPassFor(const Request& request, Time now) {
    if (now > told_apart_ + kUnchecked && answered_ && request.IsLike(*answered_)) {
      asked_.push_back({*answered_, now + kAgain, true});
      told_apart_ = now;
    }
    std::erase_if(asked_, [&](const Asked& one) {
      return now > one.latest + (one.may_be_answered ? std::chrono::seconds(0) : kStuck);
    });
    return std::ranges::any_of(
        asked_, [&](const Asked& one) { return now <= one.latest && request.IsLike(one.request); });
  }

  // The request goes out. Its reply is awaited for `reply_time`, and for the time that the user
  // adds for the line.
  void NoteRequest(const Request& request, milliseconds reply_time, milliseconds added, Time now) {
    asked_.push_back({request, now + added + std::max(kLatest, reply_time + kAgain)});
    awaited_ = reply_time + added + kAgain;
  }

  // Notes a reply that came after `request` and looks like its own; false when it answers an
  // earlier request. Of requests with the same bytes the earliest is answered: an instrument has
  // answered all before that one, or never will. A refusal tells nothing of its request but the
  // function, and answers the earliest request of that function for more registers, if there is
  // one. After a silence in which requests were given up, a reply may answer the first of these
  // that it fits.
  bool NoteReply(const Request& request, bool refusal, Time now) {
    auto answered = std::ranges::find_if(asked_, [&](const Asked& one) {
      return refusal && one.request.for_more && one.request.bytes[1] == request.bytes[1];
    });
    if (answered == asked_.end()) {
      const bool was_stuck = !refusal && now > asked_.front().latest + awaited_;
      answered = std::ranges::find_if(asked_, [&](const Asked& one) {
        return was_stuck ? request.IsAnsweredLike(one.request) : request == one.request;
      });
    }
    const bool own = answered->request == request;
    asked_.erase(asked_.begin(), answered + 1);
    // If the line was stuck, the others come now.
    for (Asked& one : asked_) {
      if (now > one.latest) one.latest = now + kLatest;
      one.may_be_answered |= own && one.request == request;
    }
    if (!own) return false;
    if (!answered_ || !request.IsAnsweredLike(*answered_)) told_apart_ = now;
    answered_ = request;
    return true;
  }

 private:
  // How late after its request a reply can come. Radio links and converters were seen to be 2.5 s
  // late.
  static constexpr milliseconds kLatest{3750};
  // How long a line may be stuck, as one whose converter serves somebody else. Then the replies to
  // all that was asked come one after the other.
  static constexpr std::chrono::seconds kStuck{30};
  // After a reply that came twice, each further one is taken for the reply to the next request,
  // until one begins otherwise. So when all have begun the same for this long, the last reply
  // counts as one that may come again, and is waited for.
  static constexpr std::chrono::seconds kUnchecked{10};
  static constexpr milliseconds kAgain{250};

  struct Asked {
    Request request;
    Time latest;                   // no reply comes after that, unless the line was stuck
    bool may_be_answered = false;  // by what was taken for the reply to an equal one
  };
  std::vector<Asked> asked_;         // oldest first
  milliseconds awaited_{};           // so long the last request at most, when one reply was lost
  std::optional<Request> answered_;  // the last one
  Time told_apart_{};                // when a reply last began otherwise than the one before it
};
