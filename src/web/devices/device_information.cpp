#include "documentsupport/document.h"
#include "driversupport/locked_driver.h"
#include "support/meridane_setup.h"
#include "tools/texts/text_id.h"
#include "web/devices/type_pictures.h"
#include "web/services.h"

namespace {

// A way to look at a device.
struct View {
  const char* id;
  int label;
  int picture;
  bool (QDMeridaneSetup::*is_offered)(QDMeridaneSetup::DriverRow) const;
};

constexpr View kViews[] = {{"ANALOG", 340_text, 74, &QDMeridaneSetup::HasAnalogView},
                           {"TEXT", 341_text, 75, &QDMeridaneSetup::HasTextView}};

}  // namespace

bool ServeDeviceInfo(WebCall& call) {
  TypePictures type_pictures;
  std::string view_pictures[std::size(kViews)];  // their ids, once they are named
  std::string out = "<devices>";
  for (const std::string_view id : call.Values("id")) {
    const LockedDriver driver(ParameterXmlText(id));
    if (!driver) continue;
    QDString information;
    driver->DeviceInfoXml(information);
    out.append("<device>").append(information.View());
    type_pictures.AppendReference(out, driver->Class());
    out += "<views>";
    for (size_t i = 0; i < std::size(kViews); ++i) {
      if (!(QDMeridaneSetup::Get().*kViews[i].is_offered)(driver->Class())) continue;
      if (view_pictures[i].empty()) view_pictures[i] = NewPictureId();
      out.append("<view><id>").append(kViews[i].id).append("</id><text>");
      AppendTextId(out, kViews[i].label);
      out += "</text>";
      AppendImageReference(out, view_pictures[i]);
      out += "</view>";
    }
    out += "</views></device>";
  }
  type_pictures.AppendPictures(out);
  for (size_t i = 0; i < std::size(kViews); ++i) {
    if (!view_pictures[i].empty()) AppendImage(out, view_pictures[i], kViews[i].picture);
  }
  out += "</devices>";
  return AnswerElement(call, out);
}
