#include "web/devices/type_pictures.h"

#include "documentsupport/document.h"
#include "support/meridane_setup.h"
#include "tools/guid.h"

void TypePictures::AppendReference(std::string& out, const wchar_t* type) {
  std::string& id = ids_[type];
  if (id.empty()) id = NewPictureId();
  AppendImageReference(out, id);
}

void TypePictures::AppendPictures(std::string& out) const {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  for (const auto& [type, id] : ids_) AppendImage(out, id, setup.DriverImage(type.c_str(), false));
}

std::string NewPictureId() {
  GUID guid;
  NewGUID(&guid);
  return guidtoc(guid).Text();
}
