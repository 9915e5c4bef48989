// What is known about one font of the page. Font clustering feeds it words, merges fonts that prove to be the same and
// fills the gap histograms; the compute_ steps then derive the spacing. All sizes are in pixels.
#pragma once

#include <array>
#include <vector>

#include "engine/model/font/ch_metric.h"
#include "engine/model/model_fwd.h"
#include "host/base/box.h"
#include "host/base/histogram.h"

namespace zelk {

enum class CAP_STAT_SUBTYPE {
  all,
  digits,     // except 0 and 1
  capitals,   // except I and O
  ascenders,  // except l
  too_tall,   // not counted in any other
};
inline constexpr int cap_stat_subtypes = 5;

struct FontMeasure {
  float mean = 0;
  int count = 0;
  float spread = 0;
  bool estimated = false;  // rests on defaults, not on anything measured
};

struct LetterHeights {
  int x_height = 0;
  int cap_height = 0;
  int descender = 0;
};

struct FontHeights : LetterHeights {
  bool x_estimated = false;
  bool cap_estimated = false;
  bool descender_estimated = false;
};

// The results for a font as a whole, which a variant of it takes over.
struct FontSummary {
  int index = 0;  // in font_mgr

  CH_METRIC x_height;
  std::array<CH_METRIC, cap_stat_subtypes> cap_heights;
  CH_METRIC descender;
  float small_caps_height = 0;
  int max_width = 0;
  int max_gap = 0;

  CH_METRIC stroke_width;  // ink over perimeter
  CH_METRIC filledness;    // ink over the area of the slanted box
  CH_METRIC italic_slope;
  float ink_spread = 0;  // what a blurred scan or much ink has added to the stroke width

  // Votes: positive for what the name says, negative against.
  int bold_vote = 0;
  int italic_count = 0;
  int fixed_pitch_balance = 0;
  int serif_balance = 0;
  int fixed_digit_vote = 0;   // the digits all have one pitch
  bool digits_vary = false;   // some have more room than others, as old-style figures do
  int separator_vote = 0;     // points and commas stand between digits without spaces
  int justified_balance = 0;  // its words lie in justified regions

  int serif_count = 0;
  int sans_count = 0;
  int unmarked_count = 0;

  float letter_unit = 0;  // the scale of the spacing windows: about three quarters of an "e"
  float space_low = 0;    // the band of gaps that can be spaces between words
  float space_high = 0;
  FontMeasure kern;
  FontMeasure space;
  FontMeasure digit_pitch;
  FontMeasure digit_gap;           // between digits that have a space between them...
  FontMeasure spaced_digit_pitch;  // ...and the pitch of those
  bool has_fixed_digits() const { return fixed_digit_vote >= 0 && !digits_vary; }

  int pooled_space_count = 0;  // degrees of freedom and sum of squares of the spaces about each line's own mean
  double pooled_space_squares = 0;
};

class FONT_STAT : public DLIST_PTR, public FontSummary {
 public:
  // By the class index of font_mgr.
  struct ClassStats {
    CH_METRIC boldness;  // ink area, corrected by the drift
    CH_METRIC drift;     // that correction
    CH_METRIC width;
    HISTOGRAM widths;
    HISTOGRAM areas;
  };

  FONT_STAT* master = this;  // the font that it was merged into, or itself
  std::vector<ClassStats> classes;

  HISTOGRAM kern_histogram;
  HISTOGRAM space_histogram;
  HISTOGRAM same_font_space_histogram;
  HISTOGRAM wide_space_histogram;  // of those beyond the band
  HISTOGRAM digit_pitch_histogram;
  HISTOGRAM pitch_beside_one_histogram;    // the same, of the pairs with a 1 only...
  HISTOGRAM pitch_without_one_histogram;   // ...and of the others
  HISTOGRAM likely_digit_pitch_histogram;  // of a digit and what may be a 1
  HISTOGRAM digit_gap_histogram;
  HISTOGRAM spaced_digit_pitch_histogram;
  std::vector<float> gaps;  // from add_gap, for the search for a threshold between kerns and spaces

  FONT_STAT() = default;
  FONT_STAT(const FONT_STAT&) = delete;
  FONT_STAT& operator=(const FONT_STAT&) = delete;

  void setup(int font_index, int class_count);
  void clear() { classes.clear(); }
  // Takes the other's summary. This font then has no classes and is its own master.
  void copy_final_data(const FONT_STAT& other);

  bool is_master() const { return master == this; }
  int master_index();  // of the font that it has ended up in
  int class_count() const { return static_cast<int>(classes.size()); }
  bool has_class(int class_index) const { return class_index >= 0 && class_index < class_count(); }
  bool is_italic() const { return italic_count > 0; }
  bool is_fixed_pitch() const { return fixed_pitch_balance > 0; }
  // Text has so many spaces that it shows how wide they are. A space within the font counts ten times.
  bool knows_spaces() const { return space.count >= 1000; }

  CH_METRIC& cap(CAP_STAT_SUBTYPE subtype = CAP_STAT_SUBTYPE::all) { return cap_heights[static_cast<int>(subtype)]; }
  const CH_METRIC& cap(CAP_STAT_SUBTYPE subtype = CAP_STAT_SUBTYPE::all) const {
    return cap_heights[static_cast<int>(subtype)];
  }
  float get_cap_height(CAP_STAT_SUBTYPE subtype = CAP_STAT_SUBTYPE::all) const { return cap(subtype).mean; }
  void set_cap_height(CAP_STAT_SUBTYPE subtype, float height) { cap(subtype).mean = height; }

  FontHeights get_heights() const;  // rounded
  FontMeasure get_x_stats() const;
  FontMeasure get_cap_stats(CAP_STAT_SUBTYPE subtype = CAP_STAT_SUBTYPE::all) const;
  FontMeasure get_desc_stats() const;
  FontMeasure get_space_stats() const { return space; }
  FontMeasure get_kern_stats() const { return kern; }
  FontMeasure get_width() const;  // of the strokes
  FontMeasure get_filledness() const;
  // All zero for a class that the font has not seen.
  FontMeasure ch_boldness(int class_index) const;
  FontMeasure ch_drift(int class_index) const;
  FontMeasure ch_width(int class_index) const;
  float designed_stroke_width() const;  // without the ink spread
  // Both are of the strokes as designed.
  float get_boldness1() const;  // 100 x stroke width / x-height
  float get_boldness2() const;  // 100 x stroke width squared / x-height
  I2COORD italic_vect() const;

  // `line` gives the heights that the word's line is thought to have, `drift` how far binarisation has moved the
  // outlines outwards.
  void add_word(const WORDGRP& word, const LetterHeights& line, CLASSIND& class_index, float drift);
  void add_word_widths(const WORDBRK& run, CLASSIND& class_index);
  void add_gap(float gap) { gaps.push_back(gap); }

  // Where x-height and cap height came out alike, derives the less certain from the other.
  void check_height();
  bool merge_sanity_check(const FONT_STAT& other) const;
  void merge(FONT_STAT& other);  // heights, styles and ink; the spacing is gathered afterwards

  void setup_bold_count();
  void default_bold_count();  // a weaker test, for a font that has no vote

  void setup_kern_counts();  // readies the kern and digit pitch histograms
  FontMeasure compute_kern_stats() const;
  void compute_kern();  // also the digit pitch and the space band; readies the other histograms
  void compute_digsp();
  FontMeasure compute_space_stats(const HISTOGRAM& spaces) const;
  void compute_space();
  void compute_widths();

  void log_stats() const;

 private:
  bool has_wide_spaces() const;
  int filledness_vote(double regular, double bold) const;
};

}  // namespace zelk
