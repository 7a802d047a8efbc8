#include "tablesupport/status_images.h"

#include "documentsupport/document.h"

namespace {

constexpr struct {
  const char* id;
  int picture;
} kImages[] = {
    {"STATUS_OK", 105},         {"STATUS_NOINIT", 106},     {"STATUS_BADCONNECTION", 107},
    {"STATUS_TIMEOUT", 108},    {"STATUS_BADDEVICE", 110},  {"STATUS_BADPHASE", 111},
    {"STATUS_BADVERSION", 145}, {"STATUS_ZMODEM", 164},     {"STATUS_DOWNLOAD_FILE", 164},
    {"STATUS_PLAY", 1010},      {"STATUS_STOP", 1012},      {kStatusOkWarning, 197},
    {kStatusOkError, 198},      {"STATUS_WARNING", 1025},   {"STATUS_ERROR", 1024},
    {"COSENSOR_OK", 2246},      {"COSENSOR_WARNING", 2241}, {"COSENSOR_ERROR", 2243},
    {"STATUS_SDERROR", 1026},
};

}  // namespace

const char* StatusImageId(int status) {
  switch (status) {
    case 1:
      return "STATUS_OK";
    case 4:
      return "STATUS_NOINIT";
    case 17:
      return "STATUS_ZMODEM";
    case 18:
      return "STATUS_BADCONNECTION";
    case 33:
      return "STATUS_PLAY";
    case 65:
      return "STATUS_STOP";
    case 129:
      return "STATUS_DOWNLOAD_FILE";
    case 130:
      return "STATUS_BADPHASE";
    case 258:
      return "STATUS_BADVERSION";
    case 514:
      return "STATUS_SDERROR";
    default:
      return "STATUS_TIMEOUT";
  }
}

void AppendStatusImages(std::string& out) {
  for (const auto& image : kImages) AppendImage(out, image.id, image.picture);
}
