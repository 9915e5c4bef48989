// What press, paper and scanner do to a letter. Lengths are in pixels of the final image.
#pragma once

#include "training/corpus/image.h"
#include "training/corpus/random.h"

namespace zelk::training {

// The defaults change nothing.
struct Degradation {
  float ink_spread = 0;    // how far edges move outwards; applied to the outlines, by whoever draws them
  float blur = 0;          // deviation of the optics
  float threshold = 0.5f;  // share of a stem's darkness that counts as ink: lower is bolder
  float grain = 0;         // deviation of the noise that makes edges ragged
  float grain_size = 1.5f;
  float patchiness = 0;  // deviation of the uneven inking that breaks hairlines
  float patch_size = 6;
  float screen = 0;  // strength of a halftone screen that serrates the edges, as on a copy of grey type
  float screen_period = 4;
  float hairline = 0;    // strokes thinner than this fade or vanish, as those of worn type do, while stems stay bold
  float upscaling = 1;   // how much coarser the scan was than the final image
  float sharpening = 0;  // of the coarse scan, as the preparation of a grey page does it
  float scan_grain = 0;  // deviation of the coarse scan's noise, which sharpening brings out
  float dot_size = 0;    // of a thermal printer; 0 for any other print
  float fading = 0;      // how pale the dots are, each by itself and in patches
  bool bilevel_scan = false;  // the coarse scan was thresholded before it was enlarged, as a fax is
};

// One of many kinds of print and scan, for type of this size. `severity` 0 is clean, 1 is what real pages range over.
Degradation random_degradation(Random& random, float em_pixels, float severity = 1);

// A till's worn print on a small grey scan.
Degradation random_thermal_print(Random& random, float em_pixels, float severity = 1);

// The scanned image. It is ink where it is darker than the middle grey.
GreyImage degrade(Coverage coverage, const Degradation& degradation, Random& random);
Bitmap binarise(const GreyImage& image);

// How far beyond an outline `degrade` can put ink.
int reach_of(const Degradation& degradation);

}  // namespace zelk::training
