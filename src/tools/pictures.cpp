#include "tools/pictures.h"

#include <dlfcn.h>
#include <unistd.h>

#include <array>
#include <fstream>
#include <iterator>
#include <map>
#include <mutex>
#include <string>

#include "tools/base64.h"

namespace {

// The pictures lie beside the folder of the libraries, wherever the program was copied to.
const std::string& Folder() {
  static const std::string folder = [] {
    Dl_info here{};
    dladdr(reinterpret_cast<void*>(&PicturePath), &here);
    const std::string file = here.dli_fname ? here.dli_fname : "";
    return file.substr(0, file.rfind('/') + 1) + "../pictures/";
  }();
  return folder;
}

}  // namespace

QDString PicturePath(int number, int scale) {
  const std::string path = Folder() + std::to_string(number) + (scale > 1 ? "@2x.png" : ".png");
  return access(path.c_str(), R_OK) == 0 ? QDString(path.c_str()) : QDString();
}

int PictureHeight(int number) {
  // The first chunk of a PNG file: eight bytes before it, its length and name, width and height.
  std::array<unsigned char, 24> head{};
  std::ifstream file(PicturePath(number).Text(), std::ios::binary);
  file.read(reinterpret_cast<char*>(head.data()), head.size());
  return head[22] << 8 | head[23];
}

bool EncodedBmpImage(QDString& text, int number) {
  static std::mutex lock;
  static std::map<int, QDString> encoded;  // guarded by lock
  const std::lock_guard guard(lock);
  QDString& known = encoded[number];
  if (known.IsEmpty()) {
    std::ifstream file(PicturePath(number).Text(), std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    EncodeBase64(known, bytes.data(), static_cast<int>(bytes.size()));
  }
  if (known.IsEmpty()) return false;
  text = known;
  return true;
}

bool EncodedBmpImage(QDWString& text, int number) {
  QDString narrow;
  if (!EncodedBmpImage(narrow, number)) return false;
  text.AssignWidened(narrow);
  return true;
}
