// Frames against text zones, against each other, and against tables and graphics.
#include "engine/face/results/frame_fitting.h"

#include <algorithm>

#include "engine/geometry/rects/rect_algebra.h"
#include "engine/postprocess/zones/zone_colours.h"
#include "engine/postprocess/zones/zone_placement.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// An overlap of exactly 4 pixels is no longer a sliver, since is_sliver compares with less than.
constexpr int sliver_pixels = 4;
constexpr int backdrop_area_factor = 5;
constexpr int max_growth_percent = 120;  // of its area, for a frame that takes in the text it cuts
constexpr int filling_graphic_percent = 80;
constexpr int filling_table_divisor = 20;  // of an inch
constexpr int last_zone_colour_index = 254;

// Works by rectangle, not by zone, so a text zone of three rectangles inside the frame adds three
// to the count. A rectangle that crosses the edge only widens outer: a frame from 0 to 100 and
// text from 90 to 120 give an outer from 0 to 120.
void gather_frame_zones(FRAME_CAND& candidate, const CPage& page) {
  for (const CZone& zone : page.ocr_zones()) {
    if (!is_of_class(zone, ZoneClass::text)) continue;
    for (const tagRECT& rect : zone.rects()) {
      if (!rect.overlaps(candidate.frame)) continue;
      if (candidate.frame.contains(rect)) {
        ++candidate.count;
        candidate.inner |= rect;
      } else {
        candidate.outer |= candidate.frame | rect;
      }
    }
  }
}

bool is_crossed(const tagRECT& box, const CPage& page, ZoneClass zone_class = ZoneClass::text) {
  return count_crossing_zone_rects(box, page, zone_class) > 0;
}

// Cuts each crossing rectangle out of the frame in turn and goes on with the first remaining piece
// that still holds all of inner. Later rectangles are tested against the frame as already cut.
// Where no piece holds inner, that rectangle is left crossing.
void shrink_frame_to_zones(FRAME_CAND& candidate, const CPage& page, ZoneClass zone_class = ZoneClass::text) {
  const auto holds_text = [&](const tagRECT& rect) { return rect.contains(candidate.inner); };
  tagRECT frame = candidate.frame;
  for (const CZone& zone : page.ocr_zones()) {
    if (!is_of_class(zone, zone_class)) continue;
    for (const tagRECT& rect : zone.rects()) {
      if (!rect.overlaps(frame) || frame.contains(rect)) continue;
      const std::vector<tagRECT> pieces = subtract_rect(frame, rect);
      if (const auto piece = std::ranges::find_if(pieces, holds_text); piece != pieces.end()) frame = *piece;
    }
  }
  candidate.frame = holds_text(frame) ? frame : candidate.inner;
}

// With equal counts the later frame is dropped.
void drop_emptier(FRAME_CAND& earlier, FRAME_CAND& later) {
  (earlier.count < later.count ? earlier : later).dropped = true;
  log_message(LogLevel::trace, "Overlapping frame \n");
}

// Only the first pair that shares part of its text is settled here.
void find_overlapping_frames(std::span<FRAME_CAND> candidates) {
  for (std::size_t index = 0; index < candidates.size(); ++index) {
    for (FRAME_CAND& later : candidates.subspan(index + 1)) {
      if (rects_overlap_partly(candidates[index].inner, later.inner)) return drop_emptier(candidates[index], later);
    }
  }
}

// A frame with text inside shrinks away from the text it cuts, as long as no other text crosses
// inner. Otherwise it may grow to outer, and failing that it is dropped. For a frame of 100 by
// 100, an outer of 110 by 100 passes the growth limit, but 120 by 100 does not, as 12000 is not
// less than 12000.
void avoid_crossing_text(FRAME_CAND& candidate, const CPage& page) {
  if (candidate.dropped || candidate.outer.is_empty()) return;
  const bool grows_little = candidate.outer.area() < candidate.frame.area() * max_growth_percent / 100;
  if (candidate.count > 0 && !is_crossed(candidate.inner, page)) {
    shrink_frame_to_zones(candidate, page);
  } else if (grows_little && !is_crossed(candidate.outer, page)) {
    candidate.frame = candidate.outer;
    // Remembered because inner and count are not gathered again: inner does not include the text
    // that the frame has just taken in, and give_way must allow for that.
    candidate.grown = true;
  } else {
    candidate.dropped = true;
  }
}

void give_way(FRAME_CAND& candidate, const CPage& page) {
  if (candidate.grown && is_crossed(candidate.inner, page)) {
    candidate.dropped = true;
    return;
  }
  if (candidate.grown) shrink_frame_to_zones(candidate, page);
  // One pass skips rectangles that lie wholly inside the frame at that moment, though a later cut
  // may leave them across the new edge. For a grown frame this second pass meets them.
  shrink_frame_to_zones(candidate, page);
}

// The frame whose text stays clear of the other's edges gives way, the earlier one if both could.
// If the texts themselves overlap partly, the emptier frame goes; if each text only meets the
// other's frame, both give way.
void resolve_overlap(FRAME_CAND& earlier, FRAME_CAND& later, const CPage& page) {
  if (earlier.dropped || later.dropped || !rects_overlap_partly(earlier.frame, later.frame)) return;
  if (!rects_overlap_partly(earlier.inner, later.frame)) {
    give_way(earlier, page);
  } else if (!rects_overlap_partly(later.inner, earlier.frame)) {
    give_way(later, page);
  } else if (rects_overlap_partly(earlier.inner, later.inner)) {
    drop_emptier(earlier, later);
  } else {
    give_way(earlier, page);
    give_way(later, page);
  }
}

void resolve_overlapping_frames(std::span<FRAME_CAND> candidates, const CPage& page) {
  for (std::size_t index = 0; index < candidates.size(); ++index) {
    // Each pair is met once, with the edges and dropped marks that earlier pairs have left.
    for (FRAME_CAND& later : candidates.subspan(index + 1)) resolve_overlap(candidates[index], later, page);
  }
}

// One frame against the tables and graphics.
class FrameReconciler {
 public:
  FrameReconciler(CPage& page, FRAME_CAND& candidate, const Palette* palette)
      : page_(page), candidate_(candidate), frame_(candidate.frame), palette_(palette) {}

  void run() {
    for (CZone& zone : page_.ocr_zones()) {
      if (is_of_class(zone, ZoneClass::tables_and_graphics)) meet_zone(zone);
    }
    // Judged only after every zone has been met, because it needs the final number of rectangles
    // inside. A single zone with two rectangles inside counts as two and so does not replace the
    // frame.
    const bool repeats_a_zone = inside_.size() == 1 && yield_to(*inside_[0]);
    if (repeats_a_zone || (inside_.empty() && crossing_table_rects_ == 1)) candidate_.dropped = true;
  }

 private:
  void meet_zone(CZone& zone) {
    const bool graphic = zone.type == ZONETYPE::graphic;
    if (graphic && page_.isTextualPdf() && rect_covered_by_zone(zone, frame_)) {
      candidate_.dropped = true;
      return;
    }
    // Tries to trim the graphic as a whole first; only if SubRect reports no success are its
    // rectangles taken one by one.
    if (graphic && !frame_.contains(zone.bounds()) && is_sliver(zone, zone.bounds()) &&
        zone.SubRect(zone.bounds() & frame_)) {
      return;
    }
    // Loops over a copy, because meet_crossing_graphic may call SubRect on this zone and so change
    // its rectangles during the loop.
    for (const tagRECT& rect : std::vector(zone.rects().begin(), zone.rects().end())) {
      if (!rect.overlaps(frame_)) continue;
      if (frame_.contains(rect)) {
        inside_.push_back(&zone);
      } else if (graphic) {
        meet_crossing_graphic(zone, rect);
      } else {
        ++crossing_table_rects_;
      }
    }
  }

  // The smaller of the two overlaps decides, so a strip 3 pixels wide and 200 high is a sliver.
  // Zones that came from the user are never trimmed.
  bool is_sliver(const CZone& zone, const tagRECT& part) const {
    return !zone.flags.has(ZoneFlag::from_user) && part.overlaps(frame_) &&
           std::min(part.h_overlap(frame_), part.v_overlap(frame_)) < sliver_pixels;
  }

  void meet_crossing_graphic(CZone& zone, const tagRECT& rect) {
    if (is_sliver(zone, rect)) {
      zone.SubRect(rect & frame_);
      return;
    }
    // A graphic of at least five times the frame's area is a backdrop and inherits the colour. The
    // frame's text then lies on the graphic too, so the next test drops the frame.
    if (rect.contains(frame_) && rect.area() >= backdrop_area_factor * frame_.area() && candidate_.count > 0) {
      hand_colour_to(zone);
    }
    if (candidate_.inner.overlaps(rect)) {
      candidate_.dropped = true;
    } else if (is_crossed(candidate_.inner, page_, ZoneClass::tables_and_graphics)) {
      frame_ = candidate_.inner;
    } else {
      shrink_frame_to_zones(candidate_, page_, ZoneClass::tables_and_graphics);
    }
  }

  // True when the zone fills the frame and so stands for it.
  bool yield_to(CZone& zone) {
    if (zone.type != ZONETYPE::table) {
      // A graphic replaces only a frame without text, and only above 80 percent: in a frame of
      // 10000 pixels it must cover more than 8000. No colour is handed over here.
      return candidate_.count == 0 && zone.bounds().area() > frame_.area() * filling_graphic_percent / 100;
    }
    const Resolution dpi = GetImgDPI(page_, IMAGEINDEX::recognition);
    if (!nearly_fills(zone.bounds(), frame_, dpi, filling_table_divisor)) return false;
    hand_colour_to(zone);
    return true;
  }

  // A colour that the zone already has is kept, and an index above 254 is not passed on.
  void hand_colour_to(CZone& zone) const {
    const int index = candidate_.region->color();
    if (zone.colour == no_colour && index <= last_zone_colour_index) zone.colour = color_from_index(palette_, index);
  }

  CPage& page_;
  FRAME_CAND& candidate_;
  // Refers to the candidate's own frame, so shrinking the candidate also moves the edges against
  // which the next zones are judged.
  tagRECT& frame_;
  const Palette* palette_;
  std::vector<CZone*> inside_;  // once for each rectangle
  int crossing_table_rects_ = 0;
};

void reconcile_frames_with_zones(CPage& page, std::span<FRAME_CAND> candidates, const Palette* palette) {
  for (FRAME_CAND& candidate : candidates) {
    if (!candidate.dropped) FrameReconciler(page, candidate, palette).run();
  }
}

}  // namespace

// The order matters: inner, outer and count must be gathered before the other steps use them, and
// frames settle with the text before they are compared with each other. Candidates are only marked
// as dropped, not removed, so the caller has to check the flag.
void fit_frames_to_zones(CPage& page, std::span<FRAME_CAND> candidates, const Palette* palette) {
  for (FRAME_CAND& candidate : candidates) gather_frame_zones(candidate, page);
  find_overlapping_frames(candidates);
  for (FRAME_CAND& candidate : candidates) avoid_crossing_text(candidate, page);
  resolve_overlapping_frames(candidates, page);
  reconcile_frames_with_zones(page, candidates, palette);
}

void mark_duplicate_frames(std::span<FRAME_CAND> candidates) {
  for (FRAME_CAND& inner : candidates) {
    inner.dropped |= std::ranges::any_of(candidates, [&](const FRAME_CAND& outer) {
      // A dropped frame no longer counts as a rival, so one of two equal frames survives: the
      // first is dropped because of the second, which then finds no undropped twin.
      return &outer != &inner && !outer.dropped && outer.region->color() == inner.region->color() &&
             rect_nearly_equal(inner.frame, outer.frame);
    });
  }
}

}  // namespace zelk
