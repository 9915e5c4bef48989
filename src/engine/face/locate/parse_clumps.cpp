// Clumps as host letters, and the glyph cut pass.
#include "engine/face/locate/parse_clumps.h"

#include <algorithm>

#include "engine/geometry/measure/glyph_cut.h"
#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/records/line_record.h"
#include "engine/model/clump/clump.h"
#include "engine/run/global_info.h"
#include "host/page/zone_file.h"
#include "host/services/files.h"

namespace zelk {
namespace {

// Turns the clumps of the page's text lines into host letters, and cuts glyphs that have run
// together. Both passes reach the clumps through lines_of_zones, which goes from each zone to its
// region and on to the blocked lines, so they need zones that are still linked to their regions.
// The letter pass only reads the clumps and writes to the engine object, while the cut pass
// changes the outlines in place.
constexpr std::size_t max_parts = 4;
constexpr int min_mark_side = 3;
constexpr int min_cut_glyph_side = 16;
// Stands in the letter's code when a clump has no recognised character.
constexpr char16_t unread_code = u'~';

// The region goes along with the record because cutting an outline needs the region it lies in.
// Both pointers are borrowed from the region tree and last only as long as it does.
struct BlockedLine {
  POLY_REGN* region;
  BK_LINE* record;
};

// Only text regions hold lines that count here. Any other region, such as a table, is searched
// through its children to any depth, so the text of table cells is found too.
void collect_lines(POLY_REGN& region, std::vector<BlockedLine>& lines) {
  if (region.type != REGN_TYPE::TEXT) {
    for (POLY_REGN& child : only<POLY_REGN>(region.children)) collect_lines(child, lines);
    return;
  }
  for (TEXT_LINE& line : region.textlines) {
    if (BK_LINE* record = bk_line(line)) lines.push_back({&region, record});
  }
}

std::vector<BlockedLine> lines_of_zones(const CPage& page) {
  std::vector<BlockedLine> lines;
  for (const CZone& zone : page.ocr_zones()) {
    POLY_REGN* region = outline_cast<POLY_REGN>(zone.region);
    // Zones without a region, and those whose region is neither text nor a table, add nothing.
    if (region && (region->type == REGN_TYPE::TEXT || region->type == REGN_TYPE::TABL)) collect_lines(*region, lines);
  }
  return lines;
}

// Outlines that lie above one another.
struct ClumpPart {
  explicit ClumpPart(const POLY_BASE& outline)
      : box(outline.box), body(box), highest(box), lowest(box), body_area(outline.full_area()) {}

  void add(const POLY_BASE& outline) {
    box |= outline.box;
    if (outline.area > body_area) {
      body = outline.box;
      body_area = outline.full_area();
    }
    if (outline.box.bottom < highest.bottom) highest = outline.box;
    if (outline.box.top > lowest.top) lowest = outline.box;
  }

  bool could_be_mark(const I2BOX& mark) const {
    return mark.width() >= min_mark_side && mark.height() >= min_mark_side && body.left <= mark.left &&
           mark.right <= body.right;
  }
  // How far a mark may reach into the body.
  int mark_reach() const { return body.height() / 2 + body.height() / 5; }
  // With a body top of 100 and a height of 40, the highest outline must end above 128. A part with
  // a single outline is its own highest and lowest, reaches past that limit and so gets no mark.
  bool has_mark_above() const { return highest.bottom < body.top + mark_reach() && could_be_mark(highest); }
  bool has_mark_below() const { return lowest.top > body.bottom - mark_reach() && could_be_mark(lowest); }

  I2BOX box;
  I2BOX body;  // of the largest outline
  I2BOX highest;
  I2BOX lowest;
  int body_area;
};

// Each outline joins the first part that it overlaps sideways, and starts a new part if there is
// none. After four parts an outline that overlaps none of them is left out, while others can still
// join.
std::vector<ClumpPart> parts_of(const CLUMP& clump) {
  std::vector<ClumpPart> parts;
  for (const POLY_BASE& outline : clump.outlines) {
    const auto part =
        std::ranges::find_if(parts, [&](const ClumpPart& each) { return each.box.h_overlap(outline.box) >= 0; });
    if (part != parts.end()) {
      part->add(outline);
    } else if (parts.size() < max_parts) {
      parts.emplace_back(outline);
    }
  }
  // The parts were made in the order of the outlines, so they are sorted by their left edges for
  // the reader.
  std::ranges::stable_sort(parts, {}, [](const ClumpPart& part) { return part.box.left; });
  return parts;
}

LETTER page_parse_letter(const CLUMP& clump, const I2BOX& box, char16_t code) {
  LETTER letter;
  letter.set_rect(to_rect(box));
  letter.baseline = static_cast<std::uint16_t>(clump.sublines.baseline);
  letter.code = code;
  letter.marks.set(LetterMark::page_parse);
  return letter;
}

LETTER letter_from_clump_part(const CLUMP& clump, const ClumpPart& part) {
  // All parts of a clump carry the same code, that of the clump's first choice.
  LETTER letter = page_parse_letter(clump, part.box, clump.first_choice() ? clump.first_char() : unread_code);
  letter.style.set(mark_above, part.has_mark_above());
  letter.style.set(mark_below, part.has_mark_below());
  return letter;
}

// Null stands for an outline of another kind. Outlines whose area is not positive are passed over,
// as are those with either side under 16 pixels.
bool is_cut_candidate(const POLY_STEP* outline) {
  return outline && outline->area > 0 && std::min(outline->box.width(), outline->box.height()) >= min_cut_glyph_side;
}

// The pieces of a cut glyph are examined in their turn.
void cut_glyphs(CLUMP& clump, POLY_REGN& region, CPage& page) {
  const CImage& image = *page.GetImage(IMAGEINDEX::bilevel);
  for (auto it = clump.outlines.begin(); it;) {
    const POLY_STEP* outline = it->as<POLY_STEP>();
    const std::optional<GlyphCut> cut = is_cut_candidate(outline) ? find_glyph_cut(*outline, image) : std::nullopt;
    if (!cut) {
      ++it;
      continue;
    }
    // Box and area are copied before the cut, which may change or replace the outline.
    const I2BOX box = outline->box;
    const int area = outline->area;
    // The second pair is the vector of the cut, straight down and 2 pixels longer than the span
    // found: from 10 to 30 it is 22.
    clump.chop_outline_with_gap(region, it, {cut->x, cut->top}, {0, cut->bottom - cut->top + 2});
    if (enable_arabic_write) page.InsertOCRZone(-1, CZone(ZONETYPE::graphic, to_rect(box)));
    const bool cut_failed = it && it->box == box && it->area == area;
    // An unchanged box and area mean that nothing was cut. Without this step the same outline
    // would be tried forever.
    if (cut_failed) ++it;
  }
}

}  // namespace

void add_clump_letters(CLetterCont& letters, const CLUMP& clump) {
  // A single outline has no separate marks, so it becomes one letter with the clump's box and no
  // mark styles.
  if (clump.outlines.has_one_member()) {
    letters.AddLetter(page_parse_letter(clump, clump.box, clump.groups.empty() ? unread_code : clump.first_char()));
    return;
  }
  for (const ClumpPart& part : parts_of(clump)) letters.AddLetter(letter_from_clump_part(clump, part));
}

void make_pp_clumps(TarvoFaceClass& face) {
  // The old letters are replaced, so a second call does not add to them.
  CLetterCont& letters = face.page_parse_letters.emplace();
  for (const BlockedLine& line : lines_of_zones(face.page)) {
    for (const CLUMP& clump : line.record->clumps) add_clump_letters(letters, clump);
    letters.AddLineEnd();
  }
}

void glyph_cut_zones(CPage& page) {
  // The lines are gathered in a list before the first cut, because cut_glyphs may insert zones
  // into the page while this loop runs.
  for (const BlockedLine& line : lines_of_zones(page)) {
    for (CLUMP& clump : line.record->clumps) cut_glyphs(clump, *line.region, page);
  }
  if (enable_arabic_write == 1 && page.GetPathName()) {
    save_UNLV_zones(debug_path(GlobalInfo::get_name() + ".zon"), page.ocr_zones());
  }
}

}  // namespace zelk
