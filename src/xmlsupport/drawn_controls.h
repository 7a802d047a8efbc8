#pragma once

#include "xmlsupport/driver_control.h"

// Controls that the viewer draws: pictures, phasors, and the devices of a car park.
class QDDriverControlDrawn : public QDDriverControl {
 public:
  int horizontal_align = screen::kCenter;
  int vertical_align = screen::kCenter;

 protected:
  using QDDriverControl::QDDriverControl;
};

class QDDriverControlImage : public QDDriverControlDrawn {
 public:
  explicit QDDriverControlImage(screen::Picture its_picture = {})
      : QDDriverControlDrawn(13), picture(std::move(its_picture)) {}

  screen::Picture picture;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

// The picture that a variable holds.
class QDDriverControlDynamicImage : public QDDriverControlDrawn {
 public:
  QDDriverControlDynamicImage() : QDDriverControlDrawn(23) {}

  QDWString variable;
  bool maintain_aspect_ratio = true;
  bool maintain_real_size = true;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

// A polar diagram.
class QDDriverControlFasorGraph : public QDDriverControlDrawn {
 public:
  enum ScaleType { kActualMax, kFirstMax, kTotalMax };
  struct STagScale {
    int type;
    QDWString id;
    double limit;
  };
  // How a phasor looks.
  struct QDFasor {
    int width;
    screen::Colour colour;
    QDWString scale_id = {};
    bool arrow = true;
    QDText text = {};
    std::optional<STagFont> font = {};
  };
  struct LiveFasor {
    QDFasor look;
    QDWString module_variable, degrees_variable;
  };
  struct FixedFasor {
    QDFasor look;
    double module, degrees;
  };
  struct Circle {
    int width;
    screen::Colour colour;
    double limit;
  };
  struct STagLegend {
    int quadrant;  // from 1
    QDText text;
    std::optional<STagFont> font = {};
  };

  QDDriverControlFasorGraph() : QDDriverControlDrawn(19) {}

  bool has_x_axis = true;
  bool has_y_axis = true;
  std::vector<STagScale> scales;
  std::vector<LiveFasor> fasors;
  std::vector<FixedFasor> fixed_fasors;
  std::vector<Circle> circles;
  std::vector<STagLegend> legends;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

class QDDriverControlParking : public QDDriverControlDrawn {
 public:
  QDWString device;
  bool maintain_aspect_ratio = true;

 protected:
  using QDDriverControlDrawn::QDDriverControlDrawn;
  void WriteDevice(QDScreenWriter& out, std::string_view tag) const;
};

class QDDriverControlParkingSensor : public QDDriverControlParking {
 public:
  QDDriverControlParkingSensor() : QDDriverControlParking(20) {}

  int busy_time = 43200;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

class QDDriverControlParkingDisplay : public QDDriverControlParking {
 public:
  enum Arrow { kNoArrow, kArrowUp, kArrowDown, kArrowLeft, kArrowRight };
  QDDriverControlParkingDisplay() : QDDriverControlParking(21) {}

  int arrow_type = kNoArrow;
  int digits = 3;
  screen::Colour digit_colour = 0x00C0FF;
  bool animation = false;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

// One counter of a panel that has several.
class QDDriverControlParkingIlvane : public QDDriverControlParking {
 public:
  QDDriverControlParkingIlvane() : QDDriverControlParking(22) {}

  int digits = 3;
  screen::Colour digit_colour = 0x00C8FF;
  screen::Colour matrix_colour = screen::kWhite;
  int counter = 1;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};
