// Makes the galley's letters, finds the words in small capitals, and sorts letters into lists.

#include "engine/style/letters/galley_letter.h"

#include <algorithm>
#include <iterator>

#include "engine/style/letters/letter_traits.h"
#include "engine/style/letters/stroke_runs.h"
#include "engine/style/support/arithmetic.h"

namespace zelk::style {
namespace {

// Starts a tenth lower and is a tenth shorter.
bool is_smaller_capital(const GalleyLetter& letter, const GalleyLetter& initial) {
  // Both limits are strict, and tops grow downwards. Beside an initial with top 100 and height 40,
  // a letter at 105 with height 35 passes; one at 104, or of height 36, does not.
  return letter.top > initial.top + percent_part(initial.height, 10) &&
         letter.height < percent_part(initial.height, 90);
}

GalleyLetter* first_letter_in(std::span<GalleyLetter> word) {
  const auto found = std::ranges::find_if(word, is_letter, &GalleyLetter::code);
  return found == word.end() ? nullptr : &*found;
}

// `initial` must lie in `word`, since it is told from the other capitals by its address. A
// lower-case letter or a second capital of full size ends the search at once, while smaller
// capitals let it go on. "DNa" with two equal capitals is unknown, as the N ends it before the "a"
// is seen. A lone capital stays unknown too.
CaseMode case_mode_of(std::span<const GalleyLetter> word, const GalleyLetter& initial) {
  CaseMode mode = CaseMode::unknown;
  for (const GalleyLetter& letter : word) {
    if (is_punctuation(letter.code)) continue;
    if (is_lower(letter.code)) return CaseMode::lower_case;
    if (!is_upper(letter.code) || &letter == &initial) continue;
    if (!is_smaller_capital(letter, initial)) return CaseMode::unknown;
    mode = CaseMode::small_capitals;
  }
  return mode;
}

// Also writes its finding into the initial's flags, so even small_caps_word_test, which seems only
// to ask, changes the letters.
CaseMode judge_case(std::span<GalleyLetter> word) {
  GalleyLetter* initial = first_letter_in(word);
  if (!initial) return CaseMode::unknown;
  const CaseMode mode = case_mode_of(word, *initial);
  initial->flags.set(EntryFlag::small_capitals_initial, mode == CaseMode::small_capitals);
  return mode;
}

// `keep_all` lifts the exclusions but not `e_and_c_only`, which puts both letters into the bucket
// of "c" and drops bold ones.
std::optional<int> bucket_of(const GalleyLetter& letter, const BucketFilter& filter) {
  if (!filter.keep_all) {
    if (letter.is_left_out() || is_punctuation(letter.code)) return std::nullopt;
    if (filter.skip_ambiguous && is_case_ambiguous(letter.code)) return std::nullopt;
  }
  if (!filter.e_and_c_only) return character_class(letter.code);
  return is_among(letter.code, "ec") && !letter.is_bold() ? character_class(ravlin('c')) : std::nullopt;
}

}  // namespace

GalleyLetter make_galley_letter(const CPS& record, RavlinLanguage language, const CImage& image) {
  GalleyLetter letter;
  letter.code = record.code;
  letter.left = record.left;
  letter.top = record.top;
  letter.width = record.width;
  letter.height = record.height;
  letter.zone = record.zone;
  letter.cell = record.cell;
  letter.glyph_template = record.is_separator() ? 0 : record.glyph_template;
  letter.ambiguous =
      record.opening == WordOpening::confirmed || _xambiginlang(record.code, language, CharacterSet::all).size() > 1;

  // Underline and fixed pitch are kept as flags instead, set below. A letter marked both serif and
  // sans serif counts as serif.
  letter.attributes = record.style.without({LetterStyle::underlined, LetterStyle::fixed_pitch});
  if (record.style.has(LetterStyle::serif)) letter.attributes.clear(LetterStyle::sans_serif);
  letter.flags.set(EntryFlag::bold_evidence, record.opening == WordOpening::suspect);
  letter.flags.set(EntryFlag::underlined, record.style.has(LetterStyle::underlined));
  letter.flags.set(EntryFlag::fixed_pitch, record.style.has(LetterStyle::fixed_pitch));

  letter.ink_count = measure_letter_ink(letter, image);
  letter.ink_share = percent_of(letter.ink_count, letter.width * letter.height);
  return letter;
}

std::span<GalleyLetter> rest_of_word(std::span<GalleyLetter> letters, int position) {
  const auto first = letters.begin() + position;
  const auto last = std::ranges::find_if(first, letters.end(), &GalleyLetter::ends_word);
  return {first, last == letters.end() ? last : last + 1};
}

// Goes back to the start of the word, but not past the end of a line. The span may thus begin
// inside a divided word, for which small_caps_word_test answers unknown.
std::span<GalleyLetter> word_around(std::span<GalleyLetter> letters, int position) {
  while (position > 0 && !letters[position].starts_word() && !letters[position - 1].ends_line()) --position;
  return rest_of_word(letters, position);
}

CaseMode small_caps_word_test(std::span<GalleyLetter> letters, int position) {
  constexpr std::size_t letters_looked_at = 5;
  const std::span<GalleyLetter> word = word_around(letters, position);
  if (!word.front().starts_word()) return CaseMode::unknown;
  // A lower-case sixth letter goes unseen here, whereas mark_small_caps_words judges the whole
  // word.
  return judge_case(word.first(std::min(word.size(), letters_looked_at)));
}

void mark_small_caps_words(std::span<GalleyLetter> letters) {
  for (int i = 0; i < std::ssize(letters); ++i) {
    if (!letters[i].starts_word()) continue;
    const std::span<GalleyLetter> word = rest_of_word(letters, i);
    if (judge_case(word) != CaseMode::small_capitals) continue;
    // The pointer is not null, because judge_case finds small capitals only in a word that has a
    // first letter. That letter alone is set aside; the small capitals flag goes to the whole
    // word.
    first_letter_in(word)->flags.set(EntryFlag::set_aside);
    for (GalleyLetter& letter : word) letter.flags.set(EntryFlag::small_capitals);
  }
}

void clear_word_hold_flags(std::span<GalleyLetter> letters, int position) {
  for (GalleyLetter& letter : word_around(letters, position)) {
    letter.flags.clear({EntryFlag::held, EntryFlag::set_aside});
  }
}

std::vector<LetterList> bucket_letters(std::span<GalleyLetter> letters, const BucketFilter& filter) {
  std::vector<LetterList> buckets(character_class_count);
  for (int i = 0; i < std::ssize(letters); ++i) {
    const GalleyLetter& letter = letters[i];
    if (filter.cluster > no_cluster && letter.cluster != filter.cluster) continue;
    // A word that shows small capitals without being marked so has its holds lifted, and this must
    // happen before bucket_of asks whether the letter is left out. Marked words keep their initial
    // set aside.
    if (letter.is_left_out() && !letter.flags.has(EntryFlag::small_capitals) &&
        small_caps_word_test(letters, i) == CaseMode::small_capitals) {
      clear_word_hold_flags(letters, i);
    }
    if (const std::optional<int> bucket = bucket_of(letter, filter)) buckets[*bucket].push_back(i);
  }
  // From here on a bucket's place in the list no longer tells its character class.
  std::erase_if(buckets, [](const LetterList& bucket) { return bucket.empty(); });
  return buckets;
}

// The parts stand in the order of their first letters, and letters without a cluster are dropped.
// Positions 4, 7 and 9 in clusters 5, 3 and 5 give one part with 4 and 9 and one with 7. A new
// part gets its letter at once, so front() has something to answer.
std::vector<LetterList> chain_letters_by_cluster(const LetterList& bucket, std::span<const GalleyLetter> letters) {
  std::vector<LetterList> parts;
  for (const int i : bucket) {
    const int cluster = letters[i].cluster;
    if (cluster <= no_cluster) continue;
    const auto part =
        std::ranges::find(parts, cluster, [&](const LetterList& list) { return letters[list.front()].cluster; });
    (part == parts.end() ? parts.emplace_back() : *part).push_back(i);
  }
  return parts;
}

// With `keep_all`, punctuation and letters left out take part too, as long as they have a cluster.
std::vector<LetterList> character_groups(std::span<GalleyLetter> letters) {
  std::vector<LetterList> groups;
  for (const LetterList& bucket : bucket_letters(letters, {.keep_all = true})) {
    std::ranges::move(chain_letters_by_cluster(bucket, letters), std::back_inserter(groups));
  }
  return groups;
}

}  // namespace zelk::style
