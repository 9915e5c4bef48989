// Which handler judges which character.
#pragma once

#include "engine/model/characters/ravlin.h"
#include "engine/style/shapes/shape_context.h"

namespace zelk::style {

// Null for a character whose shape tells nothing.
ShapeHandler shape_handler_for(Ravlin code);

}  // namespace zelk::style
