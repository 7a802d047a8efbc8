#pragma once

#include <cstdint>
#include <string_view>

// The parts of a document (TableParts) that the "info=" of a path ask for; all when they name none.
// `info_word` is what this kind of document calls its titles and headers.
enum ToolbarWord { kWithoutToolbar, kWithToolbar };
uint32_t ReadPartsWanted(std::string_view path, std::string_view info_word, ToolbarWord toolbar);
