// The recognised characters of a page as boxes or as plain text, for the test tools.
#pragma once

#include "engine/model/clump/candidate.h"
#include "engine/model/io/box_file.h"

namespace zelk {

struct LETTER;

// Which reading of the clumps to take: the first candidate, and its first choice, that has one of these flags. Without
// candidate flags it is the first candidate, and failing a flagged choice, the first that is not the ground truth's.
struct ReadingFilter {
  Flags<CLUMPGRP_FLAGS> candidate{};
  Flags<CLASS_CH_FLAGS> choice{};
};

// The box for the character at `index`, which moves on to the next character, or becomes -1 after the last.
boxstruct group_to_box(const CLUMPGRP& group, BoxBreak break_before, const CLASS_CH* choice, int& index);

// One box for each character.
std::vector<boxstruct> character_boxes(const POLY_BASE_ILIST& regions, ReadingFilter filter);

// These are false when the file cannot be written.
bool write_xy_boxes(const std::string& path, const POLY_BASE_ILIST& regions, ReadingFilter filter);
// The letters are turned about `centre` by `slope`, in thousandths.
bool write_xy_boxes(const std::string& path, std::span<const LETTER> letters, int slope, I2COORD centre);
// The low byte of each character.
bool write_xy_text(const std::string& path, const POLY_BASE_ILIST& regions, ReadingFilter filter);

// The best paths of an outline file, or its first candidates if none is marked as best. Its fonts replace the present
// ones. Nothing when it cannot be read.
std::optional<std::vector<boxstruct>> read_cgfile_to_xyboxlist(const std::string& path);

}  // namespace zelk
