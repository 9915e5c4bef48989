// The marks at the start of text lines, and the tests that tell which of them are bullets.
#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "engine/postprocess/letters/page_letters.h"

namespace zelk {

class CLUMP;

inline constexpr char16_t bullet_code = u'\u2022';

// In pixels.
struct BulletLimits {
  explicit BulletLimits(Resolution dpi)
      : x_tolerance(std::max(2, dpi.x / 100)),
        y_tolerance(std::max(2, dpi.y / 100)),
        min_width(std::max(4, 2 * dpi.x / 75)),
        min_height(std::max(4, 2 * dpi.y / 75)),
        min_gap(dpi.x / 20),
        max_squared_text_distance(dpi.x * dpi.x / 9 + 3200),
        max_pair_distance(dpi.y * 3 / 2) {}

  int x_tolerance;
  int y_tolerance;
  int min_width;
  int min_height;
  int min_gap;  // between a bullet and its text
  int max_squared_text_distance;
  int max_pair_distance;  // between the bullets of a page that has only two
};

// By the proportions of the box. From `dash` on they are flat.
enum class BulletShape { square, upright, round, oval, arrow, tick, pointer, dash, short_dash, medium_dash };

// The numbers appear in the debug window.
enum class BulletRejection {
  none = 0,
  pointer_without_letter = 2,
  not_read_as_pointer = 3,
  too_small = 7,
  no_text_near = 8,
  no_text_after = 9,
  not_at_line_start = 11,
  not_a_first_word = 13,
  shares_letter = 14,
  shares_letter_with_previous = 15,
  too_close_to_text = 16,
  in_table = 17,
  below_baseline = 18,
  before_symbol = 19,
  before_full_stop = 20,
  text_letter = 21,
  stroke_letter = 22,
  alone = 23,
  far_from_partner = 24,
  far_from_head = 25,
  no_shape = 26,
  outside_zone = 27,
};

struct BulletCandidate {
  const CLUMP* clump = nullptr;
  tagRECT box;
  std::optional<BulletShape> shape;
  float fill = 0;  // the share of the clump's box that is ink
  BulletRejection rejection = BulletRejection::none;

  // The letters that it was read as. When there are none, `first_letter` is the start of the text beside it.
  int letter_count = 0;
  int first_letter = -1;
  int last_letter = -1;
  int gap = 0;  // to the text

  bool alive() const { return rejection == BulletRejection::none; }
};

std::optional<BulletShape> bullet_shape_class(const tagRECT& box, const BulletLimits& limits);

// One for each line start, each judged by itself.
std::vector<BulletCandidate> find_bullet_candidates(const POLY_BASE_ILIST& text_regions, const PageLetters& letters,
                                                    const BulletLimits& limits);
// Rejects those that have no like company. Corrects the one letter of a long list that was read differently.
void judge_bullet_groups(std::span<BulletCandidate> candidates, const PageLetters& letters, const BulletLimits& limits);

// Does nothing unless the tunable "postprocess_display_bullets" is set.
void display_bullets(std::span<const BulletCandidate> candidates, const CPage& page);

}  // namespace zelk
