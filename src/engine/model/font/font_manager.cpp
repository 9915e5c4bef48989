// The table of the page's fonts, and the queries that fall back on a similar font.

#include "engine/model/font/font_manager.h"

#include <cmath>
#include <limits>

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// Gaps that must be seen to know a font's spacing.
INT_THRESHOLD min_spacing_samples{"fontmgr_min_spacing_samples", 10};
// Applies to either sign: at the default, balances from -8 to 8 are reported as 0, while 9 and -9
// pass through unchanged.
INT_THRESHOLD min_serif_balance{"fontmgr_min_serif_balance", 8};  // letters; with fewer the face is unknown

constexpr int font_class_capacity = 512;

// Both measures must be known, as one well-sampled measure says nothing about the other.
bool knows_spacing(const FONT_STAT& font, int min_samples) {
  return font.space.count >= min_samples && font.kern.count >= min_samples;
}

// Spacing is borrowed just between fonts that agree in slant and in pitch, since both affect the
// gaps.
bool same_style(const FONT_STAT& a, const FONT_STAT& b) {
  return a.is_italic() == b.is_italic() && a.is_fixed_pitch() == b.is_fixed_pitch();
}

bool same_pitch_kind(const FONT_STAT& font, const CLUMP& clump) {
  return font.is_fixed_pitch() == clump.flag(CLUMP_FLAGS::fixed_pitch);
}

}  // namespace

FONT_MGR font_mgr;

void FONT_MGR::setup_font_list(FONT_STAT_LIST& list, const CLASSIND& classes) {
  // The classes are copied with the same indices, so an index valid in `classes` finds the same
  // character here.
  classes_.setup(std::max(font_class_capacity, classes.capacity()));
  for (int i = 0; i < classes.ch_count(); ++i) classes_.set_index(i, *classes.index_to_ch(i));
  slots_.clear();
  // Slot 0 stays empty, so that font number 0 can mean "no font". Loops over fonts therefore start
  // at 1.
  slots_.emplace_back();
  while (!list.empty()) slots_.push_back(list.pop_front());
}

// Before `setup_font_list` has made slot 0, the font is dropped and 0 returned. Afterwards the
// index is the slot the font is about to fill, so the count must be read before the insertion.
int FONT_MGR::add_new_font(std::unique_ptr<FONT_STAT> font) {
  if (slots_.empty()) return 0;
  font->index = slot_count();
  return slots_.emplace_back(std::move(font))->index;
}

void FONT_MGR::compute_widths() {
  for (const auto& font : slots_) {
    // Slot 0 holds null and has to be skipped.
    if (font) font->compute_widths();
  }
}

void FONT_MGR::shutdown() {
  classes_.clear();
  slots_.clear();
}

void FONT_MGR::setup_word_fonts(const POLY_BASE_ILIST& regions) const {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    HISTOGRAM fonts(0, slot_count());
    for (const auto& [word, reading] : region.para()) {
      // Path entries of deleted words are null and take no part in the vote.
      if (!word || !reading) continue;
      // The word takes the font of its first break, even if later breaks have another. The region
      // then takes the font that most of its chosen words share, or 0 when there are none.
      word->font = word->first_break->font;
      fonts.add(word->font);
    }
    region.main_font = fonts.empty() ? 0 : fonts.mode();
  }
}

// A font about which nothing is known gives the neutral answer to every question.
const FONT_STAT& FONT_MGR::stats(int font) const {
  // Shared by every query for font 0 or another number without statistics, so the getters below
  // need no null checks.
  static const FONT_STAT unknown;
  const FONT_STAT* found = nfont_from_index(font);
  return found ? *found : unknown;
}

bool FONT_MGR::is_font_italic(int font) const { return stats(font).is_italic(); }
bool FONT_MGR::is_font_fixed_pitch(int font) const { return stats(font).is_fixed_pitch(); }
int FONT_MGR::font_boldness(int font) const { return stats(font).bold_vote; }
float FONT_MGR::get_x_height(int font) const { return stats(font).x_height.mean; }
FontMeasure FONT_MGR::get_digit_pitch(int font) const { return stats(font).digit_pitch; }

int FONT_MGR::font_serifness(int font) const {
  const int balance = stats(font).serif_balance;
  return std::abs(balance) > min_serif_balance ? balance : 0;
}

FONT_MGR::Heights FONT_MGR::get_heights(int font) const {
  const FONT_STAT& own = stats(font);
  return {own.x_height.mean, own.cap().mean, own.descender.mean};
}

// Returns 0 when no font is eligible, which `stats` turns into the neutral font. On equal distance
// the lower number stays, because a later font must be strictly nearer.
template <class Predicate>
int FONT_MGR::nearest_in_size(const CLUMP& clump, Predicate eligible) const {
  int nearest = 0;
  float least = std::numeric_limits<float>::infinity();
  for (int font = 1; font < slot_count(); ++font) {
    // The clump's own x-height is the yardstick, so this works for words whose font is unknown.
    const float distance = std::abs(get_x_height(font) - static_cast<float>(clump.sublines.x_height()));
    if (distance >= least || !eligible(stats(font))) continue;
    nearest = font;
    least = distance;
  }
  return nearest;
}

int FONT_MGR::get_font_by_size(const CLUMP& clump) const {
  return nearest_in_size(clump, [](const FONT_STAT&) { return true; });
}

int FONT_MGR::similar_font(int font) const {
  const FONT_STAT& own = stats(font);
  // The font itself is the answer when no other qualifies, so callers get a usable number in any
  // case.
  int best = font;
  float least = std::numeric_limits<float>::infinity();
  for (int other = 1; other < slot_count(); ++other) {
    const FONT_STAT& rival = stats(other);
    if (!knows_spacing(rival, min_spacing_samples) || !same_style(own, rival)) continue;
    const float distance = std::abs(rival.x_height.mean - own.x_height.mean);
    // Among fonts of equal x-height, the one with more observed spaces is preferred as the more
    // reliable.
    if (distance < least || (distance == least && rival.space.count > stats(best).space.count)) {
      best = other;
      least = distance;
    }
  }
  return best;
}

// Takes the font's own figures if there are enough samples, else those of a similar font scaled by
// x-height. With x-heights of 30 and 20, a borrowed space of 8 becomes 12 and a spread of 2
// becomes 3. The count is passed on unscaled, so it tells how many gaps were seen in the other
// font.
FontMeasure FONT_MGR::spacing(int font, FontMeasure FontSummary::*measure, int min_samples) const {
  const FONT_STAT& own = stats(font);
  if (!nfont_from_index(font) || knows_spacing(own, min_samples)) return own.*measure;
  const FONT_STAT& similar = stats(similar_font(font));
  // Without a measured x-height in the similar font there is no ratio, and its values are used as
  // they are.
  const float scale = similar.x_height.mean > 0 ? own.x_height.mean / similar.x_height.mean : 1;
  const FontMeasure borrowed = similar.*measure;
  return {borrowed.mean * scale, borrowed.count, borrowed.spread * scale};
}

FontMeasure FONT_MGR::get_space_size(int font) const { return spacing(font, &FontSummary::space, min_spacing_samples); }
// The "adj" variants are content with one space and one kern of the font's own before they borrow.
// `get_space_size` holds out for the full minimum.
FontMeasure FONT_MGR::get_space_size_adj(int font) const { return spacing(font, &FontSummary::space, 1); }
FontMeasure FONT_MGR::get_kern_size_adj(int font) const { return spacing(font, &FontSummary::kern, 1); }

FontMeasure FONT_MGR::ch_width(const CLASS_CH& choice, int font) const {
  return stats(font).ch_width(classes_.find(choice.get_str()));
}

FontMeasure FONT_MGR::ch_width(const CLASS_CH& choice, const WORDGRP* word) const {
  if (!word) return {};
  // Font 0 means the word has not been given one. The font nearest in x-height with the same kind
  // of pitch then stands in, judged by the word's first clump.
  if (word->font != 0) return ch_width(choice, word->font);
  const CLUMP& clump = *word->first_clump();
  return ch_width(choice, nearest_in_size(clump, [&](const FONT_STAT& font) { return same_pitch_kind(font, clump); }));
}

FontMeasure FONT_MGR::ch_width(int class_index, const WORDGRP* word) const {
  if (!word) return {};
  if (word->font != 0) return stats(word->font).ch_width(class_index);
  const CLUMP& clump = *word->first_clump();
  // Stricter than the overload above: the substitute must also have seen this character, so a
  // slightly less similar font with a known width beats a nearer one without it. If none has, the
  // result is neutral.
  const int nearest = nearest_in_size(clump, [&](const FONT_STAT& font) {
    return same_pitch_kind(font, clump) && font.ch_width(class_index).count > 0;
  });
  return stats(nearest).ch_width(class_index);
}

void FONT_MGR::callback_ch_pairs(const WidthPairVisitor& visit) const {
  for (int font = 1; font < slot_count(); ++font) {
    for (int a = 0; a < classes_.ch_count(); ++a) {
      const FontMeasure first = stats(font).ch_width(a);
      // Starting at a + 1 visits each pair once and never pairs a character with itself. The test
      // of `first` sits in the loop condition, so a character without a width skips the whole
      // inner loop.
      for (int b = a + 1; first.count > 0 && b < classes_.ch_count(); ++b) {
        const FontMeasure second = stats(font).ch_width(b);
        if (second.count == 0) continue;
        visit(font, classes_.index_to_ch(a)->get_ch(), first.mean, classes_.index_to_ch(b)->get_ch(), second.mean);
      }
    }
  }
}

}  // namespace zelk
