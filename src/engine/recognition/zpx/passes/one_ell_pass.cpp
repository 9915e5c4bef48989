// Fits lines to the edges of a stroke, and rules out the readings that its serifs contradict.

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "engine/recognition/zpx/data/char_properties.h"
#include "engine/recognition/zpx/passes/classify_char.h"

namespace zelk {
namespace {

using Profile = std::vector<std::optional<ZpxRowEnds>>;

constexpr int tallest_stroke = 1024;
// Also the smallest band that is fitted a second time.
constexpr int fewest_rows = 4;
constexpr std::string_view strokes = "1?Iil";
// take_strokes also compares with this text to recognise the one rule that concerns "i".
constexpr std::string_view all_but_capital_i = "l1i";
constexpr ZpxEvidences stem_evidence{ZpxEvidence::stem_shape, ZpxEvidence::verified};

// bare must stay first: serifs_of returns value-initialised corners to mean four bare ones.
enum Serif { bare, full, half };

struct SerifRule {
  std::array<Serif, 4> corners;  // top left, top right, bottom left, bottom right
  std::string_view ruled_out;
  bool drops_capital_i = false;
};

// A rule applies only when all four corners are equal to its own; a pattern that is not listed
// rules nothing out.
constexpr SerifRule zpx_one_ell_alternatives[] = {
    {{bare, bare, bare, bare}, "1"},
    {{full, bare, bare, bare}, "I", true},
    {{full, bare, bare, full}, "I1", true},
    {{full, bare, full, full}, "I", true},
    {{full, full, full, full}, all_but_capital_i},
    {{half, bare, full, full}, "I"},
    {{half, bare, full, half}, "I"},
    {{half, bare, half, full}, "I"},
    {{half, bare, half, half}, "I"},
};

// Exact while its denominator is small, and in sixteenths otherwise.
struct Fraction {
  std::int64_t numerator = 0;
  std::int64_t denominator = 1;
};

// 3/12 becomes 1/4, while 5/34 has too large a denominator and becomes 80/34 in sixteenths, cut to
// 2/16. The denominator must be positive.
Fraction zpx_reduce_fraction(std::int64_t numerator, std::int64_t denominator) {
  const std::int64_t divisor = std::gcd(numerator, denominator);
  if (denominator / divisor > 16) return {16 * numerator / denominator, 16};
  return {numerator / divisor, denominator / divisor};
}

// Both edges share one slope, in columns per row.
struct Stem {
  Fraction slope;
  Fraction left;  // in the top row
  Fraction right;

  // How far column x of row y lies right of an edge, to the nearest pixel.
  int offset(Fraction edge, int x, int y) const {
    // A common denominator leaves the rounding to the last division, where halves go away from
    // zero. With slope 1/4 and edge 10, column 13 in row 8 gives 52 - 8 - 40 = 4 quarter units, so
    // one pixel to the right.
    const std::int64_t unit = slope.denominator * edge.denominator;
    const std::int64_t units = x * unit - slope.numerator * y * edge.denominator - edge.numerator * slope.denominator;
    const auto pixels = static_cast<int>((2 * std::abs(units) + unit) / (2 * unit));
    return units < 0 ? -pixels : pixels;
  }
  // Either edge may be one pixel off; an empty row does not fit.
  bool fits(const std::optional<ZpxRowEnds>& row, int y) const {
    return row && std::abs(offset(left, row->first, y)) < 2 && std::abs(offset(right, row->last, y)) < 2;
  }
};

struct Band {
  int from;
  int to;  // exclusive

  int size() const { return to - from; }
};

std::optional<Stem> upright_stem(const Profile& rows, Band band) {
  if (!rows[band.from]) return std::nullopt;
  ZpxRowEnds outer = *rows[band.from];
  ZpxRowEnds inner = outer;
  for (int y = band.from; y < band.to; ++y) {
    if (!rows[y]) return std::nullopt;
    outer = {std::min(outer.first, rows[y]->first), std::max(outer.last, rows[y]->last)};
    inner = {std::max(inner.first, rows[y]->first), std::min(inner.last, rows[y]->last)};
  }
  // Left ends between 10 and 11 with right ends between 14 and 15 pass as upright, and the stem
  // takes the outer ends, 10 and 15.
  if (inner.first - outer.first > 1 || outer.last - inner.last > 1) return std::nullopt;
  return Stem{{}, {outer.first}, {outer.last}};
}

std::optional<Stem> least_squares_stem(const Profile& rows, Band band) {
  std::int64_t count = 0, sum_y = 0, sum_yy = 0, sum_left = 0, sum_right = 0, sum_xy = 0;
  for (int y = band.from; y < band.to; ++y) {
    if (!rows[y]) continue;
    ++count;
    sum_y += y;
    sum_yy += y * y;
    sum_left += rows[y]->first;
    sum_right += rows[y]->last;
    sum_xy += (rows[y]->first + rows[y]->last) * y;
  }
  // Having several distinct rows also keeps the divisor of the slope from being 0.
  if (count < fewest_rows) return std::nullopt;
  // The mean of the slopes that the two edges would have separately. Rows 4 to 7 with left ends 10
  // to 13 and right ends 14 to 17 give 40/40, a slope of 1, and then a left edge of (46 - 22) / 4
  // = 6 in row 0.
  const Fraction slope =
      zpx_reduce_fraction(count * sum_xy - (sum_left + sum_right) * sum_y, 2 * (count * sum_yy - sum_y * sum_y));
  // Works with the slope as already rounded, so the edge makes up for part of what the rounding
  // changed.
  const auto edge = [&](std::int64_t sum_x) {
    return zpx_reduce_fraction(sum_x * slope.denominator - slope.numerator * sum_y, slope.denominator * count);
  };
  return Stem{slope, edge(sum_left), edge(sum_right)};
}

// From the middle third; when its ends do not fit, once more without them.
std::optional<Stem> fit_stem(const Profile& rows) {
  const int height = static_cast<int>(rows.size());
  // The middle third stays clear of the top and bottom quarters, where serifs_of looks.
  Band band{height / 3, 2 * height / 3};
  for (int attempt = 0; attempt < 2; ++attempt) {
    if (const std::optional<Stem> stem = upright_stem(rows, band)) return stem;
    const std::optional<Stem> stem = least_squares_stem(rows, band);
    if (!stem) break;
    std::vector<int> fitting;
    for (int y = band.from; y < band.to; ++y) {
      if (stem->fits(rows[y], y)) fitting.push_back(y);
    }
    if (std::ssize(fitting) == band.size()) return stem;
    if (fitting.empty()) break;
    const Band trimmed{fitting.front(), fitting.back() + 1};
    // Unchanged ends mean that the misfit lies inside, where trimming cannot reach it. A height of
    // 30 starts with rows 10 to 19; losing one at each end leaves 8, enough for the minimum of 7.
    if (trimmed.size() == band.size() || trimmed.size() < std::max(height / 4, fewest_rows)) break;
    band = trimmed;
  }
  return std::nullopt;
}

std::array<Serif, 4> serifs_of(const Profile& rows, const Stem& stem) {
  const int height = static_cast<int>(rows.size());
  // A corner whose rows are all empty keeps -1 and so ends up bare.
  std::array<int, 4> reaches{-1, -1, -1, -1};
  for (int y = 0; y < height; ++y) {
    const bool is_top = y < height / 4;
    if (!rows[y] || (!is_top && y < height - height / 4)) continue;
    const std::span sides = std::span(reaches).subspan(is_top ? 0 : 2, 2);
    // Outward is negative on the left, hence the changed sign.
    sides[0] = std::max({sides[0], 0, -stem.offset(stem.left, rows[y]->first, y)});
    sides[1] = std::max({sides[1], 0, stem.offset(stem.right, rows[y]->last, y)});
  }
  const int half_reach = std::ranges::max(reaches) / 2;
  std::array<Serif, 4> serifs{};
  // When no corner reaches further than one pixel, all four count as bare.
  if (half_reach < 1) return serifs;
  // Corners are judged against the longest reach: 3, 0, 6 and 5 give half, bare, full and full,
  // which rules out I.
  std::ranges::transform(reaches, serifs.begin(), [&](int reach) {
    return reach < half_reach ? bare : reach == half_reach ? half : full;
  });
  return serifs;
}

ZpxGuessList take_strokes(ZpxGuessList& guesses, const SerifRule& rule, bool weaken_i) {
  // "i" stays in the list untouched unless the rule is the one for four full serifs.
  const auto is_taken = [&](const ZPX_GUESS& guess) {
    return guess.is_one_of(strokes) && (guess.text != "i" || rule.ruled_out == all_but_capital_i);
  };
  ZpxGuessList taken;
  for (ZPX_GUESS guess : guesses) {
    if (!is_taken(guess) || (guess.text == "I" && rule.drops_capital_i)) continue;
    if (guess.text == "I" && weaken_i && rule.ruled_out.starts_with('1')) {
      guess.set_score(guess.score - guess.score / 10, stem_evidence);
    }
    guess.kind.set(ZpxGuessKind::ruled_out, guess.is_one_of(rule.ruled_out));
    taken.push_back(std::move(guess));
  }
  std::erase_if(guesses, is_taken);
  return taken;
}

// The readings change places, and the scores stay where they are.
void move_ruled_out_back(ZpxGuessList& taken) {
  const auto is_ruled_out = [&](std::size_t index) { return taken[index].kind.has(ZpxGuessKind::ruled_out); };
  for (std::size_t start = 1; start < taken.size(); ++start) {
    for (std::size_t at = start; at > 0 && !is_ruled_out(at) && is_ruled_out(at - 1); --at) {
      std::swap(taken[at], taken[at - 1]);
      std::swap(taken[at].score, taken[at - 1].score);
      taken[at].evidence |= stem_evidence;
      taken[at - 1].evidence |= stem_evidence;
    }
  }
}

}  // namespace

void zpx_one_ell_pass(ZPX_CHAR& character, bool weaken_i) {
  ZpxGuessList& guesses = character.guesses;
  if (!std::ranges::all_of(std::string_view("l1I"), zpx_is_recognisable) || character.box.height() > tallest_stroke) {
    return;
  }
  if (std::ranges::none_of(guesses, [](const ZPX_GUESS& guess) { return guess.is_one_of(strokes); })) return;
  const Profile rows = zpx_profiles(character);
  const std::optional<Stem> stem = fit_stem(rows);
  // Without a stem there is nothing to measure serifs from, and the guesses are still unchanged
  // here.
  if (!stem) return;

  const SerifRule* rule = std::ranges::find(zpx_one_ell_alternatives, serifs_of(rows, *stem), &SerifRule::corners);
  ZpxGuessList taken =
      take_strokes(guesses, rule != std::end(zpx_one_ell_alternatives) ? *rule : SerifRule{}, weaken_i);
  move_ruled_out_back(taken);
  // take_strokes has removed these from the list, so they are placed by their scores again, or
  // merged with an equal reading that is already back.
  for (ZPX_GUESS& guess : taken) zpx_readd_guess(guesses, std::move(guess));
}

}  // namespace zelk
