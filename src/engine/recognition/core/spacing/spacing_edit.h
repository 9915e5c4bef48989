// A region whose spaces are being mended.
#pragma once

#include "engine/model/edit/space_edits.h"

namespace zelk {

struct SpacingEdit {
  explicit SpacingEdit(POLY_REGN& edited) : region(edited) {}
  SpacingEdit(const SpacingEdit&) = delete;
  SpacingEdit& operator=(const SpacingEdit&) = delete;
  ~SpacingEdit() { delete_parked_groups(parked); }

  // The log names the rule that decided.
  void make_space(const PlacedChar& left, const PlacedChar& right, const char* rule);
  // The same, unless there is a definite space already, which gives false.
  bool make_definite(const PlacedChar& left, const PlacedChar& right, const char* rule);
  // Removes the space between the two, if there is one. That may delete the left word.
  void close_gap(const PlacedChar& left, const PlacedChar& right, const char* rule);

  POLY_REGN& region;
  CLUMPGRP_LIST parked;
};

// Between the ink of two letters, along the slant of italics.
int ink_gap(const PlacedChar& left, const PlacedChar& right);

void trace_spacing(const char* action, const char* rule, const PlacedChar& left, const PlacedChar& right);

}  // namespace zelk
