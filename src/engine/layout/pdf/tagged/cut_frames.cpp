// The box of a tagged paragraph fits its letters, and the outlines are traced inside it.
#include "engine/layout/pdf/cut_frames.h"

#include <span>

#include "engine/geometry/region/region.h"
#include "host/base/band_index.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// Finds the letters near an outline by their rows, so that each outline need not be tested against
// the whole page. It keeps only a view of the letters, which must outlive it.
class LetterRows {
 public:
  explicit LetterRows(std::span<const LETTER> letters) : letters_(letters) {
    for (const LETTER& letter : letters_) rows_.add(letter.rect().top, letter.rect().bottom);
  }

  // The tests go from cheap to costly: shared rows, then overlapping boxes, then the outline
  // itself against the letter's box. The index returns places in the order of adding, which must
  // stay that of letters_.
  bool have_ink_of(const POLY_BASE& outline) const {
    return rows_.any_near(outline.box.top, outline.box.bottom, [&](int place) {
      const I2BOX letter = to_box(letters_[place].rect());
      return letter.overlaps(outline.box) && outline.intersect(letter) != 0;
    });
  }

 private:
  std::span<const LETTER> letters_;
  BandIndex rows_;
};

// Touching the edge is enough, since an outline cut off by the region ends exactly there.
bool reaches_edge(const I2BOX& outline, const I2BOX& region) {
  return outline.top <= region.top || outline.bottom >= region.bottom || outline.left <= region.left ||
         outline.right >= region.right;
}

void drop_cut_frames(POLY_BASE& node, const LetterRows& letters) {
  const auto* region = node.as<POLY_REGN>();
  if (region && region->type == REGN_TYPE::TEXT &&
      (region->region_flag(REGN_FLAGS::tagged) || region->region_flag(REGN_FLAGS::tagged_cell))) {
    // Only direct children are dropped, each with all that it holds. An outline that meets a
    // letter stays, even at the edge.
    node.children.erase_if([&](const POLY_BASE& outline) {
      return outline.is_step() && reaches_edge(outline.box, region->box) && !letters.have_ink_of(outline);
    });
  }
  for (POLY_BASE& child : node.children) drop_cut_frames(child, letters);
}

}  // namespace

void drop_cut_frames(POLY_BASE& root, const CPage& page) {
  drop_cut_frames(root, LetterRows(page.GetPdfLetters()->GetText()));
}

}  // namespace zelk
