// Pictures of the tag records, and of the regions made of them.
#include <iterator>
#include <string>

#include "engine/geometry/region/region.h"
#include "engine/layout/pdf/tagged/tag_layout.h"
#include "host/base/threshold.h"
#include "host/services/debug_window.h"

namespace zelk::tagged {
namespace {

// A picture after each step.
INT_THRESHOLD pparse_PDF_tagged_debugdetailwin{"pparse_PDF_tagged_debugdetailwin", 0};
// A picture of the finished regions.
INT_THRESHOLD pparse_PDF_tagged_debugresultwin{"pparse_PDF_tagged_debugresultwin", 0};

constexpr MW_COLOR cycling_colours[] = {MW_COLOR::red, MW_COLOR::blue, MW_COLOR::magenta};
constexpr float label_size = 48;

// The remainder lets any count or depth pick a colour: index 3 starts again at red.
MW_COLOR cycling_colour(std::size_t index) { return cycling_colours[index % std::size(cycling_colours)]; }

void draw_rects(MANWIN& window, std::span<const tagRECT> rects) {
  for (const tagRECT& rect : rects) window.rectangle(rect);
}

// "T" marks a record in a box group, "U" one in a user zone.
template <class Record>
void draw_record(MANWIN& window, const TagLayout& layout, const Record& record, MW_COLOR colour) {
  window.pen_color(colour);
  draw_rects(window, record.shape.GetRectArray());
  // A record can carry both marks, as "TU". A group that has been removed no longer gives a "T",
  // and the page itself does not count as a user zone.
  std::string label = record.live_group() ? "T" : "";
  if (record.container && record.container != &layout.page_ref) label += 'U';
  window.text({record.box.left, record.box.top}, label);
}

void draw_regions(MANWIN& window, const POLY_REGN& region, int depth) {
  // The colour follows the depth, so a region always differs from its parent and siblings share
  // one colour.
  window.pen_color(cycling_colour(depth));
  for (const PolygonEdge edge : region.edges()) window.line(edge.from, edge.to());
  for (const POLY_REGN& child : only<POLY_REGN>(region.children)) draw_regions(window, child, depth + 1);
}

}  // namespace

// This switch also governs ShowTagZones and the unfinished pictures of ShowRegionTree.
bool shows_tag_details() { return pparse_PDF_tagged_debugdetailwin != 0; }

void ShowTagZones(const TagLayout& layout, std::string_view title) {
  // Leaves before any window is made, so callers can ask for a picture after each step without
  // testing the switch themselves.
  if (!shows_tag_details()) return;
  const auto window = MANWIN::create_window(std::string(title) + " - pageparse, tagged pdf", *layout.image);
  window->text_size(label_size);
  // The count runs on from the paragraphs into the boxes, so records drawn one after another
  // differ in colour. Green, yellow and cyan are kept out of the cycle for tables, figures and
  // groups.
  std::size_t drawn = 0;
  for (const ParaRecord& paragraph : live(layout.paragraphs)) {
    draw_record(*window, layout, paragraph, cycling_colour(drawn++));
    draw_rects(*window, paragraph.letters);
  }
  for (const ParaBox& box : live(layout.boxes)) {
    draw_record(*window, layout, box, cycling_colour(drawn++));
    draw_rects(*window, box.lines);
  }
  for (const TableRecord& table : live(layout.tables)) {
    draw_record(*window, layout, table, MW_COLOR::green);
    draw_rects(*window, table.cells);
  }
  for (const FigureRecord& figure : live(layout.figures)) draw_record(*window, layout, figure, MW_COLOR::yellow);
  window->pen_color(MW_COLOR::cyan);
  for (const BoxGroup& group : live(layout.groups)) {
    // A group is shown by its two diagonals, which stay visible where its frame would coincide
    // with that of a member.
    window->line({group.box.left, group.box.top}, {group.box.right, group.box.bottom});
    window->line({group.box.left, group.box.bottom}, {group.box.right, group.box.top});
  }
}

void ShowRegionTree(const TagLayout& layout, bool is_result) {
  // The finished tree and the trees along the way have separate switches, so the result can be
  // shown without the details.
  if (is_result ? !pparse_PDF_tagged_debugresultwin : !shows_tag_details()) return;
  const auto window = MANWIN::create_window("Zones in outline-tree - pageparse, tagged pdf", *layout.image);
  for (const TableRecord& table : live(layout.tables)) window->rectangle(table.box);
  // Starts from the page's region, so that pointer must still be valid when this is called.
  draw_regions(*window, *layout.page_ref.region, 0);
}

}  // namespace zelk::tagged
