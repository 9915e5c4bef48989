// A region whose spaces are being mended.
#pragma once

#include "engine/model/edit/space_edits.h"

namespace zelk {

struct SpacingEdit {
  explicit SpacingEdit(POLY_REGN& edited) : region(edited) {}
  SpacingEdit(const SpacingEdit&) = delete;
  SpacingEdit& operator=(const SpacingEdit&) = delete;
  ~SpacingEdit() { delete_parked_groups(parked); }

  void make_space(const PlacedChar& left, const PlacedChar& right);
  // The same, unless there is a definite space already, which gives false.
  bool make_definite(const PlacedChar& left, const PlacedChar& right);
  // Removes the space between the two, if there is one. That may delete the left word.
  void close_gap(const PlacedChar& left, const PlacedChar& right);

  POLY_REGN& region;
  CLUMPGRP_LIST parked;
};

// Between the ink of two letters, along the slant of italics.
int ink_gap(const PlacedChar& left, const PlacedChar& right);

void trace_spacing(const char* action, const PlacedChar& left);

}  // namespace zelk
