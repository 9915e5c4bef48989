// Line search and detection of the filling method, each on a temporary page.
#include "engine/face/locate/line_detection.h"

#include "engine/layout/rules/page_lines/erase_searched_lines.h"
#include "engine/layout/rules/shapes/page_line_hints.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/page/other_engines.h"
#include "host/page/page_lines.h"
#include "host/services/log.h"
#include "host/services/settings.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Bits of sts_DecompLineDetection.
constexpr int search_bilevel_image = 0x1;
// The bits are independent: 0x5 searches the bilevel image and dilates it first.
constexpr int dilate_before_search = 0x4;

// The inverted flag is not passed on, since image_to_search turns an inverted preprocessed image
// back in its pixels.
constexpr PreprocFlags flags_for_line_search{PreprocFlag::fax, PreprocFlag::camera, PreprocFlag::deskewed,
                                             PreprocFlag::despeckled, PreprocFlag::enhanced};

// The setting is 1 for always and 0 for Asian pages only.
bool wants_faint_lines(ParseFlags flags) {
  // These two flags outrank the setting, even when it is 1.
  if (flags.has_any({ParseFlag::plain_line_search, ParseFlag::quick_line_search})) return false;
  return sts_DecompEnhanceGrayImage == 1 || (sts_DecompEnhanceGrayImage == 0 && flags.has_any(asian_parse));
}

// Prepares the image for the temporary page. The bilevel image must exist; the preprocessed one is
// preferred only if it has the same size, the setting allows it and the page is not enlarged.
std::shared_ptr<CImage> image_to_search(const CPage& page, CImage& mask) {
  const CImage& bilevel = *page.GetImage(IMAGEINDEX::bilevel);
  const CImage* preprocessed = page.GetImage(IMAGEINDEX::preprocessed);
  const bool use_preprocessed = preprocessed && preprocessed->size() == bilevel.size() &&
                                !(sts_DecompLineDetection & search_bilevel_image) &&
                                !page.GetPageFlag(PageFlag::enlarged);
  auto image = std::make_shared<CImage>(use_preprocessed ? *preprocessed : bilevel);
  image->SetParentPage(nullptr);
  if (use_preprocessed && page.GetPreprocFlags().has(PreprocFlag::inverted)) image->InvertRect();
  if (sts_DecompLineDetection & dilate_before_search) dilate_for_line_detection(page, *image);
  // Masking comes after dilation, so that no pixel can spread back into an area that the mask
  // clears. An empty mask clears nothing.
  if (!mask.empty()) AndImgs(*image, mask);
  // The caller's mask is used up here and comes back empty.
  mask.Free();
  return image;
}

// Runs beside the plain search, so it takes the line page as const and puts its lines into a page
// of its own.
RECERR search_lines_force_task(const CPage& line_page, CPage& force_page) {
  log_message(LogLevel::trace, "SearchLinesForce calls DecompSearchLinesForce...");
  const RECERR result = DecompSearchLinesForce(line_page, nullptr, force_page);
  log_message(LogLevel::trace, "DecompSearchLinesForce retuned: %d", static_cast<int>(result));
  return result;
}

// An empty merge leaves the line page with the lines it already had.
void merge_found_lines(CPage& line_page, const CPage& force_page) {
  const std::vector<RLINE> merged = MergeLines(line_page, force_page);
  if (!merged.empty()) replace_page_lines(line_page, merged);
}

RECERR search_line_page(CPage& line_page, ParseFlags flags) {
  CPage force_page;
  ForkHandle forced;
  const bool force = wants_faint_lines(flags);
  // The task holds references to both pages, so nothing may leave this function between the fork
  // and the join.
  if (force) forced = ImgFork([&] { return search_lines_force_task(line_page, force_page); });

  log_message(LogLevel::trace, "LineDetection calls DecompSearchLines...\n");
  const RECERR plain_result = DecompSearchLines(line_page);
  log_message(LogLevel::trace, "DecompSearchLines returned: %d\n", static_cast<int>(plain_result));
  if (!force) return plain_result;

  // The lines of force_page may be read only after this join.
  const RECERR forced_result = ImgJoin(forced);
  log_message(LogLevel::trace, "SearchLinesForce thread returned: %d\n", static_cast<int>(forced_result));
  if (forced_result == RECERR::ok) merge_found_lines(line_page, force_page);
  // The plain search's error comes first. Its failure does not stop the merge above, which depends
  // on the forced search alone.
  return plain_result != RECERR::ok ? plain_result : forced_result;
}

RECERR detect_lines_on_copy(CPage& page, CImage& mask, CImage& image_copy, ParseFlags flags) {
  const std::shared_ptr<CImage> image = image_to_search(page, mask);
  CPage line_page;
  // One image serves in both roles, so the search sees the same pixels whichever it asks for.
  line_page.Attach(IMAGEINDEX::preprocessed, image);
  line_page.Attach(IMAGEINDEX::bilevel, image);
  line_page.SetPreprocFlags(page.GetPreprocFlags() & flags_for_line_search);
  const RECERR result = search_line_page(line_page, flags);

  log_message(LogLevel::trace, "AttachLines...\n");
  // Lines are attached whatever the result was. This has to come before the removal below, which
  // is given the page with its lines.
  page.AttachLines(line_page);
  // Without the column bar bit, image_copy stays as the caller passed it.
  if (sts_DecompTableFlags & find_column_bars) remove_searched_lines_from_image(page, *image, image_copy);
  return result;
}

}  // namespace

RECERR fast_zone_location_task(const tagIMAGE& bilevel, FILLINGMETHOD& method) {
  const auto view = std::make_shared<CImage>();
  view->Attach(bilevel);
  CPage page;
  page.Attach(IMAGEINDEX::original, view);
  log_message(LogLevel::trace, "DotTypeDetection...\n");
  const RECERR result = DotTypeDetection(page, method);
  log_message(LogLevel::trace, "end DotTypeDetection...\n");
  // The caller never gets the standard method from here, not even with an error result.
  if (method == FILLINGMETHOD::standard) method = FILLINGMETHOD::print;
  return result;
}

RECERR detect_page_lines(CPage& page, CImage& mask, CImage& image_copy, ParseFlags flags) {
  const CImage* preprocessed = ImgGetImg(page, IMAGEINDEX::preprocessed);
  // A missing or 1-bit preprocessed image takes the way over a temporary page. Any deeper image is
  // searched on the page itself; there image_copy is left alone, and the mask counts only in the
  // search for faint lines.
  if (!preprocessed || preprocessed->bits_per_pixel() == 1) return detect_lines_on_copy(page, mask, image_copy, flags);
  return wants_faint_lines(flags) ? DecompSearchLinesEx(page, mask) : DecompSearchLines(page);
}

// Without a noise map the whole image is dilated, otherwise the map decides where.
void dilate_for_line_detection(const CPage& page, CImage& image) {
  if (!page.GetNoiseMap()) {
    ImgDilatation4(image);
    return;
  }
  CImage noisy = *page.GetNoiseMap();
  for (int y = 0; y < noisy.height(); ++y) {
    // Cells become indexes into the tables below: 0 picks the null entry, and any other value
    // becomes 1 and picks the dilation.
    for (std::uint8_t& cell : std::span(noisy.row(y), noisy.width())) cell = cell != 0;
  }
  // Bits stand for a 3 by 3 neighbourhood, row by row. A pixel is set if it or a neighbour above,
  // below, left or right is: 0b000'100'000 gives 1, while the lone corner 0b100'000'000 gives 0.
  constexpr unsigned centre_and_edge_neighbours = 0b010'111'010;
  NeighbourhoodTable dilation;
  for (unsigned pixels = 0; pixels < dilation.size(); ++pixels)
    dilation[pixels] = (pixels & centre_and_edge_neighbours) != 0;
  const NeighbourhoodTable* const tables[] = {nullptr, &dilation};
  CustomFilt9(image, noisy, tables);
}

}  // namespace zelk
