// The rules of the gap method for whole zones and lines: where the words found bold are hardly darker than the others,
// all have one weight, and the evidence says which.

#include <algorithm>
#include <optional>

#include "engine/style/letters/word_table.h"
#include "engine/style/weight/gap_evidence.h"

namespace zelk::style {
namespace {

// Sums over the words of one weight or one slant.
struct WordSums {
  int words = 0;
  int letters = 0;
  double ink_sum = 0;
  int resistance = 0;  // votes for the other weight that the words can withstand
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
  // In percent of their boxes.
  double ink() const { return letters == 0 ? 0 : ink_sum / letters; }
  bool has_much_resistance() const { return resistance > letters / 16; }
};

struct WeightSums {
  WordSums bold;
  WordSums regular;

  // Italics fill their boxes less.
  explicit WeightSums(Words words) {
    constexpr double italic_ink_factor = 1.1;
    for (const GalleyWord& word : words) {
      (word.is_bold() ? bold : regular).add(word, word.is_bold() && word.is_italic() ? italic_ink_factor : 1);
    }
  }
  bool differ_less_than(double ink) const { return regular.ink() + ink > bold.ink(); }
};

void make_bold_by_evidence(Words zone) {
  constexpr double max_letters_per_evidence = 6.2;
  constexpr int enough_resistance = 3;
  int evidence = 0;
  int letters = 0;
  for (const GalleyWord& word : zone) {
    evidence += word.bold_evidence;
    letters += word.length();
  }
  if (evidence == 0 || letters >= max_letters_per_evidence * evidence) return;
  for (GalleyWord& word : zone) {
    if (word.regular_resistance < enough_resistance) word.flags.set(WordFlag::bold);
  }
}

// In a bold zone: its few words that are no darker than the regular ones. A vote leaves a word with bold evidence bold.
void take_back_light_words(Words zone, double regular_ink) {
  // In percent of ink.
  constexpr double min_contrast = 10;
  constexpr double min_italic_contrast = 7;
  constexpr double italic_ink_factor = 1.15;
  for (GalleyWord& word : zone) {
    if (word.is_italic()) {
      if (regular_ink + min_italic_contrast > italic_ink_factor * word.ink) vote_regular(word);
    } else if (regular_ink + min_contrast > word.ink) {
      word.flags.clear(WordFlag::bold);
    } else {
      vote_regular(word);
    }
  }
}

// Decides the weight of whole zones by how much their bold words are darker than the others, in percent of ink.
class DensityVote {
 public:
  explicit DensityVote(int page_ink) : page_ink_(page_ink) {}

  void decide(Words zone) {
    const WeightSums sums(zone);
    const auto& [bold, regular] = sums;
    if (is_light_throughout(sums)) {
      std::ranges::for_each(zone, vote_regular);
    } else if (bold.words >= 7 && regular.words >= 8) {
      decide_mixed(zone, sums);
    } else if (bold.words == 0 && regular.words > long_zone_words) {
      has_lighter_body_ |= regular.has_much_resistance() && page_ink_ > regular.ink() + clear_contrast;
    }
  }

 private:
  static constexpr int long_zone_words = 70;
  static constexpr double no_contrast = 1.7;  // both are one weight
  static constexpr double clear_contrast = 3;
  static constexpr double usual_contrast = 5;  // between regular and bold type

  // Bold type has more ink. Less than the minimum is no measure: the ink of words of single stems counts as 0.
  static bool is_light_throughout(const WeightSums& sums) {
    constexpr double min_ink = 20;
    constexpr double max_ink = 40;
    const double ink = sums.bold.ink();
    return (sums.regular.words == 0 || sums.differ_less_than(usual_contrast)) && ink > min_ink && ink < max_ink;
  }

  void decide_mixed(Words zone, const WeightSums& sums) const {
    const auto& [bold, regular] = sums;
    const bool mostly_bold = regular.words <= bold.words / 3 && regular.letters < bold.letters;
    if (sums.differ_less_than(no_contrast)) {
      const bool is_regular = regular.letters > bold.letters || regular.resistance > bold.letters / 8;
      std::ranges::for_each(zone, is_regular ? vote_regular : vote_bold);
    } else if (has_lighter_body_ && only_bold_resists(sums) && sums.differ_less_than(clear_contrast)) {
      std::ranges::for_each(zone, vote_bold);
    } else if (mostly_bold && sums.differ_less_than(usual_contrast)) {
      take_back_light_words(zone, regular.ink());
    }
  }

  static bool only_bold_resists(const WeightSums& sums) {
    const auto& [bold, regular] = sums;
    return regular.resistance < std::min(bold.resistance / 8, 4) &&
           bold.resistance > (regular.letters + bold.letters) / 16;
  }

  const int page_ink_;
  bool has_lighter_body_ = false;  // a long regular zone, lighter than the page, has gone before
};

void zone_density_vote(std::span<const Words> zones, int page_ink) {
  DensityVote vote(page_ink);
  for (const Words zone : zones) vote.decide(zone);
}

// Of a zone of heavy print. Only a large majority of words, or many upright stems, settle it.
std::optional<ItalicMark> slant_of_heavy_zone(const WordSums& italic, const WordSums& upright) {
  constexpr int large_majority = 5;
  const bool no_stems_are_upright = upright.upright_letters <= 1 && italic.upright_letters <= 2;
  if (italic.words > large_majority * upright.words && upright.words >= 6 && no_stems_are_upright) {
    return ItalicMark::italic;
  }
  const bool many_stems_are_upright = upright.upright_letters > 100 && italic.upright_letters > 30 &&
                                      4 * upright.upright_letters > 3 * upright.italic_candidates;
  if (italic.words < large_majority * upright.words && upright.words > 20 && many_stems_are_upright) {
    return ItalicMark::upright;
  }
  return std::nullopt;
}

// Heavy print hides a slant from the recogniser or feigns one; the upright stems decide.
void zone_italic_vote(Words zone, const PageAnalysis& analysis) {
  // In percent of ink.
  constexpr double heavy_ink = 50;
  constexpr double same_weight = 2;
  WordSums italic, upright;
  for (GalleyWord& word : zone) {
    word_count_italic_marks(word);
    const bool is_italic = !word.flags.has(WordFlag::plain_side) &&
                           (word.is_italic() || analysis.group(word.group).slant_class >= min_italic_class);
    (is_italic ? italic : upright).add(word);
    word_set_italic_state(word, is_italic ? ItalicMark::italic : ItalicMark::upright);
  }
  const auto mark_all = [&](ItalicMark mark) {
    for (GalleyWord& word : zone) word_set_italic_state(word, mark);
  };

  const int bold = count_bold(zone);
  const bool is_heavy = bold > 8 * (std::ssize(zone) - bold) && upright.ink() > heavy_ink;
  if (is_heavy && italic.ink() + same_weight > upright.ink()) {
    if (const auto slant = slant_of_heavy_zone(italic, upright)) mark_all(*slant);
  }
  const bool has_upright_stems = italic.upright_letters + upright.upright_letters > 0;
  if (!has_upright_stems && italic.words > std::min(upright.words / 3, 10) &&
      std::min(italic.italic_candidates, upright.italic_candidates) > italic.words) {
    mark_all(ItalicMark::italic);
  }
}

void line_bold_correction(Words line) {
  // A ratio of ink shares. For a single word it also serves as their difference, in percentage points.
  constexpr double min_contrast = 1.15;
  const WeightSums sums(line);
  const auto& [bold, regular] = sums;
  if (line.size() < 3 || bold.words == 0 || regular.words == 0) return;
  const auto are_strays = [](const WordSums& few, const WordSums& many) {
    return (few.words <= 2 && few.words < many.words) || 3 * few.letters < many.letters;
  };
  const auto look_alike = [&](const WordSums& few) {
    return regular.ink() * min_contrast > bold.ink() || (few.words == 1 && sums.differ_less_than(min_contrast));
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
