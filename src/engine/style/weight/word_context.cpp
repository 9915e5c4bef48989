// Gathers the style groups into families, and finds a word's neighbours.

#include "engine/style/weight/word_context.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

namespace zelk::style {
namespace {

// A bold weight has a slightly larger x-height than its regular.
bool is_bolder_weight_of(const StyleGroup& bold, const StyleGroup& regular, const BoldPassState& state) {
  constexpr int min_darker = 8;  // in percent of ink
  // The differences are signed, so these limits hold only for how much larger the bold group is.
  // Ink means of 62 and 54 are just far enough apart.
  return bold.tall_height - regular.tall_height <= state.pixels(2) &&
         bold.x_height - regular.x_height <= state.pixels(3) && bold.ink_mean - regular.ink_mean >= min_darker;
}

// A height of 0 means unknown and never counts as a difference. Too large a gap in x-height is
// forgiven when one group passes as the bolder weight of the other, which is tried both ways
// because either may be the bold one.
bool are_one_family(const StyleGroup& a, const StyleGroup& b, const BoldPassState& state) {
  const auto differ = [&](int first, int second) {
    return first != 0 && second != 0 && std::abs(first - second) > state.pixels(2);
  };
  if (differ(a.tall_height, b.tall_height) || tend_apart(a.serif_class, b.serif_class)) return false;
  return !differ(a.x_height, b.x_height) || is_bolder_weight_of(a, b, state) || is_bolder_weight_of(b, a, state);
}

// The larger group gives a family its number. The page's newest group stays by itself.
std::vector<int> merge_similar_groups(const BoldPassState& state) {
  const std::vector<StyleGroup>& groups = state.analysis.groups;
  const int end = state.analysis.group_count();
  std::vector<int> family(groups.size());
  std::iota(family.begin(), family.end(), 0);
  for (int first = 1; first < end; ++first) {
    const StyleGroup& group = groups[first];
    if (!group.has_height_samples() || !groups[first + 1].has_height_samples()) continue;
    // A group that already bears another's number does not gather a family of its own.
    if (family[first] != first || group.serif_class == SerifClass::undecided) continue;
    for (int other = first + 1; other < end; ++other) {
      if (!are_one_family(group, groups[other], state)) continue;
      if (groups[other].letter_count > group.letter_count) {
        // Everything gathered so far moves along to the larger group: with families 1, 1, 3 and a
        // larger group 3, the result is 3, 3, 3. The int copies matter, because std::replace takes
        // its values by reference and would overwrite family[first] while still searching for it.
        std::replace(family.begin() + 1, family.begin() + other, int{family[first]}, int{family[other]});
      } else {
        family[other] = family[first];
      }
    }
  }
  return family;
}

}  // namespace

// Members are initialised in the order of their declaration, and each initialiser here uses one
// before it. Families are indexed by group number, so there are as many entries as groups, even
// where several share a family.
WordContext::WordContext(BoldPassState& pass_state)
    : state(pass_state),
      words(state.analysis.words),
      family_of_group(merge_similar_groups(state)),
      families(family_of_group.size()) {}

// The zone number is checked first, so a word whose zone is past the page's last counts as outside
// any table.
bool WordContext::is_in_table(const GalleyWord& word) const {
  const CPage& page = state.analysis.facade.page;
  return word.zone < page.OCRZoneCount() && page.OCRZone(word.zone).type == ZONETYPE::table;
}

// The walk back has no bound of its own and relies on the first word of the table starting a line.
// The walk forward stops at the end of the table.
Words WordContext::line_around(int index) const {
  int first = index;
  while (!words[first].starts_line()) --first;
  int end = index + 1;
  while (end < count() && !words[end].starts_line()) ++end;
  return words.subspan(first, end - first);
}

std::optional<WordContext::References> WordContext::references_of(int index) const {
  const Words line = line_around(index);
  const int length = static_cast<int>(line.size());
  if (length < 3) return std::nullopt;
  const int place = index - index_of(line.front());
  // The return type is spelled out because a plain lambda would return a copy, and the References
  // would then refer to a word that is gone.
  const auto word_at = [&](int offset, int fallback) -> const GalleyWord& {
    // The fallback is used only if it lies within the line. For the first of three words, the
    // fallback at offset 3 is outside, so the word at offset 2 stays even with unknown ink.
    const bool falls_back = line[place + offset].ink == 0 && place + fallback >= 0 && place + fallback < length;
    return line[place + (falls_back ? fallback : offset)];
  };
  if (place == 0) return References{word_at(1, 3), word_at(2, 3)};
  if (place == length - 1) return References{word_at(-1, -3), word_at(-2, -3)};
  return References{word_at(-1, -2), word_at(1, 2)};
}

const GalleyWord* WordContext::partner_of(int index) const {
  const Words line = line_around(index);
  return line.size() == 2 ? &line[words[index].starts_line() ? 1 : 0] : nullptr;
}

// The first letter is taken before the length is tested, so each word must have at least one
// letter. The last word of the table has no follower to compare with and is never a drop capital.
bool WordContext::is_drop_capital(int index) const {
  const GalleyLetter& letter = words[index].letters.front();
  return words[index].length() == 1 && index + 1 < count() && letter.flags.has(EntryFlag::before_break) &&
         words[index + 1].letters.front().height < letter.height / 2;
}

}  // namespace zelk::style
