#pragma once

#include <vector>

// Deletes every object of a vector that owns them by plain pointers, then empties it.
// Nothing in the program uses it.
template <typename T>
void DeleteVectorItems(std::vector<T*>& items) {
  for (T* item : items) delete item;
  items.clear();
}
