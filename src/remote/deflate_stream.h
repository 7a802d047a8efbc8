#pragma once

#include <zlib.h>

// Streams of the "deflate" content coding, which is zlib's format. The caller sets and reads the
// members of z_stream: next_in and avail_in for the input, next_out and avail_out for the room.

class QDDeflateStream : public z_stream {
 public:
  QDDeflateStream();
  QDDeflateStream(const QDDeflateStream&) = delete;
  QDDeflateStream& operator=(const QDDeflateStream&) = delete;
  virtual ~QDDeflateStream();

  // Compresses as far as input and room allow: 0, anything else is a failure.
  int Deflate();
  // Ends the stream: 1 once it is complete, 0 when it needs more room, anything else is a failure.
  int Flush();
};

class QDInflateStream : public z_stream {
 public:
  QDInflateStream();
  QDInflateStream(const QDInflateStream&) = delete;
  QDInflateStream& operator=(const QDInflateStream&) = delete;
  virtual ~QDInflateStream();

  // Inflates as far as input and room allow: 0 while the stream goes on, 1 at its end, anything
  // else is a failure.
  int Inflate();
};
