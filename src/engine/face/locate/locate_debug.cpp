// What zone location writes into the debug folder.
#include "engine/face/locate/locate_debug.h"

#include <cstdio>

#include "engine/colour/colour_debug.h"
#include "engine/colour/parse/parse_debug.h"
#include "engine/colour/save_names.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/records/line_record.h"
#include "engine/model/clump/clump.h"
#include "engine/model/io/outline_file.h"
#include "host/page/zone_file.h"
#include "host/services/files.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// For debugging: pictures, files and log entries.
ARRAY_THRESHOLD save_pdfauto_tiff{"_save_pdfauto_tiff"};
ARRAY_THRESHOLD save_pdfauto_zone{"_save_pdfauto_zone"};
ARRAY_THRESHOLD pparse_save_baseline{"pparse_save_baseline"};
BOOL_THRESHOLD cpparse_displaycolorregions{"cpparse_displaycolorregions", false};

// A line whose clumps' baselines differ by this many pixels is marked.
constexpr int suspect_baseline_spread = 10;

// The page may be null, and then the template gets an empty source and page number 0. A page
// without a path counts as "scanned".
std::string path_for(const ARRAY_THRESHOLD& name, const CPage* page) {
  const char* source = !page ? "" : page->GetPathName() ? page->GetPathName() : "scanned";
  return debug_path(expand_save_name_template(name.value(), source, page ? page->GetPageNumber() : 0));
}

// Writes one line of text as a block: its box, then the baseline of each clump. The extremes start
// at opposite ends of the range, so the first clump sets both, and a line without clumps gives a
// negative spread that is not marked.
void write_baselines(std::FILE* file, const I2BOX& box, const CLUMP_LIST& clumps) {
  const std::string corners = formatted("%d %d %d %d", box.left, box.top, box.right, box.bottom);
  std::fprintf(file, "\nline: %s\n", corners.c_str());
  int highest = max_coordinate;
  int lowest = -max_coordinate;
  for (const CLUMP& clump : clumps) {
    std::fprintf(file, "%d ", clump.sublines.baseline);
    highest = std::min(highest, clump.sublines.baseline);
    lowest = std::max(lowest, clump.sublines.baseline);
  }
  // Baselines of 100, 104 and 111 spread over 11 pixels and are marked, while 100 and 109 are not.
  // The corners are repeated, so that a mark can be read without its heading.
  if (lowest - highest >= suspect_baseline_spread) std::fprintf(file, "\n!!!!!!!! %s", corners.c_str());
  std::fputc('\n', file);
}

}  // namespace

void save_debug_image(const ARRAY_THRESHOLD& name, const CPage& page, const CImage* image) {
  if (name.empty() || !image) return;
  const std::string path = path_for(name, &page);
  // A save that fails may leave a partial file behind, so whatever stands at the path is removed.
  if (!image->Save(path)) std::remove(path.c_str());
}

void save_debug_tree(const ARRAY_THRESHOLD& name, POLY_BASE_LIST& tree) {
  if (!name.empty()) write_cg_file(debug_path(name.value()), tree, {});
}

// The map has one byte for each cell, row after row, so cells.width serves as both width and
// stride. The caller must pass the cell counts that the map was made with.
void save_cell_map(PageCellMap& map, ImageSize cells) {
  if (!cpparse_saveedgeimage || map.empty()) return;
  CImage view;
  view.Attach({map.data(), cells, cells.width, 8, Resolution{}});
  view.Save(debug_path("mapsppbefore.png"));
}

void save_pdf_parse_check(const CPage& page, std::span<const tagRECT> merged_zones) {
  save_debug_image(save_pdfauto_tiff, page, page.GetImage(IMAGEINDEX::bilevel));
  if (save_pdfauto_zone.empty()) return;
  const std::string path = path_for(save_pdfauto_zone, &page);
  save_UNLV_zones(path, page.ocr_zones());
  std::vector<CZone> merged;
  for (const tagRECT& rect : merged_zones) merged.emplace_back(ZONETYPE::text, rect);
  // The merged rectangles go beside the page's own zones, under the same name with its extension
  // cut off and a suffix added, so that the two can be compared.
  save_UNLV_zones(path.substr(0, path.size() - find_ext(path).size()) + "-contracted.zon", merged);
}

void save_baselines(const CPage* page, const POLY_BASE_ILIST& regions) {
  if (pparse_save_baseline.empty()) return;
  const std::string path = path_for(pparse_save_baseline, page);
  std::puts(path.c_str());
  const File file = fopenU8(path, "w");
  if (!file) return;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const TEXT_LINE& line : region.textlines) {
      // Lines without a blocking record have no clumps to report and are passed over.
      if (const BK_LINE* record = bk_line(line)) write_baselines(file.get(), line.box, record->clumps);
    }
  }
}

void show_colour_regions(TarvoFaceClass& face) {
  if (!cpparse_displaycolorregions) return;
  const ImageSize size = face.image_copy.size();
  // Three views of the same size: the region tree with the colour regions, then each of them
  // alone.
  display_color_parse(size, &face.regions->tree, &face.colour_regions, face.palette());
  display_color_parse(size, &face.regions->tree, nullptr, face.palette());
  display_color_parse(size, nullptr, &face.colour_regions, face.palette());
}

}  // namespace zelk
