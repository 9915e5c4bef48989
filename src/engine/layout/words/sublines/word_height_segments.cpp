// Word heights by choice among the sizes that the page is known to have. Runs of glyphs vote for the sizes, and
// neighbouring runs share one for as long as some size suits them all.

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "engine/layout/words/sublines/height_evidence.h"
#include "engine/layout/words/sublines/height_tunables.h"
#include "engine/layout/words/sublines/word_height_methods.h"
#include "engine/model/choice/choice.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Cuts a line into stretches of glyphs and gives each stretch one size out of those known for the
// line, region and page, plus one made from sure tops that fit none of them. Runs of close glyphs
// in one word vote on the sizes, and a stretch grows until no size suits all its runs. The elected
// size is copied to each word of the stretch and moved towards the word's tops. One Sizes object
// serves the whole line, and electing a size may complete it for the stretches that follow.
INT_THRESHOLD switch_penalty{"xheight_switch_penalty", 5};  // votes that a change of size must gain
DOUBLE_THRESHOLD run_gap{"xheight_run_gap", 2.0};           // in x-heights

// A glyph whose break was not found carries that of the glyph before it, or null at the start of
// the line. A glyph with shows_height unset still belongs to its run and word, but casts no vote
// and moves no height.
struct Glyph {
  BASEBOX* box;
  WORDBRK* word_break;
  double top;
  bool shows_height;
};

using Glyphs = std::span<const Glyph>;
using Votes = std::vector<int>;  // one for each size

struct HeightSamples {
  void add(double height) {
    sum += height;
    squares += height * height;
    ++count;
  }
  // Needs at least one sample, since the count is the divisor.
  double mean() const { return sum / count; }

  double sum = 0;
  double squares = 0;
  int count = 0;
};

bool fits_xheight(double top, const BK_WORD& size) {
  return approximately_equal(top, size.xheight, 1 + xheight_tolerance);
}

bool fits_capheight(double top, const BK_WORD& size) {
  return approximately_equal(top, size.capheight, 1 + xheight_cap_tolerance);
}

bool shows_height(const BASEBOX& glyph, const BK_REGN& region) {
  return exact_top(glyph) > region.small_limit && !is_repeated_mark(glyph) &&
         glyph.upper_class != UpperClass::below_x_line && glyph.upper_class != UpperClass::between &&
         !(glyph.clump && is_one_of(glyph.clump->first_char(), u"(){}[]"));
}

std::vector<Glyph> collect_glyphs(const LineToMeasure& target) {
  std::vector<Glyph> glyphs;
  WORDBRK* word_break = nullptr;
  for (BASEBOX& box : target.line.baseboxes) {
    if (WORDBRK* found = target.breaks.find(box)) word_break = found;
    glyphs.push_back({&box, word_break, exact_top(box), shows_height(box, target.region)});
  }
  return glyphs;
}

// The size of the surely read glyphs that fit none of the known ones.
std::unique_ptr<BK_WORD> height_word_from_unmatched_tops(Glyphs glyphs, const BK_WORD_LIST& sizes,
                                                         const BK_WORD& expected) {
  // Goes by the sure class alone and asks each size in turn, so a top that any known size explains
  // adds nothing to the new one.
  const auto unmatched = [&](UpperClass upper, auto fits) {
    HeightSamples tops;
    for (const Glyph& glyph : glyphs) {
      const auto fits_glyph = [&](const BK_WORD& size) { return fits(glyph.top, size); };
      if (glyph.box->upper_class_sure == upper && std::ranges::none_of(sizes, fits_glyph)) tops.add(glyph.top);
    }
    return tops;
  };
  const HeightSamples small_letters = unmatched(UpperClass::x_line, fits_xheight);
  const HeightSamples tall_letters = unmatched(UpperClass::ascender, fits_capheight);
  if (small_letters.count == 0 && tall_letters.count == 0) return nullptr;

  std::unique_ptr<BK_WORD> size = expected.copy();
  // The kind with more samples makes the size, and a tie goes to the small letters. With small
  // tops of 20, 21 and 22 and two tall ones, the x-height is 21 with a count of 3, and the cap
  // height is 0 with a count of 0. That zero count later marks the height as lacking.
  const bool by_xheight = small_letters.count >= tall_letters.count;
  size->xheight = by_xheight ? small_letters.mean() : 0;
  size->xheight_count = by_xheight ? small_letters.count : 0;
  size->capheight = by_xheight ? 0 : tall_letters.mean();
  size->capheight_count = by_xheight ? 0 : tall_letters.count;
  return size;
}

int vote_of(const Glyph& glyph, const BK_WORD& size) {
  if (!glyph.shows_height) return 0;
  const UpperClass upper = glyph.box->upper_class;
  // Without a class, a top may match either height. It speaks against a size when it rises above
  // the tolerated cap height, and a misfit below that is neutral.
  if (upper == UpperClass::none) {
    if (fits_capheight(glyph.top, size) || fits_xheight(glyph.top, size)) return 1;
    return glyph.top > (1 + xheight_cap_tolerance) * size.capheight ? -1 : 0;
  }
  // A sure reading that agrees weighs more in both directions, so it can also do more to rule a
  // size out.
  const int weight = glyph.box->upper_class_sure == upper ? xheight_class_weight.value() : 1;
  const bool fits = upper == UpperClass::x_line ? fits_xheight(glyph.top, size) : fits_capheight(glyph.top, size);
  return fits ? weight : -weight;
}

// The sizes that a line may hold, one of which is expected.
class Sizes {
 public:
  Sizes(const LineToMeasure& target, Glyphs glyphs) {
    const BK_WORD* seed = target.expected_heights(static_cast<int>(glyphs.size()));
    add(seed);
    add(target.scope.line_words.front());
    for (const BK_WORD& word : target.scope.region_words) add(&word);
    add(target.scope.page_words.front());
    // With no size known for the line, region or page, sizes_ stays empty, and the line is left
    // without word records.
    if (list_.empty()) return;

    // Taken as a copy, because the next step changes the list; the matching entry is looked up
    // again afterwards.
    const BK_WORD expected = *nearest_to(seed ? *seed : *list_.front());
    // The new record dies at the end of this statement, so what lasts is what add_height_evidence
    // leaves in the list. The pointers are gathered after this last addition.
    add(height_word_from_unmatched_tops(glyphs, list_, expected).get());
    sizes_ = list_.pointers();
    expected_ = std::ranges::find(sizes_, nearest_to(expected)) - sizes_.begin();
  }

  bool empty() const { return sizes_.empty(); }
  const BK_WORD& expected() const { return *sizes_[expected_]; }

  Votes votes_of(Glyphs run) const {
    Votes votes(sizes_.size());
    for (std::size_t i = 0; i < votes.size(); ++i) {
      for (const Glyph& glyph : run) votes[i] += vote_of(glyph, *sizes_[i]);
    }
    return votes;
  }

  // The winner gets the height that it lacks.
  const BK_WORD& elect(const Votes& votes) {
    const auto most = std::ranges::max_element(votes);
    // The expected size stays unless another leads by more than the penalty. At the default of 5
    // and a best of 12 votes, 7 votes keep it and 6 lose it.
    BK_WORD& size = *sizes_[votes[expected_] >= *most - switch_penalty ? expected_ : most - votes.begin()];
    // Writes into the shared entry, so later stretches vote against the completed size. The count
    // stays 0, which still marks the height as derived.
    if (size.xheight_count == 0) {
      size.xheight = size.capheight / typical_cap_height;
    } else if (size.capheight_count == 0) {
      size.capheight = typical_cap_height * size.xheight;
    }
    return size;
  }

 private:
  void add(const BK_WORD* size) {
    if (size) size->add_height_evidence(list_);
  }

  BK_WORD* nearest_to(const BK_WORD& size) {
    // Searches by the height that was measured, since the other may be 0 or merely derived.
    BK_WORD* match = size.xheight_count != 0 ? find_word_by_xheight(list_, size.xheight)
                                             : find_word_by_capheight(list_, size.capheight);
    return match ? match : list_.front();
  }

  BK_WORD_LIST list_;
  std::vector<BK_WORD*> sizes_;
  std::ptrdiff_t expected_ = 0;
};

// The leading glyphs that lie in one word, without a gap of `max_gap` or more.
Glyphs leading_run(Glyphs glyphs, double max_gap = 2 * max_coordinate) {
  const auto last = std::ranges::adjacent_find(glyphs, [&](const Glyph& a, const Glyph& b) {
    // With an expected x-height of 15 and the default run_gap of 2.0, a gap of 30 ends the run and
    // 29 does not. The default max_gap leaves the split to the word breaks.
    return a.word_break != b.word_break || b.box->box.left - a.box->box.right >= max_gap;
  });
  // The search returns the glyph before the split, which still belongs to the run, hence the one
  // added. A run of a nonempty line is never empty, and the loops over the glyphs rely on that to
  // end.
  return last == glyphs.end() ? glyphs : Glyphs(glyphs.begin(), last + 1);
}

struct Stretch {
  Glyphs glyphs;
  Votes votes;
};

// The leading runs, for as long as some size is nearly the best for each of them.
Stretch leading_stretch(Glyphs glyphs, const Sizes& sizes) {
  Stretch stretch{{}, sizes.votes_of({})};
  std::vector<bool> suits_all(stretch.votes.size(), true);
  while (stretch.glyphs.size() < glyphs.size()) {
    const Glyphs run = leading_run(glyphs.subspan(stretch.glyphs.size()), run_gap * sizes.expected().xheight);
    const Votes votes = sizes.votes_of(run);
    const int best = std::ranges::max(votes);
    // At a penalty of 5 and a best of 9 votes, a size needs at least 5 to stay. A size dropped by
    // one run cannot return within the stretch.
    for (std::size_t i = 0; i < votes.size(); ++i) suits_all[i] = suits_all[i] && votes[i] > best - switch_penalty;
    // Tested before the votes are added, so the run that breaks the stretch leaves no trace in it
    // and opens the next one.
    if (!stretch.glyphs.empty() && std::ranges::count(suits_all, true) == 0) break;

    for (std::size_t i = 0; i < votes.size(); ++i) stretch.votes[i] += votes[i];
    stretch.glyphs = glyphs.first(stretch.glyphs.size() + run.size());
  }
  return stretch;
}

// Moves the size's heights towards the word's own tops.
void adjust_to_tops(BK_WORD& word, Glyphs glyphs) {
  HeightSamples x;
  HeightSamples cap;
  // The elected heights count as one sample each. They hold back a word with few tops, and no mean
  // is taken over nothing: an x-height of 20 with tops of 21 and 22 becomes 21.
  x.add(word.xheight);
  cap.add(word.capheight);
  bool has_tall_glyph = false;
  for (const Glyph& glyph : glyphs) {
    if (!glyph.shows_height) continue;
    const double nearer_to_x = std::abs(glyph.top - word.capheight) - std::abs(glyph.top - word.xheight);
    if (nearer_to_x > 0 && fits_xheight(glyph.top, word)) x.add(glyph.top);
    if (nearer_to_x < 0 && fits_capheight(glyph.top, word)) {
      cap.add(glyph.top);
    } else if (glyph.top > word.capheight) {
      has_tall_glyph = true;
    }
  }
  word.xheight = x.mean();
  word.capheight = cap.mean();

  // Averaging can bring the two heights too close together. The one with less evidence is then
  // derived anew from the other; a count of 1 means that no top supported the cap height. On a
  // tie, a glyph above the capitals shows that the cap height was too low.
  if (word.capheight < xheight_min_cap_ratio * word.xheight) {
    if (cap.count == 1 || cap.count < x.count || (cap.count == x.count && has_tall_glyph)) {
      word.capheight = typical_cap_height * word.xheight;
      const double squares = cap.count * word.capheight * word.capheight;
      // A sum of squares below the count times the squared mean would mean a negative spread, so
      // it is raised along with the new height.
      if (squares >= cap.squares) cap.squares = squares + 1;
    } else {
      word.xheight = word.capheight / typical_cap_height;
    }
  }
  // Scales the squares from this word's samples to the count in the record. Samples of 20 and 22
  // give 884; for a count of 10 that becomes 4421, just over the 4410 that ten heights of 21 have.
  word.xheight_sumsq = x.squares * word.xheight_count / x.count + 1;
  word.capheight_sumsq = cap.squares * word.capheight_count / cap.count + 1;
}

void add_words(Glyphs glyphs, const BK_WORD& size, const LineToMeasure& target) {
  while (!glyphs.empty()) {
    // Splits at word breaks and not at gaps. A word cut by the end of a stretch still gets two
    // records with the same break, which apply_word_sublines allows for.
    const Glyphs in_word = leading_run(glyphs);
    BK_WORD& word = *target.line.words.push_back(size.copy());
    word.first_box = in_word.front().box;
    word.end_box = in_word.back().box;
    word.word_break = in_word.front().word_break;
    adjust_to_tops(word, in_word);
    if (!has_all_heights(word)) resolve_word_heights(word, target.scope);
    glyphs = glyphs.subspan(in_word.size());
  }
}

}  // namespace

void word_xheights_by_segments(const LineToMeasure& target) {
  const std::vector<Glyph> glyphs = collect_glyphs(target);
  Sizes sizes(target, glyphs);
  if (sizes.empty()) return;
  for (Glyphs rest = glyphs; !rest.empty();) {
    const Stretch stretch = leading_stretch(rest, sizes);
    add_words(stretch.glyphs, sizes.elect(stretch.votes), target);
    rest = rest.subspan(stretch.glyphs.size());
  }
}

}  // namespace zelk
