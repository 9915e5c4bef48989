// What the analysis of the objects writes into the debug folder.
#include "engine/colour/mrc/foreground/foreground_debug.h"

#include <cstdio>
#include <vector>

#include "engine/colour/mrc/mrc_debug.h"
#include "engine/layout/decomp/tunables.h"
#include "engine/run/tunables.h"
#include "host/image/pixels.h"
#include "host/page/page.h"
#include "host/services/files.h"

namespace zelk {
namespace {

// Lists the objects that are dropped to the background.
BOOL_THRESHOLD imf_MRC_savedroptobg{"imf_MRC_savedroptobg", false};

}  // namespace

// Does nothing unless layer saving is on. Both drawings are made on one canvas of the selector's
// size, so they can be laid over the selector pixel for pixel.
void save_object_sources(const POLY_BASE_LIST& tree, const CImage& selector, const CImage& depth) {
  if (!imf_MRC_savelayers) return;
  PIXELS drawing(selector.width(), selector.height(), 1);
  put_flagged_step_contours(tree, drawing);
  save_layer_picture("selector_line", *drawing.get_cimage());
  // Without this the contours just saved would show up again in the next picture.
  drawing.fill(0);
  render_flagged_outline_mask(tree, drawing);
  save_layer_picture("selector_out", *drawing.get_cimage());
  save_layer_picture("alapbin", selector);
  save_layer_picture("adt2", depth);
}

// Called once for each object dropped, so the file is opened for appending and earlier entries
// survive.
void log_dropped_object(std::string_view file_name, const CImage& picture, const FgObject& object) {
  const File file = imf_MRC_savedroptobg ? open_debug_file(file_name, "a") : nullptr;
  // Null both when the switch is off and when the file can't be opened.
  if (!file) return;
  const CPage* page = picture.GetParentPage();
  const tagRECT& box = object.box;
  // A picture without a page, or a page without a path, gives an empty line, since %s must not get
  // a null pointer.
  std::fprintf(file.get(), "%s\nleft:%d top:%d right:%d bottom:%d \n",
               page && page->GetPathName() ? page->GetPathName() : "", box.left, box.top, box.right, box.bottom);
}

// Before the colouring every row shows color 0. The colouring puts cut-off parts at the end, so
// row 5 of the first dump still starts with the same objects in the second.
void dump_rows(std::string_view file_name, std::span<const ObjectRow> rows) {
  const File file = imf_MRC_savelayers ? open_debug_file(file_name) : nullptr;
  if (!file) return;
  int number = 0;
  for (const auto& [members, box, color] : rows) {
    std::fprintf(file.get(), "%d sor left:%d top:%d right:%d bottom:%d color:%d\n", number++, box.left, box.top,
                 box.right, box.bottom, color);
    for (const FgObject* member : members) {
      std::fprintf(file.get(), "\t%d,%d", member->box.centre_x(), member->box.centre_y());
    }
    std::fputc('\n', file.get());
  }
}

void show_single_objects(std::span<const ObjectRow> rows, const CImage& selector) {
  if (!mrc_showsteps) return;
  std::vector<tagRECT> boxes;
  for (const ObjectRow& row : rows) {
    // After rows are split by colour, a single member can also be a piece cut from a longer row.
    if (row.members.size() == 1) boxes.push_back(row.box);
  }
  show_rects("Egyedi objectumok", selector, boxes);
}

}  // namespace zelk
