#pragma once

#include <array>

#include "tools/texts/text_id.h"
#include "usrsupport/form_dialog.h"
#include "usrsupport/probe.h"

// What a model says of its limits, and the rules that they are held to.

// In the order in which they are stored.
enum LimitField { kNominal, kMaxW, kMaxD, kMinW, kMinD, kLimitFields };

// Thresholds are percentages of the nominal value; those of a power factor are its own values.
enum class Sides { kUpper, kBoth, kPowerFactor };

// What a nominal value must be, beyond a number.
enum class Nominal {
  kAny,
  kBelow100,     // a distortion
  kNotNegative,  // the fundamental
  kHarmonic,     // from 0 to below 100
};

struct LimitsRow {
  QDWString key;  // the "Var" of its "Check"
  Words title;
  Words unit;
  Sides sides = Sides::kUpper;
  Nominal nominal = Nominal::kAny;
  Probe probe = {};
  bool present = true;  // for rows that no variable tells of
  Words head = {};      // above its messages, in place of the page's
  // Rows that name the same block are its lines, below common headings. Others are boxes.
  const wchar_t* block = nullptr;
  int decimals = -3;  // shown; below 0: at most so many
  // Of a power factor: the texts for a nominal that is neither 0 nor 1, and for a threshold beyond
  // -1 to 1.
  int nominal_text = 32277_text;
  int range_text = 32965_text;
  bool side_by_side = false;  // whatever the rules of its page say
};

struct LimitsRules {
  bool accepts_100 = false;  // as a threshold
  // The nominal, then each side with danger before warning. Otherwise all numbers, then all ranges,
  // then the order of warning and danger.
  bool side_by_side = false;
  Words head = {};  // above the messages
  // Another message than head and reason.
  QDWString (*message)(const LimitsRow& row, LimitField field, const QDWString& reason) = nullptr;
};

struct LimitsPage {
  FormDialog::Tab tab;
  std::vector<LimitsRow> rows;  // in the order in which they are stored
  // Keys and blocks; see FormDialog::InLines. None: each alone in its line.
  const wchar_t* lines = nullptr;
  LimitsRules rules = {};
  const wchar_t* checked_last = nullptr;  // the key of a row that is checked out of its turn
};

struct LimitsTable {
  std::vector<LimitsPage> pages;
  Missing missing = Missing::kHidden;
  bool stores_changed_pages = false;   // or all, after any change
  const wchar_t* unit_format = L"%s";  // of the units that probes give
  bool stores_greyed = false;          // grey rows show their values, and are stored unchecked
};

// The fundamental above two blocks of the orders from 2 on, whose keys are like "ARM%dA".
LimitsPage HarmonicLimits(const FormDialog::Tab& tab, const wchar_t* key, int orders,
                          const wchar_t* unit, const LimitsRules& rules);

// A field as the user left it.
struct TypedLimit {
  bool is_number = true;
  double value = 0;
};
using TypedLimits = std::array<TypedLimit, kLimitFields>;

struct LimitFault {
  LimitField field;
  int reason;  // a text
};
// The first thing that is wrong with a row.
std::optional<LimitFault> CheckLimitsGroup(const LimitsRow& row, const LimitsRules& rules,
                                           const TypedLimits& typed);

constexpr int FieldsOf(Sides sides) { return sides == Sides::kUpper ? kMinW : kLimitFields; }
