#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

// Calls the reader with damaged forms of the samples, some seconds long and always the same ones.
// The bytes end where their memory ends: they have no terminating zero. What the reader may not do
// is crash, read beyond the bytes, or compute for more than ten seconds; the bytes that made it do
// so are then kept in a file that the output names. See README.md.
void ThrowAt(const std::function<void(std::string_view)>& reader,
             const std::vector<std::string>& samples);
