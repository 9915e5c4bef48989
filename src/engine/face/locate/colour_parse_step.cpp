#include "engine/face/locate/colour_parse_step.h"

#include <algorithm>
#include <cstdlib>

#include "engine/colour/colour_debug.h"
#include "engine/colour/parse/colour_decomposition.h"
#include "engine/colour/parse/edge_map.h"
#include "engine/colour/parse/parse_debug.h"
#include "host/image/image_ops.h"
#include "host/services/log.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// A palette image is a scan when it changes its index more often than once in this many pixels.
INT_THRESHOLD cpparse_scannedimage{"cpparse_scannedimage", 10};
// Decomposition is told where the colour changes.
BOOL_THRESHOLD cpparse_createedgemap{"cpparse_createedgemap", true};
// A debug file for the image that is parsed.
ARRAY_THRESHOLD cpparse_savecolorimage{"cpparse_savecolorimage"};

// With other weights a colour is meant to drop out, and its edges must not bring it back.
bool is_thresholded_by_luminance() {
  constexpr std::array<int, 3> luminance_weights{77, 150, 29};
  return std::ranges::equal(CPage::GetDropOutColorWeights(), luminance_weights,
                            [](int weight, int usual) { return std::abs(weight - usual) <= 5; });
}

// The dither of a scanned palette image can be averaged away only in true colour.
CImage reduced_for_parse(const CImage& image, bool textual_pdf) {
  const int factor = image.resolution().x >= 300 ? 4 : image.resolution().x >= 150 ? 2 : 1;
  if (factor == 1) return image;
  CImage true_colour;
  const bool scanned = !textual_pdf && is_scanned_palette_image(image) && true_colour.ConvertImageArea(image, 24);
  const CImage& source = scanned ? true_colour : image;
  return downsample_image_area(source, factor, !textual_pdf && !source.IsPalette());
}

void fill_zone_cells(CImage& map, const CZone& zone, int value) {
  for (const tagRECT& rect : zone.rects()) {
    const tagRECT cells{rect.left / page_cell_side, rect.top / page_cell_side, rect.right / page_cell_side + 1,
                        rect.bottom / page_cell_side + 1};
    map.FillRect(&cells, value);
  }
}

// Edges are hints of graphics, which are not wanted where a zone has decided. On a page that is said to have no
// graphics they count only inside the user's zones.
void mask_by_zones(CImage& map, const CPage& page) {
  CImage mask(map.size(), map.resolution(), 8);
  for (const CZone& zone : page.user_zones()) {
    if (zone.type != ZONETYPE::automatic) fill_zone_cells(mask, zone, 0xFF);
  }
  if (page.GetPageDescriptor().graphics != PageDescriptor::Expect::none) ImageInvert(mask);
  for (const CZone& zone : page.ocr_zones()) fill_zone_cells(mask, zone, 0);
  AndImgs(map, mask);
}

}  // namespace

bool is_scanned_palette_image(const CImage& image, const tagRECT* area) {
  if (!image.IsPalette() || image.bits_per_pixel() != 8) return false;
  const tagRECT rect = image.clipped(area);
  std::int64_t changes = 0;
  for (int y = rect.top; y < rect.bottom; ++y) {
    const std::uint8_t* row = image.row(y);
    for (int x = rect.left + 1; x < rect.right; ++x) changes += row[x] != row[x - 1];
  }
  return changes * cpparse_scannedimage > rect.area();
}

ColourParse run_color_page_parse(const ColourParseRequest& request) {
  const CImage& image = *request.colour_image;
  if (cpparse_saveedgeimage) save_pixels_image(image, nullptr, "cimw.png");
  if (!cpparse_savecolorimage.empty()) save_pixels_image(image, nullptr, cpparse_savecolorimage.value());
  const CImage working = reduced_for_parse(image, request.textual_pdf);

  // A page is still worth reading when its colours cannot be had.
  ColourParse parse;
  const RECERR result = catch_exceptions([&] {
    log_message(LogLevel::trace, "color_decomp_image...");
    const float scale = static_cast<float>(request.page_size.width) / static_cast<float>(std::max(working.width(), 1));
    ColourDecomposition found = color_decomp_image(working, {request.textual_pdf, working.IsPalette()}, scale);
    parse.colour_table = found.palette;
    if (found.outlines) parse.regions.push_back(std::move(found.outlines));
    if (cpparse_createedgemap && !found.edges.empty() && is_thresholded_by_luminance()) {
      const Resolution cells_per_inch{request.page_resolution.x / page_cell_side,
                                      request.page_resolution.y / page_cell_side};
      parse.edge_cells.Create(page_cell_counts(request.page_size), cells_per_inch, 8);
      make_edge_image(found.edges, parse.edge_cells);
    }
    log_message(LogLevel::trace, "ok color_decomp_image\n");
    return RECERR::ok;
  });
  // Short of memory, the same page would lose its colours today and keep them tomorrow.
  if (result == RECERR::out_of_memory) throw std::bad_alloc();
  if (result != RECERR::ok) log_message(LogLevel::error, "ColorParse: GPFAULT\n");
  return parse;
}

PageCellMap finish_colour_map(ColourParse& parse, const CPage& page) {
  CImage map = std::move(parse.edge_cells);
  if (map.empty()) return {};
  const CImage* shown = cpparse_saveedgeimage ? page.GetImage(IMAGEINDEX::bilevel) : nullptr;
  if (shown) make_edge_map(map, *shown);
  mask_by_zones(map, page);
  remove_lines_from_map(map);
  if (shown) {
    save_pixels_image(*shown, nullptr, "cpp.png");
    make_edge_map(map, *shown);
    save_byte_map_image(map, "maps.png", nullptr);
  }

  PageCellMap cells;
  for (int y = 0; y < map.height(); ++y) cells.insert(cells.end(), map.row(y), map.row(y) + map.width());
  return cells;
}

}  // namespace zelk
