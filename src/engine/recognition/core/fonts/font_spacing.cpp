// Measures how far apart the letters and words of each font stand, and notes the lines on which that differs.

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/model/font/font_manager.h"
#include "engine/model/font/font_tunables.h"
#include "engine/recognition/core/fonts/clustering_steps.h"
#include "engine/recognition/core/fonts/gap_samples.h"
#include "engine/recognition/core/fonts/student_tests.h"
#include "engine/recognition/core/fonts/word_letters.h"
#include "engine/recognition/core/spacing/gap_statistics.h"
#include "engine/recognition/langpack/tunables.h"

namespace zelk {
namespace {

constexpr int min_line_samples = 3;
constexpr double min_kern_deviation = 0.5;
constexpr double min_space_deviation = 1;
constexpr int threshold_space_mode = 2;
constexpr int pooled_deviation_mode = 2;

// Calls visit(font, run, region) for the words that have a font, and finish(font, line) for all fonts after each line.
template <class Visit, class Finish>
void walk_lines(const POLY_BASE_ILIST& regions, Visit visit, Finish finish) {
  TEXT_LINE* line = nullptr;
  const auto finish_line = [&] {
    if (line) for_each_font([&](FONT_STAT& font) { finish(font, *line); });
  };
  for_each_run(regions, [&](const WORDBRK& run, const POLY_REGN& region) {
    FONT_STAT* font = font_mgr.nfont_from_index(run.font);
    if (!font) return;
    if (run.line != line) finish_line();
    line = run.line;
    visit(*font, run, region);
  });
  finish_line();
}

void prepare(FONT_STAT& font) {
  font.setup_kern_counts();
  const float e_width = font_mgr.ch_width(CLASS_CH(CLASSIFIER_NAME::SYSTEM, 0, u'e'), font.index).mean;
  const double width = e_width != 0 ? e_width : font.x_height.mean * fcon_default_spacesize;
  font.letter_unit = static_cast<float>(width * fcon_default_spacesize);
  font.pooled_space_count = 0;
  font.pooled_space_squares = 0;
}

// A space between two fonts counts for both.
void collect_space_before(FONT_STAT& font, const WORDBRK& run, const POLY_REGN& region, SpacingPass pass) {
  const WORDBRK* previous = run.previous();
  FONT_STAT* previous_font = previous ? font_mgr.nfont_from_index(previous->font) : nullptr;
  if (!previous_font) return;
  if (previous_font != &font && previous->line == run.line)
    collect_interword_space(*previous_font, *previous, run, region, pass);
  collect_interword_space(font, *previous, run, region, pass);
}

void pool_line_spaces(FONT_STAT& font, const TEXT_LINE&) {
  if (font.same_font_space_histogram.empty()) return;
  const FontMeasure own = font.compute_space_stats(font.same_font_space_histogram);
  if (own.count >= min_line_samples) {
    font.pooled_space_count += own.count - 1;
    font.pooled_space_squares += (own.count - 1) * double{own.spread} * own.spread;
  }
  font.same_font_space_histogram.clear();
}

// Blocking finds no spaces on a line that has hardly anything else, such as "x ≤ 5, y ≥ 7, 3 ± 2" or "Q J 5", and then
// they are measured as kerns, of 0.88 to 1.12 of the usual space. On the letter-spaced lines of books and papers, the
// kerns have up to 0.8. Headings may be spaced out further than words are, and "OF THE" would come out as "O F T H E".
// Of "4 5 12 23 31", only some are spaces, and so the gaps are less even than those of spaced letters.
bool are_overlooked_spaces(const FontMeasure& kerns, const FONT_STAT& font) {
  constexpr int fewest_spaces = 200;  // of the font, each counted ten times
  constexpr float min_share = 0.85f;  // of the usual space, as are the next
  constexpr float max_share = 1.2f;
  constexpr float min_uneven_share = 0.6f;
  constexpr float min_unevenness = 0.2f;
  if (font.space.count < fewest_spaces || kerns.mean > max_share * font.space.mean) return false;
  const bool is_uneven = kerns.spread >= min_unevenness * font.space.mean;
  return kerns.mean >= (is_uneven ? min_uneven_share : min_share) * font.space.mean;
}

// On a letter-spaced line the spaces grow with the kerns.
void flush_line_kerns(FONT_STAT& font, TEXT_LINE& line) {
  if (font.kern_histogram.empty()) return;
  const FontMeasure own = font.compute_kern_stats();
  if (own.count >= min_line_samples && !are_overlooked_spaces(own, font) &&
      compare_samples(own, font.kern, min_kern_deviation) == Likeness::different) {
    line.space_vars.emplace_back(font.index, font.space.mean + (own.mean - font.kern.mean), font.space.spread,
                                 font.space.count, own.mean, font.kern.spread, own.count);
  }
  font.kern_histogram.clear();
}

bool is_narrower(const FontMeasure& own, const FontMeasure& usual) {
  return own.mean < usual.mean && compare_samples(own, usual, min_space_deviation) == Likeness::different;
}

// A short line may have hardly a space, and then its looser letters pass for words: "example. com". The gaps of codes
// such as "6ed5da73eb6670decf7b" reach 0.59.
bool are_too_narrow(const FontMeasure& spaces, const FONT_STAT& font) {
  constexpr float min_share = 0.6f;  // of the usual space
  return font.knows_spaces() && spaces.mean < min_share * font.space.mean;
}

// Only if the spaces stay clear of the kerns. `spread` is the one that a new record gets.
void note_narrow_spaces(const FONT_STAT& font, TEXT_LINE& line, const FontMeasure& spaces, float spread) {
  if (are_too_narrow(spaces, font)) return;
  const FontMeasure& kern = font.kern;
  const float narrowest = spaces.mean - spaces.spread;
  if (SPACE_VAR* known = find_space_var(line.space_vars, font.index)) {
    if (kern.mean <= known->kern || narrowest <= known->kern + known->kern_spread) return;
    known->space = spaces.mean;
    known->space_count = spaces.count;
  } else if (kern.mean + kern.spread < narrowest && kern.mean <= font.letter_unit) {
    line.space_vars.emplace_back(font.index, spaces.mean, spread, spaces.count, kern.mean, kern.spread, kern.count);
  }
}

// Within one line, where enough lines show it.
float space_deviation(const FONT_STAT& font) {
  const bool pooled = fontmgr_sd_fix == pooled_deviation_mode &&
                      font.pooled_space_count > font.space.count / (2 * same_font_space_weight) + 1;
  return pooled ? static_cast<float>(std::sqrt(font.pooled_space_squares / font.pooled_space_count))
                : font.space.spread;
}

// The spaces of a justified line are all narrow. Amid some of the usual width, the others are the room beside a 1 or a
// bracket.
bool has_usual_spaces(const FONT_STAT& font) {
  constexpr float min_share = 0.9f;  // of the usual space
  constexpr int fewest = 4;          // one in so many
  const int usual = font.space_histogram.range_count(min_share * font.space.mean, font.space_high + 1);
  return font.knows_spaces() && fewest * usual >= font.space_histogram.total_count();
}

void compare_space_histogram(const FONT_STAT& font, TEXT_LINE& line) {
  const auto unweighted = [](const FontMeasure& spaces) {
    return FontMeasure{spaces.mean, spaces.count / same_font_space_weight, spaces.spread};
  };
  const FontMeasure own = font.compute_space_stats(font.space_histogram);
  if (!is_narrower(unweighted(own), unweighted(font.space)) || has_usual_spaces(font)) return;
  const float deviation = space_deviation(font);
  note_narrow_spaces(font, line, {own.mean, own.count, deviation}, deviation);
}

void compare_gap_threshold(const FONT_STAT& font, TEXT_LINE& line) {
  const std::optional<GAP_STAT> split = find_threshold(font.gaps);
  if (!split || split->get_test_value() <= t995(split->get_total_count() - 2)) return;
  const FontMeasure own{split->get_mean_space(), split->get_total_count(), split->get_space_sd()};
  if (own.count < min_line_samples || !is_narrower(own, font.space)) return;
  if (own.mean <= font.kern.mean + 2 * font.kern.spread) return;
  const SPACE_VAR* known = find_space_var(line.space_vars, font.index);
  if (!known || own.mean > known->kern + 2 * known->kern_spread) note_narrow_spaces(font, line, own, font.space.spread);
}

void flush_line_spaces(FONT_STAT& font, TEXT_LINE& line) {
  if (fontmgr_space_mode >= threshold_space_mode) {
    compare_gap_threshold(font, line);
  } else if (!font.space_histogram.empty()) {
    compare_space_histogram(font, line);
    font.space_histogram.clear();
  }
  font.gaps.clear();
}

void measure_fonts(const POLY_BASE_ILIST& regions) {
  for_each_run(regions, [](const WORDBRK& run, const POLY_REGN&) {
    if (FONT_STAT* font = font_mgr.nfont_from_index(run.font)) collect_word_kerns(*font, run, SpacingPass::fonts);
  });
  for_each_font([](FONT_STAT& font) { font.compute_kern(); });

  const auto add_spaces = [](FONT_STAT& font, const WORDBRK& run, const POLY_REGN& region) {
    font.justified_balance += region.justification == JUSTIFICATION::justified ? 1 : -1;
    collect_space_before(font, run, region, SpacingPass::fonts);
  };
  walk_lines(regions, add_spaces, pool_line_spaces);
  for_each_font([](FONT_STAT& font) {
    font.compute_space();
    font.kern_histogram.clear();
    font.space_histogram.clear();
  });
}

void measure_lines(const POLY_BASE_ILIST& regions) {
  const auto add_kerns = [](FONT_STAT& font, const WORDBRK& run, const POLY_REGN& region) {
    collect_word_kerns(font, run, SpacingPass::lines);
    collect_digit_separators(font, run, region);
  };
  walk_lines(regions, add_kerns, flush_line_kerns);
  for_each_font([](FONT_STAT& font) { font.compute_digsp(); });

  const auto add_spaces = [](FONT_STAT& font, const WORDBRK& run, const POLY_REGN& region) {
    collect_word_kerns(font, run, SpacingPass::lines, true);
    collect_space_before(font, run, region, SpacingPass::lines);
  };
  walk_lines(regions, add_spaces, flush_line_spaces);
}

}  // namespace

void compute_font_spacing(const POLY_BASE_ILIST& regions) {
  for_each_font(prepare);
  measure_fonts(regions);
  measure_lines(regions);
  if (const FONT_STAT* traced = font_mgr.nfont_from_index(langpack_space_dbfont)) traced->log_stats();
}

}  // namespace zelk
