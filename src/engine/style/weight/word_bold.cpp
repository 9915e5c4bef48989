// Starts from the majority of each word's letters, lets the neighbours vote, and ends with the rules for whole runs and
// for the whole page.

#include "engine/style/weight/word_bold.h"

#include <algorithm>

#include "engine/style/weight/word_votes.h"

namespace zelk::style {
namespace {

using RunStems = std::array<int, 50>;

void vote_all(Words words, bool bold) {
  for (GalleyWord& word : words) vote_weight(word, bold);
}

template <class Filter>
RunStems stems_of(Words words, Filter counts) {
  RunStems stems{};
  for (const GalleyWord& word : words) {
    if (word.stem < std::ssize(stems) && counts(word)) ++stems[word.stem];
  }
  return stems;
}

// The bold words before the runs were evened out.
struct GroupRuns {
  int count = 0;
  int bold = 0;
  int bold_in_last = 0;
};

// A heading whose stems are all alike has one weight.
GroupRuns even_out_headings(const BoldPassState& state) {
  GroupRuns runs;
  const auto same_group = [](const GalleyWord& a, const GalleyWord& b) { return a.group == b.group; };
  for (const Words run : runs_of(state.analysis.words, same_group)) {
    const int bold = count_bold(run);
    const int regular = static_cast<int>(run.size()) - bold;
    ++runs.count;
    runs.bold += bold;
    runs.bold_in_last = bold;
    if (state.analysis.group(run.front().group).tall_height <= state.heading_type() || std::max(bold, regular) < 2)
      continue;
    if (!find_histogram_valley(stems_of(run, [](const GalleyWord&) { return true; }))) vote_all(run, bold > regular);
  }
  return runs;
}

// Answers whether the page has one weight throughout. A density group is one character in one font, so that a page with
// fewer than 60 has little more than one font.
bool decide_whole_page(const BoldPassState& state, const GroupRuns& runs) {
  const Words words = state.analysis.words;
  const int count = static_cast<int>(words.size());
  const DensityCounts& density = state.density;
  const bool is_uniform = density.groups < 60 && density.unsplit > density.groups * 95 / 100;
  const bool is_bold = runs.bold > 7 * count / 10 || (is_uniform && count <= state.split_words + runs.bold_in_last);
  const bool is_regular =
      is_uniform && density.all_bold > density.unsplit / 5 && density.all_regular > 3 * density.unsplit / 10;
  if (is_bold || is_regular) vote_all(words, is_bold);
  return is_bold || is_regular;
}

struct ItalicRuns {
  bool decided = false;
  int bold_in_last = 0;
};

// The ink of italics tells their weight poorly, so their runs go with the majority and with recognition.
void decide_italic_run(Words run, ItalicRuns& outcome) {
  int words = 0;
  int bold = 0;
  int regular_single_letters = 0;
  int read_as_bold = 0;
  for (const GalleyWord& word : run) {
    if (word.alphanumerics == 0) continue;
    ++words;
    bold += word.is_bold();
    regular_single_letters += !word.is_bold() && word.length() == 1;
    read_as_bold += word.recognised_bold >= std::max(1, word.length() / 2);
  }
  const bool stray_bold = bold >= 2 && bold <= words / 2 && read_as_bold == 0 && run.size() >= 6;
  const bool stray_letter = run.size() >= 2 && run.size() <= 4 && regular_single_letters == 1 && bold == words - 1;
  const bool known_bold = words > 16 && read_as_bold >= words - 1;
  if (stray_bold || stray_letter || known_bold) {
    vote_all(run, !stray_bold);
    outcome.decided = true;
  }
  outcome.bold_in_last = bold;
}

ItalicRuns decide_italic_runs(PageAnalysis& analysis) {
  const auto is_italic = [&](const GalleyWord& word) {
    return analysis.group(word.group).slant_class >= min_italic_class;
  };
  const auto same_slant = [&](const GalleyWord& a, const GalleyWord& b) { return is_italic(a) == is_italic(b); };
  ItalicRuns outcome;
  for (const Words run : runs_of(analysis.words, same_slant)) {
    if (is_italic(run.front())) decide_italic_run(run, outcome);
  }
  return outcome;
}

// On a page in one font, the words that recognition took for bold may be just those with the thickest stems.
void divide_by_recognised_weight(Words words) {
  const RunStems bold = stems_of(words, [](const GalleyWord& word) { return word.recognised_bold > 0; });
  const RunStems regular = stems_of(words, [](const GalleyWord& word) { return word.recognised_bold == 0; });
  int thinnest_bold = 1;
  while (thinnest_bold < std::ssize(bold) && bold[thinnest_bold] == 0) ++thinnest_bold;
  int thickest_regular = static_cast<int>(regular.size()) - 1;
  while (thickest_regular > 0 && regular[thickest_regular] == 0) --thickest_regular;
  if (thinnest_bold == std::ssize(bold) || thickest_regular == 0 || thinnest_bold < thickest_regular) return;
  if (thinnest_bold == thickest_regular && regular[thinnest_bold] >= 3 * std::ssize(words) / 100) return;
  for (GalleyWord& word : words) vote_weight(word, word.stem >= thinnest_bold);
}

// As in "Heading-and the text runs on", where a dash was read as a hyphen.
bool is_bold_before_hyphen_only(const GalleyWord& word) {
  const int hyphen = word.hyphen.value_or(0);
  if (hyphen < 6 || word.ends_line() || word.length() - hyphen < 3) return false;
  const auto before = std::ranges::count_if(word.letters.first(hyphen), &GalleyLetter::is_bold);
  return before >= (hyphen >= 8 ? hyphen - 1 : hyphen) &&
         std::ranges::none_of(word.letters.subspan(hyphen + 1), &GalleyLetter::is_bold);
}

void give_line_its_face(Words line, const PageAnalysis& analysis) {
  int serif = 0;
  int sans = 0;
  for (const GalleyWord& word : line) {
    serif += analysis.group(word.group).serif_class == SerifClass::serif;
    sans += tends_to_sans(analysis.group(word.group).serif_class);
  }
  const int most = std::max(serif, sans);
  if (most == std::ssize(line) || most <= 4 * std::ssize(line) / 5) return;
  for (GalleyWord& word : line) {
    for (GalleyLetter& letter : word.letters)
      letter.verdict = serif > sans ? LetterStyle::serif : LetterStyle::sans_serif;
  }
}

}  // namespace

bool has_bold_majority(const GalleyWord& word) {
  return (word.alphanumerics >= 3 && word.bold_marked > word.alphanumerics / 2) || word_mostly_flag5(word);
}

void vote_by_majorities(Words words) {
  for (GalleyWord& word : words) {
    if (has_bold_majority(word)) vote_bold(word);
  }
}

void vote_by_margins(Words words) { std::ranges::for_each(words, word_slant_vote); }

void vote_disputed_words_regular(Words words) { std::ranges::for_each(words, word_drop_flag14_if_marked); }

void decide_word_bold(BoldPassState& state) {
  constexpr int enough_resistance = 3;  // letters that proved to be regular
  WordContext context(state);
  for (GalleyWord& word : context.words) {
    if (has_bold_majority(word) && word.regular_resistance < enough_resistance) word.flags.set(WordFlag::bold);
  }
  neighbour_bold_vote(context);
  stem_mode_vote(context);
  isolated_bold_vote(context);
  bold_run_vote(context);

  const GroupRuns runs = even_out_headings(state);
  const bool page_decided = decide_whole_page(state, runs);
  const ItalicRuns italics = decide_italic_runs(state.analysis);
  if (runs.count == 1 && !page_decided && !italics.decided && italics.bold_in_last < context.count() / 10 &&
      state.density.unsplit > state.density.groups / 2) {
    divide_by_recognised_weight(context.words);
  }
}

void set_final_letter_marks(PageAnalysis& analysis) {
  for (GalleyWord& word : analysis.words) {
    const int bold_length = is_bold_before_hyphen_only(word) ? *word.hyphen : word.is_bold() ? word.length() : 0;
    for (int i = 0; i < word.length(); ++i) word.letters[i].flags.set(EntryFlag::bold, i < bold_length);
  }
  for (const Words line : lines_of(analysis.words)) give_line_its_face(line, analysis);
}

}  // namespace zelk::style
