#pragma once

#include "tools/dates/date_time.h"

// The time that a data set has loaded, and the one that was selected last.
class LoadedWindow {
 public:
  // Selects a time, and calls `load(from, to)` for each part that is not loaded yet. False when a
  // call was; the part counts as loaded all the same.
  template <typename Load>
  bool Select(const QDDateTime& from, const QDDateTime& to, Load load) {
    selected_from = from;
    selected_to = to;
    if (!loaded_from.Valid()) {
      loaded_from = from;
      loaded_to = to;
      return load(from, to);
    }
    bool loaded = true;
    if (from < loaded_from) {
      loaded = load(from, loaded_from);
      loaded_from = from;
    }
    if (to > loaded_to) {
      loaded = load(loaded_to, to) && loaded;
      loaded_to = to;
    }
    return loaded;
  }

  void GetMargins(QDDateTime& from, QDDateTime& to) const {
    from = loaded_from;
    to = loaded_to;
  }
  void GetSelectedMargins(QDDateTime& from, QDDateTime& to) const {
    from = selected_from;
    to = selected_to;
  }

  QDDateTime loaded_from, loaded_to;  // invalid before the first load
  QDDateTime selected_from, selected_to;
};
