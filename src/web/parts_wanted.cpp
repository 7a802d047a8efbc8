#include "web/parts_wanted.h"

#include "documentsupport/document.h"
#include "web/web_call.h"

uint32_t ReadPartsWanted(std::string_view path, std::string_view info_word, ToolbarWord toolbar) {
  uint32_t parts = 0;
  for (const std::string_view parameter : WebParameters(path)) {
    std::string_view word;
    if (!IsParameter(parameter, "info=", word)) continue;
    if (word == "VALUES") parts |= kPartValues;
    if (word == info_word) parts |= kPartInfo;
    if (word == "TOOLBAR" && toolbar == kWithToolbar) parts |= kPartToolbar;
    if (word == "ALL") parts |= kPartsAll;
  }
  return parts ? parts : kPartsAll;
}
