// Once a line has its sublines, decides what becomes of the clumps that were set aside, and cuts the clumps that it
// shares with the lines above and below.

#include <algorithm>
#include <cstdlib>

#include "engine/layout/records/blocking_page.h"
#include "engine/layout/records/clump_heights.h"
#include "engine/layout/records/line_tunables.h"
#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/textlines/making/column_edges.h"
#include "engine/layout/textlines/making/line_making.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/chop/vector/chop_points.h"
#include "engine/recognition/classify/plugin.h"
#include "host/base/arithmetic.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// A clump round more glyphs is a frame or a drawing.
INT_THRESHOLD bkline_max_enclosed_glyphs{"bkline_max_enclosed_glyphs", 2};
INT_THRESHOLD bkline_max_dash_aspect{"bkline_max_dash_aspect", 12};  // a longer one is a rule

enum class Fate { restored, underline, own_line, dropped };

bool is_wide(const I2BOX& box, const Sublines& lines) {
  return box.width() > dblmuldbl(bkline_wide_factor, lines.cap_height());
}

bool is_underline(const I2BOX& box, const Sublines& lines) {
  const auto is_flat_against = [&](int length) { return box.height() <= dblmuldbl(bkline_flat_factor, length); };
  return box.bottom > lines.baseline && ((is_wide(box, lines) && is_flat_against(lines.cap_height())) ||
                                         (box.top > lines.baseline && is_flat_against(box.width())));
}

// No letter of the line reaches beyond these rows.
int highest_reach(const Sublines& lines) { return 2 * lines.cap_line - lines.x_line; }
int lowest_reach(const Sublines& lines) { return 2 * lines.descender_line - lines.baseline; }

class LineRestorer {
 public:
  LineRestorer(BK_LINE& line, CLASSAPI* classifier, POLY_REGN& region, int height)
      : line_(line), classifier_(classifier), region_(region), height_(height) {}

  void restore_odd_clumps(int resolution) {
    CLUMP_LIST restored;
    while (std::unique_ptr<CLUMP> clump = line_.aside_odd.pop_front()) {
      const BASEBOX* nearest = line_.nearest_box(*clump);
      if (!nearest) continue;
      const Sublines& lines = nearest->clump->sublines;
      const Fate fate = fate_of(clump->box, lines);
      const bool may_stand_alone = fate == Fate::own_line && clump->box.height() <= max_glyph_inches * resolution;
      const TEXT_LINE* next = may_stand_alone ? find_textline_for_clump(*clump, region_.textlines) : nullptr;

      if (fate == Fate::underline) {
        line_.aside_flat.push_back(std::move(clump));
      } else if (fate == Fate::restored) {
        clump->set_sublines(lines);
        if (blocking_run_vectchop) VECT_CHOP::vchop_clump(*clump);
        restored.push_back(std::move(clump));
      } else if (next) {
        clump->set_sublines(lines);
        region_.textlines.at(next).insert(line_of_its_own(std::move(clump)));
      } else {
        region_.removed_on_restore.add(std::abs(clump->area()));
      }
    }
    line_.add_clumps(std::move(restored));
  }

  // A short flat piece between the letters is a dash or an underscore. That of a typewriter reaches a little under
  // them, and a thin one may have lost a row of pixels: "daniel_wilson" would be read as "daniel wilson".
  void restore_dashes() {
    constexpr double max_overlap = 0.25;
    CLUMP_LIST dashes = line_.aside_flat.extract_if([&](const CLUMP& clump) {
      const I2BOX& box = clump.box;
      const BASEBOX* nearest = line_.nearest_box(clump);
      if (!nearest || clump.groups.empty()) return false;
      const Sublines& lines = nearest->clump->sublines;
      if (is_pair_of_underscores(box, lines)) return true;
      return !is_wide(box, lines) && box.h_overlap(nearest->box) < max_overlap * box.width() &&
             box.width() <= bkline_max_dash_aspect * (box.height() + 1);
    });
    line_.add_clumps(std::move(dashes));
  }

  void cut_shared_clumps() {
    for (CLUMP& clump : line_.clumps) {
      if (clump.sublines.baseline == Sublines::unset) {
        if (const BASEBOX* nearest = line_.nearest_box(clump)) clump.set_sublines(nearest->clump->sublines);
      }
      const Sublines& lines = clump.sublines;
      if (lines.baseline == Sublines::unset) continue;
      const I2BOX& box = clump.box;
      if (box.bottom > lowest_reach(lines) && box.top > highest_reach(lines)) {
        share_with_line_below(clump);
      } else if (box.bottom < lowest_reach(lines) && box.top < highest_reach(lines)) {
        share_with_line_above(clump);
      }
    }
  }

 private:
  bool frames_text(const I2BOX& box) const {
    const auto is_enclosed_glyph = [&](const CLUMP& clump) {
      return box.contains(clump.box) && clump.box.height() > dblmuldbl(bkline_small_factor, height_);
    };
    return std::ranges::count_if(line_.clumps, is_enclosed_glyph) > bkline_max_enclosed_glyphs;
  }

  // Those of "__init__" touch in most faces. They stand close to a letter, as a blank to fill in does not, and no
  // letter stands over them.
  bool is_pair_of_underscores(const I2BOX& box, const Sublines& lines) const {
    constexpr double min_width = 1;  // in capital heights, as is the next; narrower ones are scraps of underlines
    constexpr double max_width = 2.3;
    constexpr double max_gap = 0.2;  // in x-heights, as is the next; a word space has 0.45 or more
    constexpr double max_overlap = 0.1;
    if (box.top < lines.baseline || box.width() < min_width * lines.cap_height() ||
        box.width() > max_width * lines.cap_height())
      return false;
    const auto is_over_it = [&](const BASEBOX& other) {
      return box.h_overlap(other.box) >= max_overlap * lines.x_height();
    };
    const auto is_letter_beside_it = [&](const BASEBOX& other) {
      return 2 * other.box.top < lines.x_line + lines.baseline &&
             box.h_overlap(other.box) > -max_gap * lines.x_height();
    };
    return std::ranges::none_of(line_.baseboxes, is_over_it) &&
           std::ranges::any_of(line_.baseboxes, is_letter_beside_it);
  }

  // The minus of "10⁻³" may stand over the cap line, but its figure reaches up beside it. Without the minus, it would
  // be read as "10 3".
  bool is_raised_minus(const I2BOX& box, const Sublines& lines) const {
    if (box.width() < 2 * box.height() || box.width() > lines.x_height()) return false;
    return std::ranges::any_of(line_.clumps, [&](const CLUMP& clump) {
      const I2BOX& figure = clump.box;
      return figure.top < box.top && figure.bottom > box.bottom &&
             4 * (lines.baseline - figure.bottom) > lines.x_height() && figure.left >= box.right &&
             figure.left - box.right < box.width();
    });
  }

  Fate fate_of(const I2BOX& box, const Sublines& lines) const {
    if (is_underline(box, lines)) return Fate::underline;
    if (box.top >= lines.descender_line) return Fate::dropped;
    if (box.bottom <= lines.cap_line) return is_raised_minus(box, lines) ? Fate::restored : Fate::dropped;
    if (box.height() <= dblmuldbl(bkline_tall_factor, height_)) return Fate::restored;
    if (frames_text(box)) return Fate::dropped;
    return box.height() > dblmuldbl(bkline_tall_factor, line_.mean_height) ? Fate::own_line : Fate::restored;
  }

  std::unique_ptr<TEXT_LINE> line_of_its_own(std::unique_ptr<CLUMP> clump) const {
    const I2BOX box = clump->box;
    std::unique_ptr<TEXT_LINE> text_line = make_text_line(&region_);
    text_line->box = box;
    text_line->set_sides(box);
    text_line->xheight = line_.line->xheight;
    text_line->baseline = line_.line->baseline;
    text_line->set_flag(TEXTLINE_FLAGS::restored);

    BK_LINE& line = *bk_line(*text_line);
    line.band_top = line.top_offset = box.top;
    line.band_bottom = line.band_floor = line.bottom_offset = box.bottom;
    line.add_clump(std::move(clump));
    if (!line_.height_words.empty()) line.height_words.push_back(line_.height_words.front()->copy());
    line.simply_create_baseboxes();
    return text_line;
  }

  struct Neighbour {
    BK_LINE* line = nullptr;
    Sublines sublines;  // At the clump.
  };

  // Old-style figures can break a line in two. The half beside them took the feet of "686" for letters of its own.
  bool is_beside(const BK_LINE& other) const {
    const auto overlap = std::min(line_.band_bottom, other.band_bottom) - std::max(line_.band_top, other.band_top);
    return 2 * overlap > std::min(line_.band_bottom - line_.band_top, other.band_bottom - other.band_top);
  }

  Neighbour neighbour_at(const CLUMP& clump, TEXT_LINE* (*step)(TEXT_LINE*)) const {
    const I2BOX& box = clump.box;
    const int margin = makeline_gap_multiple * height_;
    for (TEXT_LINE* text_line = step(line_.line); text_line; text_line = step(text_line)) {
      BK_LINE* other = bk_line(*text_line);
      if (!other || is_beside(*other) || other->left - margin > box.left || other->right + margin < box.right) continue;
      if (column_edge_separates(other->left, other->right, box.left, box.right, other->band_top, other->band_bottom)) {
        continue;
      }
      const BASEBOX* nearest = other->nearest_box(clump);
      return nearest ? Neighbour{other, nearest->clump->sublines} : Neighbour{};
    }
    return {};
  }

  // The piece waits there for that line's own turn.
  void share_with_line_below(CLUMP& clump) {
    const auto [below, lines] = neighbour_at(clump, next_in_list<TEXT_LINE>);
    const I2BOX box = clump.box;
    if (!below || box.bottom <= lines.x_line || box.bottom >= lowest_reach(lines)) return;
    const int y = (lines.cap_line + clump.sublines.descender_line) / 2;
    if (auto piece = cut_off(clump, {box.left, y}, {box.width(), 0}, *below)) {
      below->aside_odd.push_back(std::move(piece));
    }
  }

  void share_with_line_above(CLUMP& clump) {
    const auto [above, lines] = neighbour_at(clump, previous_in_list<TEXT_LINE>);
    const I2BOX box = clump.box;
    if (!above || box.top >= lines.baseline || box.top <= highest_reach(lines)) return;
    const int y = (lines.descender_line + clump.sublines.cap_line) / 2;
    if (auto piece = cut_off(clump, {box.right, y}, {-box.width(), 0}, *above)) above->add_clump(std::move(piece));
  }

  // The piece is what lies to the right as seen along the cut; null if there is nothing.
  std::unique_ptr<CLUMP> cut_off(CLUMP& clump, I2COORD start, I2COORD cut, const BK_LINE& receiver) {
    std::unique_ptr<CLUMP> piece = clump.chop(start, cut, cut, region_);
    if (!piece) return nullptr;
    piece->update_sublines(*receiver.line);
    classify(*piece->make_clumpgrp());
    if (CLUMPGRP* group = clump.single_group()) {
      group->box = clump.box;
      clump.update_sublines(*line_.line);
      classify(*group);
    }
    return piece;
  }

  void classify(CLUMPGRP& group) const {
    if (classifier_) classifier_->classify_group(group, 0, &region_);
  }

  BK_LINE& line_;
  CLASSAPI* const classifier_;
  POLY_REGN& region_;
  const int height_;
};

}  // namespace

void BK_LINE::restore_and_remerge(PIXELS& image, CLASSAPI* classifier, POLY_REGN& region, int typical_height) {
  LineRestorer restorer(*this, classifier, region, typical_height);
  restorer.restore_odd_clumps(image.y_resolution());
  restorer.restore_dashes();
  restorer.cut_shared_clumps();
  merge_overlapping_clumps(image, classifier, typical_height);
}

}  // namespace zelk
