#pragma once

#include "driversupport/devices/common/cfg_fields.h"
#include "usrsupport/form_dialog.h"

// The box of a set-up dialog for the ratios of an instrument's transformers. The dialog adds the
// controls.
class RatioFields {
 public:
  enum { kPrimaryVoltage = 5022, kSecondaryVoltage, kPrimaryCurrent, kSecondaryCurrent };
  struct Ratios {
    int primary_voltage = 1, secondary_voltage = 1, primary_current = 1;

    static Ratios Of(const TransformerCfg& record);
    void WriteTo(TransformerCfg& record) const;
    bool operator==(const Ratios&) const = default;
  };

  static std::vector<ui::Control> Controls(int highest_voltage);
  static ui::Cell Layout();

  static void Show(FormDialog& dialog, const Ratios& ratios, const wchar_t* secondary_current);
  // Takes the fields' values; false after a message. Those that were read are not judged.
  static bool Check(FormDialog& dialog, int highest_voltage, const Ratios& read, Ratios& ratios);
  // Checks them without the limit on voltage times current.
  static bool CheckEach(FormDialog& dialog, int highest_voltage, const Ratios& read,
                        Ratios& ratios);
};

// The box of the maximum demand: its period in minutes, its window (of the driver, see
// QDDemandDevice), and the model's list of what it is of.
struct DemandFields {
  enum {
    kBox = 5026,
    kPeriodLabel,
    kPeriod,
    kWindowLabel,
    kWindow,
    kVariableLabel,
    kVariable,
    kReset
  };

  static std::span<const ui::Control> Controls();
  static ui::Cell Layout();
  static void Show(CDialog& dialog, int period, int window);
  static int Window(const CDialog& dialog);
  // False after a message.
  static bool CheckPeriod(FormDialog& dialog, int period);
};

// The box in which the user chooses how distortion is worked out.
struct DistortionFields {
  enum { kThd = 5035 };  // and "d" behind it

  static std::span<const ui::Control> Controls();
  static ui::Cell Layout();
};
