#include "host/page/preparation/letter_sense.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/image/image_ops.h"
#include "host/image/text_measures.h"
#include "host/pcc/codes.h"
#include "host/pcc/pcc.h"
#include "host/services/engine_lock.h"

namespace zelk {
namespace {

constexpr int no_character = 127;  // worse than any score
constexpr int surely_known = 39;   // right 99 times in 100

CImage cut_out(const CImage& ink, const tagRECT& box, IMG_ROTATE turn) {
  CImage glyph;
  glyph.RotateImageArea(ink, &box, turn);
  return glyph;
}

struct Reading {
  char16_t character = u'\0';
  int distance = no_character;
};

Reading read(const CImage& glyph) {
  if (_pcc_set_bitmap(0, 0, glyph.row(0), glyph.width(), glyph.height(), glyph.bytes_per_line()) == 0) return {};
  const PccAnswer* answer = _pcc_classify_bitmap1(0);
  const char16_t character = answer ? _pcc_int_2_U(answer->candidates[0]) : u'\0';
  return character == u'\0' ? Reading{} : Reading{character, pcc_score(answer->candidates[0])};
}

int distance_from_character(const CImage& glyph) { return read(glyph).distance; }

bool is_known_letter(const CImage& ink, const tagRECT& box) {
  return distance_from_character(cut_out(ink, box, IMG_ROTATE::none)) <= surely_known;
}

bool is_known_mirrored(const CImage& ink, const tagRECT& box) {
  return distance_from_character(transposed(cut_out(ink, box, IMG_ROTATE::left))) <= surely_known;
}

bool open_classifier(const LanguageSet& languages) {
  if (!pcc_has_model() && _pcc_init() != 0) return false;
  _pcc_set_langs(languages.list().data(), languages.size());
  return true;
}

// Evenly spread over the page, without headings and specks.
std::vector<tagRECT> sample_of(std::vector<tagRECT> letters, bool sideways) {
  constexpr std::size_t max_letters = 200;
  if (letters.empty()) return letters;
  const auto size_of = [&](const tagRECT& box) { return sideways ? box.width() : box.height(); };
  std::vector<int> sizes(letters.size());
  std::ranges::transform(letters, sizes.begin(), size_of);
  const int median = median_of(std::move(sizes));
  std::erase_if(letters, [&](const tagRECT& box) { return 2 * size_of(box) < median || size_of(box) > 2 * median; });
  const std::size_t step = letters.size() / max_letters + 1;
  std::vector<tagRECT> sample;
  for (std::size_t i = 0; i < letters.size(); i += step) sample.push_back(letters[i]);
  return sample;
}

// What stands close together is one component.
CImage rows_of(std::span<const tagRECT> marks, ImageSize size) {
  CImage rows(size, {}, 1);
  for (const tagRECT& mark : marks) {
    const tagRECT area = mark.grown(mark.height(), mark.height() / 3) & rows.bounds();
    for (int y = area.top; y < area.bottom; ++y) fill_bits(rows.row(y), area.left, area.right, true);
  }
  return rows;
}

}  // namespace

std::optional<double> upright_certainty_by_letters(const CImage& ink, std::span<const tagRECT> marks, bool sideways,
                                                   const LanguageSet& languages) {
  constexpr std::size_t min_letters = 8;
  constexpr int clear_difference = 25;
  constexpr int min_odds = 3;
  const std::vector<tagRECT> letters =
      sample_of(sideways ? transposed(letter_boxes(transposed(marks))) : letter_boxes(marks), sideways);
  if (letters.size() < min_letters) return std::nullopt;
  const EngineLock lock = lock_engine();
  if (!lock || !open_classifier(languages)) return std::nullopt;

  // An "o" or "н" is as good either way, and an "n" becomes a "u".
  int upright = 0;
  int inverted = 0;
  for (const tagRECT& box : letters) {
    const int as_it_stands =
        distance_from_character(cut_out(ink, box, sideways ? IMG_ROTATE::right : IMG_ROTATE::none));
    const int turned = distance_from_character(cut_out(ink, box, sideways ? IMG_ROTATE::left : IMG_ROTATE::down));
    upright += as_it_stands + clear_difference < turned;
    inverted += turned + clear_difference < as_it_stands;
  }
  _pcc_page_end();
  const auto [fewer, more] = std::minmax(upright, inverted);
  if (more < static_cast<int>(min_letters)) return std::nullopt;
  // The letters of a language that was not named are as strange either way.
  if (more < min_odds * fewer) return 0;
  return (upright - inverted) / std::sqrt(std::max(upright + inverted, 1));
}

double legibility(const CImage& ink, std::span<const tagRECT> marks, const LanguageSet& languages,
                  const LegibilityLimits& limits) {
  constexpr std::size_t min_letters = 50;
  std::vector<tagRECT> letters = letter_boxes(marks);
  if (letters.size() < min_letters) return 0;
  const auto count = static_cast<double>(letters.size());
  const double share_of_letters = count * count / static_cast<double>(marks.size());
  // Most drafts that will not do are told by their marks alone, and the classifier takes far longer.
  if (no_character * share_of_letters < limits.least) return 0;
  const std::vector<tagRECT> sample = sample_of(std::move(letters), false);
  if (sample.size() < min_letters) return 0;
  const EngineLock lock = lock_engine();
  if (!lock || !open_classifier(languages)) return 0;
  const auto likeness_of = [&](const tagRECT& box) {
    return no_character - std::min(distance_from_character(cut_out(ink, box, IMG_ROTATE::none)), no_character);
  };
  const auto legibility_for = [&](int likeness) {
    return likeness / static_cast<double>(sample.size()) * share_of_letters;
  };
  if (std::isfinite(limits.enough)) {
    // Most pages are so clear that every fifth letter tells.
    constexpr int step = 5;
    constexpr double beyond_doubt = 1.5;
    int likeness = 0;
    for (std::size_t i = 0; i < sample.size(); i += step) likeness += step * likeness_of(sample[i]);
    if (legibility_for(likeness) > beyond_doubt * limits.enough) {
      _pcc_page_end();
      return legibility_for(likeness);
    }
  }
  int lowest = 0;  // whatever the rest of the letters are like
  int highest = no_character * static_cast<int>(sample.size());
  for (const tagRECT& box : sample) {
    const int likeness = likeness_of(box);
    lowest += likeness;
    highest -= no_character - likeness;
    if (legibility_for(highest) < limits.least || legibility_for(lowest) > limits.enough) break;
  }
  _pcc_page_end();
  return legibility_for(highest) < limits.least ? 0 : legibility_for(lowest);
}

bool may_be_drawing(const tagRECT& mark, const CImage& ink) {
  constexpr int lowest_letter = 6;
  return mark.height() < lowest_letter || 4 * mark.width() < mark.height() || 2 * mark.height() < mark.width() ||
         4 * std::int64_t{ImageHistogram(ink, &mark)[1]} > 3 * mark.area();
}

bool is_cross(const tagRECT& mark, const CImage& ink) {
  const auto strokes_at = [&](int y) { return GetRuns(ink, y, mark.left, mark.right); };
  const int arm = mark.width() / 5;
  bool has_waist = false;
  for (int y = mark.top + mark.height() / 5; y < mark.bottom - mark.height() / 5 && !has_waist; ++y) {
    const std::vector<PixelRun> strokes = strokes_at(y);
    has_waist = strokes.size() == 1 && strokes[0].start > mark.left + arm && strokes[0].end < mark.right - arm;
  }
  return has_waist && strokes_at(mark.top + 1).size() == 2 && strokes_at(mark.bottom - 2).size() == 2;
}

std::vector<bool> are_known_letters(const CImage& ink, std::span<const tagRECT> boxes, const LanguageSet& languages) {
  std::vector<bool> known(boxes.size());
  if (boxes.empty()) return known;
  const EngineLock lock = lock_engine();
  if (!lock || !open_classifier(languages)) return known;
  const auto is_known = [&](const tagRECT& box) { return is_known_letter(ink, box); };
  // A picture may have thousands of marks, but few of them stand in rows.
  if (std::ranges::any_of(letter_boxes(boxes), is_known))
    std::transform(boxes.begin(), boxes.end(), known.begin(), is_known);
  _pcc_page_end();
  return known;
}

CImage places_of_words(const CImage& ink, std::span<const tagRECT> marks, const LanguageSet& languages) {
  std::vector<tagRECT> letters(marks.begin(), marks.end());
  std::erase_if(letters, [&](const tagRECT& mark) { return may_be_drawing(mark, ink); });
  std::vector<bool> are_known = are_known_letters(ink, letters, languages);
  for (std::size_t i = 0; i < letters.size(); ++i) are_known[i] = are_known[i] && !is_cross(letters[i], ink);
  if (std::ranges::find(are_known, true) == are_known.end()) return {};

  const Components rows(rows_of(marks, ink.size()));
  const auto row_of = [&](const tagRECT& mark) { return rows.at(mark.centre_x(), mark.centre_y()); };
  // Of the many blots of a picture, some look like letters.
  constexpr int most_marks_per_letter = 8;
  std::vector<int> balance(rows.size());
  for (std::size_t i = 0; i < letters.size(); ++i)
    balance[row_of(letters[i])] += are_known[i] ? most_marks_per_letter - 1 : -1;

  // What shows through from the back of the sheet is text, too, but a mirror image. And most ornaments look the same in
  // a mirror.
  constexpr double least_known_per_mirrored = 1.5;  // pages of pale words had 1.7 to 10, and most others 1
  constexpr int may_be_symmetrical = 3;             // a lone "TOMATO" looks much the same in a mirror
  const EngineLock lock = lock_engine();
  if (!lock || !open_classifier(languages)) return {};
  int known = 0;
  int known_mirrored = 0;
  for (std::size_t i = 0; i < letters.size(); ++i) {
    if (balance[row_of(letters[i])] <= 0) continue;
    known += are_known[i];
    known_mirrored += is_known_mirrored(ink, letters[i]);
  }
  _pcc_page_end();
  if (known + may_be_symmetrical < least_known_per_mirrored * known_mirrored) return {};

  CImage words(ink.size(), {}, 1);
  rows.for_each_run([&](int row, int y, const PixelRun& run) {
    if (balance[row] > 0) fill_bits(words.row(y), run.start, run.end, true);
  });
  return words;
}

char16_t known_character(const CImage& ink, const tagRECT& box, const LanguageSet& languages) {
  const EngineLock lock = lock_engine();
  if (!lock || !open_classifier(languages)) return u'\0';
  const auto [character, distance] = read(cut_out(ink, box, IMG_ROTATE::none));
  _pcc_page_end();
  return distance <= surely_known ? character : u'\0';
}

double share_of_known_letters(const CImage& ink, std::span<const tagRECT> boxes, const LanguageSet& languages) {
  constexpr std::size_t max_letters = 100;
  if (boxes.empty()) return 0;
  const EngineLock lock = lock_engine();
  if (!lock || !open_classifier(languages)) return 0;
  const std::size_t step = boxes.size() / max_letters + 1;
  int seen = 0;
  int known = 0;
  for (std::size_t i = 0; i < boxes.size(); i += step) {
    ++seen;
    known += is_known_letter(ink, boxes[i]);
  }
  _pcc_page_end();
  return static_cast<double>(known) / seen;
}

}  // namespace zelk
