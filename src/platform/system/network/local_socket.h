#pragma once

#include <string>

#include "platform/system/storage/files.h"

// Stream sockets between the processes of one user: files of that name below the root folder, which
// may lie as deep as it likes.

// Takes the name over from whoever had it. Not open when that fails.
ScopedFile ListenLocal(const std::string& name);
ScopedFile AcceptLocal(int listener);
ScopedFile ConnectLocal(const std::string& name);
