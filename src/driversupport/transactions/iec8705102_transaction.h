#pragma once

#include "driversupport/transactions/buffer_transaction.h"

// The link layer of IEC 60870-5-102 between the program and an energy meter. One object serves a
// whole conversation: each new frame carries the other frame count bit.
class QDIEC8705102Transaction : public QDBufferTransaction<384> {
 public:
  QDIEC8705102Transaction(WORD link_address, WORD common_address, DWORD access_key);

  // A link frame, with user data or (length 0) without. One that exceeds the buffer leaves the
  // transaction idle.
  void BuildFrame(int function, int length, const BYTE* data);
  // One of the meter's requests, by its row in the table; the data count in some rows only.
  void BuildAsdu(int row, const BYTE* data, int length);
  // A frame that is repeated after a time-out has to carry the same bit as the lost one: call this
  // before it.
  void ToggleFrameCountBit() { control_ ^= 0x20; }

  // The cause of transmission in the reply; 255 when there is none.
  int ReplyCause() const;
  // Copies the reply and answers its length.
  int CopyReply(BYTE* destination) const;
  // Of the frame's bytes up to `end`.
  static BYTE Checksum(const BYTE* frame, int end);

  void Receive(const BYTE* bytes, int n) override;
  int SendDelay() const override { return 40; }
  int ReplyTimeout() const override { return 1000; }
  int Protocol() const override { return kIec8705102; }

 private:
  int Judge() const;

  const WORD link_address_;
  const WORD common_address_;
  const DWORD access_key_;
  BYTE control_ = 0x50;
};
