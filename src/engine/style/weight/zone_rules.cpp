// The rules of the gap method for whole zones and lines: where the words found bold are hardly darker than the others,
// all have one weight, and the evidence says which.

#include <algorithm>

#include "engine/style/letters/word_table.h"
#include "engine/style/weight/gap_evidence.h"

namespace zelk::style {
namespace {

// Sums over the words of one weight or one slant.
struct WordSums {
  int words = 0;
  int letters = 0;
  double ink_sum = 0;
  int resistance = 0;
  int italic_candidates = 0;
  int upright_letters = 0;

  void add(const GalleyWord& word, double ink_factor = 1) {
    ++words;
    letters += word.length();
    ink_sum += word.ink * word.length() * ink_factor;
    resistance += word.is_bold() ? word.bold_resistance : word.regular_resistance;
    italic_candidates += word.italic_candidates;
    upright_letters += word.upright_letters;
  }
  double ink() const { return letters == 0 ? 0 : ink_sum / letters; }
};

struct WeightSums {
  WordSums bold;
  WordSums regular;

  // Italics fill their boxes less.
  explicit WeightSums(Words words) {
    for (const GalleyWord& word : words) {
      (word.is_bold() ? bold : regular).add(word, word.is_bold() && word.is_italic() ? 1.1 : 1);
    }
  }
  bool differ_less_than(double ink) const { return regular.ink() + ink > bold.ink(); }
};

void make_bold_by_evidence(Words zone) {
  int evidence = 0;
  int letters = 0;
  for (const GalleyWord& word : zone) {
    evidence += word.bold_evidence;
    letters += word.length();
  }
  if (evidence == 0 || letters >= 6.2 * evidence) return;
  for (GalleyWord& word : zone) {
    if (word.regular_resistance < 3) word.flags.set(WordFlag::bold);
  }
}

void take_back_light_words(Words zone, double regular_ink) {
  for (GalleyWord& word : zone) {
    if (word.is_italic()) {
      if (regular_ink + 7 > 1.15 * word.ink) vote_regular(word);
    } else if (regular_ink + 10 > word.ink) {
      word.flags.clear(WordFlag::bold);
    } else {
      vote_regular(word);
    }
  }
}

void zone_density_vote(std::span<const Words> zones, int page_ink) {
  bool has_lighter_body = false;  // a long regular zone, lighter than the page, has gone before
  for (const Words zone : zones) {
    const WeightSums sums(zone);
    const auto& [bold, regular] = sums;
    if ((regular.words == 0 || sums.differ_less_than(5)) && bold.ink() > 20 && bold.ink() < 40) {
      std::ranges::for_each(zone, vote_regular);
    } else if (bold.words >= 7 && regular.words >= 8) {
      const bool has_bold_evidence = regular.resistance < std::min(bold.resistance / 8, 4) &&
                                     bold.resistance > (regular.letters + bold.letters) / 16;
      if (sums.differ_less_than(1.7)) {
        const bool is_regular = regular.letters > bold.letters || regular.resistance > bold.letters / 8;
        std::ranges::for_each(zone, is_regular ? vote_regular : vote_bold);
      } else if (has_lighter_body && has_bold_evidence && sums.differ_less_than(3)) {
        std::ranges::for_each(zone, vote_bold);
      } else if (sums.differ_less_than(5) && regular.words <= bold.words / 3 && regular.letters < bold.letters) {
        take_back_light_words(zone, regular.ink());
      }
    } else if (bold.words == 0 && regular.words > 70) {
      has_lighter_body |= regular.resistance > regular.letters / 16 && page_ink > regular.ink() + 3;
    }
  }
}

// Heavy print hides a slant from the recogniser or feigns one; the upright stems decide.
void zone_italic_vote(Words zone, const PageAnalysis& analysis) {
  WordSums italic, upright;
  for (GalleyWord& word : zone) {
    word_count_italic_marks(word);
    const bool is_italic = !word.flags.has(WordFlag::plain_side) &&
                           (word.is_italic() || analysis.group(word.group).slant_class >= least_italic_class);
    (is_italic ? italic : upright).add(word);
    word_set_italic_state(word, is_italic ? ItalicMark::italic : ItalicMark::upright);
  }
  const auto mark_all = [&](ItalicMark mark) {
    for (GalleyWord& word : zone) word_set_italic_state(word, mark);
  };

  const int bold = count_bold(zone);
  if (bold > 8 * (std::ssize(zone) - bold) && upright.ink() > 50 && italic.ink() + 2 > upright.ink()) {
    if (italic.words > 5 * upright.words && upright.words >= 6 && upright.upright_letters <= 1 &&
        italic.upright_letters <= 2) {
      mark_all(ItalicMark::italic);
    }
    if (italic.words < 5 * upright.words && upright.words > 20 && upright.upright_letters > 100 &&
        italic.upright_letters > 30 && 4 * upright.upright_letters > 3 * upright.italic_candidates) {
      mark_all(ItalicMark::upright);
    }
  }
  if (italic.upright_letters + upright.upright_letters == 0 && italic.words > std::min(upright.words / 3, 10) &&
      std::min(italic.italic_candidates, upright.italic_candidates) > italic.words) {
    mark_all(ItalicMark::italic);
  }
}

void line_bold_correction(Words line) {
  constexpr double least_contrast = 1.15;
  const WeightSums sums(line);
  const auto& [bold, regular] = sums;
  if (line.size() < 3 || bold.words == 0 || regular.words == 0) return;
  const auto are_strays = [](const WordSums& few, const WordSums& many) {
    return (few.words <= 2 && few.words < many.words) || 3 * few.letters < many.letters;
  };
  const auto look_alike = [&](const WordSums& few) {
    return regular.ink() * least_contrast > bold.ink() || (few.words == 1 && sums.differ_less_than(least_contrast));
  };

  if (are_strays(bold, regular)) {
    if (!look_alike(bold)) return;
    for (GalleyWord& word : line) {
      if (!word.is_bold()) continue;
      // Twice, so that a single letter with bold evidence does not save the word.
      vote_regular(word);
      vote_regular(word);
    }
  } else if (are_strays(regular, bold) && look_alike(regular)) {
    for (GalleyWord& word : line) {
      if (!word.is_bold()) vote_bold(word);
    }
  }
}

}  // namespace

void apply_zone_and_line_rules(BoldPassState& state, const PageEvidence& evidence) {
  PageAnalysis& analysis = state.analysis;
  const std::vector<Words> zones =
      runs_of(analysis.words, [](const GalleyWord& a, const GalleyWord& b) { return a.zone == b.zone; });
  if (evidence.may_be_all_bold && analysis.letter_count() <= 6 * state.bold_evidence) {
    std::ranges::for_each(zones, make_bold_by_evidence);
  }
  zone_density_vote(zones, evidence.ink.value_or(0));
  for (const Words zone : zones) zone_italic_vote(zone, analysis);
  if (state.regular_evidence <= analysis.letter_count() / 20) {
    std::ranges::for_each(lines_of(analysis.words), line_bold_correction);
  }
}

}  // namespace zelk::style
