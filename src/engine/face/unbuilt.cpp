// Stand-ins for the steps that are not built yet, each giving a neutral answer. A definition leaves
// this file when its folder gets the real one.

namespace zelk {

// --- model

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
