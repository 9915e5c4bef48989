#include "engine/layout/textlines/making/line_merging.h"

#include <algorithm>
#include <limits>
#include <ranges>
#include <span>
#include <vector>

#include "engine/layout/records/region_record.h"
#include "engine/layout/textlines/baselines/baseline_fit.h"
#include "engine/layout/textlines/making/clump_line_search.h"
#include "engine/layout/textlines/making/column_edges.h"
#include "engine/layout/textlines/making/line_merging_debug.h"
#include "engine/layout/textlines/making/row_order.h"
#include "engine/run/global_info.h"

namespace zelk {
namespace {

// In mean clump heights; two lines that make a lower one may merge.
DOUBLE_THRESHOLD makeline_merged_height{"makeline_merged_height", 1.5};
// By how much of itself the higher band may grow in a merge, if it has reached the expansion and if it has not.
DOUBLE_THRESHOLD makeline_merge_growth{"makeline_merge_growth", 0.25};
DOUBLE_THRESHOLD makeline_thin_merge_growth{"makeline_thin_merge_growth", 0.5};
// Also merges a line with the few clumps above its gaps.
BOOL_THRESHOLD makeline_merge_sparse_lines{"makeline_merge_sparse_lines", false};

// The share of its stretching that a line gets below itself.
DOUBLE_THRESHOLD makeline_share_below{"makeline_share_below", 0.4};
DOUBLE_THRESHOLD makeline_english_share_below{"makeline_english_share_below", 0.6};
DOUBLE_THRESHOLD makeline_arabic_share_below{"makeline_arabic_share_below", 0.5};

constexpr int max_height_words = 1000;
constexpr double no_line_near = std::numeric_limits<int>::max();

RowRange united_band(const BK_LINE& a, const BK_LINE& b) {
  return {std::min(a.band_top, b.band_top), std::max(a.band_bottom, b.band_bottom)};
}

bool merged_height_fits(const BK_LINE& a, const BK_LINE& b, double expansion) {
  const double united = united_band(a, b).height();
  if (united >= expansion && united >= makeline_merged_height * std::max(a.mean_height, b.mean_height)) return false;
  const double higher = std::max(band_of(a).height(), band_of(b).height());
  const double growth = united - higher;
  return makeline_merge_growth * higher > growth ||
         (expansion > higher && makeline_thin_merge_growth * higher > growth);
}

// As the accents above a line are.
bool is_sparse_line_above(const BK_LINE& upper, const BK_LINE& lower) {
  return upper.band_top < lower.band_top && upper.is_sparse() && band_of(lower).height() > band_of(upper).height();
}

struct Surroundings {
  int below = -1;  // The place of the highest of the later lines.
  double top_below = no_line_near;
  double bottom_above = -no_line_near;
};

// A region's lines by their place in its list. Each place knows how high the lines from there on reach, and how low
// those up to there, so that a search for neighbours ends after a row or two. It keeps what the search reads of its
// line.
class LineStack {
 public:
  LineStack(std::span<BK_LINE* const> lines, int gap) : gap_(gap) {
    places_.reserve(lines.size());
    for (BK_LINE* line : lines) places_.push_back(place_for(line));
    double top = no_line_near;
    for (Place& place : places_ | std::views::reverse) place.highest_top = top = std::min(top, place.top);
    for (int place = 0; place < size(); ++place) note_bottom(place);
  }

  int size() const { return static_cast<int>(places_.size()); }
  BK_LINE& operator[](int place) const { return *places_[place].line; }

  // Due when the line at `place` has taken in the one that stood at `below`, and was then split into so many more
  // parts, which follow it in the region.
  void note_merge(int place, int below, int parts) {
    places_.erase(places_.begin() + below);
    places_[place] = place_for(&(*this)[place]);
    for (int part = place + 1; part <= place + parts; ++part) {
      places_.insert(places_.begin() + part, place_for(bk_line(*next_in_list((*this)[part - 1].line))));
    }
    for (int i = below - 1 + parts; i > place; --i) {
      const double top = i + 1 < size() ? places_[i + 1].highest_top : no_line_near;
      places_[i].highest_top = std::min(top, places_[i].top);
    }
  }

  // Due for each place in turn as the lines are stretched.
  void note_bottom(int place) {
    const double above = place > 0 ? places_[place - 1].lowest_bottom : -no_line_near;
    places_[place].top = (*this)[place].top_offset;
    places_[place].bottom = (*this)[place].bottom_offset;
    places_[place].lowest_bottom = std::max(above, places_[place].bottom);
  }

  Surroundings surroundings_of(int place) const {
    const BK_LINE& line = (*this)[place];
    Surroundings around;
    for (int i = place + 1; i < size() && places_[i].highest_top < around.top_below; ++i) {
      if (places_[i].top >= around.top_below || !reaches(line, i)) continue;
      around.below = i;
      around.top_below = places_[i].top;
    }
    for (int i = place - 1; i >= 0 && places_[i].lowest_bottom > around.bottom_above; --i) {
      if (reaches(line, i)) around.bottom_above = std::max(around.bottom_above, places_[i].bottom);
    }
    return around;
  }

  // Neither line may overlap its other neighbour more than they overlap each other.
  bool overlaps_most_below(const BK_LINE& line, const Surroundings& around) const {
    const double overlap = line.bottom_offset - around.top_below;
    if (around.below < 0 || overlap < 0 || overlap < around.bottom_above - line.top_offset) return false;
    const BK_LINE& below = (*this)[around.below];
    for (int i = around.below + 1; i < size() && below.bottom_offset - places_[i].highest_top > overlap; ++i) {
      if (reaches(below, i) && below.bottom_offset - places_[i].top > overlap) return false;
    }
    return true;
  }

 private:
  struct Place {
    BK_LINE* line;
    int left;
    int right;
    double top;
    double bottom;
    double highest_top = 0;
    double lowest_bottom = 0;
  };

  static Place place_for(BK_LINE* line) {
    return {line, line->left, line->right, line->top_offset, line->bottom_offset};
  }

  bool reaches(const BK_LINE& line, int place) const {
    return line.right + gap_ >= places_[place].left && line.left - gap_ <= places_[place].right;
  }

  std::vector<Place> places_;
  int gap_;
};

double share_below(ParseFlags flags) {
  if (page_is_english_only()) return makeline_english_share_below;
  return flags.has(ParseFlag::arabic) ? makeline_arabic_share_below : makeline_share_below;
}

void stretch(BK_LINE& line, const Surroundings& around, double expansion, double share, int start_x) {
  const double room_below = std::max(0.0, around.top_below - line.bottom_offset);
  const double room_above = std::max(0.0, line.top_offset - around.bottom_above);
  double growth = std::clamp(expansion - line.fitted_height(), 0.0, room_below);
  if ((1 - share) * growth > room_above) growth = room_above / (1 - share);

  line.top_offset -= (1 - share) * growth;
  line.bottom_offset += share * growth;
  line.band_top = line.top_at(start_x);
  line.band_bottom = line.bottom_at(start_x);
}

struct MergeCount {
  int merges = 0;
  int splits = 0;  // When the merged lines were refitted.
};

MergeCount merge_and_stretch(POLY_REGN& region, std::span<BK_LINE* const> records, int gap, double expansion,
                             double share) {
  MergeCount count;
  LineStack lines(records, gap);
  for (int place = 0; place < lines.size(); ++place) {
    BK_LINE& line = lines[place];
    // A merge that the refit splits again would only be made once more.
    for (int splits = 0; splits == 0;) {
      const Surroundings around = lines.surroundings_of(place);
      if (!lines.overlaps_most_below(line, around) ||
          !lines_should_merge(line, lines[around.below], line.left, line.right, gap, expansion)) {
        stretch(line, around, expansion, share, bk_regn(region)->start_x);
        break;
      }
      line.merge(lines[around.below], expansion);
      delete_emptied_line(lines[around.below], line, region);
      splits = refit_merged_line(line, region);
      ++count.merges;
      count.splits += splits;
      lines.note_merge(place, around.below, splits);
    }
    lines.note_bottom(place);
  }
  return count;
}

}  // namespace

bool page_is_english_only() { return GlobalInfo::langs.size() == 1 && GlobalInfo::langs[0] == LANGUAGES::english; }

// What hangs lower or stands higher than its neighbours may have begun a line of its own, as the brackets and commas of
// amounts do: "(1,134)" would come out as "( , 1 134)".
bool lines_should_merge(const BK_LINE& a, const BK_LINE& b, int x0, int x1, int gap, double expansion) {
  save_height_word_counts(a, b);
  if (!merged_height_fits(a, b, expansion)) return false;
  if (std::max(a.height_words.size(), b.height_words.size()) > max_height_words) return false;

  const auto columns_shared = [&](const BK_LINE& line) { return std::min(line.right, x1) - std::max(line.left, x0); };
  const BK_LINE& near = columns_shared(b) > columns_shared(a) ? b : a;
  const BK_LINE& other = &near == &a ? b : a;
  const double overlap = band_of(a).overlap(band_of(b));
  const auto is_covered = [&](const BK_LINE& line) {
    return overlap > makeline_strong_overlap * band_of(line).height();
  };

  const bool within_reach = std::max(near.right, x1) > other.left - gap && std::min(near.left, x0) < other.right + gap;
  if (within_reach && is_covered(a) && is_covered(b)) {
    const RowRange rows = united_band(a, b);
    return !column_edge_separates(a.left, a.right, b.left, b.right, rows.top, rows.bottom);
  }
  if (a.right <= b.left || a.left >= b.right) return false;
  if (is_covered(a) || is_covered(b)) return true;
  return makeline_merge_sparse_lines && overlap > 0 && (is_sparse_line_above(a, b) || is_sparse_line_above(b, a));
}

bool merge_overlapping_textlines(POLY_REGN& region, int gap, ParseFlags flags, double expansion) {
  std::vector<BK_LINE*> lines = line_records(region.textlines);
  return merge_overlapping_textlines(region, lines, gap, flags, expansion);
}

bool merge_overlapping_textlines(POLY_REGN& region, std::vector<BK_LINE*>& lines, int gap, ParseFlags flags,
                                 double expansion) {
  for (bool merged = false;;) {
    const MergeCount count = merge_and_stretch(region, lines, gap, expansion, share_below(flags));
    if (count.merges > 0) {
      merged = true;
      lines = line_records(region.textlines);
    }
    if (count.merges <= count.splits) return merged;
  }
}

void delete_emptied_line(BK_LINE& emptied, BK_LINE& heir, POLY_REGN& region) {
  heir.aside_flat.splice_front(emptied.aside_flat);
  heir.aside_odd.splice_front(emptied.aside_odd);
  BK_REGN& info = *bk_regn(region);
  if (info.first_line == &emptied) info.first_line = &heir;
  if (info.last_line == &emptied) info.last_line = &heir;
  region.textlines.erase(emptied.line);
}

}  // namespace zelk
