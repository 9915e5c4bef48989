// Walks one reading of each region's clumps, or the host's letters, and makes a box of each character.

#include "engine/model/io/box_export.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/geometry/region/region_tree.h"
#include "engine/model/choice/ravlin_code.h"
#include "engine/model/io/outline_file.h"
#include "host/base/data_file.h"
#include "host/page/letter.h"

namespace zelk {
namespace {

// Turns recognised characters into `boxstruct` records or plain bytes. Characters come either from
// clumps, where `for_each_reading` settles on one candidate and one choice at a time, or from the
// host's letters, whose corners are first turned about a centre. Spaces get no box of their own:
// their break is kept in `pending` and handed to the next character's box. The finished boxes go
// to `write_xybox_file`, while the text writer puts out separators directly.
constexpr std::uint16_t reject_code = number_of(Ravlin::reject);
constexpr int stored_size_mask = 31;

// Null when filter flags are given and no candidate matches; `for_each_reading` then makes no
// visit and moves on by one clump.
const CLUMPGRP* pick_candidate(const CLUMP& clump, Flags<CLUMPGRP_FLAGS> wanted) {
  if (wanted.none()) return clump.groups.front();
  return std::ranges::find_if(clump.groups, [&](const CLUMPGRP& group) { return group.flag(wanted); }).get();
}

// The ground truth is barred only from the fallback, so a ground-truth choice that has a wanted
// flag is still taken. Null when neither search finds one, and the candidate is then not visited.
const CLASS_CH* pick_choice(const CLUMPGRP& group, Flags<CLASS_CH_FLAGS> wanted) {
  const auto is_flagged = [&](const CLASS_CH& choice) { return choice.flag(wanted); };
  const auto is_engines = [](const CLASS_CH& choice) { return choice.classifier != CLASSIFIER_NAME::GROUNDTRUTH; };
  const CLASS_CH* flagged = std::ranges::find_if(group.choices, is_flagged).get();
  return flagged ? flagged : std::ranges::find_if(group.choices, is_engines).get();
}

template <class Visit>
void for_each_reading(const POLY_REGN& region, ReadingFilter filter, Visit visit) {
  for (const CLUMP* clump = region.clumps.front(); clump;) {
    const CLUMPGRP* group = pick_candidate(*clump, filter.candidate);
    if (const CLASS_CH* choice = group ? pick_choice(*group, filter.choice) : nullptr) visit(*group, *choice);
    // A candidate can join several clumps. Going on from its `end` keeps the clumps inside it from
    // being read a second time; without a candidate or an end the walk moves one clump.
    clump = group && group->end ? group->end : clump->next();
  }
}

// The wide-space flag is tested first, so a clump that also ends a line gives `spaces`, not
// `new_line`.
BoxBreak break_of(const CLUMP& space) {
  if (space.flag(CLUMP_FLAGS::wide_space)) return BoxBreak::spaces;
  return space.flag(CLUMP_FLAGS::line_end) ? BoxBreak::new_line : BoxBreak::space;
}

char separator(BoxBreak kind) { return kind == BoxBreak::spaces ? '\t' : kind == BoxBreak::new_line ? '\n' : ' '; }

// The line end is tested first and therefore wins over the end of a paragraph, zone, page or cell
// on the same letter.
BoxBreak break_after(const LETTER& letter) {
  using enum LetterEnd;
  if (letter.ends_line()) return BoxBreak::new_line;
  if (letter.ends.has_any({paragraph, zone, page, cell})) return BoxBreak::spaces;
  return letter.is_space() ? BoxBreak::space : BoxBreak::none;
}

// The right and bottom of an `I2BOX` lie one past the last pixel, those of a `boxstruct` on it:
// left 10 and right 20 become 10 and 19. `boxstruct::box` adds the one back.
void place(boxstruct& box, const I2BOX& at) {
  box.left = static_cast<std::uint16_t>(at.left);
  box.right = static_cast<std::uint16_t>(at.right - 1);
  box.top = static_cast<std::uint16_t>(at.top);
  box.bottom = static_cast<std::uint16_t>(at.bottom - 1);
}

I2COORD turned(I2COORD point, int slope, I2COORD centre) {
  // The slope is a tangent in thousandths, so no angle is needed: 750 gives 1 / sqrt(1.5625) = 0.8
  // here and 0.75 * 0.8 = 0.6 for the sine. The product is taken in double so that a steep slope
  // cannot overflow an int.
  const auto cosine = [](int rise) { return 1 / std::sqrt(1 + static_cast<double>(rise) * rise / 1e6); };
  const auto sine = [&](int rise) { return rise / 1000.0 * cosine(rise); };
  const int shear_slope = slope > 0 ? slope - 1 : slope + 1;
  const I2COORD from_centre = point - centre;
  return {static_cast<int>(cosine(slope) * from_centre.x + centre.x - sine(shear_slope) * from_centre.y + 0.5),
          static_cast<int>(sine(slope) * from_centre.x + centre.y + cosine(slope) * from_centre.y)};
}

// Only the corner has been turned; width and height are the letter's own. The baseline offset is
// the difference of two unturned rows, so it does not depend on `corner`.
boxstruct letter_to_box(const LETTER& letter, I2COORD corner) {
  boxstruct box;
  place(box, {corner, corner + I2COORD(letter.width, letter.height)});
  box.baseline_offset = static_cast<std::int16_t>(letter.baseline - letter.top);
  box.boldness = letter.style.has(LetterStyle::bold) ? boxstruct::full_degree : 0;
  box.slant = letter.style.has(LetterStyle::italic) ? boxstruct::full_degree : 0;
  box.underlined = letter.style.has(LetterStyle::underlined);
  box.fixed_pitch = !letter.style.has(LetterStyle::proportional);
  // The record has five bits for the size, so 40 is kept as 8.
  box.size = letter.size & stored_size_mask;
  const std::optional<Ravlin> code = ChrConvFromUnicode2Ravlin(letter.code);
  // A null character, or one that has no Ravlin code, still gets a box, with the reject code.
  box.code = code && letter.code != null_char ? static_cast<std::uint16_t>(*code) : reject_code;
  box.region = letter.zone;
  return box;
}

}  // namespace

boxstruct group_to_box(const CLUMPGRP& group, BoxBreak break_before, const CLASS_CH* choice, int& index) {
  // For a candidate of several clumps, the sublines, underline and pitch are those of its first
  // clump, but the rows are measured from the top of the whole candidate.
  const CLUMP& clump = *group.start;
  const auto from_top = [&](int row) { return static_cast<std::int16_t>(row - group.box.top); };
  boxstruct box;
  place(box, group.box);
  box.break_before = break_before;
  box.underlined = clump.underline_thickness != 0;
  box.fixed_pitch = clump.flag(CLUMP_FLAGS::fixed_pitch);
  box.cap_offset = from_top(clump.sublines.cap_line);
  box.x_offset = from_top(clump.sublines.x_line);
  box.baseline_offset = from_top(clump.sublines.baseline);
  box.descender_offset = from_top(clump.sublines.descender_line);

  // This stays the code when there is no choice, or when the choice is rejected or reads as the
  // reject character.
  RavlinChrConv::Converted converted{Ravlin::reject};
  if (choice && choice->get_ch(index) != reject_char && !choice->flag(CLASS_CH_FLAGS::rejected)) {
    converted = RavlinChrConv::CLASS_CH2Ravlin(*choice, index);
  }
  box.code = static_cast<std::uint16_t>(converted.code);
  index = converted.remaining > 0 ? index + 1 : -1;
  return box;
}

std::vector<boxstruct> character_boxes(const POLY_BASE_ILIST& regions, ReadingFilter filter) {
  std::vector<boxstruct> boxes;
  std::uint16_t region_number = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    // The first box of each region begins a new line, whatever ended the region before it.
    BoxBreak pending = BoxBreak::new_line;
    for_each_reading(region, filter, [&](const CLUMPGRP& group, const CLASS_CH& choice) {
      if (group.is_space()) {
        // A later space replaces the break of an earlier one; a space read as no space leaves it
        // as it was.
        if (choice.get_ch() != no_space_char) pending = break_of(*group.start);
      } else if (!choice.flag(CLASS_CH_FLAGS::rejected)) {
        // A choice of several characters gives several boxes with the same rectangle. The exchange
        // leaves `none` behind, so only the first of them carries the break.
        for (int index = 0; index >= 0;) {
          boxes.push_back(group_to_box(group, std::exchange(pending, BoxBreak::none), &choice, index));
          boxes.back().region = region_number;
        }
      }
    });
    // Regions without any boxes are counted too, so the number is the region's place among the
    // regions.
    ++region_number;
  }
  return boxes;
}

bool write_xy_boxes(const std::string& path, const POLY_BASE_ILIST& regions, ReadingFilter filter) {
  return write_xybox_file(path, character_boxes(regions, filter));
}

bool write_xy_boxes(const std::string& path, std::span<const LETTER> letters, int slope, I2COORD centre) {
  std::vector<boxstruct> boxes;
  BoxBreak pending = BoxBreak::none;
  for (const LETTER& letter : letters) {
    if (!letter.is_space()) {
      boxes.push_back(letter_to_box(letter, turned({letter.left, letter.top}, slope, centre)));
      boxes.back().break_before = std::exchange(pending, BoxBreak::none);
    }
    // The strongest break since the last box wins, by the order of `BoxBreak`: a line end followed
    // by a space letter stays `new_line`. This comes after the box is made, since a letter's end
    // concerns the next box.
    pending = std::max(pending, break_after(letter));
  }
  return write_xybox_file(path, boxes);
}

bool write_xy_text(const std::string& path, const POLY_BASE_ILIST& regions, ReadingFilter filter) {
  DataWriter text;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for_each_reading(region, filter, [&](const CLUMPGRP& group, const CLASS_CH& choice) {
      if (!group.is_space()) {
        for (const char16_t ch : choice.get_str()) {
          if (!is_special_char(ch) || ch == no_space_char) text.write(static_cast<char>(ch));
        }
      } else if (choice.get_ch() != no_space_char || group.flag(CLUMPGRP_FLAGS::best_path)) {
        // A space read as no space still writes its separator when its candidate is on the best
        // path. Nothing else marks the end of a line or region.
        text.write(separator(break_of(*group.start)));
      }
    });
  }
  return text.save(path);
}

std::optional<std::vector<boxstruct>> read_cgfile_to_xyboxlist(const std::string& path) {
  POLY_BASE_LIST tree;
  if (!read_cg_file(path, tree)) return std::nullopt;
  POLY_BASE_ILIST text_regions;
  POLY_BASE_ILIST other_regions;
  // Only the text regions are made into boxes. A page that was read but has no characters gives an
  // empty vector, not `nullopt`.
  sort_and_extract_regions(tree, text_regions, other_regions, true);
  std::vector<boxstruct> boxes = character_boxes(text_regions, {.candidate = CLUMPGRP_FLAGS::best_path});
  // Only the ground-truth tools mark best paths before they save a page.
  return boxes.empty() ? character_boxes(text_regions, {}) : boxes;
}

}  // namespace zelk
