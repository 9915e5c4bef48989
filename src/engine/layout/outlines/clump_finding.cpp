// Walks down the outline tree, and enters only what was judged to be a frame.

#include "engine/layout/outlines/clump_finding.h"

#include <algorithm>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/geometry/region/region_tree.h"
#include "engine/layout/outlines/boxed_characters.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/layout/outlines/outline_debug.h"
#include "engine/layout/outlines/outline_nesting.h"
#include "engine/layout/outlines/outline_roles.h"
#include "engine/layout/outlines/strike_through.h"
#include "host/image/pixels.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// Decides for each outline whether it is a character, a frame to be entered or neither, and leaves
// the result in the flags of the nodes. ClumpFinder::examine handles one list of siblings:
// mark_characters judges them and collects the frames, adopt_boxed_characters may turn some of
// those into characters for Asian text, and the others are examined in turn. That order matters,
// since the adoption relies on the flags just set. The tree changes on the way, as struck words
// give way to their letters and adopted containers to their children.
INT_THRESHOLD pparse_drawing_min_lininess{"pparse_drawing_min_lininess", 50};  // from which an outline is a drawing
INT_THRESHOLD pparse_display_olmetric{"pparse_display_olmetric", 0};           // draws a debug picture

// Width over height: a word 30 high must be at least 80 wide.
constexpr double min_struck_word_aspect = 2.666;

// Thin and intricate, with nothing in its holes but plain shapes: these are no white letters on black.
bool is_small_drawing(const POLY_BASE& node, int dpi) {
  constexpr double max_line_width = 8;
  if (!node.is_step() || node.is_hole() || node.levels > 2 || node.box.height() >= 2 * dpi) return false;
  // From one inch of height the bar is doubled: with the default of 50, the metric must then
  // exceed 100.
  const int min_lininess = pparse_drawing_min_lininess * (node.box.height() < dpi ? 1 : 2);
  return evaluate_linewidth_metric(node) < max_line_width && evaluate_lininess_metric(node) > min_lininess;
}

// Among the dots of a page-sized halftone, a tiny one is no letter however smooth it is.
void demote_dots_of_crowded_page(POLY_BASE_LIST& outlines) {
  constexpr int crowd = 100000;
  constexpr int max_dot_size = 3;

  const auto is_smooth = [](const POLY_BASE& node) {
    return node.is_step() && node.shape_metric() == POLY_SHAPE::smooth;
  };
  // The count covers this one list of siblings; up to 100000 smooth outlines, nothing changes.
  if (std::ranges::count_if(outlines, is_smooth) <= crowd) return;
  for (POLY_BASE& node : outlines) {
    if (is_smooth(node) && std::max(node.box.width(), node.box.height()) <= max_dot_size) {
      node.set_shape(POLY_SHAPE::ragged);
    }
  }
}

bool is_colour_container(const POLY_BASE* node) {
  const POLY_REGN* region = outline_cast<POLY_REGN>(node);
  return region && region->type == REGN_TYPE::CONT && region->region_flag(REGN_FLAGS::color_container);
}

// When another container nearly fills it, the few outlines between the two are only its border.
bool is_covered_container(const POLY_BASE* node, const POLY_BASE_LIST& members) {
  constexpr int max_members = 9;
  constexpr int border = 20;
  return is_colour_container(node) && members.size() <= max_members &&
         std::ranges::any_of(members, [&](const POLY_BASE& member) {
           // The member need not reach the edges: in a container from 0 to 500 both ways, one from
           // 15 to 485 covers it.
           return is_colour_container(&member) && member.box.contains(node->box.grown(-border, -border));
         });
}

void dissolve(POLY_BASE& node, POLY_BASE_LIST& siblings) {
  // The children get their new parent while they can still be reached through the node. They must
  // leave its list before it is erased, or they would go with it.
  set_parents(node.children, node.parent);
  siblings.splice_back(node.children);
  siblings.erase(&node);
}

class ClumpFinder {
 public:
  // may_split_ holds for the whole walk. The setting must ask for splitting, and one of the listed
  // flags is enough to forbid it.
  ClumpFinder(const PIXELS& image, ParseFlags flags)
      : image_(image),
        dpi_(image.x_resolution()),
        flags_(flags),
        may_split_(sts_DecompRecognizeStrikethroughText &&
                   !flags.has_any(asian_parse | ParseFlags{ParseFlag::arabic, ParseFlag::read_elsewhere_uncut,
                                                           ParseFlag::prepared_tree})) {}

  // `strike` governs this list alone; below a frame it is passed as true, so there may_split_
  // decides. A parent that is a small drawing is left before its children are touched.
  void examine(POLY_BASE* parent, POLY_BASE_LIST& outlines, bool strike) const {
    if (parent && is_small_drawing(*parent, dpi_)) return;
    demote_dots_of_crowded_page(outlines);
    const std::vector<POLY_BASE*> frames = mark_characters(parent, outlines, strike && may_split_);
    if (flags_.has_any(asian_parse)) adopt_boxed_characters(outlines, dpi_, frames, flags_);

    for (POLY_BASE* frame : frames) {
      // A frame that carries the flag by now is a character and is not entered. If it is a
      // container, it is dissolved so that its outline stands among the siblings.
      if (!frame->flag(POLY_FLAGS::in_clump)) {
        examine(frame, frame->children, true);
      } else if (!frame->is_step()) {
        dissolve(*frame, outlines);
      }
    }
  }

 private:
  // settled ends the matter, whether or not the node was marked. struck_word asks for replacement,
  // and comes to the same as settled when the split fails.
  enum class Verdict { settled, frame, struck_word };

  // Answers the members whose inside is still to be examined.
  std::vector<POLY_BASE*> mark_characters(const POLY_BASE* parent, POLY_BASE_LIST& outlines, bool split) const {
    const bool in_outline = parent && parent->is_step();
    const bool in_drawing = in_outline && parent->flag(POLY_FLAGS::graphics);
    const bool holds_no_text =
        (in_outline && parent->flag(POLY_FLAGS::rule_piece)) || is_covered_container(parent, outlines);
    const bool in_container = is_colour_container(parent);

    const auto verdict_on = [&](POLY_BASE& node) {
      POLY_STEP* outline = node.as<POLY_STEP>();
      // This test comes first, so regions and whatever lies directly in a drawing are entered
      // without being judged or marked, even if they are pieces of a ruling line.
      if (!outline || in_drawing) return Verdict::frame;
      if (holds_no_text || node.flag(POLY_FLAGS::rule_piece)) return Verdict::settled;
      if (in_container && is_frame_debris(*outline, parent->box, dpi_)) return Verdict::settled;
      return mark(*outline, split);
    };

    std::vector<POLY_BASE*> frames;
    for (auto it = outlines.begin(); it;) {
      const Verdict verdict = verdict_on(*it);
      if (verdict == Verdict::frame) frames.push_back(it.get());
      // The letters are added before the word is erased, because splitting and the search for its
      // region still need it. They go to the back of the list, where this same walk reaches and
      // judges them.
      if (verdict == Verdict::struck_word && append_letters(*it->as<POLY_STEP>(), outlines)) {
        it.erase();
      } else {
        ++it;
      }
    }
    return frames;
  }

  Verdict mark(POLY_STEP& outline, bool split) const {
    const OutlineRole role = judge_outline(outline, dpi_, flags_);
    if (role == OutlineRole::none) return Verdict::settled;
    if (role == OutlineRole::frame) return Verdict::frame;
    if (role == OutlineRole::thin_stripe) return mark_stripe(outline, split);

    // Set before the question of splitting, so that a word that can't be split remains a
    // character.
    outline.set_flag(POLY_FLAGS::in_clump);
    const bool is_struck = split && role == OutlineRole::holed_word &&
                           outline.box.width() > min_struck_word_aspect * outline.box.height() &&
                           tree_has_no_flagged_outline(outline.children) && has_strikethrough_line(outline, dpi_);
    return is_struck ? Verdict::struck_word : Verdict::settled;
  }

  Verdict mark_stripe(POLY_STEP& outline, bool split) const {
    // The underline is tested first and rules out a split: underlined text is marked but stays
    // whole. A stripe with neither kind of line is entered as a frame.
    const bool is_underlined = outline_profile_test(outline);
    if (!is_underlined && !has_strikethrough_line(outline, dpi_)) return Verdict::frame;
    outline.set_flag(POLY_FLAGS::text_on_line);
    outline.set_flag(POLY_FLAGS::in_clump);
    return split && !is_underlined && !subtree_has_line_outline(outline) ? Verdict::struck_word : Verdict::settled;
  }

  bool append_letters(const POLY_STEP& word, POLY_BASE_LIST& outlines) const {
    std::optional<UnstruckWord> pieces = split_strikethrough_outline(word, image_);
    // Nothing has been changed at this point, so the caller can keep the word as it is.
    if (!pieces) return false;
    outlines.splice_back(pieces->letters);
    // Without an enclosing region the letters are kept and the stroke is dropped.
    if (POLY_REGN* region = enclosing_region(word)) region->lines.push_back(std::move(pieces->line));
    return true;
  }

  const PIXELS& image_;
  int dpi_;
  ParseFlags flags_;
  bool may_split_;
};

}  // namespace

void find_clumps_in_outline_tree(POLY_BASE* parent, POLY_BASE_LIST& outlines, const PIXELS& image, ParseFlags flags,
                                 bool strike) {
  ClumpFinder(image, flags).examine(parent, outlines, strike);
  if (pparse_display_olmetric) show_outline_kinds("find_clumps_in_outline_tree", image, outlines);
}

}  // namespace zelk
