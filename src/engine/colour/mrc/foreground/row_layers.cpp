// The rows of one colour share a layer, unless they lie so far apart that its mask would be mostly empty.
#include "engine/colour/mrc/foreground/row_layers.h"

#include <algorithm>
#include <utility>

#include "engine/colour/mrc/foreground/foreground_debug.h"
#include "engine/colour/mrc/mask_ops.h"
#include "engine/colour/mrc/mrc_debug.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// Off, a dropped object is in no layer at all.
BOOL_THRESHOLD imf_MRC_dropoutsmallobject{"imf_MRC_dropoutsmallobject", true};

// The mask starts blank, as build_selector_image needs, and has the selector's size, so boxes in
// selector pixels fit it.
CImage draw_objects(std::span<const FgObject* const> objects, const CImage& selector) {
  POLY_BASE_ILIST outlines;
  for (const FgObject* object : objects) outlines.push_back(object->outline);
  CImage drawing = blank_mask_like(selector);
  build_selector_image(outlines, drawing);
  return drawing;
}

// Each ruling line becomes a row with one member that points into `objects`, so `objects` must
// outlive the rows.
void add_line_object_rows(std::span<const FgObject> objects, std::vector<ObjectRow>& rows) {
  for (const FgObject& object : objects) {
    if (!object.is_rule() || object.verdict == FgObject::Verdict::dropped) continue;
    rows.push_back({{&object}, object.box, object.palette_index});
  }
}

// A band is the rows of one layer, taken as one row.
std::vector<ObjectRow> gather_bands(std::vector<ObjectRow> rows, int widest_gap) {
  std::vector<ObjectRow> bands;
  // The first row that still has members opens a band, and the inner loop then takes up every
  // later row of its colour. One turn thus finishes a colour.
  for (auto first = rows.begin(); first != rows.end(); ++first) {
    if (first->members.empty()) continue;
    bands.push_back(std::exchange(*first, {}));
    for (auto row = first + 1; row != rows.end(); ++row) {
      if (row->members.empty() || row->color != bands.back().color) continue;
      // A negative overlap is a gap. With a limit of 700, a band ending at 500 and a row starting
      // at 1300 lie 800 apart, so the row opens a second band, and later rows are measured against
      // that one.
      if (-row->box.v_overlap(bands.back().box) > widest_gap) bands.push_back({{}, {}, row->color});
      // Taken after the push_back, which may move the bands and would leave an earlier reference
      // dangling.
      ObjectRow& band = bands.back();
      band.members.insert(band.members.end(), row->members.begin(), row->members.end());
      band.box |= row->box;
      row->members.clear();
    }
  }
  return bands;
}

}  // namespace

void remove_small_rows_from_selector(std::vector<ObjectRow>& rows, std::span<const FgObject> objects,
                                     CImage& selector) {
  constexpr int max_speck = 3;
  std::vector<const FgObject*> unwanted;
  std::erase_if(rows, [&](const ObjectRow& row) {
    // The longer side decides: a row of 3 by 2 pixels goes, one of 4 by 1 stays.
    if (std::max(row.box.width(), row.box.height()) > max_speck) return false;
    unwanted.insert(unwanted.end(), row.members.begin(), row.members.end());
    return true;
  });
  for (const FgObject& object : objects) {
    if (imf_MRC_dropoutsmallobject && object.verdict == FgObject::Verdict::dropped) unwanted.push_back(&object);
  }
  if (unwanted.empty()) return;

  CImage drawing = draw_objects(unwanted, selector);
  save_layer_picture("szemetek", drawing);
  save_layer_picture("sel0", selector);
  erase_from_mask(selector, std::move(drawing));
  save_layer_picture("sel1", selector);
}

std::vector<PageLayer> build_row_layers(std::vector<ObjectRow> rows, std::span<const FgObject> objects,
                                        const CImage& selector, const Palette& palette) {
  constexpr int min_gap = 400;
  // gather_bands measures against the newest band, so the rows have to come from top to bottom.
  // The ruling lines are appended after the sort and are met last.
  std::ranges::stable_sort(rows, {}, [](const ObjectRow& row) { return std::pair(row.box.top, row.box.left); });
  add_line_object_rows(objects, rows);
  dump_rows("rowyr.txt", rows);
  show_single_objects(rows, selector);

  std::vector<PageLayer> layers;
  // A selector 3500 pixels high allows gaps of 700; below 2000 the floor of 400 holds.
  for (const ObjectRow& band : gather_bands(std::move(rows), std::max(min_gap, selector.height() / 5))) {
    PageLayer layer{
        .kind = MrcLayerKind::foreground, .rect = band.box & selector.bounds(), .colour = palette[band.color].packed()};
    if (layer.mask.GetImageArea(draw_objects(band.members, selector), &layer.rect)) layers.push_back(std::move(layer));
  }
  return layers;
}

}  // namespace zelk
