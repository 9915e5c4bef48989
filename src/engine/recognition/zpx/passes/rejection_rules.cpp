/*
 * Settles pairs of characters that the distance to a prototype confuses, by looking at chosen
 * pixels of the template. The rules run in three steps: collect the matched codes, decide which to
 * reject, and only then zero the scores, so that the rule for one code can depend on another
 * having matched. The remaining entry points change nothing and answer yes or no, to filter
 * built-in prototypes, to part Y from the yen sign and to doubt a "1". All of them read pixels
 * through Picture, which keeps a reference to the bits and must not outlive them.
 */
#include "engine/recognition/zpx/passes/rejection_rules.h"

#include <algorithm>
#include <bit>

#include "engine/recognition/zpx/data/file_format.h"
#include "engine/recognition/zpx/data/shape_tables.h"

namespace zelk {
namespace {

constexpr int pound_sign = 163;
constexpr int yen_sign = 165;

enum Third { left, middle, right };

// The template by rows. Masks are written as they look: the highest bit is the leftmost of a third's four pixels.
class Picture {
 public:
  explicit Picture(const ZpxTemplateBits& bits) : bits_(bits) {}

  // A word holds a block of four by four pixels with its top row in the highest bits, and three
  // words make a band of four rows. Row 5 of the right third is in word 1 * 3 + 2 = 5, shifted
  // down by 4 * (3 - 1) = 8.
  int nibble(int row, Third third) const { return bits_.word(row / 4 * 3 + third) >> 4 * (3 - row % 4) & 0b1111; }
  bool any(int row, Third third, int mask) const { return (nibble(row, third) & mask) != 0; }
  bool all(int row, Third third, int mask) const { return (nibble(row, third) & mask) == mask; }
  bool any(int first_row, int last_row, Third third, int mask) const {
    return count(first_row, last_row, third, mask) > 0;
  }
  // The rows with ink under the mask.
  int count(int first_row, int last_row, Third third, int mask) const {
    int rows = 0;
    for (int row = first_row; row <= last_row; ++row) rows += any(row, third, mask);
    return rows;
  }

 private:
  const ZpxTemplateBits& bits_;
};

// A wide top over a foot that keeps away from both sides.
bool is_t_rather_than_i(const Picture& picture) {
  const int corner = picture.nibble(0, left) << 4 | picture.nibble(1, left);
  // Adding 4 carries into the upper row when the two leftmost pixels of row 1 are both black. So
  // 1111 above 1100 gives 252 + 4 = 256, which has none of the tested bits, and the solid corner
  // rules out a T. A lone corner pixel, 1000 above 0000, gives 132 and fails too.
  if (!picture.any(0, left, 0b1110) || ((corner + 4) & 0b0111'0000) == 0) return false;
  const bool starts_far_left = picture.all(0, left, 0b1100) || picture.all(0, left, 0b0110);
  const bool has_wide_top = picture.all(0, right, 0b0110) || (starts_far_left && picture.all(0, right, 0b0011));
  return has_wide_top && !picture.any(11, right, 0b0111) && !picture.any(11, left, 0b1110);
}

// The upper half is closed on the right and open on the left.
bool cannot_be_five(const Picture& picture) {
  return picture.any(2, 3, right, 0b0011) && picture.any(4, right, 0b0011) && !picture.any(3, 5, left, 0b1110);
}

bool is_rejected(int code, const Picture& picture, const ZpxBox& box) {
  const bool corner_is_black = picture.any(0, left, 0b1000);
  switch (code) {
    case '3':
      return picture.count(2, 9, left, 0b1111) == 8;
    case '4':
      return corner_is_black;
    case '5':
      return cannot_be_five(picture);
    case 'B':
      return !corner_is_black && !(picture.any(2, right, 0b0111) && picture.any(3, right, 0b0111));
    case 'b':
      return !corner_is_black && !picture.any(11, left, 0b1000) && picture.count(2, 7, left, 0b1000) > 3 &&
             picture.any(0, middle, 0b1111);
    case 's':
      return 2 * (box.bottom - box.top) > 3 * (box.right - box.left) && picture.count(5, 8, left, 0b1000) == 4;
    case pound_sign:
      return (picture.any(0, left, 0b1100) || picture.any(1, left, 0b1000)) &&
             zpx_shapes.code_page != windows_central_european && zpx_shapes.code_page != windows_cyrillic;
    default:
      return false;
  }
}

// Of the four leftmost pixels of a row.
constexpr bool has_gap(int nibble) {
  return nibble == 0b0101 || (nibble >= 0b1001 && nibble <= 0b1011) || nibble == 0b1101;
}
// Adding the lowest set bit to a run that starts at the left edge carries out of the nibble: 1100
// + 0100 = 10000, but 0110 + 0010 = 1000.
constexpr bool is_flush_left(int nibble) { return nibble == 0 || nibble + (nibble & -nibble) == 0b10000; }

// Whether the ink of a row's left two thirds falls into two runs.
bool is_broken(int left_nibble, int middle_nibble) {
  if (left_nibble == 0) return has_gap(middle_nibble);
  if (has_gap(left_nibble)) return true;
  // An even left nibble ends in white, so any black in the middle third starts a second run. An
  // odd one touches the border: 0011 before 1100 is one run, 0011 before 0110 is two.
  return left_nibble % 2 == 0 ? middle_nibble != 0 : !is_flush_left(middle_nibble);
}

}  // namespace

void zpx_apply_rejection_rules(std::span<ZPX_MATCH> matches, const ZpxTemplateBits& bits, const ZpxBox& box) {
  const Picture picture(bits);
  ZpxCodeSet matched;
  for (const ZPX_MATCH& match : matches) matched[match.code] = true;

  ZpxCodeSet rejected;
  for (const int code : std::initializer_list<int>{'3', '4', '5', 'B', 'b', 's', pound_sign}) {
    rejected[code] = matched[code] && is_rejected(code, picture, box);
  }
  // Exactly one of the two goes, and only when both matched; a Y or a yen sign on its own is not
  // questioned.
  if (matched['Y'] && matched[yen_sign]) rejected.set(zpx_template_profile_test(bits) ? 'Y' : yen_sign);
  rejected['I'] = matched['T'] && is_t_rather_than_i(picture);
  for (ZPX_MATCH& match : matches) {
    if (rejected[match.code]) match.score = 0;
  }
}

bool zpx_builtin_may_match(int code, const ZpxTemplateBits& bits, const ZpxBox& box) {
  const Picture picture(bits);
  if (code == 'n') {
    return picture.nibble(0, middle) != 1 || picture.nibble(1, middle) != 1 || picture.any(2, 3, middle, 0b1111);
  }
  if (code != 'J') return true;
  return (picture.any(0, right, 0b0011) || picture.any(1, right, 0b0001)) && !picture.any(10, right, 0b0001) &&
         !picture.any(11, right, 0b0011) && box.right - box.left >= (box.bottom - box.top) / 2;
}

bool zpx_template_profile_test(const ZpxTemplateBits& bits) {
  const Picture picture(bits);
  // Within the left half. Each pair of rows shares the two middle columns of its upper row.
  const auto indent = [&](int row) {
    const unsigned pixels = picture.nibble(row, left) << 2 | picture.nibble(row & ~1, middle) >> 2;
    // The number of white pixels before the first black one: 0 for black in the first column, 6
    // for an empty row.
    return 6 - static_cast<int>(std::bit_width(pixels));
  };
  int outwards = 0;
  bool moves_in = false;
  for (int row = 4; row < 9; ++row) {
    const int step = indent(row) - indent(row + 1);
    outwards += std::max(step, 0);
    moves_in |= step < 0;
  }
  return outwards > 1 && moves_in;
}

bool zpx_one_is_unlikely(const ZpxTemplateBits& bits) {
  const Picture picture(bits);
  const auto broken = [&](int row) { return is_broken(picture.nibble(row, left), picture.nibble(row, middle)); };
  return broken(1) || (broken(2) && broken(3));
}

}  // namespace zelk
