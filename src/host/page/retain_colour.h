// The values of the setting "Kernel.RetainColor".
#pragma once

namespace zelk {

enum class RetainColour { none = 0, own_colours = 1, light_on_dark = 2 };

}  // namespace zelk
