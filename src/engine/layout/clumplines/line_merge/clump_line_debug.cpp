// Draws the characters, lines and blocks of the clump line stage.
#include "engine/layout/clumplines/line_merge/clump_line_debug.h"

#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/outlines/outline_debug.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Debug drawing for the clump line stage. The `show` template opens a window on the page image,
// picks the `draw` overload by record type, and passes it a `Pen` that swaps x and y for records
// of vertical text. The free functions wrap it or draw with a `Pen` of their own, and draw nothing
// when no window comes back. `MergePicture` keeps such a window open during a pass and adds a box
// per mark, either on a picture drawn at once or on one put off until the first mark.
constexpr int with_parts = 2;  // bits of clumpline_display_lines and clumpline_display_blocks
constexpr int with_characters = 4;
constexpr MW_COLOR baseline_colour{17};
constexpr MW_COLOR character_colour{19};
constexpr float label_size = 6;
constexpr float index_size = 8;

// Holds the window by reference, so it must not outlive it. Shapes and labels pass through the
// same swap, which lets the callers work in the coordinates of the record.
struct Pen {
  MANWIN& window;
  bool transposed = false;

  // With `transposed` set, the point (3, 7) of a record is drawn at (7, 3) on the page.
  F4COORD at(int x, int y) const { return transposed ? F4COORD(y, x) : F4COORD(x, y); }
  void box(const I2BOX& box, MW_COLOR colour) const {
    window.pen_color(colour);
    window.rectangle(transposed ? box.transposed() : box);
  }
  void stroke(I2COORD from, I2COORD to, MW_COLOR colour) const {
    window.pen_color(colour);
    window.line(at(from.x, from.y), at(to.x, to.y));
  }
  void level(const I2BOX& box, std::optional<int> y, MW_COLOR colour) const {
    if (y) stroke({box.left, *y}, {box.right, *y}, colour);
  }
  void label(const I2BOX& box, std::string_view text) const { window.text(at(box.left, box.top), text); }
};

void draw(const Pen& pen, const CLUMPCHAR& character) {
  if (character.clumps.empty()) return;
  // Green marks a character made of a single clump, red one put together from several.
  pen.box(character.box, character.clumps.has_one_member() ? MW_COLOR::green : MW_COLOR::red);
}

void draw(const Pen& pen, const CLUMPLINE& line) {
  // A picture may open in the middle of a pass, when some lines of the list are already flagged as
  // merged.
  if (line.merged) return;
  pen.box(line.box, MW_COLOR::red);
  pen.label(line.box, formatted("%d", line.mean_size));
  if (!(clumpline_display_lines & with_parts)) return;
  pen.level(line.box, line.top_level, MW_COLOR::magenta);
  pen.level(line.box, line.bottom_level, baseline_colour);
}

void draw(const Pen& pen, const CLUMPBLOCK& block) {
  pen.box(block.box, MW_COLOR::green);
  pen.label(block.box, formatted("%d,%d,%d", block.mean_size, block.line_height, block.line_gap));
  if (!(clumpline_display_blocks & with_parts)) return;
  for (const CLUMPLINE* line : block.lines) {
    pen.box(line->box, MW_COLOR::blue);
    // Characters need both bits: a setting of 6 draws them, while 4 alone has already returned
    // above for want of `with_parts`.
    if (!(clumpline_display_blocks & with_characters)) continue;
    for (const CLUMPCHAR* character : line->chars) pen.box(character->box, character_colour);
  }
}

template <class Record>
std::unique_ptr<MANWIN> show(std::string_view title, std::span<Record* const> records,
                             std::span<Record* const> transposed) {
  std::unique_ptr<MANWIN> window = display_decomp_image(title);
  if (!window) return nullptr;
  window->text_size(label_size);
  for (const Record* record : records) draw({*window, false}, *record);
  for (const Record* record : transposed) draw({*window, true}, *record);
  return window;
}

}  // namespace

std::unique_ptr<MANWIN> show_clumpchars(std::span<CLUMPCHAR* const> chars, std::span<CLUMPCHAR* const> transposed) {
  return show("characters", chars, transposed);
}

std::unique_ptr<MANWIN> show_clumplines(std::string_view title, std::span<CLUMPLINE* const> lines,
                                        std::span<CLUMPLINE* const> transposed) {
  return show(title, lines, transposed);
}

std::unique_ptr<MANWIN> show_clumpblocks(std::span<CLUMPBLOCK* const> blocks, std::span<CLUMPBLOCK* const> transposed) {
  return show("blocks", blocks, transposed);
}

void check_clumpblock_overlap(std::span<CLUMPBLOCK* const> blocks, std::span<CLUMPBLOCK* const> transposed) {
  // Vertical blocks keep their boxes with x and y swapped, so the other box is turned back to page
  // coordinates before the two are compared.
  const auto meets_vertical = [&](const CLUMPBLOCK* block) {
    return std::ranges::any_of(transposed,
                               [&](const CLUMPBLOCK* other) { return block->box.overlaps(other->box.transposed()); });
  };
  if (std::ranges::any_of(blocks, meets_vertical)) show_clumpblocks(blocks, transposed);
}

void show_clumpline_levels(std::span<CLUMPLINE* const> lines) {
  const std::unique_ptr<MANWIN> window = display_decomp_image("Baselines");
  if (!window) return;
  const Pen pen{*window};
  for (const CLUMPLINE* line : lines) {
    pen.box(line->box, MW_COLOR::blue);
    pen.level(line->box, line->top_level, MW_COLOR::green);
    pen.level(line->box, line->bottom_level, MW_COLOR::green);
  }
}

void show_clumpline_reaches(std::span<CLUMPLINE* const> lines, std::span<CLUMPLINE* const> examined) {
  show_clumplines("calc_3lines", lines);
  const std::unique_ptr<MANWIN> window = display_decomp_image("3lines");
  if (!window) return;
  window->text_color(MW_COLOR::green);
  window->text_size(index_size);
  const Pen pen{*window};
  for (const CLUMPLINE* line : examined) {
    // Drawn 2 short on the right, which keeps this side apart from a red one that ends at the same
    // box edge.
    pen.box({line->box.left, line->box.top, line->box.right - 2, line->box.bottom}, MW_COLOR::blue);
  }
  for (int index = 0; const CLUMPLINE* line : lines) {
    const I2BOX reach(line->left_reach, line->box.top, line->right_reach, line->box.bottom);
    pen.box(reach, MW_COLOR::red);
    // The coloured sides go over the red box and so must follow it: green for the left reach,
    // magenta for the right.
    pen.stroke(reach.min_corner(), {reach.left, reach.bottom}, MW_COLOR::green);
    pen.stroke({reach.right, reach.top}, reach.max_corner(), MW_COLOR::magenta);
    pen.label(reach, formatted("%d", index++));
  }
}

MergePicture::MergePicture(bool wanted, std::string_view title, const std::vector<CLUMPLINE*>& lines, Opening opening) {
  if (!wanted) return;
  if (opening == at_once) {
    window_ = show_clumplines(title, lines);
  } else {
    // Captures the vector by reference and the title as a view, so both must live until the first
    // mark. The picture then shows the lines as they are at that moment.
    open_ = [title, &lines] { return show_clumplines(title, lines); };
  }
}

MergePicture::MergePicture(bool wanted, const std::vector<CLUMPBLOCK*>& blocks) {
  if (wanted) open_ = [&blocks] { return show_clumpblocks(blocks); };
}

void MergePicture::mark(const I2BOX& box, MW_COLOR colour) {
  // `open_` is emptied before the call, so opening is tried only once. If no window comes back,
  // later marks find both members empty and do nothing.
  if (open_) window_ = std::exchange(open_, nullptr)();
  if (window_) Pen{*window_}.box(box, colour);
}

}  // namespace zelk
