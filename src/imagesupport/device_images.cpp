#include "imagesupport/device_images.h"

#include "support/driver_catalogue.h"
#include "support/meridane_setup.h"

void CreateDevicesImageList(CImageList& list) {
  list = CImageList(16, 16);
  for (int type = 0; type < kDriverTypes; ++type) {
    const CBitmap picture = CBitmap::Load(QDMeridaneSetup::Get().getLittleImage(type));
    // A missing picture keeps its place: the others' indexes count on it.
    if (list.Add(picture) < 0) list.AddEmpty();
  }
}
