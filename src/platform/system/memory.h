#pragma once

#include <malloc.h>

// Gives what has been freed back to the system. Else it stays with the thread that allocated it,
// and a large job that another thread repeats takes as much again. Some milliseconds.
inline void ReleaseFreedMemory() { malloc_trim(0); }
