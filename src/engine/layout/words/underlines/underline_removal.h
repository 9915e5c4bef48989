// Cuts underlines off the letters that touch them. The classifier may be null.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"

namespace zelk {

class CLASSAPI;
class PIXELS;

void remove_underlines(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions, ParseFlags flags);
// Gives each line back the clumps that were set aside and belong to it after all.
void restore_and_remerge(POLY_BASE_ILIST& regions, PIXELS& image, CLASSAPI* classifier);

}  // namespace zelk
