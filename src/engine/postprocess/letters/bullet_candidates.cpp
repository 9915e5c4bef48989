// Judges each mark at the start of a line by its shape, its place and the letters that it was read as.
#include "engine/postprocess/letters/bullet_candidates.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string_view>

#include "engine/geometry/region/region.h"
#include "engine/model/choice/choice.h"
#include "engine/model/clump/candidate.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

using enum BulletRejection;

struct Proportion {
  int width;
  int height;
};

// In the order of BulletShape.
constexpr std::array<Proportion, 10> bullet_proportions{
    {{1, 1}, {24, 31}, {29, 28}, {30, 36}, {37, 18}, {59, 53}, {13, 26}, {41, 8}, {22, 8}, {15, 4}}};

constexpr char16_t pointer_code = u'\u25BA';
constexpr std::u16string_view sure_bullet_codes = u"\u2022\u220E\u25CA\u25BA";
constexpr std::u16string_view text_codes = u"!\"%123456789=ABCDEFGHIJKMRTXYZ[]_abciklmpsxyz{|}\u00C0\u00C1¼½¾⅓⅔⅛⅜⅝⅞";
constexpr std::u16string_view stroke_codes = u"!123456789Iil|";

constexpr int min_bullet_side = 6;
constexpr int letters_after_first = 4;
constexpr int max_gap_within_word = 10;
constexpr int min_dash_aspect = 5;

bool is_among(const LETTER& letter, std::u16string_view codes) { return is_one_of(letter.code, codes); }
bool is_text_code(const LETTER& letter) { return is_among(letter, text_codes); }
bool is_stroke_code(const LETTER& letter) { return is_among(letter, stroke_codes); }

const CLUMPGRP* chosen_character(const CLUMP& clump) {
  for (const CLUMPGRP& group : clump.groups) {
    if (group.flag(CLUMPGRP_FLAGS::combined)) return &group;
  }
  return clump.groups.front();
}

void add_line_starts(const POLY_REGN& region, std::vector<BulletCandidate>& candidates) {
  const CLUMP* previous = nullptr;
  for (const CLUMP* clump = region.clumps.front(); clump && !clump->groups.empty();) {
    const CLUMPGRP& character = *chosen_character(*clump);
    if (!previous || previous->box.bottom < clump->box.top || clump->flag(CLUMP_FLAGS::lone_mark)) {
      BulletCandidate& candidate = candidates.emplace_back();
      candidate.clump = clump;
      candidate.box = to_rect(character.box);
      candidate.fill = static_cast<float>(clump->area()) / static_cast<float>(std::max(clump->box.area(), 1));
    }
    previous = clump;
    clump = character.end;
  }
}

class BulletJudge {
 public:
  BulletJudge(const PageLetters& letters, const BulletLimits& limits) : letters_(letters), limits_(limits) {}

  BulletRejection judge_place(BulletCandidate& candidate) const {
    if (const BulletRejection reason = match_letters(candidate); reason != none && !reinstate(candidate)) return reason;
    if (is_too_small(candidate)) return too_small;
    if (candidate.letter_count == 0 && !find_text_beside(candidate)) return no_text_near;
    if (candidate.first_letter + 1 == letters_.count()) return no_text_after;
    return candidate.letter_count == 0 ? none : judge_line_position(candidate);
  }

  BulletRejection judge_reading(const BulletCandidate& candidate) const {
    const LETTER& first = letters_[candidate.first_letter];
    if (is_too_close(candidate)) return too_close_to_text;
    if (candidate.shape == BulletShape::dash && is_under_equals_sign(candidate.box)) return before_symbol;
    if (letters_.in_table(candidate.first_letter)) return in_table;
    if (candidate.box.top > first.baseline) return below_baseline;
    if (candidate.letter_count == 1) return judge_single_letter(first, *text_after(candidate.first_letter));
    if (candidate.letter_count > 1) {
      return is_stroke_code(first) || is_stroke_code(letters_[candidate.last_letter]) ? stroke_letter : none;
    }
    const CZone* zone = letters_.zone_of(candidate.first_letter);
    return zone && zone->RectInZone(candidate.box) ? none : outside_zone;
  }

 private:
  // The next letter of the line, spaces aside, if it lies wholly to the right.
  const LETTER* text_after(int index) const {
    for (int next = index + 1; next < letters_.count() && !letters_[next - 1].ends_line(); ++next) {
      if (!letters_[next].is_space()) return letters_[next].left >= letters_[index].right() ? &letters_[next] : nullptr;
    }
    return nullptr;
  }

  BulletRejection match_letters(BulletCandidate& candidate) const {
    candidate.shape = bullet_shape_class(candidate.box, limits_);
    if (!candidate.shape) return no_shape;
    const std::span<const LETTER> letters = letters_.all();
    for (int index = 0; index < std::ssize(letters); ++index) {
      if (candidate.letter_count > 0 && index > candidate.first_letter + letters_after_first) break;
      if (letters[index].is_space() || !letters[index].rect().overlaps(candidate.box)) continue;
      if (candidate.letter_count++ == 0) candidate.first_letter = index;
      candidate.last_letter = index;
    }
    if (candidate.shape != BulletShape::pointer) return none;
    if (candidate.letter_count != 1) return pointer_without_letter;
    return letters[candidate.first_letter].code == pointer_code ? none : not_read_as_pointer;
  }

  // A letter that was read as a bullet may have a better box than the character that the candidate came from.
  bool reinstate(BulletCandidate& candidate) const {
    for (int index = 0; const LETTER& letter : letters_.all()) {
      const int here = index++;
      if (letter.left != candidate.box.left || letter.top != candidate.box.top) continue;
      if (!letters_.starts_line(here) || !ends_word(letter) || !is_among(letter, sure_bullet_codes)) continue;
      candidate.shape = bullet_shape_class(letter.rect(), limits_);
      if (!candidate.shape) continue;
      candidate.box = letter.rect();
      candidate.first_letter = candidate.last_letter = here;
      candidate.letter_count = 1;
      return true;
    }
    return false;
  }

  bool is_too_small(const BulletCandidate& candidate) const {
    const tagRECT& box = candidate.box;
    if (box.height() >= limits_.min_height && box.width() >= limits_.min_width) return false;
    if (candidate.shape >= BulletShape::dash) return false;
    if (std::min(box.width(), box.height()) < min_bullet_side || candidate.shape != BulletShape::square) return true;
    if (candidate.letter_count == 0) return std::abs(box.height() - box.width()) >= 2;
    // Unlike a full stop, a small bullet is raised.
    const LETTER* next = candidate.letter_count == 1 ? text_after(candidate.first_letter) : nullptr;
    return !next || box.bottom >= next->bottom();
  }

  // Rows count for more than columns, though less so where the letter spans the rows of the box.
  static std::int64_t squared_distance(const tagRECT& box, const LETTER& letter) {
    const std::int64_t dx = letter.left - box.left;
    const std::int64_t top = letter.top - box.top;
    const std::int64_t bottom = letter.bottom() - box.bottom;
    const int weight = bottom > 0 && top < 0 ? 2 : 4;
    return dx * dx / 2 + (top * top + bottom * bottom) * weight;
  }

  bool find_text_beside(BulletCandidate& candidate) const {
    std::int64_t least = limits_.max_squared_text_distance;
    int nearest = -1;
    for (int index = 0; index < letters_.count(); ++index) {
      const LETTER& letter = letters_[index];
      if (letter.is_space() || letter.left <= candidate.box.right || squared_distance(candidate.box, letter) >= least) {
        continue;
      }
      least = squared_distance(candidate.box, letter);
      nearest = index;
    }
    if (nearest < 0) return false;
    if (const LETTER* before = letters_.at(nearest - 1); before && before->left > candidate.box.right) {
      const int gap = letters_[nearest].left - before->right();
      if (!ends_word(*before) && gap >= 0 && gap < max_gap_within_word) --nearest;
    }
    candidate.first_letter = nearest;
    candidate.gap = letters_[nearest].left - candidate.box.right;
    return true;
  }

  BulletRejection judge_line_position(BulletCandidate& candidate) const {
    const LETTER& last = letters_[candidate.last_letter];
    const bool single = candidate.letter_count == 1;
    if (!letters_.starts_line(candidate.first_letter) || last.ends_line()) {
      return single ? not_at_line_start : not_a_first_word;
    }
    if (!single && candidate.first_letter > 0 && !ends_word(last)) return not_a_first_word;
    const LETTER* next = text_after(candidate.last_letter);
    if (!next) return no_text_after;
    candidate.gap = next->left - (single ? std::max(candidate.box.right, last.right()) : candidate.box.right);
    return none;
  }

  // Only a solid mark may stand close to its text.
  bool is_too_close(const BulletCandidate& candidate) const {
    constexpr double solid_fill = 0.82;
    constexpr double very_solid_fill = 0.85;
    constexpr int very_close_gap = 3;
    constexpr int bullet_allowance = 5;
    const int gap = candidate.gap;
    const bool close = (gap <= limits_.min_gap && candidate.fill < solid_fill) ||
                       (gap <= very_close_gap && candidate.fill < very_solid_fill);
    const bool read_as_bullet = candidate.letter_count == 1 && letters_[candidate.first_letter].code == bullet_code;
    return close && !(read_as_bullet && gap + bullet_allowance > limits_.min_gap);
  }

  // As the third of the bars that stand for a menu.
  bool is_under_equals_sign(const tagRECT& dash) const {
    const int tolerance = dash.width() / 8;
    return std::ranges::any_of(letters_.all(), [&](const LETTER& letter) {
      const int gap = dash.top - letter.bottom();
      return letter.code == u'=' && std::abs(letter.left - dash.left) <= tolerance &&
             std::abs(letter.right() - dash.right) <= tolerance && gap >= 0 && 2 * gap <= dash.width();
    });
  }

  static BulletRejection judge_single_letter(const LETTER& letter, const LETTER& next) {
    constexpr double min_height_ratio = 1.5;
    constexpr int min_height_lead = 3;
    const bool much_higher =
        letter.height >= min_height_ratio * next.height && letter.height >= next.height + min_height_lead;
    if (next.code == u'.' && !much_higher) return before_full_stop;
    if (next.code == bullet_code || next.code == u'=') return before_symbol;
    // In an index, the initials of "voices", "volume" and "vowels" stand in a column, too.
    const bool begins_word = ChrUIsAlpha(letter.code) && !ends_word(letter);
    // "v" is a word in Czech, and lines that begin with it would be given a tick.
    const bool is_word = ChrUIsAlpha(letter.code) && !letter.in_suspect_word();
    return is_text_code(letter) || begins_word || is_word ? text_letter : none;
  }

  const PageLetters& letters_;
  const BulletLimits& limits_;
};

}  // namespace

std::optional<BulletShape> bullet_shape_class(const tagRECT& box, const BulletLimits& limits) {
  if (box.height() >= 2 && box.width() > min_dash_aspect * box.height()) return BulletShape::dash;
  for (std::size_t shape = 0; shape < bullet_proportions.size(); ++shape) {
    const auto [width, height] = bullet_proportions[shape];
    const int misfit = std::abs(width * box.height() - height * box.width());
    if (misfit < height * limits.x_tolerance && misfit < width * limits.y_tolerance) return BulletShape(shape);
  }
  return std::nullopt;
}

std::vector<BulletCandidate> find_bullet_candidates(const POLY_BASE_ILIST& text_regions, const PageLetters& letters,
                                                    const BulletLimits& limits) {
  std::vector<BulletCandidate> candidates;
  for (const POLY_REGN& region : only<POLY_REGN>(text_regions)) add_line_starts(region, candidates);

  const BulletJudge judge(letters, limits);
  for (BulletCandidate& candidate : candidates) candidate.rejection = judge.judge_place(candidate);
  for (std::size_t index = 1; index < candidates.size(); ++index) {
    BulletCandidate& previous = candidates[index - 1];
    if (!previous.alive() || previous.first_letter != candidates[index].first_letter) continue;
    previous.rejection = shares_letter;
    candidates[index].rejection = shares_letter_with_previous;
  }
  for (BulletCandidate& candidate : candidates) {
    if (candidate.alive()) candidate.rejection = judge.judge_reading(candidate);
  }
  return candidates;
}

}  // namespace zelk
