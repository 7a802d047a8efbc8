#include "migration/old_pictures.h"

#include "imagesupport/image_text.h"
#include "migration/steps.h"
#include "tools/guid.h"
#include "tools/paths.h"

using namespace migration;

namespace {

QDWString PathOf(const QDWString& id, const wchar_t* extension = L".img") {
  return Joined(QDMeridaneSetup::Get().ImagesPath(), Joined(id, extension));
}

CxImage Decoded(const QDWString& base64) {
  CBitmap bitmap;
  DecodeBase64Image(base64, bitmap);
  return CxImage(bitmap);
}

CxImage Stored(const QDWString& id) {
  std::string bytes;
  if (!ReadFileBytes(PathOf(id), bytes)) return {};
  QDWString text;
  Xml2Text(text, Utf8ToWide(bytes).c_str());
  return Decoded(text);
}

}  // namespace

OldPictures::Picture OldPictures::TakeFile(const QDWString& file) {
  QDWString path;
  RelativePathToFullPath(QDMeridaneSetup::Get().CfgPath(), file, path);
  Picture picture{TitleOf(path), CxImage(path)};
  if (Exists(PathOf(picture.id))) {
    if (!picture.image.IsValid()) picture.image = Stored(picture.id);
  } else if (picture.image.IsValid()) {
    Store(picture);
  } else {
    LogUnreadable(path);
  }
  return picture;
}

OldPictures::Picture OldPictures::TakeText(const QDWString& base64) {
  Picture picture{{}, Decoded(base64)};
  do {
    picture.id = QDFormat(L"image%d", ++last_number_);
  } while (Exists(PathOf(picture.id)));
  if (picture.image.IsValid()) {
    Store(picture);
  } else {
    Log(L"the picture that would be \"%s\" cannot be read", picture.id);
  }
  return picture;
}

void OldPictures::Store(const Picture& picture) {
  const QDWString path = PathOf(picture.id), reduced = PathOf(picture.id, L".limg"),
                  identity_path = PathOf(picture.id, L".ximg");
  QDString bytes;
  if (!SafeName(picture.id) || !IsPossiblePath(reduced) ||
      !picture.image.Encode(bytes, CxImage::kJpeg)) {
    return Log(L"the picture \"%s\" has a name or a size that cannot be stored", picture.id);
  }
  for (const QDWString& made : {path, reduced, identity_path}) journal_.WillChange(made);
  CreateDirectoryW(path);
  CxImage copy = picture.image;
  if (!Image2XMLFile(picture.id, &copy)) Fail(path);
  FailIfMissing(reduced);
  XmlDocument identity;  // remote editors get only pictures that have one
  identity.Create(L"imageId");
  identity.Root()->SetValue(L"id", NewGuidText());
  SaveDocument(identity, identity_path);
}
