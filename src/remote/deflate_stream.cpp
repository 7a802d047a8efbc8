#include "remote/deflate_stream.h"

namespace {

// A call that could do nothing, for want of input or room, is no failure.
int Progress(int result) {
  switch (result) {
    case Z_OK:
    case Z_BUF_ERROR:
      return 0;
    case Z_STREAM_END:
      return 1;
    default:
      return result < 0 ? result : Z_DATA_ERROR;
  }
}

}  // namespace

// A stream that could not be made refuses every later call. Documents repeat themselves so much
// that the quickest level leaves little of them.
QDDeflateStream::QDDeflateStream() : z_stream{} { deflateInit(this, Z_BEST_SPEED); }
QDDeflateStream::~QDDeflateStream() { deflateEnd(this); }
int QDDeflateStream::Deflate() { return Progress(deflate(this, Z_NO_FLUSH)); }
int QDDeflateStream::Flush() { return Progress(deflate(this, Z_FINISH)); }

QDInflateStream::QDInflateStream() : z_stream{} { inflateInit(this); }
QDInflateStream::~QDInflateStream() { inflateEnd(this); }
int QDInflateStream::Inflate() { return Progress(inflate(this, Z_NO_FLUSH)); }
