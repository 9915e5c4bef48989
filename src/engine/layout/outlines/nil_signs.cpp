// A row of "–" has no letter near, and each dash has the shape of a speck or of a piece of a rule. Taken for that, "no
// sales in 2023" would vanish from the accounts. But it stands in the middle of a row, with white above and below, and
// in a column of figures.

#include "engine/layout/outlines/nil_signs.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {
namespace {

constexpr double min_aspect = 1.6;       // of a hyphen in bold print
constexpr double min_solid_share = 0.7;  // of its box, where it slants
constexpr int min_thickness = 2;         // the scraps of a grid's pale rules are thinner
constexpr int long_aspect = 6;           // in small print a thin dash of two rows and a bit has 7.7
constexpr int dashes_per_inch = 5;       // of the longest dashes and the largest letters
constexpr int letters_per_inch = 30;     // of the smallest
constexpr int max_dashes = 1500;         // a page of more is dirty

// In heights of the letters nearby.
constexpr double max_length = 1.7;
constexpr double min_length = 0.28;  // the shortest hyphens have 0.31, and a worn full stop 0.2
constexpr double white_above = 0.55;
constexpr double white_beside = 0.8;
constexpr double row_reach = 1.3;  // the labels of a row may have two lines, and the dash stand between them

bool is_dash(const POLY_STEP& outline, int dpi) {
  const I2BOX& box = outline.box;
  if (box.width() < min_aspect * box.height() || box.height() < min_thickness || dashes_per_inch * box.width() > dpi ||
      !outline.children.empty()) {
    return false;
  }
  // The edges of a long thin one may lie in two rows of pixels.
  const int thickness = box.width() >= long_aspect * box.height() ? std::max(1, box.height() - 1) : box.height();
  return outline.area >= min_solid_share * thickness * box.width();
}

bool are_twins(const I2BOX& a, const I2BOX& b) {
  constexpr int slack = 2;  // in pixels
  return std::abs(a.width() - b.width()) <= slack + a.width() / 8 && std::abs(a.height() - b.height()) <= slack;
}
bool are_level_twins(const I2BOX& a, const I2BOX& b) { return a.v_overlap(b) > 0 && are_twins(a, b); }

class NilSearch {
 public:
  NilSearch(POLY_BASE& root, int dpi) : dpi_(dpi) {
    const I2BOX inside = root.box.grown(-1, -1);  // letters may be cut off at the page's edge
    for_each_in_tree(root, [&](POLY_BASE& node) {
      POLY_STEP* outline = node.as<POLY_STEP>();
      if (!outline || outline->area <= 0 || outline->box.height() * dashes_per_inch > dpi) return;
      all_.push_back(outline);
      if (is_dash(*outline, dpi) && inside.contains(outline->box)) dashes_.push_back(outline);
    });
    std::ranges::sort(all_, {}, place);
  }

  void mark() const {
    if (std::ssize(dashes_) > max_dashes) return;
    for (POLY_STEP* dash : dashes_) {
      if (stands_for_nothing(dash->box)) dash->set_custom_flag(POLY_CUSTOM::nil_sign);
    }
  }

 private:
  static int place(const POLY_STEP* outline) { return outline->box.centre_y(); }

  // Those within an inch above and below.
  std::span<POLY_STEP* const> near(const I2BOX& box) const {
    return {std::ranges::lower_bound(all_, box.centre_y() - dpi_, {}, place),
            std::ranges::upper_bound(all_, box.centre_y() + dpi_, {}, place)};
  }

  // That of the capitals and figures nearby; 0 if there are no letters. Pieces of broken ones are lower.
  int letter_height_near(const I2BOX& dash) const {
    std::vector<int> heights;
    for (const POLY_STEP* other : near(dash)) {
      if (other->box.height() * letters_per_inch >= dpi_) heights.push_back(other->box.height());
    }
    if (heights.empty()) return 0;
    const auto high = heights.begin() + std::ssize(heights) * 3 / 4;
    std::ranges::nth_element(heights, high);
    return *high;
  }

  bool stands_in_table(const I2BOX& dash, int letter_height) const {
    bool in_row = false;
    bool in_column = false;
    for (const POLY_STEP* outline : near(dash)) {
      const I2BOX& other = outline->box;
      if (&other == &dash) continue;
      const bool is_twin = are_twins(other, dash);
      if (!is_twin && 2 * other.height() < letter_height) continue;
      const int rise = std::abs(other.centre_y() - dash.centre_y());
      const int gap = -dash.h_overlap(other);
      in_column |= gap <= dash.width() && rise > letter_height;
      in_row |= gap > 0 && (is_twin ? other.v_overlap(dash) > 0 : rise < row_reach * letter_height);
    }
    return in_row && in_column;
  }

  // A rule, an underscore, the bar of a fraction and a minus have letters close by.
  bool stands_clear(const I2BOX& dash, int letter_height) const {
    return std::ranges::none_of(near(dash), [&](const POLY_STEP* other) {
      return &other->box != &dash && !are_level_twins(other->box, dash) &&
             -other->box.v_overlap(dash) < white_above * letter_height &&
             -other->box.h_overlap(dash) < white_beside * letter_height;
    });
  }

  // As most letters of its line are to an underscore. A dash passes between them, or between the two lines of a label.
  // In letters of double width, the point of an amount is as flat and stands as clear, but on the line.
  bool stands_at_foot_of_letters(const I2BOX& dash, int letter_height) const {
    constexpr double highest_underscore = -0.12;  // in letter heights; that of Roboto touches the baseline
    constexpr double lowest_underscore = 0.3;
    constexpr double lowest_dash = 0.8;
    constexpr double lift_of_point = 0.08;
    int balance = 0;
    for (const POLY_STEP* outline : near(dash)) {
      const I2BOX& letter = outline->box;
      if (2 * letter.height() < letter_height) continue;
      const double drop = static_cast<double>(dash.top - letter.bottom) / letter_height;
      const bool is_on_line = std::abs(dash.bottom - letter.bottom) <= lift_of_point * letter_height;
      if (is_on_line || (drop >= highest_underscore && drop < lowest_underscore)) {
        ++balance;
      } else if ((drop >= lowest_underscore && drop < lowest_dash) ||
                 (drop < highest_underscore && letter.top < dash.top)) {
        --balance;
      }
    }
    return balance > 0;
  }

  // Of a dashed rule or a leader, which goes on and on.
  bool is_piece_of_row(const I2BOX& dash, int letter_height) const {
    constexpr int max_marks = 3;  // as in "---"
    I2BOX row = dash;
    int marks = 1;
    for (int before = 0; marks != before && marks <= max_marks;) {
      before = marks;
      for (const POLY_STEP* outline : near(dash)) {
        const I2BOX& other = outline->box;
        if (row.contains(other) || !are_level_twins(other, dash) ||
            -row.h_overlap(other) >= white_beside * letter_height) {
          continue;
        }
        row |= other;
        ++marks;
      }
    }
    return marks > max_marks;
  }

  bool stands_for_nothing(const I2BOX& dash) const {
    const int letter_height = letter_height_near(dash);
    return dash.width() <= max_length * letter_height && dash.width() >= min_length * letter_height &&
           stands_clear(dash, letter_height) && stands_in_table(dash, letter_height) &&
           !stands_at_foot_of_letters(dash, letter_height) && !is_piece_of_row(dash, letter_height);
  }

  const int dpi_;
  std::vector<POLY_STEP*> all_;
  std::vector<POLY_STEP*> dashes_;
};

}  // namespace

void mark_nil_signs(POLY_BASE& root, int dpi) { NilSearch(root, dpi).mark(); }

}  // namespace zelk
