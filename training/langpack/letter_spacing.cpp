#include "training/langpack/letter_spacing.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/recognition/langpack/language_pack.h"

namespace zelk::training {
namespace {

constexpr float italic_slant = 0.22f;
constexpr int min_samples = 30;
// A pair that stands closer than its halves say by this many x-heights is kerned, and gets an entry of its own.
constexpr double kerned_pair_excess = -0.07;

struct Reach {
  float left = std::numeric_limits<float>::max();
  float right = std::numeric_limits<float>::lowest();
};

// The engine measures italic gaps across the slant.
Reach reach_of(int glyph, const RenderedPage& page, float slant) {
  const Rect& box = page.glyphs[glyph].box;
  Reach reach;
  for (int y = box.top; y < box.bottom; ++y) {
    for (int x = box.left; x < box.right; ++x) {
      if (page.owners.at(x, y) != glyph) continue;
      reach.left = std::min(reach.left, x + slant * y);
      reach.right = std::max(reach.right, x + 1 + slant * y);
    }
  }
  return reach;
}

void subtract_usual_gap(std::vector<SpacingSample>& glyphs, bool italic) {
  STAT_1D gaps;
  for (const SpacingSample& glyph : glyphs)
    if (glyph.italic == italic && glyph.previous_class >= 0) gaps.add(glyph.extra_gap);
  for (SpacingSample& glyph : glyphs)
    if (glyph.italic == italic) glyph.extra_gap -= static_cast<float>(gaps.mean());
}

// The engine predicts a gap from the size of a space, which grows with the type but also with justification. So half
// of the gap follows that size, and half is taken for what it is in body text.
CHAR_SIZER sizer_for(double x_heights, int reference = 0) {
  constexpr double usual_space = 0.72;  // in x-heights
  constexpr double usual_x_height = 20;
  return {reference, static_cast<float>(x_heights / 2 / usual_space),
          static_cast<float>(x_heights / 2 * usual_x_height)};
}

// Splits the gaps of the pairs into a half after each left and a half before each right character.
struct HalfGaps {
  std::vector<double> after;
  std::vector<double> before;

  HalfGaps(const LetterSpacing::PairGaps& gaps, int classes) : after(classes), before(classes) {
    constexpr int sweeps = 20;
    for (int sweep = 0; sweep < sweeps; ++sweep) {
      refit(after, gaps, &std::pair<int, int>::first);
      refit(before, gaps, &std::pair<int, int>::second);
    }
  }

  double excess(std::pair<int, int> pair, const STAT_1D& gap) const {
    return gap.mean() - after[pair.first] - before[pair.second];
  }

  void refit(std::vector<double>& halves, const LetterSpacing::PairGaps& gaps, int std::pair<int, int>::*side) {
    std::vector<STAT_1D> corrections(halves.size());
    for (const auto& [pair, gap] : gaps) corrections[pair.*side].add(excess(pair, gap), gap.count());
    for (std::size_t i = 0; i < halves.size(); ++i) {
      corrections[i].add(-halves[i], min_samples);  // draws rare characters towards no gap of their own
      halves[i] += corrections[i].mean();
    }
  }
};

// No space belongs inside quotation marks, however much room an old book leaves there. A straight opening mark may be
// taken for a closing one, though, so before that only a thin space is closed.
void close_up_quotations(std::vector<CHAR_SIZE_ARRAY>& table, const CLASSIND& classes) {
  constexpr CHAR_SIZER whole_space{.a = 1};
  constexpr CHAR_SIZER thin_space{.a = 0.35f};
  for (const char16_t* mark : {u"“", u"‘"}) {
    CHAR_SIZE_ARRAY& opening = table.at(classes.find(mark));
    opening.trailing = whole_space;
    opening.pairs.clear();
  }
  table.at(classes.find(u"”")).leading = thin_space;
}

// The sources seldom have a bracket inside a word, and then a wide gap. Outside a bracket, a narrow gap is a space.
void open_up_brackets(std::vector<CHAR_SIZE_ARRAY>& table, const CLASSIND& classes) {
  for (const char16_t* bracket : {u"(", u"["}) table.at(classes.find(bracket)).leading = {};
  for (const char16_t* bracket : {u")", u"]"}) table.at(classes.find(bracket)).trailing = {};
}

// A false space makes two numbers of one, and a "1" leaves much of its cell empty.
void close_up_after_one(std::vector<CHAR_SIZE_ARRAY>& table, const CLASSIND& classes) {
  constexpr float share_of_space = 0.3f;
  CHAR_SIZE_ARRAY& one = table.at(classes.find(u"1"));
  one.pairs.clear();
  for (char16_t digit = u'0'; digit <= u'9'; ++digit) {
    const int next = classes.find({&digit, 1});
    const CHAR_SIZER& leading = table.at(next).leading;
    one.pairs.push_back({next, one.trailing.a + leading.a + share_of_space, one.trailing.b + leading.b});
  }
}

std::vector<CHAR_SIZE_ARRAY> gap_table(const LetterSpacing::PairGaps& gaps, int classes) {
  const HalfGaps halves(gaps, classes);
  std::vector<CHAR_SIZE_ARRAY> table(classes);
  for (int i = 0; i < classes; ++i) {
    table[i].leading = sizer_for(halves.before[i]);
    table[i].trailing = sizer_for(halves.after[i]);
  }
  for (const auto& [pair, gap] : gaps)
    if (gap.count() >= min_samples && halves.excess(pair, gap) < kerned_pair_excess)
      table[pair.first].pairs.push_back(sizer_for(gap.mean(), pair.second));
  return table;
}

}  // namespace

std::vector<SpacingSample> measure_glyphs(const RenderedPage& page, const CLASSIND& classes) {
  std::vector<SpacingSample> samples;
  for (const TrueWord& word : page.words) {
    // The engine judges a line of fixed pitch by its cells.
    if (word.in_small_capitals || word.is_fixed_pitch) continue;
    const float x_height = page.lines[word.line].x_height;
    int previous_class = -1;
    float previous_right = 0;
    for (int index = word.first_glyph; index < word.first_glyph + word.glyph_count; ++index) {
      const TrueGlyph& glyph = page.glyphs[index];
      const int class_index = glyph.ink > 0 ? classes.find(glyph.text) : -1;
      const Reach reach = reach_of(index, page, word.is_italic ? italic_slant : 0);
      if (class_index >= 0) {
        samples.push_back({class_index, glyph.box.width() / x_height, word.is_italic, previous_class,
                           (reach.left - previous_right) / x_height});
      }
      previous_class = class_index;
      previous_right = reach.right;
    }
  }
  for (const bool italic : {false, true}) subtract_usual_gap(samples, italic);
  return samples;
}

void LetterSpacing::add(std::span<const SpacingSample> glyphs) {
  for (const SpacingSample& glyph : glyphs) {
    all_widths_.add(glyph.width);
    widths_[glyph.class_index].add(glyph.width);
    if (glyph.previous_class >= 0)
      (glyph.italic ? italic_gaps_ : upright_gaps_)[{glyph.previous_class, glyph.class_index}].add(glyph.extra_gap);
  }
}

void LetterSpacing::fill(LANGPACK& model) const {
  const int classes = model.tables().class_count;
  SizeTables sizes;
  sizes[upright_gaps] = gap_table(upright_gaps_, classes);
  sizes[italic_gaps] = gap_table(italic_gaps_, classes);
  for (const SizeTable table : {upright_gaps, italic_gaps}) {
    close_up_quotations(sizes[table], model);
    open_up_brackets(sizes[table], model);
    close_up_after_one(sizes[table], model);
  }
  model.set_char_sizer(classes, std::move(sizes));

  std::vector<STAT_1D> widths(classes + 1);
  widths.front() = all_widths_;
  for (const auto& [class_index, width] : widths_)
    if (width.count() >= min_samples) widths[class_index + 1] = width;
  model.set_width_stats(widths);
}

}  // namespace zelk::training
