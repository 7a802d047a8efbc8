#pragma once

#include "platform/ui/drawing.h"

// The small pictures of all driver types: a picture's index is that of its type in the catalogue.
void CreateDevicesImageList(CImageList& list);
