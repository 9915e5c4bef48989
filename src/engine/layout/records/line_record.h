// The working record of a text line during blocking: its clumps, their sizes, and the straight lines fitted to their
// tops and bottoms. Both lines have one slope: y = slope * x + offset.
//
// `min_height` is the height below which a clump says nothing about the line; `band` picks the baseboxes of one band.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <ranges>
#include <vector>

#include "engine/geometry/region/text_line.h"
#include "engine/layout/records/basebox.h"
#include "engine/layout/records/height_word.h"
#include "engine/layout/records/pitch_cut.h"
#include "engine/model/clump/clump.h"
#include "engine/run/parse_flags.h"
#include "host/base/memory.h"
#include "host/base/statistics.h"

namespace zelk {

class CLASSAPI;
class PIXELS;

struct LineInk {
  I2BOX box;  // Of the clumps and the pieces of an underline.
  int clump_count = 0;
  int text_vote = 0;  // Summed over the clumps.
};

// What one column of a line offers a pitch cut.
struct ChopMark {
  bool at_seam = false;   // A chop seam passes within reach.
  bool expected = false;  // The cut fitting expects a cut here.
  int best_value = 0;     // Of those seams.
};

class BK_LINE : public EXTENDER, public SmallBlock {
 public:
  explicit BK_LINE(TEXT_LINE* owner) : EXTENDER(EXTENDER_TYPE::line_blocking), line(owner) {}

  double bottom_at(double x) const { return slope * x + bottom_offset; }
  double top_at(double x) const { return slope * x + top_offset; }
  double fitted_height() const { return bottom_offset - top_offset; }
  int width() const { return right - left; }
  int h_overlap(const BK_LINE& other) const { return std::min(right, other.right) - std::max(left, other.left); }
  // Of the fitted lines, in the middle of the common columns; negative for a gap.
  double v_overlap(const BK_LINE& other) const;

  // Files the clump and updates the sizes, but refits nothing.
  CLUMP* add_clump(std::unique_ptr<CLUMP> clump);
  void add_clumps(CLUMP_LIST added);
  // For a line that is being grown: also moves offsets and band, and is not misled by clumps much taller than the
  // line (or than `cap`, while the line is young).
  CLUMP* add_clump_pretend(std::unique_ptr<CLUMP> clump, bool alnum, int min_height, int cap);
  std::unique_ptr<CLUMP> remove_clump(CLUMP* clump);
  void filter_fake_clumps();  // Deletes those without outlines.
  void recompute_ends();
  void count_alphanum();
  // Its own clumps, and those set aside.
  std::array<CLUMP_LIST*, 3> clump_lists() { return {&clumps, &aside_flat, &aside_odd}; }
  // A single clump, or mostly gaps.
  bool is_sparse() const;
  // Nothing but the dashes that stand for nothing in a table.
  bool holds_only_nil_signs() const;
  // From y to the nearest clump between two columns: 0 or less inside one, the largest int when there is none.
  int nearest_y_dist(int x0, int x1, int y) const;
  // The member of `words` nearest in x; null when there are none.
  BK_WORD* nearest_word(const I2BOX& box);

  // The fits use the baseboxes if there are any, else the clumps.
  void compute_median_size(int min_height, int band = no_band);
  void accumulate_tbs(LINLSQ* bottoms, LINLSQ* tops, int min_height, int band = no_band);  // Either may be null.
  void compute_err_fraction(int min_height, int band = no_band);
  void fit_constrained_line(int min_height, int band = no_band);  // With the slope held.
  void fit_free_line(int min_height, int band = no_band);
  void constrained_refit(double new_slope);  // From the stored points; also sets the band.
  // Sets the band at `reference_x` from the clumps, from left to right, until it is `max_height` high.
  void reset_top_and_bottom(int reference_x, double max_height);
  LineInk ink() const;
  int count_clumps() const { return memory_.ink ? memory_.ink->clump_count : clumps.size(); }

  // As fit_constrained_line, but from here on the line remembers what its glyphs amount to. They are looked at anew
  // only after a merge or with another height, and else `err_fraction` stays as it is. See RegionJoiner.
  void refit_joined_line(int min_height);
  void forget_glyphs() { memory_ = {}; }

  // Moves the clump and all that lies right of it to a new record, which still names this record's line.
  std::unique_ptr<BK_LINE> split(CLUMP* first, double new_slope);
  // These refit both lines and answer the new one, for the caller to put into the region; null without a split.
  // At the first gap across which the bottoms disagree.
  std::unique_ptr<TEXT_LINE> split_at_step(int gap, int min_height);
  // Takes out the clumps that lie wholly below the bottom line.
  std::unique_ptr<TEXT_LINE> split_where_doubled(int min_height, int cap);
  // Leaves the other line without clumps. Bands that together exceed `max_extent` are averaged, not united.
  void merge(BK_LINE& other, double max_extent);

  // One basebox for each clump that has a baseline and is no sub- or superscript.
  void simply_create_baseboxes();
  // The clump's own basebox, else the one that overlaps it most in x; null when there are none.
  BASEBOX* nearest_box(const CLUMP& clump);
  // Moves one of the baseboxes to where its clump stands among the clumps.
  void reinsert_basebox(BASEBOX* box);

  // Fills the three profiles; `resolution` is in dots per inch.
  void compute_clump_profiles(int resolution);
  int profile_len() const { return static_cast<int>(coverage_profile.size()); }

  // Defined with the steps that they belong to.
  int create_baseboxes(PIXELS& image, CLASSAPI* classifier, int typical_height, ParseFlags flags);
  void merge_overlapping_clumps(PIXELS& image, CLASSAPI* classifier, int typical_height);
  int steal_punctuation(BK_LINE& other);
  int steal_punctuation2(BK_LINE& other);
  int steal_sub_or_super(CLUMP_FLAGS mark, BK_LINE& other);
  void restore_and_remerge(PIXELS& image, CLASSAPI* classifier, POLY_REGN& region, int typical_height);

  TEXT_LINE* line;
  int left = max_coordinate;  // Of the clumps.
  int right = -max_coordinate;
  int clump_count = 0;  // After a fit, the number of points fitted, in which a wide clump counts several times.
  int clump_width = 0;  // Summed.
  int alnum_count = 0;
  double mean_height = 0;  // Of the clumps' bands.
  double median_height = 0;

  // The rows that the line claims, at the reference x of whoever set them.
  double band_top = 0;
  double band_bottom = 0;
  double band_floor = 0;

  double slope = 0;
  double bottom_offset = 0;
  double top_offset = 0;
  double bottom_rms = 0;
  double err_fraction = 0;  // The share of bottoms that miss the bottom line by more than a pixel.
  LINLSQ bottom_fit;
  LINLSQ saved_bottom_fit;  // Stands in while `bottom_fit` has no points.
  LINLSQ top_fit;

  CLUMP_LIST clumps;      // From left to right; of two with the same left edge, the lower first.
  CLUMP_LIST aside_flat;  // Set aside as pieces of an underline...
  CLUMP_LIST aside_odd;   // ...or as too tall, too small or stacked.
  BASEBOX_LIST baseboxes;
  BK_WORD_LIST words;         // From left to right.
  BK_WORD_LIST height_words;  // Pooled by size.
  FP_CHOP_LIST fp_chops;

  // Indexed by x - left.
  std::vector<int> coverage_profile;  // The summed heights of the clumps over each column.
  std::vector<int> edge_profile;      // The same of those that start or end there; negative in gaps.
  std::vector<ChopMark> chop_marks;

 private:
  struct ResetBand {
    int reference_x;
    double max_height;
    double slope;
    double top;
    double bottom;
  };
  struct GlyphMemory {
    bool in_use = false;
    int min_height = 0;  // Of the points in the fits.
    std::optional<LineInk> ink;
    std::optional<ResetBand> band;
  };

  CLUMP* file_clump(std::unique_ptr<CLUMP> clump);
  void fit_offsets(const LINLSQ& bottoms, const LINLSQ& tops, int min_height, int band);
  void widen_band(double top, double bottom, double max_height);

  mutable GlyphMemory memory_;
};

// Null for a line that has no record.
inline BK_LINE* bk_line(const TEXT_LINE& line) { return static_cast<BK_LINE*>(line.block_info.get()); }

inline bool has_no_clumps(const TEXT_LINE& line) { return !bk_line(line) || bk_line(line)->clumps.empty(); }

// The records of those lines that have one: for (BK_LINE& line : bk_lines(region.textlines)).
inline auto bk_lines(const TEXT_LINE_LIST& lines) {
  return lines | std::views::filter([](const TEXT_LINE& line) { return bk_line(line) != nullptr; }) |
         std::views::transform([](const TEXT_LINE& line) -> BK_LINE& { return *bk_line(line); });
}

// The same for who walks over them more than once: the members of a long list lie scattered in memory, and each step of
// a walk along it waits for the one before.
inline std::vector<BK_LINE*> line_records(const TEXT_LINE_LIST& lines) {
  std::vector<BK_LINE*> records;
  for (BK_LINE& line : bk_lines(lines)) records.push_back(&line);
  return records;
}

// A line for the caller to put into the region's list, with the given record or an empty one.
std::unique_ptr<TEXT_LINE> make_text_line(POLY_REGN* region, std::unique_ptr<BK_LINE> record = nullptr);

// Quarter turns of all the line's clumps in a frame of the given size. The record's own numbers stay.
void rotate_bk_line_right(BK_LINE& line, I2COORD frame);
void rotate_bk_line_left(BK_LINE& line, I2COORD frame);

}  // namespace zelk
