// The life of a region: making, copying, merging and turning it with its contents.

#include "engine/geometry/region/region.h"

#include <iterator>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/clump.h"
#include "engine/model/word/word_path.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// Builds regions, copies their description, merges them and turns them, keeping the polygon of the
// base class in step with the lists of contents. Clumps refer to outlines and lines refer to
// words, so teardown follows a fixed order. Merging moves the lists across first and then settles
// flags and rates by comparing text tallies, before the tallies are summed. Both rotations turn
// the polygon and then pass through the helper here, which turns clumps, ruling lines and cuts
// whole but only the box of a text line.
template <class Turn>
void turn_contents(POLY_REGN& region, Turn turn) {
  for (CLUMP& clump : region.clumps) turn(clump);
  for (RULE_LINE& line : region.lines) turn(line);
  for (RULE_LINE& cut : region.colcuts) turn(cut);
  for (TEXT_LINE& line : region.textlines) turn(line.box);
}

}  // namespace

const char* region_type_name(REGN_TYPE type) {
  // Indexed by the value of REGN_TYPE, so the order must match the enumeration. A value past the
  // end gives "UNDF".
  static constexpr const char* names[] = {"TEXT", "TABL", "GRPH", "PICT",  "NOIS", "BOXR", "CELL", "NONB",
                                          "CONT", "CTAB", "CGRR", "CCOLR", "IGN",  "NOPA", "SIGN"};
  const auto index = static_cast<std::size_t>(type);
  return index < std::size(names) ? names[index] : "UNDF";
}

POLY_REGN::POLY_REGN() : POLY_VECT(POLY_KIND::region), para_(std::make_unique<PARA_CH>()) {}

POLY_REGN::POLY_REGN(const I2BOX& rectangle, REGN_TYPE region_type) : POLY_REGN() {
  setup(rectangle);
  type = region_type;
}

// A record goes before those that it points to: words before their lines, and clumps before their outlines.
POLY_REGN::~POLY_REGN() {
  // Left to themselves, members would go in reverse order of declaration, and the two extensions
  // would outlive the clumps.
  decomp_info.reset();
  block_info.reset();
  para_.reset();
  wordbrks.clear();
  textlines.clear();
  noise_clumps.clear();
  clumps_bak.clear();
  clumps.clear();
}

void POLY_REGN::setup(const POLY_REGN& source) {
  POLY_VECT::setup(source);
  // The cast limits the assignment to the attributes, so the lists, margins and zone fields of
  // this region stay as they are.
  static_cast<RegionAttributes&>(*this) = source;
  set_parse_controls(source.textcol_, source.table_, source.graphics_);
  if (source.outline) {
    outline = std::make_unique<POLY_STEP>();
    *outline = *source.outline;
  }
}

void POLY_REGN::clear() {
  // Clumps point to outlines, so they go before the polygon is cleared. Attributes and parse
  // controls are kept.
  clumps.clear();
  lines.clear();
  POLY_VECT::clear();
  decomp_info.reset();
  block_info.reset();
  outline.reset();
}

void POLY_REGN::set_parse_controls(PARSE_CONTROL textcol, PARSE_CONTROL table, PARSE_CONTROL graphics) {
  textcol_ = textcol;
  table_ = table;
  graphics_ = graphics;
}

POLY_REGN* POLY_REGN::typed_ancestor(REGN_TYPE wanted) const {
  // The search starts at the parent, so a region never finds itself.
  for (POLY_BASE* node = parent; node; node = node->parent) {
    if (POLY_REGN* region = region_of_type(node, wanted)) return region;
  }
  return nullptr;
}

void POLY_REGN::append_regn(POLY_REGN& other) {
  // Must precede the splice, after which these lines could not be told from the region's own.
  for (TEXT_LINE& line : other.textlines) line.region = this;
  clumps.splice_back(other.clumps);
  clumps_bak.splice_back(other.clumps_bak);
  lines.splice_back(other.lines);
  textlines.splice_back(other.textlines);
  wordbrks.splice_back(other.wordbrks);

  // Compared before append_to_col adds the tallies. On a tie this region's flags stay.
  const bool other_dominates = text_tally < other.text_tally;
  if (other_dominates) region_flags = other.region_flags;
  if (other_dominates || tiny_outline_rate == 0) tiny_outline_rate = other.tiny_outline_rate;
  // Comes after the flags may have been copied, since the other's could bring vertical_text into a
  // region that is not text.
  if (type != REGN_TYPE::TEXT) region_flags.clear(REGN_FLAGS::vertical_text);

  add_children(other.children);
  append_to_col(other);
}

void POLY_REGN::append_to_col(const POLY_REGN& other) {
  text_tally += other.text_tally;
  box |= other.box;
}

void POLY_REGN::rotate_right(I2COORD frame, bool subtree) {
  POLY_VECT::rotate_right(frame, subtree);
  // The contents turn whatever subtree says; it is passed only to the base class.
  turn_contents(*this, [frame](auto& part) { part.rotate_right(frame); });
}

void POLY_REGN::rotate_left(I2COORD frame, bool subtree) {
  POLY_VECT::rotate_left(frame, subtree);
  turn_contents(*this, [frame](auto& part) { part.rotate_left(frame); });
}

void POLY_REGN::put_contour(int x, int y, PIXELS& image) const {
  I2COORD pen = start - box.min_corner() + I2COORD(x, y);
  for (const I2COORD edge : vectors()) {
    if (edge.x != 0) {
      // Only the sideways part of such an edge moves the pen, so the polygon must be rectilinear.
      pen += I2COORD(edge.x, 0);
      continue;
    }
    const I2BOX column(pen, pen + edge);
    for (int row = column.top; row < column.bottom; ++row) {
      // Pixels outside the image are skipped. A box 4 wide drawn at x = 0 flips columns 0 and 4,
      // and in an image only 4 wide the second does not exist.
      if (image.get_cimage()->contains(pen.x, row)) flip_bit(image.row(row), pen.x);
    }
    pen += edge;
  }
}

}  // namespace zelk
