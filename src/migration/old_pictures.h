#pragma once

#include "imagesupport/image.h"
#include "migration/journal.h"

// Takes the pictures of old screens and reports into the images folder.
class OldPictures {
 public:
  struct Picture {
    QDWString id;   // its name in that folder
    CxImage image;  // not valid when it cannot be read
  };

  explicit OldPictures(Journal& journal) : journal_(journal) {}

  // A file, counted from the configuration folder; its title is the id. A picture of that id that
  // is there already stays, and stands in for a file that is gone.
  Picture TakeFile(const QDWString& file);
  // Base64 text, under the first free id of "image1", "image2"... No id is given twice, not even
  // that of a text which holds no picture.
  Picture TakeText(const QDWString& base64);

 private:
  void Store(const Picture& picture);

  Journal& journal_;
  int last_number_ = 0;
};
