// One chopper as the manager sees it: a function that proposes cuts, one that carries them out, and a switch.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/model/clump/candidate.h"
#include "engine/recognition/chop/chop_proposal.h"
#include "engine/run/debug_control.h"

namespace zelk {

// A chopper proposes in one of two ways. Asked again, it gives its next best cut or the same one.
struct ChopperCallbacks {
  void (*set_debug_fn)(int level) = nullptr;
  // The image is the candidate's box with a white frame of one pixel. `pitch` is 0 in proportional text.
  std::optional<ChopProposal> (*image_chopper)(CLUMPGRP& group, const PIXELS& image, int pitch) = nullptr;
  std::optional<ChopProposal> (*group_chopper)(CLUMPGRP& group) = nullptr;
  // As CLUMP::chop. Without it the clump is cut along the proposal's line.
  CLUMP* (*clump_chopper)(CLUMP& clump, ChopProposal& proposal, CLUMP_IT& it, POLY_BASE& region) = nullptr;
};

// The one-clump candidates on either side of a cut.
struct ChoppedGroups {
  CLUMPGRP& left;
  CLUMPGRP& right;
};

class CHOPAPI {
 public:
  // A null switch keeps the present one.
  void setup(std::string_view name, const DEBUGCLASS* debug_class, const ChopperCallbacks& callbacks);
  const std::string& name() const { return name_; }
  bool is_valid() const { return callbacks_.image_chopper || callbacks_.group_chopper; }
  // With a negative level, a cut counts however near it runs to the edge of a clump.
  void set_debug(int level);

  // Cuts one of the candidate's clumps for good. The candidate stays, and spans one clump more.
  std::optional<ChoppedGroups> chop_group(CLUMPGRP& group, POLY_REGN& region) const;

 private:
  struct Cut {
    CLUMP& clump;
    ChopProposal proposal;
  };

  std::optional<ChopProposal> propose(CLUMPGRP& group, int pitch) const;
  std::optional<Cut> internal_chop(CLUMPGRP& group, int pitch) const;

  std::string name_;
  int debug_level_ = 0;
  const DEBUGCLASS* debug_class_ = &debug_dummy;
  ChopperCallbacks callbacks_;
};

// The image that an image chopper is given.
PIXELS framed_image(const CLUMPGRP& group);

// A cut that runs no farther than this inside a clump only grazes it.
int crossing_margin(const CLUMPGRP& group);
// Whether both ends of the cut lie more than `margin` inside the box's columns, or its rows.
bool crosses_columns(const ChopProposal& cut, const I2BOX& box, int margin);
bool crosses_rows(const ChopProposal& cut, const I2BOX& box, int margin);

}  // namespace zelk
