#pragma once

#include <span>

#include "xmlsupport/driver_layout.h"

// Lines of one height, with equal gaps around and between them that add up to `shares`.
screen::Vertical Spread(std::span<const screen::Piece> lines, int height = screen::kLabelLine,
                        int shares = 100);

// Two pieces that fill a line between small gaps; the left one takes that share of it.
screen::Horizontal Beside(screen::Piece left, int share, screen::Piece right);
