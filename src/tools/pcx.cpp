#include "tools/pcx.h"

#include <algorithm>

namespace {

constexpr size_t kHeaderSize = 128;
constexpr size_t kPaletteSize = 768;
constexpr int kLongestSide = 16384;
constexpr int64_t kMostPixels = 64 << 20;

struct Header {
  explicit Header(const uint8_t* bytes)
      : bits(bytes[3]),
        width(Word(bytes + 8) - Word(bytes + 4) + 1),
        height(Word(bytes + 10) - Word(bytes + 6) + 1),
        planes(bytes[65]),
        line_bytes(Word(bytes + 66)) {}
  static int Word(const uint8_t* at) { return at[0] | at[1] << 8; }

  bool IsSound() const {
    const bool depth = (bits == 8 && (planes == 1 || planes == 3)) ||
                       (bits == 1 && planes >= 1 && planes <= 4) || (bits == 4 && planes == 1);
    return depth && width > 0 && height > 0 && width <= kLongestSide && height <= kLongestSide &&
           int64_t{width} * height <= kMostPixels && line_bytes * 8 >= width * bits;
  }

  int bits;  // a pixel in each plane
  int width, height;
  int planes;
  int line_bytes;  // a line in each plane
};

// Runs of equal bytes are a count above 0xC0 and the byte.
class Unpacker {
 public:
  Unpacker(const uint8_t* at, const uint8_t* end) : at_(at), end_(end) {}
  uint8_t Next() {
    while (run_ == 0) {
      run_ = 1;
      value_ = Take();
      if (value_ < 0xC0) break;
      run_ = value_ & 0x3F;
      value_ = Take();
    }
    --run_;
    return value_;
  }

 private:
  uint8_t Take() { return at_ < end_ ? *at_++ : 0; }
  const uint8_t* at_;
  const uint8_t* end_;
  int run_ = 0;
  uint8_t value_ = 0;
};

uint32_t Colour(const uint8_t* rgb) {
  return 0xFF000000u | uint32_t{rgb[0]} << 16 | uint32_t{rgb[1]} << 8 | rgb[2];
}

// The number of a pixel's colour, put together from the planes.
int Index(const Header& header, const std::vector<uint8_t>& line, int x) {
  if (header.bits == 8) return line[x];
  if (header.bits == 4) return line[x / 2] >> (x % 2 ? 0 : 4) & 0xF;
  int index = 0;
  for (int plane = 0; plane < header.planes; ++plane) {
    index |= (line[plane * header.line_bytes + x / 8] >> (7 - x % 8) & 1) << plane;
  }
  return index;
}

}  // namespace

bool DecodePcx(const void* bytes, size_t size, PcxPicture& picture) {
  const auto* data = static_cast<const uint8_t*>(bytes);
  if (size <= kHeaderSize || data[0] != 10 || data[2] != 1) return false;
  const Header header(data);
  if (!header.IsSound()) return false;

  const uint8_t* end = data + size;
  const uint8_t* palette = data + 16;  // of 16 colours
  if (header.bits == 8 && header.planes == 1) {
    if (size < kHeaderSize + kPaletteSize + 1) return false;
    end -= kPaletteSize;
    palette = end;
  }
  // Two bytes hold 63 at most: a small file cannot ask for much memory.
  const int64_t unpacked = int64_t{header.line_bytes} * header.planes * header.height;
  if (unpacked > (end - data) * 32) return false;
  const uint8_t two_colours[6] = {0, 0, 0, 255, 255, 255};
  if (header.bits == 1 && header.planes == 1) palette = two_colours;

  picture.width = header.width;
  picture.height = header.height;
  picture.pixels.resize(static_cast<size_t>(header.width) * header.height);
  std::vector<uint8_t> line(static_cast<size_t>(header.line_bytes) * header.planes);
  Unpacker unpacker(data + kHeaderSize, end);
  uint32_t* pixel = picture.pixels.data();
  for (int y = 0; y < header.height; ++y) {
    std::generate(line.begin(), line.end(), [&unpacker] { return unpacker.Next(); });
    for (int x = 0; x < header.width; ++x) {
      if (header.planes == 3 && header.bits == 8) {
        const uint8_t rgb[3] = {line[x], line[header.line_bytes + x],
                                line[2 * header.line_bytes + x]};
        *pixel++ = Colour(rgb);
      } else {
        *pixel++ = Colour(palette + 3 * Index(header, line, x));
      }
    }
  }
  return true;
}
