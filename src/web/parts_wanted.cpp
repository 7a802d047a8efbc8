#include "web/parts_wanted.h"

#include "documentsupport/document.h"

uint32_t ReadPartsWanted(const WebCall& call, std::string_view info_word, ToolbarWord toolbar) {
  uint32_t parts = 0;
  for (const std::string_view word : call.Values("info")) {
    if (word == "VALUES") parts |= kPartValues;
    if (word == info_word) parts |= kPartInfo;
    if (word == "TOOLBAR" && toolbar == kWithToolbar) parts |= kPartToolbar;
    if (word == "ALL") parts |= kPartsAll;
  }
  return parts ? parts : kPartsAll;
}
