#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Pictures of old painting programs.
struct PcxPicture {
  int width = 0;
  int height = 0;
  std::vector<uint32_t> pixels;  // 0xFFRRGGBB, row 0 at the top
};

// False when the bytes are no such picture or cannot hold all of it.
bool DecodePcx(const void* bytes, size_t size, PcxPicture& picture);
