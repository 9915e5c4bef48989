// A clump is one piece of ink, or the space between two words. Decomposition makes clumps of outlines, blocking puts
// them in reading order, segmentation cuts and joins them, and recognition hangs candidate characters on them.
#pragma once

#include <cstdint>
#include <iterator>
#include <limits>
#include <memory>
#include <ranges>
#include <utility>

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/characters/sublines.h"
#include "engine/model/clump/clump_flags.h"
#include "engine/model/model_fwd.h"
#include "host/base/box.h"
#include "host/base/flags.h"

namespace zelk {

class BK_LINE;
class CHOP_PT;
class TEXT_LINE;

// A slant is a vector that points up along the strokes: (1, -s) rises s pixels for each pixel to the right.
inline constexpr I2COORD upright_slant{0, -1};

// The two parts of a cut clump; both are null when the cut did not divide it.
struct ChopPieces {
  CLUMP* first = nullptr;
  CLUMP* second = nullptr;

  explicit operator bool() const { return first != nullptr; }
};

// A gap across a slant, and what it was measured on.
struct MeasuredGapAcross {
  I2BOX left;
  I2BOX right;
  I2COORD slant;
  int gap = 0;
};

// What a copy of a clump takes over from it.
struct ClumpTraits {
  Flags<CLUMP_FLAGS> flags;
  Sublines sublines;  // set_sublines also has the slant measured anew

  // Left by the neighbourhood search of the page parse, and kept by the line builders.
  int band_top = 0;  // the rows of the text line that the clump lies in; equal when it lies in none
  int band_bottom = 0;
  int band_quarter = 0;  // a quarter of the mean band height of its line; -1 while the band is to be measured
  int line_vote = 0;     // how strongly its neighbours say that it is text
  int hline_vote = 0;    // the same, from the neighbours in its own row only
  int letter_index = 0;  // the letter that it stands for, where clumps are made of letters

  std::uint8_t underline_thickness = 0;  // 0: not underlined
  std::int8_t underline_offset = 0;      // below the baseline

  // Whom it belongs to, each for as long as its stage lasts.
  BK_LINE* blocking_line = nullptr;  // while lines are being made
  TEXT_LINE* line = nullptr;         // from the set-up for recognition on
  CLUMP* real_clump = nullptr;       // on a scratch copy: the clump that it stands for

 protected:
  static constexpr std::int16_t unknown = -32767;
  static constexpr std::int8_t unknown_slope = -127;

  POLY_SHAPE shape_ = POLY_SHAPE::smooth;
  CLUMP_SPACE space_ = CLUMP_SPACE::none;
  CLUMP_SPACE old_space_ = CLUMP_SPACE::none;
  Flags<CLUMP_CHOP, std::uint8_t> cut_sides_;
  MAP_TYPE map_type_ = MAP_TYPE::none;
  mutable std::int8_t italic_slope_ = unknown_slope;
  mutable MeasuredGapAcross italic_gap_;
  mutable std::int16_t upper_mode_y_ = unknown;
  mutable std::int16_t lower_mode_y_ = unknown;
};

class CLUMP : public DLIST_PTR, public ClumpTraits {
 public:
  POLY_BASE_ILIST outlines;  // owned by the region
  CLUMPGRP_LIST groups;      // the candidates that start here, shortest first
  VIT_STATE_LIST viterbi_states;
  I2BOX box;
  CLUMP2* pair = nullptr;      // only during the search for the direction of text
  std::uint8_t cut_value = 0;  // how good the cut was that made the left edge; 0 if there was none

  // Scratch of the top-choice searches: the best path that arrives here.
  CLUMPGRP* best_ending = nullptr;
  float path_score = 0;

  CLUMP();
  explicit CLUMP(POLY_BASE* outline);
  // Copy the traits only: not the box, the outlines or the candidates.
  CLUMP(const CLUMP& other);
  CLUMP& operator=(const CLUMP& other);
  // Candidates that end here lose their end.
  ~CLUMP() override;

  // With copies of the candidates, which have no end. `owner` receives the copies of the outlines.
  std::unique_ptr<CLUMP> deep_copy(POLY_BASE_LIST& owner);
  // The same sharing the outlines, except `leave_out` and those of at most `min_area`.
  std::unique_ptr<CLUMP> shallow_copy(const POLY_BASE* leave_out, int min_area) const;

  // Neighbours in its list; null at either end.
  CLUMP* next() const { return next_in_list(const_cast<CLUMP*>(this)); }
  CLUMP* previous() const { return previous_in_list(const_cast<CLUMP*>(this)); }

  // The candidates whose run stops just before this clump. CLUMPGRP::set_end keeps the list.
  const CLUMPGRP_ILIST& ending_groups() const { return cut_from_ ? cut_from_->ending_groups() : ending_groups_; }
  // The candidate of this clump alone, and the first choice of the first candidate. Null if there is none.
  CLUMPGRP* single_group() const;
  CLASS_CH* first_choice() const;
  char16_t first_char() const;  // of first_choice; 0 without one

  // Outlines. Adding recomputes the box.
  POLY_BASE* first_outline() const { return outlines.front(); }
  void add_outline(POLY_BASE* outline);
  void add_outlines(POLY_BASE_ILIST& list);  // empties the list
  void add_outlines(POLY_BASE_LIST& list);   // the list goes on owning them
  void recompute_box();
  // Absorbs the other's outlines; the candidates of both are deleted.
  void add_clump(std::unique_ptr<CLUMP> other);
  // Moves the outlines to another region. The clump stays in its list.
  void move_region(POLY_REGN& to);
  void rotate_right(I2COORD frame);  // box and band only
  void rotate_left(I2COORD frame);

  // Flags and attributes.
  bool flag(Flags<CLUMP_FLAGS> mask) const { return flags.has_any(mask); }
  void set_flag(Flags<CLUMP_FLAGS> mask, bool on = true) { flags.set(mask, on); }
  void reset_pparse_flags();
  CLUMP_DIR text_direction() const;
  POLY_SHAPE shape_metric() const { return shape_; }
  void set_shape(POLY_SHAPE shape) { shape_ = shape; }
  MAP_TYPE map_type() const { return map_type_; }
  void set_map_type(MAP_TYPE type) { map_type_ = type; }
  Flags<CLUMP_CHOP, std::uint8_t> chop_flag() const { return cut_sides_; }
  void set_chop_flag(Flags<CLUMP_CHOP, std::uint8_t> sides) { cut_sides_ = sides; }
  bool is_space() const { return space_ != CLUMP_SPACE::none; }
  CLUMP_SPACE space() const { return space_; }
  CLUMP_SPACE old_space() const { return is_space() ? old_space_ : CLUMP_SPACE::none; }  // before the last set_space
  void set_space(CLUMP_SPACE space);

  // Both are true if anything changed. The second shifts the sublines onto the line's baseline.
  bool set_sublines(const Sublines& lines);
  bool update_sublines(const TEXT_LINE& text_line);

  // Shape. The ratios are not a number for a clump without outlines.
  int perimeter() const;
  int area() const;                          // negative for inverse text
  float evaluate_perimeter_metric() const;   // 1 for a square, more for thin or ragged shapes
  double evaluate_linewidth_metric() const;  // mean stroke width
  int holiness_metric() const;               // number of holes
  bool bullet_shape() const;                 // a compact blob
  bool believable_alnum() const;             // read as a letter or digit that a speck or a bar would not be
  int evaluate_mcyam() const;                // the row of its flat top; measured once
  int evaluate_mcybm() const;                // the row of its flat bottom; measured once
  double evaluate_x_cog() const;
  // The typical length of its horizontal (vertical) runs, and the share of runs that have about that length.
  double evaluate_hwidth_metric(double* share = nullptr) const;
  double evaluate_vwidth_metric(double* share = nullptr) const;
  double evaluate_spot_metric() const;  // about 1 for a solid blob, large for strokes
  int cross_section_x(int weight_above, int weight_below) const;
  I2COORD clump_centre_coord() const;
  // Grow `part` by what lies between two columns or rows. The Arabic form takes the widest outline only.
  void sub_box_lrchop(int left, int right, I2BOX& part) const;
  void sub_box_lrchop_arabic(int left, int right, I2BOX& part) const;
  void sub_box_tbchop(int top, int bottom, I2BOX& part) const;
  // A coarse class: '.' a dot, 'q' a body that shows the baseline, 'X' one that does not, '~' anything else.
  // May set the baseline and the x-line.
  char16_t classify_Arabic();

  // The slant, measured once and in the way that suits the letter it is read as. `raw` gives it unrounded.
  I2COORD evaluate_italic_vect(bool raw = false, bool recompute = false) const;
  I2COORD get_italic_vect() const;  // without measuring; (-1, 0) if it has not been
  void forget_slant() { italic_slope_ = unknown_slope; }

  // Gaps to a clump on the right. The last gap across a slant is remembered, as the same one is asked for many times.
  int italic_gap(const CLUMP& other, I2COORD slant) const;
  int horz_gap(const CLUMP& other) const;  // the least in any row; max_coordinate if they share none
  int min_approach2(const CLUMP& other, I2COORD* near_this = nullptr, I2COORD* near_other = nullptr) const;
  // A space for the gap between this clump and `following` (which may be null), for the caller to insert.
  std::unique_ptr<CLUMP> space_clump(CLUMP* following, CLUMP_SPACE space) const;

  // Adds the candidate of this clump alone, at the front. `end` is the clump that follows, or null.
  CLUMPGRP* make_clumpgrp(CLUMP* end = nullptr);
  // Adds the candidate from here up to `end`. Null if the run holds a space.
  CLUMPGRP* join(CLUMP* end);
  // The same as a trial that no list knows of; see make_join_permanent.
  std::unique_ptr<CLUMPGRP> test_join(CLUMP* end);

  // Cuts for good, along a line as chop_outline takes it or along a seam. `parent` owns the outlines. This clump keeps
  // the first part; the second is inserted after it and `it`, which stands here, moves onto it. Null if nothing came
  // off.
  CLUMP* chop(I2COORD start, I2COORD direction, I2COORD side, CLUMP_IT& it, POLY_BASE& parent);
  CLUMP* chop(DLIST<CHOP_PT>& seam, I2COORD slant, CLUMP_IT& it, POLY_BASE& parent);
  // The same, but the second part is in no list and no candidate changes.
  std::unique_ptr<CLUMP> chop(I2COORD start, I2COORD direction, I2COORD side, POLY_BASE& parent);
  // Takes all outlines out of the clump and its parent and cuts them into the two lists.
  void slice(I2COORD start, I2COORD direction, I2COORD side, POLY_BASE_LIST& first, POLY_BASE_LIST& second);
  // Gives the first list to this clump and the second to a new one, and both to `parent`. If either list is empty this
  // clump gets everything and the result is null.
  std::unique_ptr<CLUMP> share_out(POLY_BASE_LIST& first, POLY_BASE_LIST& second, POLY_BASE& parent);
  // Inserts a piece cut off this clump and gives both their candidates.
  CLUMP* chop2(std::unique_ptr<CLUMP> piece, CLUMP_IT& it);
  // Moves `outline` and those after it to a new clump, as a chop that cuts nothing.
  CLUMP* separate(const POLY_BASE* outline, CLUMP_IT& it);

  // A trial cut on copies. The scratch lists receive the two pieces, a stand-in for the following clump and the
  // outlines; clearing them undoes it, make_chop_permanent commits it.
  ChopPieces test_chop(DLIST<CHOP_PT>& seam, I2COORD slant, CLUMP_LIST& scratch_clumps,
                       POLY_BASE_LIST& scratch_outlines);
  ChopPieces test_chop2(POLY_BASE_LIST& first, POLY_BASE_LIST& second, CLUMP_LIST& scratch_clumps,
                        POLY_BASE_LIST& scratch_outlines);
  // Carries over what became of this clump's scratch copy: the clumps from `scratch_it` up to `scratch_end`. Ends of
  // candidates are redirected through real_clump. Both walks end up after what they dealt with.
  void transfer_chop_info(CLUMP_IT& real_it, CLUMP_IT& scratch_it, const CLUMP* scratch_end,
                          POLY_BASE_LIST& real_outlines);

  // Replaces the outline at `it` by its pieces on either side of a gap along the line.
  void chop_outline_with_gap(POLY_REGN& region, POLY_BASE_IIT& it, I2COORD start, I2COORD direction);

  // Moves this clump in front of `before`, or if that is null, of the nearer of `first` and `last`.
  void move(CLUMP* first, CLUMP* last, CLUMP* before, CLUMP_LIST& list);
  // Deletes the clump with its outlines and returns the one that now follows. A word left empty goes too, with the
  // space after it (`direction` 0 or more) or before it.
  CLUMP* destroy(POLY_REGN& region, int direction);
  // Moves the clumps whose centres lie inside the outline.
  static void fast_centrement(const POLY_BASE& outline, CLUMP_LIST& from, CLUMP_LIST& to);

 private:
  friend class CLUMPGRP;
  friend void make_chop_permanent(CLUMP_LIST&, POLY_BASE_LIST&, CLUMP_IT&, POLY_BASE_LIST&, POLY_REGN*);

  CLUMPGRP_ILIST ending_groups_;
  const CLUMP* cut_from_ = nullptr;  // the first piece of a trial cut follows whatever that clump follows
};

// The clumps from one up to, not including, another, or to the end of the list: for (CLUMP& clump : ClumpRun(a, b)).
// The current clump must stay in its list.
class ClumpRun {
 public:
  class iterator {
   public:
    using value_type = CLUMP;
    using difference_type = std::ptrdiff_t;

    iterator() = default;
    iterator(CLUMP* at, const CLUMP* end, int limit) : at_(at), end_(end), remaining_(limit) {}

    CLUMP& operator*() const { return *at_; }
    iterator& operator++() {
      at_ = --remaining_ > 0 ? at_->next() : nullptr;
      return *this;
    }
    iterator operator++(int) { return std::exchange(*this, ++iterator(*this)); }
    bool operator==(const iterator& other) const { return at_ == other.at_; }
    bool operator==(std::default_sentinel_t) const { return at_ == nullptr || at_ == end_; }

   private:
    CLUMP* at_ = nullptr;
    const CLUMP* end_ = nullptr;
    int remaining_ = 0;
  };

  ClumpRun(CLUMP* first, const CLUMP* end, int limit = std::numeric_limits<int>::max()) : first_(first, end, limit) {}

  iterator begin() const { return first_; }
  std::default_sentinel_t end() const { return {}; }
  int count() const { return static_cast<int>(std::ranges::distance(begin(), end())); }
  bool contains(const CLUMP* wanted) const;

 private:
  iterator first_;
};

// Two-level perimeter squared over 16 times the area: 1 for a square.
float outline_compactness(const POLY_BASE& outline);

// Which third of a quotation mark is clearly the wider: 1 the upper, -1 the lower, 0 neither.
int quote_wider_part(const CLUMP& clump);

// Ascending by vertical middle, for CLUMP_LIST::sort.
inline int clump_ymid_order(const CLUMP& a, const CLUMP& b) {
  return (a.box.top + a.box.bottom) - (b.box.top + b.box.bottom);
}

}  // namespace zelk
