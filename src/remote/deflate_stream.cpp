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
// that the quickest level leaves little of them, also with small tables, which are quicker still.
QDDeflateStream::QDDeflateStream() : z_stream{} {
  constexpr int kMemoryLevel = 5;
  deflateInit2(this, Z_BEST_SPEED, Z_DEFLATED, MAX_WBITS, kMemoryLevel, Z_DEFAULT_STRATEGY);
}
QDDeflateStream::~QDDeflateStream() { deflateEnd(this); }
int QDDeflateStream::Deflate() { return Progress(deflate(this, Z_NO_FLUSH)); }
int QDDeflateStream::Flush() { return Progress(deflate(this, Z_FINISH)); }

QDInflateStream::QDInflateStream() : z_stream{} { inflateInit(this); }
QDInflateStream::~QDInflateStream() { inflateEnd(this); }
int QDInflateStream::Inflate() { return Progress(inflate(this, Z_NO_FLUSH)); }
