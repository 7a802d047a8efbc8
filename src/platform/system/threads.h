#pragma once

#include "platform/system/types.h"

// Runs function(argument) on a new thread, which ends when the function returns; nobody joins it.
// -1 when the system has no thread left. The stack has the system's usual size, whatever is asked.
intptr_t _beginthread(void (*function)(void*), unsigned stack_size, void* argument);

// Waits until all threads of _beginthread have ended. False when some still run after
// `milliseconds`: the program must then leave by _exit, before they outlive what they use.
bool WaitForThreads(DWORD milliseconds);

// Sleep(0) lets other threads run. A caller that does nothing else for some fifty calls naps 1 ms
// at each further one, so that a waiting loop does not cost a core.
void Sleep(DWORD milliseconds);

// Milliseconds of a clock that nobody sets. It wraps after 49.7 days: subtract unsigned.
DWORD GetTickCount();
// From now on the clock goes on from `now`. Lets a test reach the wrap.
void SetTickCountForTest(DWORD now);

// 0 to 32767, from a sequence of each thread's own, begun from the tick count.
int RandomNumber();
