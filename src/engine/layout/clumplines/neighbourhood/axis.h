// Lets one piece of code serve rows and columns: it is written for rows, and sees columns transposed.
#pragma once

#include "host/base/box.h"

namespace zelk {

enum class RunAxis { row, column };

constexpr RunAxis across(RunAxis axis) { return axis == RunAxis::row ? RunAxis::column : RunAxis::row; }

// The box with left, right and width along the axis. Applied again, it gives the page's box back.
constexpr I2BOX along(RunAxis axis, const I2BOX& box) { return axis == RunAxis::row ? box : box.transposed(); }

}  // namespace zelk
