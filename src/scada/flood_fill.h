#pragma once

#include "reports/image_elements.h"

// An area of the background that takes the colour of its first rule that holds.
class QDCardFloodFill : public ElementOf<QDCardFloodFill> {
 public:
  static constexpr wchar_t kTag[] = L"floodFill";
  struct Rule {
    QDWString condition;
    uint32_t color = 0;
  };

  void Exchange(ElementFields& fields) override;
  void AppendValue(std::string& out, ElementValues& values) const override;
  void Check(ElementCheck& check) const override;

  std::vector<Rule> rules;
  double hot_x = 0, hot_y = 0;  // the point of the page from which the area was found
  PictureBytes mask;            // a JPEG that fills the box, black where the area is; or null
};
