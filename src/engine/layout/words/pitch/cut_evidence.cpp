/*
 * Turns the chains found for one pitch into counts for or against it. start_line must come before
 * a line's first segment, and the segments must follow from left to right, since each is compared
 * with the last cut and last cell of the one before. A segment without a chain, or with a cut
 * through a character, is rejected. The counts run on over the lines, and the ratio, the mean cost
 * and the agreement are derived from them.
 */
#include "engine/layout/words/pitch/cut_evidence.h"

#include <algorithm>

#include "engine/layout/words/pitch/tunables.h"
#include "engine/model/choice/choice.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// In pitches; shorter steps from word to word do not count.
DOUBLE_THRESHOLD fpchop_min_word_step{"fpchop_min_word_step", 0.1875};

// What two touching characters may well be read as.
constexpr std::u16string_view may_span_cells = u"+^#&@%=_-/~mMwWvVLxXzZ";
constexpr std::u16string_view odd_width_alphanumerics = u"fijlmnrtw1IJLMW";
constexpr std::u16string_view narrow_characters = u"i.,:;'`!/\\\"";

bool is_digit_like(char16_t reading) { return ChrUIsDigit(reading) || is_one_of(reading, u"IOl"); }
bool is_wide(char16_t reading) { return ChrUIsAlNum(reading) && !is_one_of(reading, odd_width_alphanumerics); }
bool is_clean(PitchCut cut) { return cut.kind == FPCHOP_BLANK || cut.kind == FPCHOP_TOUCH; }

// At a chop point only a confident reading counts, and only one that two touching characters would
// hardly give. At other unclean cuts a doubtful reading will do, unless it is a join, a reject or
// a dash.
bool cuts_a_character(PitchCut cut, const LineGlyphs& glyphs) {
  const LineGlyphs::Glyph* glyph = is_clean(cut) ? nullptr : glyphs.crossed_at(cut.x);
  if (!glyph) return false;
  if (cut.kind == FPCHOP_AT_CHOP_POINT) return glyph->confident && !is_one_of(glyph->reading, may_span_cells);
  return glyph->reading != join_char && glyph->reading != reject_char && !is_one_of(glyph->reading, u"-_");
}

}  // namespace

LineGlyphs::LineGlyphs(const CLUMP_LIST& clumps) {
  for (const CLUMP& clump : clumps) {
    const CLASS_CH* choice = clump.first_choice();
    glyphs_.push_back({clump.box.left, clump.box.right, choice ? choice->get_ch() : reject_char,
                       choice && choice->distance <= fpdetect_confident_distance});
  }
  std::ranges::stable_sort(glyphs_, {}, &Glyph::centre);
}

const LineGlyphs::Glyph* LineGlyphs::crossed_at(int x) const {
  const auto crossed =
      std::ranges::find_if(glyphs_, [&](const Glyph& glyph) { return glyph.left < x && x < glyph.right; });
  return crossed == glyphs_.end() ? nullptr : &*crossed;
}

// Relies on the order by centres. The right end is open, so a glyph centred on a cut belongs to
// the cell after it alone. The span points into this object.
std::span<const LineGlyphs::Glyph> LineGlyphs::centred_between(int left, int right) const {
  const auto first = std::ranges::lower_bound(glyphs_, left, {}, &Glyph::centre);
  auto end = first;
  while (end != glyphs_.end() && end->centre() < right) ++end;
  return {first, end};
}

// Cells that hold a single clump.
struct LoneCells {
  int narrow = 0;
  int wide = 0;

  LoneCells operator+(LoneCells other) const { return {narrow + other.narrow, wide + other.wide}; }
  // 3 narrow and 2 wide cells make 2 pairs; one kind alone makes none.
  int pairs() const { return std::min(narrow, wide); }
};

// What the cells of one segment hold.
struct StepStatistics::Cells {
  int count = 0;
  int alphabetic = 0;
  int digit_like = 0;
  bool crowded_figure = false;  // A figure shares its cell with punctuation.
  LoneCells first;
  LoneCells between;
  LoneCells last;

  bool digit_dominated() const { return digit_like > alphabetic; }

  void add(std::span<const LineGlyphs::Glyph> cell, LoneCells& place) {
    const auto holds = [&](auto kind) { return std::ranges::any_of(cell, kind, &LineGlyphs::Glyph::reading); };
    const bool figure = holds(is_digit_like);
    alphabetic += holds(ChrUIsAlpha);
    digit_like += figure;
    crowded_figure = crowded_figure || (figure && holds(ChrUIsPunct));
    if (cell.size() != 1) return;
    place.narrow += is_one_of(cell.front().reading, narrow_characters);
    place.wide += is_wide(cell.front().reading);
  }
};

// The far-off previous cut makes a line's first step longer than two pitches, so it counts as
// normal but neither as on pitch nor as agreeing. For the same reason previous_cells_ may keep its
// old value.
void StepStatistics::start_line() {
  previous_cut_ = -max_coordinate;
  carried_increment_ = 0;
  digit_dominated_ = false;
}

void StepStatistics::evaluate_cut_path(const CutChain& chain, const LineGlyphs& glyphs, int pitch, bool fragmented) {
  const std::vector<PitchCut>& cuts = chain.cuts;
  if (cuts.empty()) {
    // previous_cut_ stays, so the next step is measured across this segment.
    ++rejected_segments_;
    return;
  }
  cost_sum_ += chain.cost;
  ++chains_;

  Cells cells;
  cells.count = static_cast<int>(cuts.size()) - 1;
  for (int i = 0; i < cells.count && !fragmented; ++i) {
    if (!is_clean(cuts[i]) || !is_clean(cuts[i + 1])) continue;
    // The last cell is tested first, so a lone cell counts as last, and count_agreement never adds
    // it to the sum.
    LoneCells& place = i == cells.count - 1 ? cells.last : i == 0 ? cells.first : cells.between;
    cells.add(glyphs.centred_between(cuts[i].x, cuts[i + 1].x), place);
  }

  const int step = cuts.front().x - previous_cut_;
  if ((cells.crowded_figure && cells.digit_dominated()) ||
      std::ranges::any_of(cuts, [&](PitchCut cut) { return cuts_a_character(cut, glyphs); })) {
    ++rejected_segments_;
  } else {
    count_word_step(step, pitch);
  }
  // A rejected segment is passed on too, so that the next one is compared with its direct
  // neighbour.
  count_agreement(cells, step, pitch);
  previous_cut_ = cuts.back().x;
}

// At a pitch of 20, a step of 3.75 or less is ignored.
void StepStatistics::count_word_step(int step, int pitch) {
  const auto pitches = [&](double count) { return dblmuldbl(count, pitch); };
  const double tolerance = fpdetect_tolerance;
  if (step > pitches(1 - tolerance)) {
    ++normal_word_steps_;
    on_pitch_steps_ +=
        step < pitches(1 + tolerance) || (step > pitches(2 - tolerance) && step < pitches(2 + tolerance));
  } else if (step > pitches(fpchop_min_word_step)) {
    ++short_word_steps_;
  }
}

// The outer cells of a segment prove nothing, as white is all that bounds them, unless the pitch runs on across it.
void StepStatistics::count_agreement(Cells& cells, int step, int pitch) {
  if (step < pitch - fpchop_cut_slack) {
    ++short_steps_;
  } else if (step <= pitch + fpchop_cut_slack && cells.count > 1 && previous_cells_ > 1 && !cells.digit_dominated() &&
             !digit_dominated_) {
    ++agreeing_steps_;
    agreement_sum_ += carried_increment_;
    cells.between = cells.between + cells.first;
  }
  agreement_sum_ += cells.between.pairs();
  // With 2 narrow and 1 wide cells between and a wide one last, 1 is carried; it enters the sum
  // only if the next segment agrees.
  carried_increment_ = (cells.between + cells.last).pairs() - cells.between.pairs();
  digit_dominated_ = cells.digit_dominated();
  previous_cells_ = cells.count;
}

double StepStatistics::short_step_ratio() const {
  // Two short steps, one rejected segment and 15 normal steps give 5 / 20 = 0.25. With nothing to
  // judge, the result is the worst, 1.
  const int against = 2 * short_word_steps_ + rejected_segments_;
  const int all = against + normal_word_steps_;
  return all > 0 ? static_cast<double>(against) / all : 1.0;
}

double StepStatistics::fit_agreement(int segment_searches) const {
  // 8 agreeing and 2 short steps in 21 searches give 5 / 20 = 0.25. A negative balance takes
  // nothing off the sum.
  const double balance = segment_searches > 1 ? (agreeing_steps_ - short_steps_ - 1.0) / (segment_searches - 1) : 0;
  return agreement_sum_ + std::max(balance, 0.0);
}

}  // namespace zelk
