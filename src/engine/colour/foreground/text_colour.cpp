// Layout has given the zones the colours of the boxes that they lie in. This stage measures the cells of tables, gives
// every letter a first verdict of black on white or white on black, and then, when the page has colours to keep,
// measures the words and records those colours that stand out from their ground.
#include "engine/colour/foreground/text_colour.h"

#include <vector>

#include "engine/colour/colour_debug.h"
#include "engine/colour/colour_distance.h"
#include "engine/colour/foreground/cell_colours.h"
#include "engine/colour/foreground/run_consolidation.h"
#include "engine/colour/foreground/run_measurement.h"
#include "host/image/palette.h"
#include "host/services/log.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

BOOL_THRESHOLD foreground_savepaletteimage{"foreground_savepaletteimage", false};  // writes a debug file

// Text no further than this from its ground could not be read in that colour, so the measurement has failed.
constexpr int invisible_within = 5000;

void clear_zone_colours(CPage& page) {
  for (CZone& zone : page.ocr_zones()) {
    zone.colour |= no_colour;
    if (zone.type != ZONETYPE::table || !zone.table) continue;
    for (int cell = 0; cell < zone.table->GetCellNumber(); ++cell) zone.table->SetCellColor(cell, no_colour);
  }
}

void flag_coloured_zones(CPage& page) {
  const Colour paper = page.GetPageColor();
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    CZone& zone = page.OCRZone(index);
    if (zone.colour == no_colour && is_colour(paper)) zone.colour = paper;
    if (zone.colour == undecided_colour) {
      zone.colour = no_colour;
      zone.flags.set(ZoneFlag::undecided_colour);
    }
    const int frame = page.GetOCRZoneParentFrameIndex(index);
    const bool in_tinted_frame = frame >= 0 && page.Frame(frame).fill < white_colour;
    zone.flags.set(ZoneFlag::coloured, paper < white_colour || zone.colour < white_colour || in_tinted_frame);
  }
}

// The palette is spent on the zones with text alone. Empty when there is none.
CImage Make_zone_palette_image(const CPage& page, const CImage& picture) {
  std::vector<tagRECT> areas;
  for (const CZone& zone : page.ocr_zones()) {
    if (zone.type == ZONETYPE::graphic || zone.type == ZONETYPE::automatic || zone.type == ZONETYPE::ignore) continue;
    for (const tagRECT& rect : zone.rects()) areas.push_back({rect.left, rect.top, rect.right + 1, rect.bottom + 1});
  }
  return areas.empty() ? CImage{} : ImgConvertRegionPalette(picture, areas);
}

// The first verdict, which stays where the measured colour would be invisible.
void mark_light_on_dark(const CForeground& source, CPage& page) {
  CLetterCont& letters = page.GetLetters();
  for (LETTER& letter : letters.GetText()) {
    const CZone* zone = zone_of(page, letter);
    if (!zone) continue;
    const bool coloured = zone->flags.has(ZoneFlag::coloured);
    const bool negative_initial = !coloured && is_initial(letter) && is_negative_initial(source, letter.rect());
    const bool light = zone->flags.has(ZoneFlag::inverted) || has_dark_ground(page, letter) || negative_initial;
    letter.colour_entry = 0;
    if (!light && !coloured) continue;
    letters.AddFGColour(letter, light ? white_colour : black_colour);
    letters.AddBGColour(letter, light ? black_colour : white_colour);
  }
}

// What is to be recorded for the letters of a run.
struct RunVerdict {
  std::optional<Colour> text;
  std::optional<Colour> ground;
};

RunVerdict judge_run(const ColourRun& run, const CZone& zone, Colour ground) {
  if (!is_colour(ground) && sts_RetainColor_UseLocalBGColor) ground = run.background.packed();
  // A heading's dark bar may be too thin to be found as a box; its white words would be reported on white.
  const RGB8 known_ground = is_colour(ground) ? RGB8::from_packed(ground) : white_rgb;
  const bool on_unknown_dark =
      run.dark_background && run.background.grey() < run.colour.grey() && known_ground.grey() >= run.colour.grey();
  if (on_unknown_dark) ground = run.background.packed();
  const bool on_paper =
      !on_unknown_dark && !zone.flags.has(ZoneFlag::coloured) && (ground >= white_colour || !is_table_zone(zone));
  if (!on_paper) {
    if (rgb_distance(run.colour, RGB8::from_packed(ground)) <= invisible_within) return {};
    return {run.colour.packed(), ground};
  }
  RunVerdict verdict;
  if (is_colour(ground)) verdict.ground = ground;
  const bool visible = rgb_distance(run.colour, white_rgb) > invisible_within;
  if (run.colour != RGB8{} && (visible || zone.flags.has(ZoneFlag::undecided_colour)))
    verdict.text = run.colour.packed();
  return verdict;
}

// The spaces before a run share its colours, but a line's end goes with its line.
void assign_run_colours(CPage& page, const std::vector<ColourRun>& runs) {
  CLetterCont& container = page.GetLetters();
  const std::span<LETTER> letters = container.GetText();
  int index = 0;
  for (const ColourRun& run : runs) {
    const CZone* zone = zone_of(page, letters[run.first]);
    const RunVerdict verdict = zone ? judge_run(run, *zone, ground_of(page, letters[run.first])) : RunVerdict{};
    for (; index < run.first + run.count; ++index) {
      LETTER& letter = letters[index];
      if (index > 0 && letter.is_space() && letter.ends_line()) {
        letter.colour_entry = letters[index - 1].colour_entry;
        continue;
      }
      if (verdict.ground) container.AddBGColour(letter, *verdict.ground);
      if (verdict.text) container.AddFGColour(letter, *verdict.text);
    }
  }
  for (; index > 0 && index < std::ssize(letters); ++index)
    letters[index].colour_entry = letters[index - 1].colour_entry;
}

bool has_colours_to_measure(const CPage& page, const CImage& picture) {
  return picture.bits_per_pixel() == 24 ||
         (picture.bits_per_pixel() == 8 && (picture.IsPalette() || page.isTextualPdf()));
}

void Color_page_text(CPage& page, const CImage* picture, RetainColour retain, bool per_letter) {
  if (!picture) picture = page.GetImage(IMAGEINDEX::preprocessed);
  const CImage* ocr_image = page.GetImage(IMAGEINDEX::recognition);
  if (!picture || !ocr_image) return;
  if (picture->bits_per_pixel() == 1 && page.isTextualPdf()) ocr_image = picture;

  CForeground source(page, *ocr_image);
  CImage zone_palette_image;
  if (retain == RetainColour::own_colours && has_colours_to_measure(page, *picture)) {
    if (picture->bits_per_pixel() == 24) picture = &(zone_palette_image = Make_zone_palette_image(page, *picture));
    if (picture->empty()) return;
    if (foreground_savepaletteimage) save_pixels_image(*picture, nullptr, "palimage.png");
    source.indexes = picture;
    source.palette = picture->GetPalette();
  }

  Table_cell_colors(source, page);
  mark_light_on_dark(source, page);
  if (!source.indexes) return log_message(LogLevel::trace, "cpparse: Foreground_text_color-quit (B/W)");

  std::vector<ColourRun> runs = measure_word_runs(source, per_letter);
  consolidate_word_colours(source, runs);
  assign_run_colours(page, runs);
  log_message(LogLevel::trace, "cpparse: Foreground_text_color-quit");
}

}  // namespace

void Foreground_text_color(CPage& page, const CImage* picture, RetainColour retain, bool per_letter) {
  if (retain == RetainColour::none) return clear_zone_colours(page);
  flag_coloured_zones(page);
  Color_page_text(page, picture, retain, per_letter);
  for (CZone& zone : page.ocr_zones()) {
    if (!zone.flags.has(ZoneFlag::coloured)) zone.colour = no_colour;
  }
}

}  // namespace zelk
