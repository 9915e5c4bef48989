// What blocking measures on a text region as a whole: sizes, skew, line spacing, and the evidence for its orientation
// and pitch. All lengths are in pixels.
#pragma once

#include <span>

#include "engine/geometry/region/region.h"
#include "engine/layout/records/line_record.h"

namespace zelk {

// The line spacing assumed where none can be measured, in typical heights.
inline DOUBLE_THRESHOLD makeline_line_expansion{"makeline_line_expansion", 2.5};

enum BKREG_FLAGS {
  BKREG_SUBLINES_DONE = 0,  // The baseline and x-height steps pass the region over until its lines change.
};

enum class PitchClass { undecided = 0, fixed = 1, proportional = 2, strongly_fixed = 3, strongly_proportional = 4 };

// The stronger verdict; of two equally strong ones, proportional.
constexpr PitchClass merge_class_codes(PitchClass a, PitchClass b) { return std::max(a, b); }

// What a region hands on to a region that is split off it.
struct RegionStatistics {
  static constexpr double no_skew = -32767;

  int non_junk = 0;              // Positive when the region is known to be text.
  double reliable_fraction = 0;  // The share of clumps read as a reliable character.

  int start_x = 0;  // The left edge of the clumps, where the lines' bands are compared.
  int typical_height = 0;
  int small_limit = 0;  // Clumps and lines lower than this are no evidence.
  double skew = 0;      // The slope of the lines, or no_skew.
  double line_spacing = 0;
  double spacing_spread = 0;  // Between the quartiles; 0 with too few lines.
  int line_clump_count = 0;
  int split_merge_result = 0;  // Lines that the grid builder's splitting and merging added.
  double fit_error = 0;        // Of the lines' bottoms, on average.

  // Orientation: measured as the clumps stand, and after a quarter turn.
  double turned_line_spacing = 0;
  double gap_measure = 0;
  double turned_gap_measure = 0;
  double orient_spread = 0;
  double turned_orient_spread = 0;
  double aspect = 0;
  double turned_aspect = 0;

  // Dot-matrix print.
  double repeat_spacing = 0;
  int char_count = 0;
  int repeat_pairs = 0;
  int wide_gaps = 0;
  int gap_cells = 0;
  int cell_edges = 0;

  // Fixed pitch.
  double min_char_width = 0;
  double max_char_width = 0;
  double pitch = 0;
  double periodicity = 0;
  double short_step_ratio = 0;
  double centre_spread = 0;
  double fit_agreement = 0;
  int on_pitch_share = 0;
  PitchClass pitch_class = PitchClass::undecided;     // By the region's own evidence.
  PitchClass pitch_decision = PitchClass::undecided;  // After the page has voted.
};

class BK_REGN : public EXTENDER, public RegionStatistics {
 public:
  BK_REGN() : EXTENDER(EXTENDER_TYPE::region_blocking) {}
  // Copies the statistics only.
  BK_REGN(const BK_REGN& other) : EXTENDER(other), RegionStatistics(other) {}
  BK_REGN& operator=(const BK_REGN&) = delete;

  bool flag(Flags<BKREG_FLAGS> any_of) const { return flags.has_any(any_of); }
  void set_flag(Flags<BKREG_FLAGS> which, bool on = true) { flags.set(which, on); }

  // These measure the lines of `region`, which holds this record.
  // From the straight fits, right after line making. False when no line is tall and dense enough to count.
  bool estimate_line_spacing(const POLY_REGN& region);
  // From the baselines and height words. False when no line has another below it.
  bool compute_line_spacing(const POLY_REGN& region) { return compute_line_spacing(line_records(region.textlines)); }
  bool compute_line_spacing(std::span<BK_LINE* const> lines);
  void compute_justification(POLY_REGN& region) const;

  // Merges in the record of a region that is joined to this one, and takes its clumps.
  void append_regn(BK_REGN& other);

  // The upper line of the first pair whose spacing was measured, and the lower line of the last. Valid only until the
  // lines change.
  BK_LINE* first_line = nullptr;
  BK_LINE* last_line = nullptr;
  // Too small or too big to make lines of.
  CLUMP_LIST small_clumps;
  CLUMP_LIST big_clumps;
  BK_WORD_LIST height_words;
  Flags<BKREG_FLAGS> flags;
};

// Null before blocking has seen the region, and for a node that is no region.
inline BK_REGN* bk_regn(const POLY_BASE& node) {
  const auto* region = node.as<POLY_REGN>();
  return region ? static_cast<BK_REGN*>(region->block_info.get()) : nullptr;
}

// Makes the record if the region has none.
BK_REGN& ensure_bk_regn(POLY_REGN& region);

// 0 for a region without a record.
inline int typical_height_of(const POLY_REGN& region) { return bk_regn(region) ? bk_regn(region)->typical_height : 0; }

// Due whenever lines are deleted and the spacing is not measured again: `first_line` and `last_line` may be among them.
inline void forget_end_lines(const POLY_REGN& region) {
  if (BK_REGN* record = bk_regn(region)) record->first_line = record->last_line = nullptr;
}

}  // namespace zelk
