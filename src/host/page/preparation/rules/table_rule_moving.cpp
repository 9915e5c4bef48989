#include "host/page/preparation/rules/table_rule_moving.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"

namespace zelk {
namespace {

constexpr int min_touching = 2;              // of the feet on the rules, side by side, in text heights
constexpr double max_across = 0.4;           // of the letters at the rules: the descenders
constexpr double way_from_letters = 0.2;     // by which the rules are moved, in text heights
constexpr int clearance_beside_letters = 2;  // of a rule that is moved, in pixels

void fill(CImage& image, const std::vector<tagRECT>& places, bool are_mirrored, int value) {
  for (const tagRECT& place : places) {
    const tagRECT on_page = are_mirrored ? mirrored(place) : place;
    image.FillRect(&on_page, value);
  }
}

CImage whole(const Ruling& ruling, bool is_mirrored) {
  CImage rules = ruling.ink;
  for (const ThinLine& line : ruling.lines) fill(rules, line.footholds(), is_mirrored, 1);
  return rules;
}

CImage without_passages(CImage seams, const Ruling& ruling, bool is_mirrored) {
  for (const ThinLine& line : ruling.lines) fill(seams, line.passages(), is_mirrored, 0);
  return seams;
}

// For areas of a few pixels.
bool has_ink(const CImage& image, const tagRECT& area) {
  for (int y = area.top; y < area.bottom; ++y) {
    for (int x = area.left; x < area.right; ++x) {
      if (image.GetPixel(x, y) == 1) return true;
    }
  }
  return false;
}
bool has_ink_above(const CImage& image, const tagRECT& part) { return image.GetPixel(part.left, part.top - 1) == 1; }
bool has_ink_below(const CImage& image, const tagRECT& part) { return image.GetPixel(part.left, part.bottom) == 1; }

// Of all level rules, a column of pixels at a time.
std::vector<tagRECT> level_courses(const ThinLines& lines) {
  std::vector<tagRECT> courses;
  for (const ThinLine& line : lines.level.lines) {
    for (const tagRECT& part : line.course()) courses.push_back(mirrored(part));
  }
  return courses;
}

// Columns of pixels where letters touch level rules.
struct Contacts {
  int above = 0;
  int below = 0;
  int across = 0;
};
Contacts contacts_of(std::span<const tagRECT> rules, const CImage& letters) {
  Contacts contacts;
  for (const tagRECT& part : rules) {
    const bool above = has_ink_above(letters, part);
    const bool below = has_ink_below(letters, part);
    contacts.above += above && !below;
    contacts.below += below && !above;
    contacts.across += above && below;
  }
  return contacts;
}

// What crosses a rule owns all of that place, and a letter that ends there half: a full stop may hardly show.
tagRECT part_of_letters(const tagRECT& part, const CImage& crossing, bool letters_stand) {
  const bool above = has_ink_above(crossing, part);
  const bool below = has_ink_below(crossing, part);
  if (above && below) return part;
  tagRECT half = part;
  if (letters_stand && above) {
    half.bottom = half.top + part.height() / 2;
  } else if (!letters_stand && below) {
    half.top = half.bottom - part.height() / 2;
  } else {
    half.bottom = half.top;
  }
  return half;
}

CImage seams_beside(const CImage& rules, const ThinLines& lines) {
  const Components rest(without(lines.page, rules));
  CImage letters(lines.page.size(), {}, 1);
  rest.paint(letters, true, [&](const Component& shape) { return lines.may_be_letter(shape.box); });
  CImage beside = rules;
  ImgDilatation8(beside);
  CImage seams = letters;
  ImgDilatation8(letters);
  AndImgs(seams, beside);
  AndImgs(letters, rules);
  OrImgs(seams, letters);
  return without_passages(std::move(seams), lines.upright, false);
}

// Nothing if few letters touch the level rules, or too many lie across them.
std::optional<MovedRules> with_level_rules_moved(const ThinLines& lines) {
  const std::vector<tagRECT> rules = level_courses(lines);
  const CImage upright = whole(lines.upright, false);
  MovedRules moved{.wiped = whole(lines.level, true), .drawn = {}};
  for (const tagRECT& part : rules) moved.wiped.FillRect(&part, 1);
  const CImage crossing = without(lines.page, moved.wiped);
  CImage letters = without(crossing, upright);
  const Contacts contacts = contacts_of(rules, letters);
  const int touching = contacts.above + contacts.below;
  if (touching < min_touching * lines.text_height || contacts.across > max_across * touching) return std::nullopt;
  CImage near_letters = std::move(letters);
  for (int i = 0; i < clearance_beside_letters; ++i) ImgDilatation8(near_letters);

  const bool letters_stand = contacts.above >= contacts.below;
  const int way = static_cast<int>(std::lround(way_from_letters * lines.text_height)) * (letters_stand ? 1 : -1);
  moved.drawn = CImage(lines.page.size(), {}, 1);
  moved.drawn.paste(0, way, lines.upright.ink, lines.page.bounds());  // so that they still meet
  for (const tagRECT& part : rules) {
    const tagRECT kept = part_of_letters(part, crossing, letters_stand);
    moved.wiped.FillRect(&kept, 0);
    const tagRECT place = part.moved(0, way);
    if (!has_ink(near_letters, place)) moved.drawn.FillRect(&place, 1);
  }
  OrImgs(moved.wiped, seams_beside(upright, lines));
  return moved;
}

}  // namespace

MovedRules move_table_rules(const ThinLines& lines) {
  if (std::min(lines.upright.lines.size(), lines.level.lines.size()) < 2) return {};
  if (std::optional<MovedRules> moved = with_level_rules_moved(lines)) return *std::move(moved);
  CImage all = whole(lines.upright, false);
  OrImgs(all, whole(lines.level, true));
  return {.wiped = without_passages(seams_beside(all, lines), lines.level, true), .drawn = {}};
}

}  // namespace zelk
