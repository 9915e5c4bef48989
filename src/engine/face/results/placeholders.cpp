// A picture in a text line goes between its neighbours; one in a table goes before the table's text.
#include "engine/face/results/placeholders.h"

#include <algorithm>
#include <optional>

#include "engine/geometry/region/region.h"
#include "engine/layout/records/region_kinds.h"
#include "engine/postprocess/zones/zone_placement.h"
#include "host/page/page.h"
#include "host/page/page_lines.h"

namespace zelk {
namespace {

// In pixels.
constexpr int max_ignored_side = 8;
// A picture may stick out of its table by this much on each side: one from 100 to 200 is tested as
// 105 to 195.
constexpr int table_overhang = 5;
constexpr int stroke_overhang = 4;

constexpr int longest_stroke_percent = 90;  // of the picture's side
constexpr std::uint8_t placeholder_source_part = 16;
constexpr LetterEnds line_ends{LetterEnd::line, LetterEnd::zone, LetterEnd::cell};
// The only ends a placeholder keeps from the letter it copies; the caller supplies the others.
constexpr LetterEnds line_directions{LetterEnd::vertical, LetterEnd::turned, LetterEnd::right_to_left};

// Works on a copy of a letter near the picture, so the placeholder keeps that letter's zone, cell
// and whatever else is not reset here.
LETTER placeholder_like(LETTER letter, const tagRECT& picture, LetterEnds ends = LetterEnd::word) {
  letter.set_rect(picture);
  letter.code = LETTER::object_code;
  letter.alternative_count = 0;
  letter.source_part = placeholder_source_part;
  letter.ends = (letter.ends & line_directions) | ends;
  letter.clear_reading = 0;
  return letter;
}

// None unless exactly one zone covers the picture, and that is a text zone.
std::optional<int> text_zone_around(const CPage& page, const tagRECT& picture) {
  std::optional<int> home;
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    const CZone& zone = page.OCRZone(index);
    if (!rect_covered_by_zone(zone, picture)) continue;
    if (home || zone.type != ZONETYPE::text) return std::nullopt;
    home = index;
  }
  return home;
}

// Indices of the letters on either side of a picture.
struct Neighbours {
  std::optional<int> before;
  std::optional<int> after;
};

// None unless the picture stands clear of the letters in exactly one line of the zone.
std::optional<Neighbours> neighbours_in_line(std::span<const LETTER> letters, int zone, const tagRECT& picture) {
  const int count = static_cast<int>(letters.size());
  std::optional<Neighbours> found;
  // The letters must be in the order of their zones, as the search stops at the first letter of a
  // later zone.
  for (int index = 0; index < count && letters[index].zone <= zone; ++index) {
    if (letters[index].zone < zone || letters[index].rect().v_overlap(picture) < 0) continue;
    if (found) return std::nullopt;
    found = Neighbours{};
    // Moves the outer index to the end of the line, so the outer loop resumes behind it. A second
    // line at the picture's height then makes the result none.
    for (; index < count && letters[index].zone == zone && !letters[index].ends.has_any(line_ends); ++index) {
      if (letters[index].is_space()) continue;
      if (letters[index].left < picture.left) {
        found->before = index;
      } else if (!found->after) {
        found->after = index;
      }
    }
  }
  if (!found) return std::nullopt;
  // A letter that reaches into the picture, say to column 105 when the picture starts at 100,
  // rejects the line. A missing neighbour counts as clear.
  const bool clear_before = !found->before || letters[*found->before].right() < picture.left;
  const bool clear_after = !found->after || letters[*found->after].left > picture.right;
  return clear_before && clear_after ? found : std::nullopt;
}

// The space before the letter, if there is one, is split around the picture.
void insert_before(CLetterCont& letters, int index, const tagRECT& picture) {
  const LETTER next = letters.GetText()[index];
  letters.InsertLetter(index, placeholder_like(next, picture));
  if (index == 0) return;
  const LETTER space = letters.GetText()[index - 1];
  if (!space.is_space() || space.ends.has_any(line_ends) || space.zone != next.zone || space.cell != next.cell) return;

  const auto insert_part = [&](int place, int left, int right) {
    if (left >= right) return;
    LETTER part = space;
    part.set_rect({left, space.top, right, space.bottom()});
    letters.InsertLetter(place, part);
  };
  // From back to front, so that `index` holds for each step. With index 5, the space is at 4 and
  // the placeholder at 5. The right part goes to 6 and the left one to 5, and deleting 4 leaves
  // left part, placeholder and right part at 4 to 6. A space from 90 to 140 around a picture from
  // 100 to 130 becomes 90 to 100 and 130 to 140.
  insert_part(index + 1, picture.right, space.right());
  insert_part(index, space.left, picture.left);
  letters.DeleteLetter(index - 1);
}

// A space of no width must follow `last`, or nothing is inserted. It moves to the picture's right
// edge and the placeholder goes in front of it, so the line end stays last.
void insert_at_line_end(CLetterCont& letters, int last, const tagRECT& picture) {
  if (last + 1 >= letters.size()) return;
  LETTER& line_end = letters.GetText()[last + 1];
  if (!line_end.is_space() || line_end.width != 0) return;
  line_end.left = static_cast<std::uint16_t>(picture.right);
  letters.InsertLetter(last + 1, placeholder_like(letters.GetText()[last], picture));
}

// False when the picture belongs to no text line.
bool place_in_text(CPage& page, const tagRECT& picture) {
  const std::optional<int> zone = text_zone_around(page, picture);
  const auto neighbours = zone ? neighbours_in_line(page.GetText(), *zone, picture) : std::nullopt;
  if (!neighbours) return false;
  if (neighbours->after) {
    insert_before(page.GetLetters(), *neighbours->after, picture);
  } else if (neighbours->before) {
    insert_at_line_end(page.GetLetters(), *neighbours->before, picture);
  }
  return true;
}

// Whether a line is part of the picture's own drawing, rather than a rule of the table.
bool is_stroke_of(const tagRECT& picture, F4COORD start, F4COORD end, bool horizontal) {
  const tagRECT reach = picture.grown(stroke_overhang, stroke_overhang);
  // `start` has to be the left or upper end, as only it is tested against the left and top.
  if (start.x < reach.left || start.y < reach.top || end.x > reach.right || end.y > reach.bottom) return false;
  const float length = horizontal ? end.x - start.x : end.y - start.y;
  // In a picture 200 wide, a horizontal line of 150 is a stroke; one of 190 is over the limit of
  // 180 and stays as a rule.
  return length < (horizontal ? picture.width() : picture.height()) * longest_stroke_percent / 100;
}

void drop_page_lines_in_box(CPage& page, const tagRECT& picture) {
  delete_lines_if(page, [&](const RLINE& line) {
    return line.horizontal() != line.vertical() &&
           is_stroke_of(picture, {line.x1, line.y1}, {line.x2, line.y2}, line.horizontal());
  });
}

// Goes down the whole tree and erases lines but no nodes, which lets insert_graphic_placeholders
// get here in the middle of its own walk over the same tree.
void drop_rule_lines_in_box(POLY_BASE_LIST& nodes, const tagRECT& picture) {
  for (POLY_BASE& node : nodes) {
    if (POLY_REGN* region = node.as<POLY_REGN>()) {
      region->lines.erase_if([&](const RULE_LINE& line) {
        const F4COORD run = line.end - line.start;
        return run.x != run.y && is_stroke_of(picture, line.start, line.end, run.x > run.y);
      });
    }
    drop_rule_lines_in_box(node.children, picture);
  }
}

// Letters and lines change only after the last check, so a picture refused here leaves the page as
// it was.
void place_in_table(CPage& page, POLY_BASE_LIST& tree, const tagRECT& whole_picture) {
  const tagRECT core = whole_picture.grown(-table_overhang, -table_overhang);
  const auto table = std::ranges::find_if(page.ocr_zones(), [&](const CZone& z) { return z.bounds().contains(core); });
  if (table == page.ocr_zones().end() || table->type != ZONETYPE::table) return;
  const tagRECT picture = whole_picture & table->bounds();
  const std::span<const LETTER> letters = page.GetText();
  const auto lies_on_picture = [&](const LETTER& letter) {
    return !letter.is_space() && letter.rect().overlaps(picture);
  };
  if (std::ranges::any_of(letters, lies_on_picture)) return;

  const auto zone = table - page.ocr_zones().begin();
  const auto first = std::ranges::find_if(letters, [&](const LETTER& letter) { return letter.zone >= zone; });
  if (letters.end() - first < 2 || first->zone != zone) return;
  const int index = static_cast<int>(first - letters.begin());
  // As a copy of the table's first letter, the placeholder lands in that letter's cell, on a line
  // of its own that `cell_end` closes.
  const LETTER placeholder = placeholder_like(*first, picture, {LetterEnd::word, LetterEnd::in_cell});
  LETTER cell_end = placeholder_like(placeholder, {picture.right, picture.top, picture.right, picture.bottom},
                                     {LetterEnd::line, LetterEnd::cell, LetterEnd::in_cell});
  cell_end.code = LETTER::space_code;
  page.GetLetters().InsertLetter(index, placeholder);
  page.GetLetters().InsertLetter(index + 1, cell_end);

  drop_page_lines_in_box(page, picture);
  drop_rule_lines_in_box(tree, picture);
}

// The shorter side decides: 300 by 8 is ignored, 9 by 9 counts.
bool is_picture(const POLY_BASE& node) {
  const POLY_REGN* region = node.as<POLY_REGN>();
  return region && is_graphic(*region) && std::min(node.box.width(), node.box.height()) > max_ignored_side;
}

}  // namespace

// A text line is tried first, a table only if that fails. Each insert changes the letters for the
// pictures that follow, so a second picture in the same table goes in front of the first one's
// placeholder.
void insert_graphic_placeholders(CPage& page, POLY_BASE_LIST& tree, const POLY_BASE_ILIST& skipped) {
  for (const POLY_BASE& root : tree) {
    for_each_in_tree(root, [&](const POLY_BASE& node) {
      if (!is_picture(node) || skipped.contains(&node)) return;
      if (!place_in_text(page, to_rect(node.box))) place_in_table(page, tree, to_rect(node.box));
    });
  }
}

}  // namespace zelk
