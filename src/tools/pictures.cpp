#include "tools/pictures.h"

#include <dlfcn.h>
#include <unistd.h>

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
    dladdr(reinterpret_cast<void*>(&PictureFile), &here);
    const std::string file = here.dli_fname ? here.dli_fname : "";
    return file.substr(0, file.rfind('/') + 1) + "../pictures/";
  }();
  return folder;
}

}  // namespace

QDString PictureFile(int number, const char* library, int scale) {
  const std::string name = std::to_string(number) + (scale > 1 ? "@2x.png" : ".png");
  for (const std::string& place : {Folder() + library + "/" + name, Folder() + name}) {
    if (access(place.c_str(), R_OK) == 0) return QDString(place.c_str());
  }
  return {};
}

QDString PictureBytes(int number, const char* library) {
  const QDString path = PictureFile(number, library);
  if (path.IsEmpty()) return {};
  std::ifstream file(path.Text(), std::ios::binary);
  const std::string bytes{std::istreambuf_iterator<char>(file), {}};
  return QDString(bytes.data(), static_cast<int>(bytes.size()));
}

bool EncodedBmpImage(QDString& text, int number) {
  static std::mutex lock;
  static std::map<int, QDString> encoded;  // guarded by lock
  const std::lock_guard guard(lock);
  QDString& known = encoded[number];
  if (known.IsEmpty()) {
    const QDString bytes = PictureBytes(number);
    EncodeBase64(known, bytes.Text(), bytes.GetLength());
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
