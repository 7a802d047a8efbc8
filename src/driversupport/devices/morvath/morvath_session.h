#pragma once

#include "driversupport/devices/morvath/morvath_frames.h"
#include "driversupport/transactions/iec8705102_transaction.h"

class QDDriverConnection;

// Who is spoken to, and the key that lets us in.
struct MorvathLink {
  uint16_t link_address = 0;
  uint16_t common_address = 0;
  uint32_t access_key = 0;
};

// A conversation with the billing meter in IEC 60870-5-102, on the polling thread. It is opened
// when it is made and, if the meter has accepted it, ended when it is destroyed.
class MorvathSession {
 public:
  // Rows of the transaction's table.
  enum Request {
    kClosures = 4,
    kConfiguration = 5,
    kContractedPowers = 7,
    kStart = 12,
    kDaylightDates = 13,
    kEnd = 14,
    kCurveInBlocks = 18,
    kCurveInObjects = 19,
  };
  // Causes of transmission.
  enum Cause { kData = 5, kConfirmed = 7, kFinished = 10, kNoData = 18, kNoAsdu = 255 };

  MorvathSession(QDDriverConnection& connection, const MorvathLink& link);
  MorvathSession(const MorvathSession&) = delete;
  MorvathSession& operator=(const MorvathSession&) = delete;
  ~MorvathSession();

  bool Accepted() const { return accepted_; }

  // A request and its first answer; false when none came.
  bool RecvASDU(Request request, std::span<const uint8_t> data = {});
  // The next answer of the request that runs.
  bool DownloadNextRegister();
  // The answer to a request for data; empty when the meter gave none.
  MorvathFrame Ask(Request request, std::span<const uint8_t> data = {});

  // Of the last answer, until the next exchange.
  int LastCause() const { return transaction_.ReplyCause(); }
  MorvathFrame Answer() const { return answer_; }

 private:
  template <typename Build>
  bool Send(Build build);
  bool Poll(bool after_any_fault);
  bool EmptyQueue();
  int Exchange();

  QDDriverConnection& connection_;
  QDIEC8705102Transaction transaction_;
  std::array<uint8_t, 384> received_ = {};  // as large as the transaction's buffer
  MorvathFrame answer_;
  bool accepted_ = false;
};
