// The plain foreground is the page reduced, with the ink's colours bled over all that the selector leaves clear. With
// several selectors each object gets one flat colour, and these are merged into a few inks; the objects then become
// layers row by row, or their boxes are painted into the plain foreground.
#include "engine/colour/mrc/foreground/foreground_layer.h"

#include <algorithm>
#include <utility>

#include "engine/colour/mrc/background_consolidation.h"
#include "engine/colour/mrc/foreground/foreground_debug.h"
#include "engine/colour/mrc/foreground/object_colours.h"
#include "engine/colour/mrc/foreground/row_layers.h"
#include "engine/colour/mrc/foreground/stroke_depth.h"
#include "engine/colour/mrc/mask_ops.h"
#include "engine/colour/mrc/mrc_debug.h"
#include "engine/colour/palette/consolidation.h"
#include "host/image/layer_pictures.h"
#include "host/image/palette.h"
#include "host/image/runs.h"

namespace zelk {
namespace {

// What becomes of the objects' colours.
enum class ObjectUse { own_boxes = 0, split_rows = 1, merged_boxes = 2, whole_rows = 3 };
// Which of the objects found become a layer of their own.
INT_THRESHOLD mrc_fg_new_layer{"mrc_fg_new_layer", static_cast<int>(ObjectUse::split_rows)};

ObjectUse object_use() {
  return ObjectUse{std::clamp<int>(mrc_fg_new_layer, 0, static_cast<int>(ObjectUse::whole_rows))};
}

// A rendered page with a few words in another ink; on a scan nearly every pixel differs from the last.
bool has_few_flat_inks(const CImage& picture, const CImage& selector) {
  constexpr int max_changes = 13;
  if (selector.size() != picture.size()) return false;
  int changes = 0;
  int last = 0;
  for (int y = 0; y < selector.height() && changes <= max_changes; ++y) {
    for (const PixelRun& run : GetRuns(selector, y, 0, selector.width())) {
      for (int x = run.start; x < run.end; ++x) {
        const int colour = picture.GetPixel(x, y);
        changes += std::exchange(last, colour) != colour;
      }
    }
  }
  return changes <= max_changes;
}

struct ReducedInk {
  CImage picture;
  CImage known;  // set where the picture has the ink's colour
};

ReducedInk reduce_ink(const ForegroundRequest& request) {
  constexpr int plain_method = 1;
  const CImage& picture = request.picture;
  const CImage& selector = request.selector;
  const ImageSize size = size_at_resolution(picture.size(), picture.resolution().x, request.dpi);
  const bool flat = has_few_flat_inks(picture, selector);
  const bool fine_selector = selector.width() >= picture.width() && selector.height() >= picture.height();
  if (!flat && request.method > plain_method && fine_selector) {
    // Each pixel over any ink has that ink's colour, and must not lose it to the bleeding.
    return {CreateLayer(selector, picture, size, LayerSide::foreground), stretched(selector, size, Stretch::any_ink)};
  }
  return {stretched(picture, size, flat ? Stretch::nearest : Stretch::smooth),
          stretched(selector, size, Stretch::nearest)};
}

std::vector<FgObject> analyse_fg_objects(const ForegroundRequest& request) {
  const CImage& selector = request.selector;
  std::vector<FgObject> objects = collect_fg_objects(request.tree, selector);
  const CImage depth = build_stroke_depth_image(selector);
  save_object_sources(request.tree, selector, depth);
  if (selector.width() < request.picture.width() && selector.height() < request.picture.height()) {
    classify_fg_objects(objects, depth, stretched(request.picture, selector.size(), Stretch::smooth));
  } else {
    classify_fg_objects(objects, depth, request.picture);
  }
  return objects;
}

std::vector<objcolor> collect_object_colors(std::span<const FgObject> objects) {
  std::vector<objcolor> records;
  for (const FgObject& object : objects) {
    if (object.verdict == FgObject::Verdict::dropped) continue;
    records.push_back({object.color.red, object.color.green, object.color.blue,
                       static_cast<std::uint32_t>(object.netArea), object.verdict == FgObject::Verdict::coloured});
  }
  return records;
}

// Answers the palette that the objects' indexes refer to.
Palette consolidate_object_colours(std::span<FgObject> objects) {
  std::vector<objcolor> records = collect_object_colors(objects);
  if (records.empty()) return {};
  Palette palette = ConvertPaletteFromColorObject(records);
  color_consolidate_palette(records, palette, cpparse_colorconsmax1step);
  auto record = records.begin();
  for (FgObject& object : objects) {
    if (object.verdict == FgObject::Verdict::dropped) continue;
    object.palette_index = record++->index;
    object.color = palette[object.palette_index];
  }
  return palette;
}

void paint_fg_object_boxes(std::span<const FgObject> objects, const CImage& selector, ReducedInk& ink) {
  const double factor = static_cast<double>(ink.picture.width()) / selector.width();
  for (const FgObject& object : objects) {
    if (object.verdict != FgObject::Verdict::coloured) continue;
    const auto& [left, top, right, bottom] = object.box;
    const tagRECT box = scaled_rect({left, top, right, bottom + 1}, factor).grown(1, 1);
    ink.picture.FillRect(&box, static_cast<int>(object.color.packed()));
    ink.known.nsW32_SetRect(&box);
  }
}

std::vector<PageLayer> make_colour_layers(const ForegroundRequest& request) {
  CImage& selector = request.selector;
  const int dpi = selector.resolution().x;
  std::vector<FgObject> objects = analyse_fg_objects(request);
  const Palette palette = consolidate_object_colours(objects);
  std::vector<ObjectRow> rows = chain_objects_into_rows(objects, dpi);
  dump_rows("rowend.txt", rows);
  assign_row_colors(rows, palette, dpi, object_use() == ObjectUse::split_rows);
  dump_rows("rowendcolor.txt", rows);
  remove_small_rows_from_selector(rows, objects, selector);
  save_layer_picture("MRCSelectorafFG", selector);

  std::vector<PageLayer> layers = build_row_layers(std::move(rows), objects, selector, palette);
  for (PageLayer& layer : layers) layer.scale = static_cast<double>(request.picture.width()) / selector.width();
  return layers;
}

}  // namespace

Foreground create_fg_layer(const ForegroundRequest& request) {
  const bool by_objects = request.multi_selector && request.method >= object_foreground_method;
  const ObjectUse use = object_use();
  if (by_objects && (use == ObjectUse::split_rows || use == ObjectUse::whole_rows)) {
    return {{}, make_colour_layers(request)};
  }

  ReducedInk ink = reduce_ink(request);
  if (by_objects) {
    std::vector<FgObject> objects = analyse_fg_objects(request);
    if (use == ObjectUse::merged_boxes) consolidate_object_colours(objects);
    paint_fg_object_boxes(objects, request.selector, ink);
  }
  bleed_into_unknown(ink.picture, std::move(ink.known));
  return {std::move(ink.picture), {}};
}

}  // namespace zelk
