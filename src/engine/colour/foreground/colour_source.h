// What the steps of the text colour stage read, and the record in which they keep what they measure.
#pragma once

#include "host/page/page.h"
#include "host/services/settings.h"

namespace zelk {

inline constexpr RGB8 white_rgb{255, 255, 255};

// Several threads may read it at once. All its images are in the frame of the page's letters.
struct CForeground {
  CForeground(const CPage& host_page, const CImage& recognition_image)
      : page(host_page),
        ocr_image(recognition_image),
        rendered(page.GetImage(IMAGEINDEX::palette) != nullptr || img_textongraphic != 0) {}

  const CPage& page;
  const CImage& ocr_image;
  const bool rendered;              // its colours are exact, and no ground has bled into its strokes
  const CImage* indexes = nullptr;  // into `palette`; null when only black and white are told apart
  Palette palette{};
};

// A word, or a cell of a table.
struct ColourRun {
  tagRECT rect;
  int first = 0;  // of the page's letters
  int count = 0;
  RGB8 colour;                 // of the word's ink, or of the cell's ground
  bool is_one_colour = false;  // most of its pixels have exactly that
  RGB8 background;
  bool dark_background = false;
  int erosion_percent = 0;  // of its ink that is left after one erosion
};

inline bool is_table_zone(const CZone& zone) { return zone.type == ZONETYPE::table && zone.table; }

// Null when the page has no such zone.
inline const CZone* zone_of(const CPage& page, const LETTER& letter) {
  return letter.zone < page.OCRZoneCount() ? &page.OCRZone(letter.zone) : nullptr;
}

// The colour of the letter's cell or zone, which may be none.
inline Colour ground_of(const CPage& page, const LETTER& letter) {
  const CZone* zone = zone_of(page, letter);
  if (!zone) return no_colour;
  return is_table_zone(*zone) ? zone->table->GetCellColor(letter.cell) : zone->colour;
}

// Preparation turns the text of a dark panel black before layout sees it, so only the ground tells that it was light.
inline bool has_dark_ground(const CPage& page, const LETTER& letter) {
  constexpr int dark_below = 64;
  const Colour ground = ground_of(page, letter);
  return is_colour(ground) && RGB8::from_packed(ground).grey() < dark_below;
}

// A large first letter often has a colour, or a dark panel, of its own.
inline bool is_initial(const LETTER& letter) {
  return letter.style.has_any({LetterStyle::drop_capital, LetterStyle::raised_capital});
}

}  // namespace zelk
