// What baseline fitting sees of a glyph: its box, and where its best reading says that top and bottom belong.
#pragma once

#include "engine/model/characters/sublines.h"
#include "engine/model/model_fwd.h"
#include "host/base/box.h"
#include "host/base/flags.h"

namespace zelk {

// Where the glyph's top belongs.
enum class UpperClass { none = 0, below_x_line = 1, x_line = 2, between = 3, ascender = 4 };
// Where its bottom belongs.
enum class LowerClass { none = 0, above_baseline = 1, baseline = 2, on_or_below = 3, descender = 4 };

// Where the box's band lies relative to the one that carries the baseline.
enum class BandShift { below = 0, above = 2, main = 3 };

enum class BASEBOX_FLAGS { slice = 0 };  // One of several boxes of a wide clump.

// How far old-style figures and brackets reach below the baseline, in their heights. Raised points and asterisks stand
// further above the feet of figures.
inline constexpr double deepest_hang = 0.35;

// As a box's band: none yet. As the band asked for: every band.
inline constexpr int no_band = -1;

class BASEBOX : public DLIST_PTR {
 public:
  BASEBOX() = default;
  explicit BASEBOX(CLUMP& source) { set_from_clump(source); }

  // Takes the clump's box, and the classes of its first choice.
  void set_from_clump(CLUMP& source);
  // The classes for a slice of a wide clump of right-to-left text; `box` must already be the slice's.
  void set_piece_class(CLUMP& source);

  bool flag(Flags<BASEBOX_FLAGS> any_of) const { return flags.has_any(any_of); }
  void set_flag(Flags<BASEBOX_FLAGS> which, bool on = true) { flags.set(which, on); }
  // Read, if only just, as an old-style figure or a bracket that reaches below the baseline in some typefaces.
  bool may_hang() const;
  // To be called once `base_dist` is known: the top of a figure that does hang is no cap height.
  void forget_top_if_hanging();
  bool in_band(int wanted) const { return wanted < 0 || band == wanted; }

  I2BOX box;
  CLUMP* clump = nullptr;
  // The sure classes are set only by a confident reading.
  LowerClass lower_class = LowerClass::none;
  LowerClass lower_class_sure = LowerClass::none;
  UpperClass upper_class = UpperClass::none;
  UpperClass upper_class_sure = UpperClass::none;
  int band = no_band;  // Boxes at about the same distance from the baseline form a band.
  BandShift band_shift = BandShift::main;
  double base_dist = 0;    // From the baseline down to the bottom of the box.
  double curve_param = 0;  // Along its segment of the baseline: 0 at the first box, 1 at the last.
  Sublines sublines;
  Flags<BASEBOX_FLAGS> flags;

 private:
  const CLASS_CH* start_over(CLUMP& source);
  void set_classes(const CLASS_CH& choice, UpperClass upper, LowerClass lower);
};

using BASEBOX_LIST = DLIST<BASEBOX>;
using BASEBOX_IT = DLIST_ITERATOR<BASEBOX>;

}  // namespace zelk
