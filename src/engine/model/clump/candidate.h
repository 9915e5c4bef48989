// A candidate character: one way of reading a run of clumps as a single character. Several may start at one clump, and
// the word search picks a path through them.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <memory>

#include "engine/model/choice/choice.h"
#include "engine/model/clump/clump.h"

namespace zelk {

class PIXELS;

enum class CLUMPGRP_FLAGS {
  // Where it stands in the search.
  best_path = 0,       // in its word's best hypothesis; the ground-truth tools: matches its true box
  optimal = 1,         // on the word path finally chosen
  suspect_joined = 3,  // marked for chopping
  suspect_broken = 4,  // marked for joining
  forced = 14,         // its reading is fixed by context and is not classified again

  // How it came about.
  chopped = 5,
  joined = 6,
  test_made = 8,       // by the core's test hooks
  separable = 18,      // the separating chopper has worked on it
  spaced_letter = 26,  // word breaking cut it off from what follows, as in a letter-spaced word
  parked = 27,         // taken out by the spacing passes; it owns its detached first clump

  // What has been done with it.
  combined = 7,  // its combination choices are prepared
  digits_pruned = 12,
  classified = 16,  // by the main classification
  zpx_asked = 17,

  // What the classifiers said.
  amm_valid = 2,       // its AMM choice was found valid; asks for the choices to be combined again
  amm_segmented = 11,  // one of its clumps is marked amm_valid
  amm_refused = 15,    // the language pack does not trust its AMM choice
  pcc_fragment = 9,
  pcc_certain = 28,
  bad_sublines = 10,  // the top choice does not fit the sublines
  join_offered = 13,  // CSEL offered join_char
  italic_vote = 22,   // CSEL saw it lean...
  upright_vote = 23,  // ...or stand upright
  certain_slash = 29,
  no_slash = 30,

  // From the letters supplied with the page.
  matches_page_letter = 21,
  serif = 24,
  sans_serif = 25,
};

// Which of the tall strokes a shape test still allows.
enum class StrokeReading { one, capital_i, small_l, barred_l };
using StrokeReadings = Flags<StrokeReading>;
inline constexpr StrokeReadings undecided_stroke{StrokeReading::one, StrokeReading::capital_i, StrokeReading::small_l};

constexpr std::uint8_t saturated_byte(int value) { return static_cast<std::uint8_t>(std::clamp(value, 0, 255)); }

struct RenderMargins {
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;
};

struct LooseAccents {
  int count = 0;
  POLY_STEP* first = nullptr;
  POLY_STEP* second = nullptr;  // the last, if there are more
  int body_top = 0;             // of the other outlines; the candidate's bottom if there are none
};

// How far the upper half of a stroke juts out beyond its third quarter, across the slant.
struct StrokeSteps {
  double left = 0;
  double right = 0;
  double stem_width = 0;
};

// What a copy of a candidate takes over from it.
struct CandidateTraits {
  int joined_lp = unset_lp;        // that it is not several characters joined
  int broken_lp = unset_lp;        // that it is not a piece of a broken one
  int segmentation_lp = unset_lp;  // the worse of the two, scaled
  int weight = 0;                  // the perimeter of its outlines when it was made, at most 32767
  int clump_count = 0;             // stale after a chop or join within it, until WORDBRK::correct_clump_counts
  std::uint8_t strong_chops = 0;   // good places to cut it
  std::uint8_t strongest_chop = 0;
  std::uint8_t vintage = 0;     // the pass that made it
  std::uint8_t chop_state = 0;  // the next chopper to try
  Flags<CLUMPGRP_FLAGS> flags;
};

// Owned by the `groups` of its start clump and listed in the ending_groups() of its end clump. Destroying it takes it
// out of both.
class CLUMPGRP : public DLIST_PTR, public CandidateTraits {
 public:
  I2BOX box;
  CLASS_CH_LIST choices;  // see choice_order.h. Delete through clear_choices and erase_choice.
  CLUMP* start = nullptr;
  CLUMP* end = nullptr;            // the clump AFTER the run, or null; change it with set_end
  CLASS_CH* top_choice = nullptr;  // the best CSEL answer: one of `choices`, or the shared reject
  CLASS_CH* amm_choice = nullptr;  // the one that AMM rated best

  CLUMPGRP();
  CLUMPGRP(CLUMP* start, CLUMP* end, const I2BOX& box, int count, int perimeter);
  // With box and choices, but without clumps or image.
  CLUMPGRP(const CLUMPGRP& other);
  CLUMPGRP& operator=(const CLUMPGRP&) = delete;
  ~CLUMPGRP() override;
  std::unique_ptr<CLUMPGRP> shallow_copy() const;  // the traits only

  bool flag(Flags<CLUMPGRP_FLAGS> mask) const { return flags.has_any(mask); }
  void set_flag(Flags<CLUMPGRP_FLAGS> mask, bool on = true) { flags.set(mask, on); }

  // for (CLUMP& clump : group.clumps()). Without an end, clump_count says how many.
  ClumpRun clumps() const { return end ? ClumpRun(start, end) : ClumpRun(start, nullptr, clump_count); }
  bool is_space() const { return start && start->is_space(); }
  void set_end(CLUMP* clump);
  // The first of one clump, or null.
  static CLUMPGRP* single_group(const CLUMPGRP_LIST& list);
  static CLUMPGRP* single_group(const CLUMPGRP_ILIST& list);

  // Choices; null where there is none.
  char16_t first_char() const { return choices.empty() ? null_char : choices.front()->get_ch(); }
  CLASS_CH* first_choice_of(CLASSIFIER_NAME classifier) const;
  bool pcc_is_sure_of(char16_t ch) const;
  bool is_clear(char16_t ch) const;            // PCC takes it for that with hardly a doubt
  bool has_clear_mark(char16_t letter) const;  // PCC sees the letter with its accent
  // AMM's distances. For a letter that is new to the page it names the nearest that it has learnt: for a "D" an "O" at
  // 12, and for a "г" a "т" at 8.
  static constexpr int max_distance_by_page = 4;
  // All classifiers that know such characters see this one, and none sees the other nearly as well.
  bool is_agreed(char16_t ch, char16_t other = null_char) const;
  bool is_clear_m() const;       // and not an "rn" set close
  CLASS_CH* top_nonrej() const;  // the top choice, or failing that the first that is no reject
  CLASS_CH* top_nonrej_lp() const { return top_nonrej(); }
  CLASS_CH* top_seg_ch() const;           // what stands for it when its segmentation is judged; never null
  void promote_equal_first(char16_t ch);  // makes it the top choice if CSEL ranks it first too
  bool is_ch_present(char16_t ch, CLASSIFIER_NAME other_than) const;
  // These keep top_choice and amm_choice from dangling.
  void clear_choices();
  void erase_choice(const CLASS_CH* choice);

  // An image that is classified in place of the clumps. The box becomes that of its ink.
  void set_image(std::unique_ptr<PIXELS> image, I2COORD origin);
  void set_image(PIXELS& borrowed_image, I2COORD origin);
  void clear_image();
  PIXELS* image() const;
  CLUMP* image_clump() const;  // the image's outlines

  int chopper() const { return chop_state; }
  void inc_chop_state() { ++chop_state; }
  void set_vintage(int pass) { vintage = saturated_byte(pass); }
  int count_chops();  // sets and returns strong_chops, from the chop points of the start clump

  bool test_and_set_amm_seg();  // whether it counts as amm_segmented
  void set_amm_iteration(int) {}
  int get_amm_iteration() const { return 3; }

  // A new 1-bit image, ink 1, rows padded to 32 bits.
  void render(PIXELS& out, RenderMargins margins = {}) const;
  void render_upside_down(PIXELS& out, RenderMargins margins = {}) const;

  int perimeter() const;
  int area() const;
  double ink_share() const;  // of the box: 1 for an upright bar
  double evaluate_x_cog() const;
  bool bullet_shape() const;
  const CLASS_CH* sure_quote() const;    // PCC's answer if that is a quotation mark and no guess
  int quote_side() const;                // of a quotation mark: 1 closing, -1 opening, 0 straight or not to be told
  int italicness() const;                // 1 slanted, -1 upright, 0 not to be told from this character
  LooseAccents loose_accents() const;    // the outlines wholly above the x-line
  POLY_BASE_ILIST get_outlines() const;  // the main body first
  int neighbour_overlap() const;         // the larger horizontal overlap with the clumps on either side
  void sub_box_tbchop(int top, int bottom, I2BOX& part) const;

  // Offers `remove` each outline of less than a quarter of the largest one's area, and returns that area. When it
  // answers true it has changed the clumps, and may have put another candidate, or null, in the place of this one.
  using NoiseRemover = std::function<bool(CLUMPGRP*& group, POLY_STEP& outline)>;
  int remove_noise(const NoiseRemover& remove);

  // Tells I, l and 1 apart by the serifs at the top, and if `barred`, looks for the bar of a Polish l. Empty if nothing
  // could be measured.
  StrokeReadings analyse_I_top(I2COORD font_slant, bool barred) const;
  StrokeSteps analyse_I_top(I2COORD font_slant) const;

 private:
  friend class CLUMP;
  struct OwnImage;

  CLUMP* listed_at_ = nullptr;  // `end`, except in a trial join
  std::unique_ptr<OwnImage> image_;
};

// A cut or chop point of at least this value counts in strong_chops.
int strong_chop_value();

// Appends copies of the choices and carries over top choice, AMM choice and the flags that describe the answers.
// `to` always ends up with a top choice, if only the shared reject.
void copy_poset(const CLUMPGRP& from, CLUMPGRP& to);

// Whether the candidates that start or end from `first` up to `end` are all listed where they should be.
bool assert_integrity(CLUMP* first, const CLUMP* end);

}  // namespace zelk
