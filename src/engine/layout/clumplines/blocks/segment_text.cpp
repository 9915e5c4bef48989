// Makes a clump of each letter, and zones of the blocks that those form.
#include "engine/layout/clumplines/blocks/segment_text.h"

#include "engine/layout/clumplines/blocks/clump_line_driver.h"
#include "engine/layout/clumplines/line_merge/line_neighbours.h"
#include "engine/layout/outlines/outline_debug.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// Turns each printed letter into a clump that remembers the letter's index, has the clumps grouped
// into lines and blocks, and writes the page's letters and zones anew from the result. Control
// passes through make_clump_lines, which hands the blocks to write_zones: that places leftover
// clumps with their nearest character, then copies the letters line by line. The old text has to
// stay until the end, since the indexes point into it. If there are no blocks, the page keeps its
// letters and zones.
constexpr LetterEnds layout_ends{LetterEnd::line, LetterEnd::paragraph, LetterEnd::word, LetterEnd::zone,
                                 LetterEnd::page};

bool is_printed(const LETTER& letter) { return letter.width != 0 && !letter.is_space(); }

ZONETYPE zone_type_of(const LETTER& letter) {
  const bool vertical = letter.ends.has(LetterEnd::vertical);
  // Right to left decides before the other flags, so such a letter gives a text zone even when
  // turned or vertical.
  if (letter.ends.has(LetterEnd::right_to_left)) return ZONETYPE::text;
  if (letter.ends.has(LetterEnd::turned)) return vertical ? ZONETYPE::right_text : ZONETYPE::left_text;
  return vertical ? ZONETYPE::vertical_text : ZONETYPE::text;
}

CLUMP_LIST clumps_of(std::span<const LETTER> letters) {
  CLUMP_LIST clumps;
  for (int index = 0; index < std::ssize(letters); ++index) {
    const LETTER& letter = letters[index];
    if (!is_printed(letter)) continue;
    CLUMP& clump = *clumps.emplace_back();
    // Gives a letter without height one row of pixels: top and bottom at 50 become 50 and 51.
    clump.box = {letter.left, letter.top, letter.right(), std::max(letter.bottom(), letter.top + 1)};
    clump.set_map_type(MAP_TYPE::text);
    clump.set_flag(CLUMP_FLAGS::vertical_text, zone_type_of(letter) != ZONETYPE::text);
    clump.band_quarter = letter.size;
    clump.letter_index = index;
    clump.make_clumpgrp()->choices.emplace_back(CLASSIFIER_NAME::CSEL, 0, letter.code);
  }
  return clumps;
}

// A letter too small to be a line of its own goes with the character nearest to it.
void place_strays(CLUMP_LIST& strays, std::span<CLUMPBLOCK* const> blocks) {
  while (std::unique_ptr<CLUMP> stray = strays.pop_front()) {
    Closest<CLUMPCHAR> closest;
    for (const CLUMPBLOCK* block : blocks) {
      for (const CLUMPLINE* line : block->lines) {
        for (CLUMPCHAR* character : line->chars) closest.offer(character, character->box.distance(stray->box));
      }
    }
    // Needs at least one character in the blocks; write_zones returns early when there are no
    // blocks. write_line then puts the stray after the letters that the character already had.
    closest.record->clumps.push_back(std::move(stray));
  }
}

void write_line(const CLUMPLINE& line, std::span<const LETTER> source, int zone, std::vector<LETTER>& letters) {
  for (const CLUMPCHAR* character : line.chars) {
    for (const CLUMP& clump : character->clumps) {
      LETTER& letter = letters.emplace_back(source[clump.letter_index]);
      letter.zone = static_cast<std::uint16_t>(zone);
      // Clears just the ends that the new layout decides. Flags such as vertical and turned stay,
      // and zone_type_of reads them from the block's first letter.
      letter.ends.clear(layout_ends);
    }
  }
  const int full_width = line.block->box.width();
  letters.back().ends.set({LetterEnd::line, LetterEnd::word});
  // In a horizontal block 800 wide, a line more than 100 short of the full width ends a paragraph.
  letters.back().ends.set(LetterEnd::paragraph, full_width - line.box.width() > full_width / 8);
}

void write_segment_zones(std::vector<CLUMPBLOCK*> blocks, CPage& page) {
  std::ranges::stable_sort(blocks, {},
                           [](const CLUMPBLOCK* block) { return std::pair(block->box.top, block->box.left); });
  page.FreeOCRZoneBuffer();
  std::vector<LETTER> letters;
  for (const CLUMPBLOCK* block : blocks) {
    const std::size_t first = letters.size();
    for (const CLUMPLINE* line : block->lines) write_line(*line, page.GetText(), page.OCRZoneCount(), letters);
    letters.back().ends.set({LetterEnd::paragraph, LetterEnd::zone});
    page.InsertOCRZone(-1, CZone(zone_type_of(letters[first]), to_rect(block->box)));
  }
  letters.back().ends.set(LetterEnd::page);
  page.GetLetters().Attach(std::move(letters));
}

// Holds the page's image for the debug pictures.
class HeldImage {
 public:
  explicit HeldImage(const CPage& page) {
    CImage* image = page.GetImage(IMAGEINDEX::bilevel);
    if (!image) image = page.GetImage(IMAGEINDEX::preprocessed);
    if (image) hold_decomp_image(&pixels_.emplace(image));
  }
  // Withdraws the pointer before pixels_ is destroyed, as members go after the destructor's body.
  ~HeldImage() { hold_decomp_image(nullptr); }

 private:
  std::optional<PIXELS> pixels_;
};

}  // namespace

RECERR segment_text_from_letters(CPage& page) {
  const Resolution dpi = GetImgDPI(page, IMAGEINDEX::bilevel);
  const HeldImage image(page);
  CLUMP_LIST clumps = clumps_of(page.GetText());
  const auto write_zones = [&](std::span<CLUMPBLOCK* const> blocks) {
    if (blocks.empty()) return;
    place_strays(clumps, blocks);  // only those that are in no line are still in the list
    write_segment_zones({blocks.begin(), blocks.end()}, page);
  };
  // raw_clumps stays false, which keeps the passes that delete noise from costing the page
  // letters.
  make_clump_lines(clumps, {.resolution = {dpi.x, dpi.y}, .on_blocks = write_zones});
  return RECERR::ok;
}

}  // namespace zelk
