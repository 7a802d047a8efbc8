#pragma once

#include <malloc.h>

// Gives what has been freed back to the system. Else it stays with the thread that allocated it,
// and a large job that another thread repeats takes as much again. Some milliseconds.
inline void ReleaseFreedMemory() { malloc_trim(0); }

// Lets all threads allocate from two heaps. By itself the system makes dozens, each of which keeps
// megabytes of whatever large job has once run in it. Before the first thread starts.
inline void ShareHeapsAmongThreads() { mallopt(M_ARENA_MAX, 2); }
