#include "reader/mending/stray_stops.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/language/character_classes.h"

namespace zelk::reader {
namespace {

// What the page's full stops look like; lengths are in pixels.
struct StopShape {
  int width = 0;
  int height = 0;
  int drop = 0;  // of the lower edge below the baseline
};

int drop_of(const LETTER& letter) { return letter.bottom() - letter.baseline; }

bool is_stop(const LETTER& letter) { return letter.code == u'.' && letter.leader == LeaderKind::none; }

// In letters of this size. Those of a heading or a note would be unlike the others. None when there are too few to
// tell.
std::optional<StopShape> usual_stop(std::span<const LETTER> letters, int size) {
  constexpr std::size_t fewest = 8;
  constexpr double tolerance = 0.15;
  std::vector<int> widths, heights, drops;
  for (std::size_t index = 1; index < letters.size(); ++index) {
    if (!is_stop(letters[index]) || letters[index - 1].is_space() ||
        std::abs(letters[index].size - size) > tolerance * size)
      continue;
    widths.push_back(letters[index].width);
    heights.push_back(letters[index].height);
    drops.push_back(drop_of(letters[index]));
  }
  if (widths.size() < fewest) return std::nullopt;
  return StopShape{median_of(widths), median_of(heights), median_of(drops)};
}

bool looks_unlike(const LETTER& letter, const StopShape& usual) {
  constexpr double least = 0.7;
  constexpr double most = 1.45;
  constexpr double max_shift = 0.4;  // in heights of a stop
  // In small print a pixel is half of a stop.
  const auto is_unlike = [](int length, int usual_length) {
    return std::abs(length - usual_length) > 1 && (length < least * usual_length || length > most * usual_length);
  };
  return is_unlike(letter.width, usual.width) || is_unlike(letter.height, usual.height) ||
         std::abs(drop_of(letter) - usual.drop) > max_shift * usual.height + 1;
}

// A sentence does not end there: a small letter follows, or the true mark is before it.
bool is_amid_sentence(std::span<const LETTER> letters, std::size_t stop) {
  if (stop == 0 || stop + 2 >= letters.size() || !letters[stop + 1].is_space()) return false;
  const char16_t before = letters[stop - 1].code;
  if (before == u'.' && stop > 1 && letters[stop - 2].code == u'.') return false;  // an ellipsis
  return before == u',' || before == u'.' || (ChrUIsAlpha(before) && ChrUIsLower(letters[stop + 2].code));
}

// The point of "office@oakley.example" in small print is no speck, though smaller than most.
bool is_in_address(std::span<const LETTER> letters, std::size_t stop) {
  while (stop > 0 && !letters[stop - 1].is_space()) {
    if (letters[--stop].code == u'@') return true;
  }
  return false;
}

// The furthest from centre to centre of two figures that stand side by side in the word.
int widest_figure_step(std::span<const LETTER> letters, std::size_t index) {
  while (index > 0 && !letters[index - 1].is_space()) --index;
  int widest = 0;
  for (; index + 1 < letters.size() && !letters[index + 1].is_space(); ++index) {
    if (ChrUIsDigit(letters[index].code) && ChrUIsDigit(letters[index + 1].code))
      widest = std::max(widest, letters[index + 1].rect().centre_x() - letters[index].rect().centre_x());
  }
  return widest;
}

// Where "26" has run together, the foot of the 2 may be cut off as a point: "2.6.79". But a true point has figures 1.3
// times as far apart as without one, or further, or else it fits between them, as in "12.30" in italic old-style
// figures. In italics, the hook of a 6 may reach over the point behind it: "16.3.2026". A 1 is too narrow to tell, as
// in "192.168" in bold italics, and a 7 has no foot, but room for a point under its arm.
bool is_foot_of_figure(std::span<const LETTER> letters, std::size_t stop) {
  constexpr double widest_step = 1.15;
  if (stop == 0 || stop + 1 >= letters.size() || letters[stop].style.has(LetterStyle::italic)) return false;
  const LETTER& before = letters[stop - 1];
  const LETTER& after = letters[stop + 1];
  const bool touches_both = letters[stop].left <= before.right() && letters[stop].right() >= after.left &&
                            after.left - before.right() < letters[stop].width;
  const auto is_full_figure = [](const LETTER& letter) { return ChrUIsDigit(letter.code) && letter.code != u'1'; };
  return touches_both && is_full_figure(before) && before.code != u'7' && is_full_figure(after) &&
         after.rect().centre_x() - before.rect().centre_x() <= widest_step * widest_figure_step(letters, stop);
}

// The end of a few stops that begin at `first`, each set off by spaces, beyond which the line ends.
std::size_t end_of_trail(std::span<const LETTER> letters, std::size_t first) {
  constexpr std::size_t longest = 3;  // a leader has more
  std::size_t end = first;
  std::size_t stops = 0;
  while (end < letters.size() && !letters[end].ends_line()) {
    if (!letters[end].is_space() && !is_stop(letters[end])) return first;
    stops += is_stop(letters[end++]);
  }
  return stops <= longest ? end : first;
}

// An ellipsis stands no further from its word than another word would.
bool is_far_behind(const LETTER& word, const LETTER& stop) {
  constexpr double widest_gap = 1.5;  // in cap heights
  return stop.left - word.right() > widest_gap * word.size && word.zone == stop.zone &&
         !word.ends.has(LetterEnd::in_cell);
}

}  // namespace

void drop_stray_stops(CLetterCont& container) {
  const std::span<const LETTER> letters = container.GetText();
  std::map<int, std::optional<StopShape>> usual;  // by the size of the letters
  const auto is_speck = [&](const LETTER& stop) {
    const auto [own, is_new] = usual.try_emplace(stop.size);
    if (is_new) own->second = usual_stop(letters, stop.size);
    return own->second && looks_unlike(stop, *own->second);
  };
  std::vector<LETTER> kept;
  kept.reserve(letters.size());
  for (std::size_t index = 0; index < letters.size(); ++index) {
    const LETTER& letter = letters[index];
    const bool opens_trail = letter.is_word_space() && !kept.empty() && index + 1 < letters.size() &&
                             is_stop(letters[index + 1]) && is_far_behind(kept.back(), letters[index + 1]);
    if (opens_trail) {
      if (const std::size_t end = end_of_trail(letters, index); end > index) {
        index = end - 1;
        continue;
      }
    }
    const bool is_dirt =
        is_stop(letter) && is_amid_sentence(letters, index) && is_speck(letter) && !is_in_address(letters, index);
    if (is_dirt || (is_stop(letter) && is_foot_of_figure(letters, index))) {
      kept.back().ends |= letter.ends;
      continue;
    }
    kept.push_back(letter);
  }
  container.Attach(std::move(kept));
}

}  // namespace zelk::reader
