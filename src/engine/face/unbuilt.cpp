// Stand-ins for the steps that are not built yet, each giving a neutral answer. A definition leaves
// this file when its folder gets the real one.

#include "engine/model/clump/clump.h"

namespace zelk {

// --- model
[[gnu::weak]] CLUMP::CLUMP() {}
[[gnu::weak]] CLUMP::CLUMP(const CLUMP& other) : DLIST_PTR(), ClumpTraits(other) {}
[[gnu::weak]] CLUMP::~CLUMP() {}
[[gnu::weak]] CLASS_CH* CLUMP::first_choice() const { return nullptr; }
[[gnu::weak]] char16_t CLUMP::first_char() const { return 0; }
[[gnu::weak]] bool CLUMP::believable_alnum() const { return false; }
[[gnu::weak]] void CLUMP::rotate_left(I2COORD) {}
[[gnu::weak]] void CLUMP::rotate_right(I2COORD) {}

// --- end of model

// --- recognition/classify

// --- end of recognition/classify

// --- recognition/langpack

// --- end of recognition/langpack

// --- recognition/chop

// --- end of recognition/chop

// --- recognition/core

// --- end of recognition/core

// --- layout/decomp

// --- end of layout/decomp

// --- layout/clumplines

// --- end of layout/clumplines

// --- layout/lines

// --- end of layout/lines

// --- layout/blocking

// --- end of layout/blocking

// --- layout/words

// --- end of layout/words

// --- layout/regions

// --- end of layout/regions

// --- layout/pdf

// --- end of layout/pdf

// --- postprocess

// --- end of postprocess

// --- colour

// --- end of colour

// --- style

// --- end of style

// --- face

// --- end of face

// --- geometry

// --- end of geometry

}  // namespace zelk
