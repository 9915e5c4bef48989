// The vote that lets a run of bold words grow over its neighbours, as far as they have the same stroke.

#include <algorithm>

#include "engine/style/weight/word_votes.h"

namespace zelk::style {
namespace {

enum class ScanEnd { window, other_group, many_bold, thinner_word };

struct Scan {
  ScanEnd end = ScanEnd::window;
  int reach = 1;  // one more than the words that it passed
};

Scan scan_for_thinner(Words words, int index, int step, int window) {
  constexpr int max_bold = 3;
  const GalleyWord& word = words[index];
  int bold = 0;
  int reach = 1;
  for (int i = index + step; reach <= window && i >= 0 && i < std::ssize(words); i += step, ++reach) {
    if (words[i].group != word.group) return {ScanEnd::other_group, reach};
    if (words[i].is_bold() && ++bold > max_bold) return {ScanEnd::many_bold, reach};
    if (words[i].stem != 0 && words[i].stem <= word.stem - 2) return {ScanEnd::thinner_word, reach};
  }
  return {ScanEnd::window, reach};
}

// Also true when there are too few regular words of its group around it to tell. An "s" has no stem to measure.
bool has_thinner_neighbour(Words words, int index) {
  constexpr int words_before = 10;
  constexpr int words_after = 9;
  if (words[index].length() < 3 && words[index].s_count > 0) return false;
  const Scan before = scan_for_thinner(words, index, -1, words_before);
  const Scan after = scan_for_thinner(words, index, 1, words_after);
  if (before.end == ScanEnd::thinner_word || after.end == ScanEnd::thinner_word) return true;

  const bool bounded_before = before.end == ScanEnd::other_group || before.reach == index;
  const bool bounded_after = after.end == ScanEnd::other_group || index + after.reach == std::ssize(words);
  // Among so few words, a thinner one may be missing by chance.
  const auto is_cut_short = [](const Scan& scan, bool bounded) {
    return (bounded && scan.reach < 3) || (scan.end == ScanEnd::many_bold && scan.reach < 5);
  };
  return (bounded_before && bounded_after) || is_cut_short(before, bounded_before) ||
         is_cut_short(after, bounded_after);
}

class BoldRun {
 public:
  BoldRun(WordContext& context, int first)
      : context_(context),
        words_(context.words),
        lead_(words_[first]),
        family_(context.family_of(lead_)),
        height_(context.family_height(lead_)),
        regular_stem_(context.families[family_].regular_stem()) {
    KnownMean ink, stem;
    for (end_ = first; end_ < context.count() && words_[end_].is_bold(); ++end_) {
      ink.add(words_[end_].ink);
      stem.add(words_[end_].stem);
    }
    ink_ = ink.value();
    stem_ = stem.value();
  }

  // Answers the next word to look at.
  int grow() {
    constexpr int max_words_before = 13;
    constexpr int max_words_after = 15;
    const int first = context_.index_of(lead_);
    if (ink_ == 0 || stem_ == 0) return first + 1;
    extend(first - 1, -1, max_words_before);
    return end_ + extend(end_, 1, max_words_after);
  }

 private:
  bool is_of_family(int i) const { return i >= 0 && i < context_.count() && context_.family_of(words_[i]) == family_; }

  // Whether the word is the last of its line, going in the direction of `step`.
  bool is_at_margin(const GalleyWord& word, int step) const { return step < 0 ? word.starts_line() : word.ends_line(); }

  bool is_in_like_style(const GalleyWord& word) const {
    const auto is_all_capitals = [](const GalleyWord& any) { return any.capitals == any.alphanumerics; };
    return height_ > context_.state.large_type() || (word.is_italic() && lead_.is_italic()) ||
           (is_all_capitals(word) && is_all_capitals(lead_));
  }

  bool continues_run(int i, int step) const {
    // In percent of ink; large letters leave more white in their boxes.
    constexpr int too_light_in_text = 9;
    constexpr int too_light_in_display_type = 16;
    constexpr int hardly_lighter = 6;
    const GalleyWord& word = words_[i];
    if (word.length() == 1) return true;
    const int lighter_by = ink_ - word.ink;
    const int too_light = height_ > context_.state.display_type() ? too_light_in_display_type : too_light_in_text;
    if (word.stem < stem_ - 1 || (word.stem <= stem_ && lighter_by >= too_light)) return false;
    if (word.stem >= stem_ || word.stem > regular_stem_ + 1) return true;

    // Its stems are a pixel thinner than the run's, and hardly thicker than regular ones.
    const int beyond = i + step;
    if (word.stem > regular_stem_ && is_of_family(beyond) && words_[beyond].stem > regular_stem_ + 1) return true;
    if (lighter_by < hardly_lighter && is_in_like_style(word)) return true;
    const bool ends_zone = beyond >= 0 && beyond < context_.count() && words_[beyond].zone != word.zone;
    return !is_at_margin(lead_, step) && (is_at_margin(word, step) || ends_zone);
  }

  // Answers the number of words that continue the run. Very many show that the run was no bolder than its text.
  int extend(int from, int step, int max_words) {
    int passed = 0;
    int i = from;
    for (; is_of_family(i) && !words_[i].is_bold() && continues_run(i, step); i += step) ++passed;
    const bool was_stopped = i >= 0 && i < context_.count();
    if (passed > 0 && was_stopped && words_[i - step].length() == 1) --passed;

    if (passed > max_words) {
      context_.state.split_words += passed;
      return passed;
    }
    for (int k = 0; k < passed; ++k) {
      GalleyWord& word = words_[from + k * step];
      if (!context_.is_in_table(lead_) || (word.cell == lead_.cell && word.length() >= 3)) vote_bold(word);
    }
    return passed;
  }

  WordContext& context_;
  const Words words_;
  const GalleyWord& lead_;
  const int family_;
  const int height_;
  const int regular_stem_;
  int end_ = 0;
  int ink_ = 0;
  int stem_ = 0;
};

// A regular word that is left over in a bold line was measured badly. In large type, which is measured best, two bold
// words are enough to say so. In smaller type it takes more.
void complete_bold_line(Words line, const WordContext& context) {
  GalleyWord* last = nullptr;
  int height = 0;
  for (GalleyWord& word : line) {
    if (!word.is_bold()) last = &word;
    height += context.state.analysis.group(word.group).tall_height;
  }
  if (!last || context.is_in_table(*last) || last->alphanumerics <= last->length() / 2) return;

  const int bold = count_bold(line);
  const bool is_only_one = bold + 1 == std::ssize(line);
  const bool is_large = height / std::ssize(line) > context.state.large_type();
  if (is_only_one && (is_large ? bold >= 2 : bold >= 3 && last->capitals == last->alphanumerics)) vote_bold(*last);

  const auto is_half_bold = [](const GalleyWord& word) {
    return word.is_bold() || word.bold_marked >= word.alphanumerics / 2;
  };
  const bool is_short = last->length() <= 3 && last->letters.back().code != '-';
  if ((bold >= 4 && std::ranges::all_of(line, is_half_bold)) || (bold >= 6 && is_only_one && is_short)) {
    std::ranges::for_each(line, vote_bold);
  }
}

}  // namespace

void bold_run_vote(WordContext& context) {
  context.state.split_words = 0;
  for (int index = 0; index < context.count();) {
    GalleyWord& word = context.words[index];
    const bool in_table = word.is_bold() && context.is_in_table(word);
    if (!word.is_bold() || word.alphanumerics == 1 || (in_table && word.alphanumerics != word.length())) {
      ++index;
    } else if (!in_table && context.family_height(word) <= context.state.large_type() &&
               !has_thinner_neighbour(context.words, index)) {
      vote_regular(word);
      ++index;
    } else {
      index = BoldRun(context, index).grow();
    }
  }
  for (const Words line : lines_of(context.words)) complete_bold_line(line, context);
}

}  // namespace zelk::style
