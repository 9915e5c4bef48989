// A zone of specks or strokes is read as a few unsure, thin letters of uneven size.
#include "engine/postprocess/zones/consolidation/zone_judge.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string_view>

#include "engine/geometry/rects/polygon_rects.h"
#include "engine/model/choice/choice.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

using std::int64_t;

// Counts of letters.
constexpr int max_doubted_letters = 150;
constexpr int letters_of_a_text_line = 8;
constexpr int max_mismatched_pdf_letters = 9;
constexpr int max_measured_letters = 14;
constexpr int max_letters_of_a_streak = 19;

// Error estimates.
constexpr int sure_error = 64;
constexpr int doubtful_zero_error = 68;
constexpr int unsure_error = 96;

constexpr char16_t unread_code = 0x7F7F;
constexpr int streak_aspect_ratio = 10;
constexpr double max_speck_square_inches = 0.125;

// In an even row of letters, in pixels.
constexpr int even_deviation = 3;
constexpr int even_height_variance = 6;
constexpr int even_width_variance = 20;
constexpr int even_top_variance = 4;

bool is_digit_like(const LETTER& letter) { return is_one_of(letter.code, u"0123456789|lI"); }
bool is_separator(const LETTER& letter) { return is_one_of(letter.code, u",./"); }
bool is_flat_zero(const LETTER& letter) { return letter.code == u'0' && 6 * letter.height < 5 * letter.width; }
bool nearly_fills(int length, int whole) { return 10 * length > 9 * whole; }
bool is_thin_or_punct_char(const LETTER& letter) {
  return is_one_of(letter.code, u"()[]{}!?>#%&@\\^_|~$+/*-.,`ilxI1„‚…");
}

// What the letters say; none when the surroundings must decide.
using Verdict = std::optional<ZoneKind>;
constexpr Verdict in_doubt = std::nullopt;

struct Spread {
  int64_t mean = 0;
  int64_t variance = 0;

  bool is_near(int value) const { return std::abs(value - mean) <= even_deviation; }
};

Spread spread_of(std::span<const LETTER> letters, std::uint16_t LETTER::*measure) {
  Spread spread;
  for (const LETTER& letter : letters) spread.mean += letter.*measure;
  spread.mean /= std::ssize(letters);
  for (const LETTER& letter : letters) {
    spread.variance += (letter.*measure - spread.mean) * (letter.*measure - spread.mean);
  }
  if (letters.size() >= 3) spread.variance /= std::ssize(letters) - 1;
  return spread;
}

// All zero for a zone with many letters.
struct LetterSizes {
  Spread height;
  Spread width;
  Spread top;

  explicit LetterSizes(std::span<const LETTER> letters) {
    if (letters.size() > max_measured_letters) return;
    height = spread_of(letters, &LETTER::height);
    width = spread_of(letters, &LETTER::width);
    top = spread_of(letters, &LETTER::top);
  }

  // Thin letters are no strokes when they stand in an even row, as in "III".
  bool is_in_even_row(const LETTER& letter) const {
    const bool row_is_even = height.variance < even_height_variance && width.variance < even_width_variance &&
                             top.variance < even_top_variance;
    return row_is_even && height.is_near(letter.height) && width.is_near(letter.width) && top.is_near(letter.top);
  }
};

// As beside each other in a line of figures or capitals.
bool are_level(const LETTER& letter, const LETTER& other) {
  const int tolerance = std::min(letter.height, other.height) / 10;
  return std::abs(letter.top - other.top) <= tolerance &&
         std::abs(letter.top + letter.height - other.top - other.height) <= tolerance;
}

// Marks of dirt pass for thin letters, but never most of them for sure ones. Else "11.11", "$1,111" and "III." would go
// where they stand alone on a sheet.
bool is_read_clearly(std::span<const LETTER> letters) {
  // The I of clear print has 66, as it may be an l. Of the dirt on 230 scans, the surest had a letter of 84.
  constexpr int max_clear_error = 72;
  constexpr std::ptrdiff_t letters_of_short_lines = 8;
  const auto is_clear = [](const LETTER& letter) { return letter.error_estimate() <= max_clear_error; };
  const auto is_clear_character = [&](const LETTER& letter) {
    return is_clear(letter) && (ChrUIsAlNum(letter.code) || letter.code == u'%');
  };
  // Where a zero looks like an O and a one like an l, the figures of "100.00%" are in doubt. Strokes and rings of dirt
  // pass for them, too, but do not stand level with a sure character.
  const auto is_level_figure = [&](const LETTER& letter) {
    return is_one_of(letter.code, u"01OIl") && std::ranges::any_of(letters, [&](const LETTER& other) {
             return is_clear_character(other) && are_level(letter, other);
           });
  };
  const auto count = std::ssize(letters);
  const auto clear = std::ranges::count_if(letters, is_clear);
  const auto characters = std::ranges::count_if(letters, is_clear_character);
  const auto figures = std::ranges::count_if(
      letters, [&](const LETTER& letter) { return !is_clear(letter) && is_level_figure(letter); });
  if (characters == 0) return false;
  if (clear + figures == count) return true;
  return count >= letters_of_short_lines && 4 * (clear + figures) >= 3 * count && 2 * (characters + figures) >= count;
}

struct LetterTally {
  int lines = 0;
  int digit_lines = 0;
  int ones = 0;
  int flat_zeros = 0;
  int unread = 0;
  int digits = 0;
  int plain = 0;
  int unsure = 0;
  int64_t plain_area = 0;
  int64_t unsure_area = 0;

  LetterTally(std::span<const LETTER> records, const LetterSizes& sizes) {
    int line_letters = 0;
    int line_digits = 0;
    for (const LETTER& letter : records) {
      if (letter.ends_line()) {
        ++lines;
        digit_lines += line_digits > 3 * line_letters / 4;
        line_letters = line_digits = 0;
      }
      if (letter.is_space()) continue;
      // Else a column such as "1, 0, -1, -2" beside the axis of a chart would not count as numbers.
      const bool may_be_minus = letter.code == u'-' && line_letters == 0;
      line_letters += !may_be_minus;
      add(letter, sizes);
      line_digits += letter.error_estimate() <= unsure_error && (is_digit_like(letter) || is_separator(letter));
    }
    lines = std::max(lines, 1);
    if (digits <= 3 && unsure >= ones) unsure -= ones;
  }

  void add(const LETTER& letter, const LetterSizes& sizes) {
    ones += letter.code == u'1';
    flat_zeros += is_flat_zero(letter);
    if (letter.code == unread_code) {
      ++unread;
      return;
    }
    digits += letter.error_estimate() <= unsure_error && is_digit_like(letter);
    const bool is_plain =
        letter.error_estimate() <= sure_error && (!is_thin_or_punct_char(letter) || sizes.is_in_even_row(letter));
    ++(is_plain ? plain : unsure);
    (is_plain ? plain_area : unsure_area) += letter.rect().area();
  }
};

Verdict judge_lone_letter(const LETTER& letter, const tagRECT& box, Resolution dpi) {
  // In hundredths of an inch.
  constexpr int small_letter_size = 11;
  constexpr int small_one_size = 8;
  const int64_t square_inch = int64_t{dpi.x} * dpi.x;
  const int64_t width_squared = int64_t{box.width()} * box.width();
  // No dictionary confirms the initial in a form's box, or the grade in a list. That alone makes it no speck.
  const bool is_doubtful = letter.error >= unsure_error && letter.error_estimate() > sure_error;
  const bool unsure_and_as_wide = is_doubtful && nearly_fills(letter.width, box.width());
  if (box.height() > box.width()) {
    const bool small = letter.size < small_letter_size * dpi.y / 100;
    if (unsure_and_as_wide && small && nearly_fills(letter.height, box.height()) && !is_digit_like(letter))
      return in_doubt;
  } else if (letter.code == u'1') {
    if (unsure_and_as_wide && letter.size < small_one_size * dpi.y / 100 && letter.height < letter.width)
      return in_doubt;
  } else if (letter.code == u'0') {
    const bool under_tenth_inch = width_squared < square_inch / (10 * 10);
    if (letter.error >= doubtful_zero_error && under_tenth_inch) return in_doubt;
  }
  const bool over_sixth_inch = width_squared > square_inch / (6 * 6);
  return letter.code == u'.' && over_sixth_inch ? ZoneKind::noise : ZoneKind::text;
}

int votes_against_text(const LetterTally& tally, int count, const tagRECT& box) {
  constexpr int max_sparse_letters = 27;
  constexpr int max_sparse_plain_letters = 7;
  const bool few_and_none_plain = count < 3 && tally.plain == 0;
  const bool half_unread = count > 1 && tally.unread >= count / 2;
  const bool mostly_unsure = count > 3 && tally.unsure > count / 2 + count / 4;
  const bool hardly_any_plain = tally.plain < count / 4;
  const bool sparse = count <= max_sparse_letters && tally.plain <= max_sparse_plain_letters &&
                      tally.plain < count / 2 && tally.plain_area < box.area() / 8;
  const bool sparse_and_unread = sparse && count >= 4 && tally.unread >= std::max(count / 8, 1);
  return few_and_none_plain + half_unread + mostly_unsure + hardly_any_plain + sparse + sparse_and_unread;
}

bool is_voted_out(const LetterTally& tally, int count, const tagRECT& box) {
  const int votes = votes_against_text(tally, count, box);
  const bool flat = 2 * box.height() <= box.width();
  const bool numeric = count > 9 && 4 * tally.digits > 3 * count;
  const bool long_line = tally.plain > 5 && 16 * box.height() < box.width();
  const bool filled_by_few = count < 4 && tally.unsure_area > box.area() / 4 + box.area() / 8;
  if (long_line) return false;
  if (filled_by_few) return votes >= 3;
  return votes >= (flat || numeric ? 2 : 1);
}

Verdict judge_by_tally(const PconZoneRec& zone, std::span<const LETTER> letters, Resolution dpi) {
  const int count = static_cast<int>(letters.size());
  const LetterSizes sizes(letters);
  const LetterTally tally(zone.letters, sizes);

  const bool page_number =
      letters.front().code == u'-' && letters.back().code == u'-' && count <= tally.digits + 3 && tally.digits <= 3;
  const bool column_of_numbers =
      tally.lines >= 4 && count / tally.lines <= 2 && tally.digit_lines > 3 * tally.lines / 4;
  if (page_number || column_of_numbers) return ZoneKind::text;

  // These come to 4096 and 8192 at 300 dpi.
  const int64_t wild_x_variance = int64_t{dpi.x} * dpi.x * 256 / 5625;
  const int64_t wild_y_variance = int64_t{dpi.y} * dpi.y * 512 / 5625;
  const bool scattered = sizes.top.variance > wild_y_variance;
  const bool punch_holes = scattered && tally.flat_zeros >= 2 && count < 2 * tally.lines && count <= 9 &&
                           tally.unsure >= count / 2 && zone.box.height() > 4 * zone.box.width();
  if (punch_holes) return ZoneKind::graphics;
  const bool jumbled = scattered && sizes.width.variance > wild_x_variance && sizes.height.variance > wild_y_variance;
  return jumbled || is_voted_out(tally, count, zone.box) ? in_doubt : ZoneKind::text;
}

// `letters` are those of the zone without its spaces.
Verdict judge_text_zone(const PconZoneRec& zone, std::span<const LETTER> letters, const CPage& page) {
  const int count = static_cast<int>(letters.size());
  if (count == 0) return in_doubt;
  const auto is_confirmed = [](const LETTER& letter) { return letter.marks.has(LetterMark::confirmed); };
  const auto is_mismatched = [](const LETTER& letter) { return letter.marks.has(LetterMark::doubtful); };
  if (count > max_doubted_letters || std::ranges::count_if(letters, is_confirmed) > count / 2) return ZoneKind::text;
  if (count >= letters_of_a_text_line && 4 * zone.box.height() < 3 * zone.box.width()) return ZoneKind::text;
  if (page.isTextualPdf() && count <= max_mismatched_pdf_letters && std::ranges::all_of(zone.letters, is_mismatched)) {
    return ZoneKind::graphics;
  }
  if (is_read_clearly(letters)) return ZoneKind::text;
  const Resolution dpi = GetImgDPI(page, IMAGEINDEX::recognition);
  if (count == 1) {
    if (const Verdict verdict = judge_lone_letter(letters[0], zone.box, dpi); verdict != ZoneKind::text) return verdict;
  }
  return judge_by_tally(zone, letters, dpi);
}

// Noise stands for empty paper.
ZoneKind classify_surrounding_cell(const tagRECT& cell, const PconZoneList& list) {
  int64_t text = 0;
  int64_t graphics = 0;
  for (const PconZoneRec& zone : list.records()) {
    if (zone.box == cell || IntersectRegions(zone.rects, {&cell, 1}) == 0) continue;
    if (zone.kind == ZoneKind::text) text += cell.area() + zone.area;
    if (zone.kind == ZoneKind::graphics) graphics += cell.area() + zone.area;
  }
  if (text + graphics < cell.area() / 2) return ZoneKind::noise;
  return text > 2 * graphics ? ZoneKind::text : ZoneKind::graphics;
}

struct NeighbourVotes {
  int text = 0;
  int graphics = 0;
  int noise = 0;
};

// The eight cells around the box vote, those at its corners half. A cell that reaches the page's edge abstains.
NeighbourVotes poll_surroundings(const tagRECT& box, const PconZoneList& list) {
  const ImageSize page = GetImgSize(list.page(), IMAGEINDEX::recognition);
  const tagRECT reach = box.grown(3 * (box.width() / 2), 3 * (box.height() / 2));
  const int columns[] = {reach.left, box.left, box.right, reach.right};
  const int rows[] = {reach.top, box.top, box.bottom, reach.bottom};
  NeighbourVotes votes;
  for (int row = reach.top > 0 ? 0 : 1; row < (reach.bottom < page.height ? 3 : 2); ++row) {
    for (int column = reach.left > 0 ? 0 : 1; column < (reach.right < page.width ? 3 : 2); ++column) {
      if (row == 1 && column == 1) continue;
      const ZoneKind kind =
          classify_surrounding_cell({columns[column], rows[row], columns[column + 1], rows[row + 1]}, list);
      const int weight = row == 1 || column == 1 ? 2 : 1;
      (kind == ZoneKind::text ? votes.text : kind == ZoneKind::graphics ? votes.graphics : votes.noise) += weight;
    }
  }
  return votes;
}

ZoneKind judge_zone_surroundings(const tagRECT& box, const PconZoneList& list, int letter_count) {
  if (letter_count <= max_letters_of_a_streak && box.height() > streak_aspect_ratio * box.width()) {
    return ZoneKind::noise;
  }
  const bool textual_pdf = list.page().isTextualPdf();
  const Resolution dpi = GetImgDPI(list.page(), IMAGEINDEX::recognition);
  if (!textual_pdf && static_cast<double>(box.area()) > max_speck_square_inches * dpi.x * dpi.y) {
    return ZoneKind::graphics;
  }
  NeighbourVotes votes = poll_surroundings(box, list);
  if (textual_pdf) votes.noise = 0;
  if (votes.graphics > std::max(votes.text, votes.noise)) return ZoneKind::graphics;
  return letter_count == 0 || votes.noise > std::max(votes.text, votes.graphics) ? ZoneKind::noise : ZoneKind::text;
}

}  // namespace

ZoneKind judge_zone(const PconZoneRec& zone, const PconZoneList& list) {
  std::vector<LETTER> letters = zone.letters;
  std::erase_if(letters, [](const LETTER& letter) { return letter.is_space(); });
  const Verdict verdict = judge_text_zone(zone, letters, list.page());
  return verdict ? *verdict : judge_zone_surroundings(zone.box, list, static_cast<int>(letters.size()));
}

}  // namespace zelk
