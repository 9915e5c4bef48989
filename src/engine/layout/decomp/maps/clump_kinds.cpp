// Thin clumps are judged by their shape and compact ones by their votes; both need more votes on noisy ground.

#include "engine/layout/decomp/maps/clump_kinds.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/clumplines/neighbourhood/edges_tunables.h"
#include "engine/layout/decomp/maps/painting.h"
#include "engine/layout/outlines/graphics_marking.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/layout/outlines/tunables.h"
#include "engine/layout/rules/cutter/outline_shape_tests.h"
#include "engine/model/clump/asterisk.h"
#include "host/base/arithmetic.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD pparse_flat_bar_aspect{"pparse_flat_bar_aspect", 4.0};  // a longer clump without holes is a bar
// An outline on such ground is noise.
DOUBLE_THRESHOLD pparse_noisy_ground_fraction{"pparse_noisy_ground_fraction", 0.5};
INT_THRESHOLD pparse_noise_sample_area{"pparse_noise_sample_area", 25};  // larger outlines sample their contour
INT_THRESHOLD pparse_joined_word_max_height{"pparse_joined_word_max_height", 80};  // in pixels
// A clump this long may be a word whose letters touch.
DOUBLE_THRESHOLD pparse_joined_word_min_aspect{"pparse_joined_word_min_aspect", 2.0};
// Cells of a clump that the file's letters must cover.
DOUBLE_THRESHOLD pparse_pdf_min_text_share{"pparse_pdf_min_text_share", 0.15};

// The line votes from which a clump counts as text, and on noisy ground as possible, likely and certain text.
constexpr int text_vote = 2;
constexpr int noisy_possible_vote = 4;
constexpr int noisy_likely_vote = 8;
constexpr int noisy_certain_vote = 12;
// The votes below which a thin clump, and any clump, counts as a drawing.
constexpr int thin_drawing_vote = -8;
constexpr int drawing_vote = -100;

constexpr Cell pdf_letter_cell{CellBit::text, CellBit::undecided};

// Underlines and the lines of tables and boxes leave no trace.
std::optional<CellBit> loose_outline_kind(const POLY_STEP& outline, bool textual_pdf) {
  using enum POLY_SHAPE;
  if (pparse_envelopenoise_detection && is_marked_envelope_noise_graphics_outline(outline)) return CellBit::graphics;
  switch (evaluate_noise_metric(outline)) {
    case underline:
    case vertical_through_text:
    case horizontal_border:
    case vertical_border:
    case strike_through:
      return std::nullopt;
    case smooth:
    case horizontal_rule:
    case vertical_rule:
      return CellBit::graphics;
    case straight:
    case horizontal_line:
    case vertical_line:
      return CellBit::picture;
    default:
      return textual_pdf ? CellBit::graphics : CellBit::noise;
  }
}

// A settled region is painted as picture, which nothing spreads into; any other may still grow into a drawing.
bool is_settled(const POLY_REGN& region) {
  using enum REGN_TYPE;
  if (region.region_flag(REGN_FLAGS::retyped)) return true;
  switch (region.type) {
    case TABL:
    case BOXR:
    case CELL:
    case CONT:
    case CTAB:
      return true;
    case TEXT:
      return region.textcol_flag() == PARSE_CONTROL::forced;
    case GRPH:
    case PICT:
      return region.graphics_flag() == PARSE_CONTROL::forced;
    case NOIS:
      return region.graphics_flag() == PARSE_CONTROL::off && region.zone_index >= 0;
    default:
      return false;
  }
}

void paint_child(const POLY_BASE& child, bool textual_pdf, CellMap& map) {
  if (const POLY_REGN* region = child.as<POLY_REGN>()) {
    const CellBit kind = is_settled(*region) ? CellBit::picture : CellBit::graphics;
    fill_map_cells(*region, map, kind);
    mark_polygon_edge_cells(*region, map, kind);
  } else if (const POLY_STEP* outline = child.as<POLY_STEP>(); outline && !outline->flag(POLY_FLAGS::in_clump)) {
    if (const auto kind = loose_outline_kind(*outline, textual_pdf))
      mark_map_cells(*outline, map, *kind, Contours::outer);
  }
}

double noise_map_fraction(const POLY_BASE& outline, const PIXELS& noise_map, int scale) {
  constexpr int heavy_noise = 4;

  int weight = 0;
  int samples = 0;
  const auto sample = [&](I2COORD at) {
    const int level = noise_map.pixel(at.x, at.y);
    if (level < 0) return;
    weight += level == heavy_noise ? 2 : std::min(level, 1);
    ++samples;
  };
  const I2BOX box(outline.box.min_corner() / scale, outline.box.max_corner() / scale);
  if (box.area() <= pparse_noise_sample_area) {
    for (int y = box.top; y <= box.bottom; ++y) {
      for (int x = box.left; x <= box.right; ++x) sample({x, y});
    }
  } else if (const POLY_STEP* contour = outline.as<POLY_STEP>()) {
    for (const OutlineStep step : contour->steps()) {
      if (step.index % scale == 0) sample(step.from() / scale);
    }
  }
  return samples > 0 ? static_cast<double>(weight) / samples : 0;
}

bool lies_on_noise(const CLUMP& clump, const PageEvidence& page) {
  return page.noise_map && page.noise_map_scale > 0 &&
         noise_map_fraction(*clump.first_outline(), *page.noise_map, page.noise_map_scale) >
             pparse_noisy_ground_fraction;
}

bool is_flat_bar(const CLUMP& clump) {
  const int band = clump.band_bottom - clump.band_top;
  return evaluate_noise_metric(clump) == POLY_SHAPE::straight && band > 0 &&
         static_cast<float>(clump.box.width()) >
             dblmuldbl(pparse_flat_bar_aspect, std::max(clump.box.height(), band)) &&
         evaluate_holiness_metric(clump) == 0;
}

// A dash, an underscore or a bar of an equals sign has the shape of a rule in large print. Taken for one, it would
// vanish from a headline such as "Rain — snow". Answers with its part of the row, as high as the letters beside it.
std::optional<I2BOX> room_of_sign(const CLUMP& bar, const CLUMP_LIST& clumps) {
  // In lengths of the bar.
  constexpr double min_letter_height = 0.4;
  constexpr double min_letter_height_at_blank = 0.15;  // as in "Rate __ of interest"
  constexpr double max_letter_height = 3;
  // In heights of the letter. Two underscores at the end of a name touch, and a blank to fill in keeps some distance.
  constexpr double longest_underscores = 3;
  constexpr double min_space = 0.25;

  const int length = bar.box.width();
  I2BOX room = bar.box;
  bool follows_letter = false;
  bool precedes_letter = false;
  bool is_in_name = false;
  for (const CLUMP& clump : clumps) {
    const I2BOX& letter = clump.box;
    const int height = letter.height();
    if (height < min_letter_height_at_blank * length || height > max_letter_height * length) continue;
    if (bar.box.top <= letter.top + height / 12 || bar.box.bottom >= letter.bottom + height / 2) continue;

    const int gap_before = bar.box.left - letter.right;
    const int gap_after = letter.left - bar.box.right;
    const int gap = std::max(gap_before, gap_after);
    const bool is_low = bar.box.bottom >= letter.bottom - height / 12;
    if (is_low && gap < -length / 4) return std::nullopt;  // an underline
    if (!is_low && height < min_letter_height * length) continue;
    const int widest_gap = is_low ? height : std::max(length, height);
    if (gap < 0 || gap > widest_gap) continue;

    (gap == gap_before ? follows_letter : precedes_letter) = true;
    is_in_name |= is_low && gap < min_space * height && length < longest_underscores * height;
    room.top = std::min(room.top, letter.top);
    room.bottom = std::max(room.bottom, letter.bottom);
  }
  return is_in_name || (follows_letter && precedes_letter) ? std::optional(room) : std::nullopt;
}

// In a short line, a sign painted no higher than it is would be cut off as a line of its own, and the letters with it.
void join_sign_to_letters(const CLUMP& sign, const CLUMP_LIST& clumps, CellMap& map) {
  const std::optional<I2BOX> room = room_of_sign(sign, clumps);
  if (room) map.set(paintable_part(cells_under(*room, map), map), {CellBit::text, CellBit::horizontal});
}

// A long Arabic word is mostly baseline.
bool is_large_dash_clump(const CLUMP& clump, int dpi) {
  if (clump.box.width() < dpi / 2 || clump.box.height() < dpi / 4) return false;
  const auto width_of = [](const POLY_BASE& outline) { return outline.box.width(); };
  const POLY_STEP* widest = std::ranges::max_element(clump.outlines, {}, width_of)->as<POLY_STEP>();
  return widest && evaluate_linewidth_metric(*widest) >= dpi / 40.0 && is_short_dash_outline(*widest, dpi);
}

bool is_tall(const CLUMP& clump) { return clump.box.height() >= pparse_small_outline_size; }

// Letters that have run together, or a line drawing.
MAP_TYPE thin_smooth_kind(const CLUMP& clump, const PageEvidence& page) {
  constexpr double prepared_doubt_lininess = 12;

  const int vote = evaluate_textline_metric(clump);
  const int height = clump.box.height();
  if (lies_on_noise(clump, page)) {
    if (vote < noisy_likely_vote) return MAP_TYPE::noise;
    return is_tall(clump) ? MAP_TYPE::text : MAP_TYPE::undecided;
  }
  if (vote >= text_vote) return MAP_TYPE::text;
  if (height < pparse_joined_word_max_height && clump.box.width() > pparse_joined_word_min_aspect * height) {
    return MAP_TYPE::text;
  }
  // Few lines vouch for the "yp" of "Type Ib", and it would vanish from the text. Its surroundings can tell.
  const bool is_small = height < pparse_joined_word_max_height && clump.box.width() < pparse_joined_word_max_height;
  const bool in_doubt = vote >= (is_small ? drawing_vote : thin_drawing_vote) ||
                        (page.prepared_tree && evaluate_lininess_metric(clump) > prepared_doubt_lininess);
  return in_doubt ? MAP_TYPE::undecided : MAP_TYPE::graphics;
}

MAP_TYPE thin_straight_kind(const CLUMP& clump) {
  const bool stands_in_line =
      evaluate_textline_metric(clump) >= text_vote && pparse_flat_bar_aspect * clump.box.height() >= clump.box.width();
  return stands_in_line || clump.first_outline()->flag(POLY_FLAGS::text_on_line) ? MAP_TYPE::text : MAP_TYPE::picture;
}

std::optional<MAP_TYPE> compact_kind(const CLUMP& clump, const PageEvidence& page) {
  const int vote = evaluate_textline_metric(clump);
  const POLY_SHAPE shape = evaluate_noise_metric(clump);
  const bool is_well_formed = shape == POLY_SHAPE::smooth || shape == POLY_SHAPE::straight;
  // The "*" between two chapters, or alone at the head of a page, is ragged and has no line to vouch for it.
  if (shape == POLY_SHAPE::ragged && is_asterisk(clump)) return MAP_TYPE::text;
  if (lies_on_noise(clump, page)) {
    if (vote < noisy_possible_vote) return std::nullopt;
    if (is_well_formed && (is_tall(clump) || vote >= noisy_certain_vote)) return MAP_TYPE::text;
    return vote < noisy_likely_vote ? std::nullopt : std::optional(MAP_TYPE::undecided);
  }
  if (is_well_formed && (vote >= text_vote || clump.flag(CLUMP_FLAGS::row_repeat))) return MAP_TYPE::text;
  if (shape == POLY_SHAPE::ragged && vote <= 0 &&
      (clump.first_outline()->count >= edges_min_outline_points || clump.band_top == clump.band_bottom)) {
    return MAP_TYPE::noise;
  }
  return vote >= drawing_vote ? MAP_TYPE::undecided : MAP_TYPE::graphics;
}

// Nothing for a clump on noisy ground that can be judged only when all others are painted.
std::optional<MAP_TYPE> first_kind(const CLUMP& clump, const CLUMP_LIST& clumps, const PageEvidence& page) {
  if (clump.flag({CLUMP_FLAGS::row_repeat_run, CLUMP_FLAGS::nil_sign})) return MAP_TYPE::text;
  if (clump.flag(CLUMP_FLAGS::column_repeat_run)) return MAP_TYPE::picture;
  if (is_flat_bar(clump) && !(page.flags.has(ParseFlag::arabic) && is_large_dash_clump(clump, page.dpi))) {
    return room_of_sign(clump, clumps) ? MAP_TYPE::text : MAP_TYPE::picture;
  }
  const POLY_SHAPE shape = evaluate_noise_metric(clump);
  if (shape == POLY_SHAPE::ragged || evaluate_lininess_metric(clump) < 0) return compact_kind(clump, page);
  return shape == POLY_SHAPE::smooth ? thin_smooth_kind(clump, page) : thin_straight_kind(clump);
}

MAP_TYPE kind_by_surroundings(const CLUMP& clump, const CellMap& map, int dpi) {
  constexpr I2COORD min_letter_size{9, 17};
  if (clump.box.width() < min_letter_size.x || clump.box.height() < min_letter_size.y) return MAP_TYPE::noise;
  const CellCounts around = count_map_cells_in_ring(map, to_rect(clump.box).grown(dpi / 3, dpi / 3), clump.box);
  return around.noise_or_line > 0 ? MAP_TYPE::noise : MAP_TYPE::undecided;
}

void decide_pdf_clump_kind(CLUMP& clump, const CellMap& pdf_text, TTBK_INFO& maps) {
  constexpr int small_cells = 4;

  tagRECT range = paintable_part(cells_under(clump.box, pdf_text), pdf_text);
  if (range.width() == 2) ++range.right;
  const auto letter_cells = [&](const tagRECT& part) {
    return pdf_text.count_if(part, [](Cell cell) { return cell == pdf_letter_cell; });
  };
  const int covered = letter_cells(range);
  const bool corner_covered = covered > 0 && (pdf_text.at(range.left, range.top) == pdf_letter_cell ||
                                              pdf_text.at(range.right - 1, range.bottom - 1) == pdf_letter_cell);
  const bool is_small = range.width() <= small_cells && range.height() <= small_cells;
  const bool edge_covered = covered > letter_cells({range.left + 1, range.top + 1, range.right, range.bottom});

  if (corner_covered || (is_small && covered > 1) || (edge_covered && 2 * covered > range.area())) {
    paint_clump_as(clump, MAP_TYPE::text, maps);
  } else if (edge_covered || covered < pparse_pdf_min_text_share * static_cast<double>(range.area())) {
    clump.set_map_type(MAP_TYPE::undecided);
  }
}

}  // namespace

void compute_maps(const POLY_BASE_LIST& children, CLUMP_LIST& clumps, const PageEvidence& page, TTBK_INFO& maps) {
  for (const POLY_BASE& child : children) paint_child(child, page.pdf_text != nullptr, maps.kinds);

  std::vector<CLUMP*> doubtful;
  for (CLUMP& clump : clumps) {
    if (page.pdf_text) {
      decide_pdf_clump_kind(clump, *page.pdf_text, maps);
    } else if (const std::optional<MAP_TYPE> kind = first_kind(clump, clumps, page)) {
      paint_clump_as(clump, *kind, maps);
      if (*kind == MAP_TYPE::text && is_flat_bar(clump)) join_sign_to_letters(clump, clumps, maps.kinds);
    } else {
      doubtful.push_back(&clump);
    }
  }
  for (CLUMP* clump : doubtful) paint_clump_as(*clump, kind_by_surroundings(*clump, maps.kinds, page.dpi), maps);
}

CellMap compute_maps_from_PDF_text(const CPage& page, I2COORD cells) {
  CellMap map(cells);
  if (!page.GetPdfLetters()) return map;
  for (const LETTER& letter : page.GetPdfLetters()->GetText()) {
    map.set(cells_under(to_box(letter.rect()), map), pdf_letter_cell);
  }
  return map;
}

}  // namespace zelk
