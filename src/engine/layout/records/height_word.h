// The vertical measures of a run of glyphs, with the amount of evidence behind each. It describes one word, or all the
// words of one size in a line, a region or the page.
//
// A word without both short and tall letters cannot tell its x-height from its cap height. Such a measure is
// unresolved, and its count is negative until a matching word settles it.
#pragma once

#include <memory>

#include "engine/geometry/outline/outline_node.h"
#include "engine/geometry/region/text_line.h"
#include "engine/model/font/height_ratios.h"
#include "host/base/threshold.h"

namespace zelk {

class BASEBOX;
class BK_WORD;
class HISTOGRAM;

// Sorted by falling evidence, so the first word stands for the list.
using BK_WORD_LIST = DLIST<BK_WORD>;

// How many times a glyph counts whose class says that it shows the height being measured.
inline INT_THRESHOLD xheight_class_weight{"xheight_class_weight", 4};

enum class BK_WORD_FLAGS {
  taller_tops = 3,      // Many tops lie well above the cap height, which may then be a larger text's x-height.
  second_cap_mode = 4,  // The capitals come in two heights, as with small capitals.
};

class BK_WORD : public DLIST_PTR {
 public:
  // Without the word break.
  std::unique_ptr<BK_WORD> copy() const;

  bool flag(Flags<BK_WORD_FLAGS> any_of) const { return flags.has_any(any_of); }
  void set_flag(Flags<BK_WORD_FLAGS> which, bool on = true) { flags.set(which, on); }

  // Pools this word into the list's word of the same size; failing that, adds a copy to the list if the word has a
  // resolved height or the list is empty. With `no_merge`, a matching word is left unchanged.
  void add_height_evidence(BK_WORD_LIST& list, bool no_merge = false) const;
  // Takes in the source's resolved measures.
  void add_height_evidence(const BK_WORD& source);
  // Whether both words can be samples of the same heights; true for null.
  bool mergeable_by_stats(const BK_WORD* other) const;

  // Measure the mean of the heights within `tolerance` (a fraction) of the estimate, or take the estimate when there
  // are none. `classed` may be null.
  void compute_xheight_in_range(int estimate, const HISTOGRAM* classed, const HISTOGRAM& all, double tolerance);
  void compute_capheight_in_range(int estimate, const HISTOGRAM* classed, const HISTOGRAM& all, double tolerance);

  I2BOX box;
  double gap = 0;  // Typical, between neighbouring glyphs.
  double xheight = 0;
  double capheight = 0;
  double descender = 0;
  double xheight_sumsq = 0;
  double capheight_sumsq = 0;
  int gap_count = 0;
  int xheight_count = 0;
  int capheight_count = 0;
  int descender_count = 0;
  BASEBOX* first_box = nullptr;
  BASEBOX* end_box = nullptr;  // Its last.
  WORDBRK* word_break = nullptr;
  Flags<BK_WORD_FLAGS> flags;
};

// The word whose resolved measure is nearest to the given one; null when none is within about a tenth. They search a
// list, the height words of all lines, or those of all regions.
BK_WORD* find_word_by_xheight(BK_WORD_LIST& list, double height);
BK_WORD* find_word_by_capheight(BK_WORD_LIST& list, double height);
BK_WORD* find_word_by_descender(BK_WORD_LIST& list, double depth);
BK_WORD* find_line_word_by_xheight(const TEXT_LINE_LIST& lines, double height);
BK_WORD* find_line_word_by_capheight(const TEXT_LINE_LIST& lines, double height);
BK_WORD* find_region_word_by_xheight(const POLY_BASE_ILIST& regions, double height);
BK_WORD* find_region_word_by_capheight(const POLY_BASE_ILIST& regions, double height);

// A word that has the unresolved word's height as its x-height or cap height, or null. Where both readings are found,
// `word` becomes resolved as it stands.
BK_WORD* match_height_word_in_list(BK_WORD& word, BK_WORD_LIST& list);
BK_WORD* match_height_word_in_lines(BK_WORD& word, const TEXT_LINE_LIST& lines);
BK_WORD* match_height_word_in_regions(BK_WORD& word, const POLY_BASE_ILIST& regions);

// Takes out the words that lack a resolved x-height or cap height and, unless `keep_out`, pools them back in. If no
// word would be left, the first stays and counts as resolved.
void prune_height_words(BK_WORD_LIST& list, bool keep_out = false);

// Where two resolved heights have come too close, the one with less evidence gives way more.
void keep_heights_apart(BK_WORD& word);

// Whether two sets of samples can have the same mean. Negative counts are taken as positive.
bool heights_compatible(int count1, int count2, double mean1, double sumsq1, double mean2, double sumsq2);

}  // namespace zelk
