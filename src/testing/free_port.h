#pragma once

// A TCP port of this machine that nobody has now, and that no other test is given while this
// process lives. It lies below those that the system hands out by itself. 0 when there is none.
int FreePort();
