// The table of shape handlers.

#include "engine/style/shapes/dispatch.h"

namespace zelk::style {

ShapeHandler shape_handler_for(Ravlin) { return nullptr; }

}  // namespace zelk::style
