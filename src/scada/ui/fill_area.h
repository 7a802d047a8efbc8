#pragma once

#include "reports/template_document.h"

// Gives a QDCardFloodFill the mask and the box of the area around its hot point that has one colour
// in the page's background, whose picture is loaded. False, and nothing changed, when the point
// lies outside the page or the area has no width or height.
bool FindFillArea(QDCardControl& fill, const QDGlobalProperties& page);
