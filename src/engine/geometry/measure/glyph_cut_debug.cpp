// One file per page lists every polygon; one more per heading lists the surroundings of the tips that were cut at.

#include "engine/geometry/measure/glyph_cut_debug.h"

#include <cstdio>
#include <string>

#include "host/page/page.h"
#include "host/services/files.h"

namespace zelk {
namespace {

// Appends a glyph's polygon as text to debug files named after the page. glyph_cut_desc_dump opens
// the page's main file first, and if that fails nothing is written. A middle vertex also adds one
// line to a second file, chosen by its heading, and a cut adds a second listing with its position.
// Headings are written as one character, so their values must stay within 0 to 9.
char digit_of(Heading heading) { return static_cast<char>('0' + static_cast<int>(heading)); }

File open_dump(const CPage* page, const std::string& suffix) {
  // A missing page or path becomes an empty name, since a string_view must not be built from a
  // null pointer.
  std::string_view name = find_name(page && page->GetPathName() ? page->GetPathName() : "");
  name.remove_suffix(find_ext(name).size());
  return open_debug_file(std::string(name) + "_irkod" + suffix + ".txt", "a+");
}

void write_vertices(std::FILE* file, std::span<const GlyphVertex> polygon) {
  for (const GlyphVertex& v : polygon) {
    std::fprintf(file, "%c: left: %d top:%d dx:%d dy:%d fx: %5.1f fy:%5.1f irdif:%d\n ", digit_of(v.heading),
                 v.position.x, v.position.y, v.edge.x, v.edge.y, v.pixel().x, v.pixel().y, v.turn);
  }
}

void write_middle(std::FILE* file, int vertex_count, const GlyphVertex& v) {
  std::fprintf(file, "db: %d, %c: left: %d top:%d dx:%d dy:%d fx: %f fy:%f irdif:%d\n ", vertex_count,
               digit_of(v.heading), v.position.x, v.position.y, v.edge.x, v.edge.y, v.pixel().x, v.pixel().y, v.turn);
}

void write_by_heading(const CPage* page, std::span<const GlyphVertex> polygon, const GlyphVertex& middle) {
  const File file = open_dump(page, std::string(1, digit_of(middle.heading)));
  if (!file) return;
  std::string headings, turns = "D: ", lengths = "K: ";
  for (const GlyphVertex& vertex : polygon) {
    headings += digit_of(vertex.heading);
    turns += std::to_string(vertex.turn) + ' ';
    // Lengths lose their fraction: an edge of (1, 1) is listed as 1 and one of (3, 4) as 5. The
    // three lists share the polygon's order, so entries at the same position describe the same
    // vertex.
    lengths += std::to_string(static_cast<int>(F4COORD(vertex.edge.x, vertex.edge.y).length())) + ' ';
  }
  std::fprintf(file.get(), "fx: %5.1f fy:%5.1f\t %s\t%s\t%s\n", middle.pixel().x, middle.pixel().y, headings.c_str(),
               turns.c_str(), lengths.c_str());
}

}  // namespace

void glyph_cut_desc_dump(const CImage& page_image, std::span<const GlyphVertex> polygon, const GlyphVertex* middle,
                         const std::optional<GlyphCut>& cut) {
  const CPage* page = page_image.GetParentPage();
  const File dump = open_dump(page, "");
  if (!dump) return;
  std::FILE* const file = dump.get();
  const int count = static_cast<int>(polygon.size());
  std::fputs("********************************\n ", file);
  if (middle) {
    write_middle(file, count, *middle);
    std::fputs("********kozep******\n ", file);
    write_by_heading(page, polygon, *middle);
  }
  write_vertices(file, polygon);
  std::fprintf(file, "kezd=%d, veg=%d\n", 0, count);
  // A middle vertex can come without a cut, and the record then ends after the plain listing.
  if (!middle || !cut) return;

  std::fprintf(file, "%d zones ********kozep******\n ", page ? static_cast<int>(page->user_zones().size()) : 0);
  write_middle(file, count, *middle);
  std::fputs("********all******\n ", file);
  write_vertices(file, polygon);
  std::fprintf(file, "********vagasi pont ******\n pos.x: %d pos.y: %d\n ", cut->x, cut->top);
}

}  // namespace zelk
