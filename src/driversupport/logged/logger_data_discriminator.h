#pragma once

#include "driversupport/logged/discriminator.h"
#include "driversupport/logged/logger_data.h"

// Loads variables that are asked for by tariff, "Day.XDCT@Peak:Meter1.AE": their values count while
// it is that type of hour, and are 0 at all other times, so that the types' sums make the whole.
// What a counter has gained in a break of its records stands in the next one: the types share it.
// Lives for one load; a discriminator's file is read once.
class QDLoggerDataDiscriminator {
 public:
  QDLoggerDataDiscriminator() = default;
  virtual ~QDLoggerDataDiscriminator() = default;
  QDLoggerDataDiscriminator(const QDLoggerDataDiscriminator&) = delete;
  QDLoggerDataDiscriminator& operator=(const QDLoggerDataDiscriminator&) = delete;

  // False, and nothing added, unless the name tells file, hour type, device and variable.
  bool AddVariable(const wchar_t* name);
  // Loads the variables' own records and adds their values to the set; true.
  virtual bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to);

 private:
  // One type of hour of one discriminator, and its answer for the records around the last one.
  struct Filter {
    const TariffDiscriminator* discriminator;
    QDWString hour_type;
    QDDateTime from, to;
    bool matches = false;

    bool Matches(const QDDateTime& local_time);
    double Share(const QDDateTime& local_from, const QDDateTime& local_to) const {
      return discriminator->Share(hour_type, local_from, local_to);
    }
  };
  struct Variable {
    QDWString name;   // as it was asked for
    int plain_index;  // of the variable itself in plain_
    int filter;
  };

  const TariffDiscriminator* Discriminator(const wchar_t* file_name);
  int FilterOf(const wchar_t* file_name, const wchar_t* hour_type);

  QDLoggerInfo plain_;
  std::vector<Variable> variables_;
  std::vector<Filter> filters_;
  std::vector<std::unique_ptr<TariffDiscriminator>> discriminators_;
};
