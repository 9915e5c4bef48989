// Chop points: the ends of possible cuts through the ink of a character. Each lies on a chain-code outline, which
// owns it.
//
// A cut is a point and its partner. A seam is a chain of cuts: a point, its partner, the partner's next_chop, that
// point's partner, and so on until a point without next_chop.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "host/base/box.h"
#include "host/base/flags.h"
#include "host/base/list.h"

namespace zelk {

class CHOP_DETAIL;
class CHOP_PT;
class CLASS_CH;
class POLY_STEP;

using CHOP_PT_LIST = DLIST<CHOP_PT>;
using CHOP_PT_IT = DLIST_ITERATOR<CHOP_PT>;
using CHOP_PT_ILIST = ISLIST<CHOP_PT>;

enum class CHOP_FLAGS {
  ends_flat_run = 0,    // The flat stretch of outline lies before the point, not after it.
  in_seam = 1,          // Belongs to a seam that is still usable.
  dead = 2,             // Can no longer form a cut; the next clean-up deletes it.
  detailed = 3,         // The record is a CHOP_DETAIL.
  tie_winner = 4,       // Kept or made by tie-breaking.
  useful_cut = 5,       // With its partner, a useful single cut.
  useful_seam = 6,      // Belongs to a useful seam of several cuts.
  tie_loser = 7,        // Dropped by tie-breaking.
  best_seam = 8,        // The lower end of one of the best seams of its outline.
  no_final_factor = 31  // Exempt from the last factor of distance_factor.
};

class CHOP_PT : public DLIST_PTR {
 public:
  static constexpr int unscored = -300000;

  CHOP_PT() = default;
  // A plain point, whatever the source is. The source remembers its copy, for remap.
  CHOP_PT(const CHOP_PT& source);
  CHOP_PT& operator=(const CHOP_PT&) = delete;

  bool flag(Flags<CHOP_FLAGS> any_of) const { return flags.has_any(any_of); }
  void set_flag(Flags<CHOP_FLAGS> which, bool on = true) { flags.set(which, on); }
  bool is_dead() const { return flag(CHOP_FLAGS::dead); }
  bool is_mutual() const { return partner != nullptr && partner->partner == this; }

  // Of a copy: links to the copies of its partner and next_chop. A partner without a copy links back to this point.
  void remap();
  int total_cut_len() const;  // The squared lengths of the cuts of the seam, summed.
  // Whether the direction leaves the outline's corner at this point on the given side.
  bool chop_valid(bool left, I2COORD direction) const;
  std::string debug_str() const;

  I2COORD pos;
  CHOP_PT* partner = nullptr;
  CHOP_PT* next_chop = nullptr;
  mutable CHOP_PT* copy = nullptr;
  POLY_STEP* outline = nullptr;
  int index = 0;           // Of the outline's step that leaves `pos`.
  int kcon = 0;            // The feature code of the cut.
  int lp = unscored;       // The trained log-probability of the cut.
  std::int16_t value = 0;  // Larger is better.
  std::int8_t dir = 0;     // +1 when the ink lies below the point, -1 when above.
  std::uint8_t type = 0;   // An index into "XMVP".
  Flags<CHOP_FLAGS> flags;
};

// The form of a point while the vector chopper works on it. Its evaluation is defined in recognition/chop/.
class CHOP_DETAIL : public CHOP_PT {
 public:
  CHOP_DETAIL() { set_flag(CHOP_FLAGS::detailed); }

  // A new point; `step` may lie up to one turn outside the outline's steps.
  static std::unique_ptr<CHOP_DETAIL> save_minormax(I2COORD position, int direction, bool ends_flat_run, POLY_STEP& on,
                                                    int step);
  // The same, appended to the list.
  static CHOP_DETAIL* save_minormax(I2COORD position, int direction, bool ends_flat_run, POLY_STEP& on, int step,
                                    CHOP_PT_LIST& list);

  // While the chopper works, all the points that it links are detailed.
  CHOP_DETAIL* detailed_partner() const { return static_cast<CHOP_DETAIL*>(partner); }
  CHOP_DETAIL* detailed_next() const { return static_cast<CHOP_DETAIL*>(next_chop); }

  // Link to the other point, which links back unless it already has a link that costs no more.
  void set_partner(CHOP_DETAIL* other, int cost);
  void set_vpartner(CHOP_DETAIL* other, int cost);

  // `size` is the x-height, `upright` the direction that a cut should follow.
  void set_tangents(int size);
  int compute_overlap(const CHOP_PT* other) const;
  static int array_overlap(std::span<CHOP_DETAIL* const> seam);
  int trace_chopbox_left(const CHOP_PT* other, int& edge) const;
  int trace_chopbox_right(const CHOP_PT* other, int& edge) const;
  int evaluate_partnership() const;
  bool better_than(const CHOP_DETAIL& other) const;
  float distance_factor(int size, const CHOP_DETAIL* other, std::optional<int> overlap = {},
                        const I2COORD* first_end = nullptr, const I2COORD* last_start = nullptr) const;
  int full_distance(int size, I2COORD upright, const CHOP_DETAIL* other) const;
  int seam_internal_dist(int size, I2COORD upright, int& cost) const;
  static int seam_array_dist(std::span<CHOP_DETAIL* const> seam, int size, I2COORD upright, int& cost);
  int compute_kcon(int size, const CHOP_DETAIL* other, std::optional<int> overlap = {});
  int simple_value(int size, I2COORD upright);
  int weigh_cut(int size, I2COORD upright);  // The same, without the feature code.
  void tree_value(const CLASS_CH& choice, int size, I2COORD upright);
  std::string debug_str(int size) const;

  I2BOX box;                         // Of the stretch of outline from here to the next chop point.
  int gi = -1;                       // Index of the group of nearby points.
  int pd = 0;                        // Cost of the cut to the partner.
  int ov = 0;                        // Cost of the vertical link in next_chop; later the overlap of the seam.
  int vrefs = 0;                     // Points whose next_chop is this one.
  CHOP_DETAIL* near_link = nullptr;  // The nearest neighbour, while groups are formed.
  I2COORD back_tangent;              // Sums of the steps before and after the point.
  I2COORD forward_tangent;
};

// Turning detailed points into plain ones: first copy every list, then relink every list of copies.
void compress_chops1(const CHOP_PT_LIST& source, CHOP_PT_LIST& target);
void compress_chops2(CHOP_PT_LIST& copies);

// Three-way list orders.
int sort_chop_x(const CHOP_PT& a, const CHOP_PT& b);
int sort_chop_dir_and_x(const CHOP_PT& a, const CHOP_PT& b);
int sort_chop_index(const CHOP_PT& a, const CHOP_PT& b);
int sort_chop_ol_and_ind(const CHOP_PT& a, const CHOP_PT& b);
int sort_chop_val(const CHOP_PT& a, const CHOP_PT& b);      // Largest value first.
int sort_chop_rev_val(const CHOP_PT& a, const CHOP_PT& b);  // Smallest value first.

}  // namespace zelk
