#pragma once

#include "web/web_call.h"

// The parts of a document (TableParts) that a request's "info=" ask for; all when they name none.
// `info_word` is what this kind of document calls its titles and headers.
enum ToolbarWord { kWithoutToolbar, kWithToolbar };
uint32_t ReadPartsWanted(const WebCall& call, std::string_view info_word, ToolbarWord toolbar);
