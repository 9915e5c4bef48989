// Parts a grey or colour picture into what lies under a bilevel selector and what lies beside it. Each layer takes its
// colours from its own pixels alone and is filled in smoothly between them: a plain reduction would wash the ink out
// with paper, and leave a readable ghost of the text in the background.
//
// Pictures have no palette. The selector is stretched over the picture.
#pragma once

#include "host/image/image.h"

namespace zelk {

enum class LayerSide { foreground, background };

// The layer at the given size.
CImage CreateLayer(const CImage& selector, const CImage& picture, ImageSize size, LayerSide side);

// The layer at the picture's size, with its own pixels unchanged.
CImage CreateMRClayer_transition(const CImage& selector, const CImage& picture, LayerSide side);

// A threshold made for reading keeps letters apart, and so leaves the darker half of a blurred edge to the paper;
// painted through it the text would come out thin. This adds the pixels beside the ink that the foreground shows
// better than the background. `ink` has the picture's size.
CImage with_stroke_edges(CImage ink, const CImage& picture);

// Away from the selector's ink, `foreground` takes the pixels of `background`, which has its size and depth.
void MergeImages(CImage& foreground, const CImage& background, const CImage& selector);

}  // namespace zelk
