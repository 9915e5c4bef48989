// The shape of a sign that is set high behind a figure.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

struct RaisedSign {
  // `figure` is the one before it.
  RaisedSign(const CLUMPGRP& sign, const CLUMPGRP& figure);

  bool is_raised = false;  // as high as the figure, and clear of the baseline; else the rest is unknown
  bool has_bar = false;    // an "º" or "ª" on a bar, as some faces set them
  bool is_a = false;       // an "ª", whose bowl is open at the upper left
  bool is_ring = false;    // an "º" or a degree sign

  // How much the print of a ring speaks for an "º": it hangs lower than a degree sign, is higher than wide, and its
  // upper and lower strokes are thinner. The two are alike in a few faces, as Carlito and Lato.
  double likeness_to_o = 0;
};

}  // namespace zelk
