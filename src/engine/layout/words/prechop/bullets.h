// The bullets of a list, which to the classifiers are full stops or small squares.
#pragma once

namespace zelk {

class POLY_REGN;

// A round mark with room on both sides is a bullet, if enough of its choices say so. The region's clumps must have been
// classified.
void fix_bullets(POLY_REGN& region);

}  // namespace zelk
