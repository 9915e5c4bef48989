// Works on every pair of rectangles in turn, until nothing changes any more.
#include "engine/postprocess/zones/graphics/simplify_rects.h"

#include <span>

#include "engine/geometry/rects/polygon_rects.h"
#include "engine/postprocess/zones/graphics/simplify_debug.h"
#include "host/base/threshold.h"
#include "host/page/shape.h"

namespace zelk {
namespace {

using Rects = std::vector<tagRECT>;

// The division is integral, so width / height must reach 13 before a rectangle exceeds 12. A value
// below 2 turns off the stripe cutting in simplify_rects, though gaps are still judged by it.
INT_THRESHOLD simplify_thin_ratio{"simplify_thin_ratio", 12};  // a graphic this thin is a rule
// Applies to obstacles only; other graphic rectangles may be touched.
INT_THRESHOLD simplify_clearance{"simplify_clearance", 4};     // pixels kept free around obstacles

// Passes can add rectangles as well as join them, so the loop needs a bound of its own.
constexpr int max_passes = 21;
// In parts of an inch.
constexpr int solid_divisor = 2;
constexpr int speck_divisor = 12;
constexpr int hairline_divisor = 20;
// At 300 dpi the four limits are 150, 25, 15 and 37 pixels.
constexpr int bridged_gap_divisor = 8;

// The steps below speak of rectangles above each other. Seen turned, they treat those side by side.
struct View {
  bool turned = false;

  // Turning twice gives the rectangle back, so the same view leads from the page into the view and
  // out again.
  tagRECT operator()(const tagRECT& rect) const { return turned ? rect.transposed() : rect; }
  Resolution operator()(Resolution dpi) const { return turned ? Resolution{dpi.y, dpi.x} : dpi; }
  View crosswise() const { return {!turned}; }
};
constexpr View both_views[] = {{false}, {true}};

// Whether a rectangle of the page is a speck or, in the view, a flat stripe.
bool is_thin_strip(const tagRECT& page_rect, View view, const RectSimplifyContext& context) {
  const tagRECT rect = view(page_rect);
  const Resolution dpi = view(context.dpi);
  // An empty rectangle leaves here, which also keeps the height below from being a zero divisor.
  if (rect.is_empty() || (rect.width() > dpi.x / solid_divisor && rect.height() > dpi.y / solid_divisor)) return false;
  // Tested before textual_pdf, so specks count as thin even where thin graphics are meant.
  if (rect.width() < dpi.x / speck_divisor && rect.height() < dpi.y / speck_divisor) return true;
  // At 300 dpi a stripe of 400 by 20 is thin, as 400 / 20 = 20 exceeds 12; one of 200 by 20 is
  // not.
  return !context.textual_pdf &&
         (rect.height() < dpi.y / hairline_divisor || rect.width() / rect.height() > simplify_thin_ratio);
}

// What is left of a stripe without the thin stretches that no neighbour touches.
Rects backed_stretches(const tagRECT& stripe, View view, const RectSimplifyContext& context) {
  // The stripe is already in view coordinates, while context.rects are in those of the page.
  Vorn_Shape kept({&stripe, 1});
  Vorn_Shape unbacked = kept;
  bool backed = false;
  for (const tagRECT& page_rect : context.rects) {
    const tagRECT other = view(page_rect);
    if (!rests_on(other, stripe) && !rests_on(stripe, other)) continue;
    // The full height goes, so a neighbour at either edge backs all of its columns.
    unbacked.Remove({other.left, stripe.top, other.right, stripe.bottom});
    backed = true;
  }
  for (const tagRECT& stretch : unbacked.GetRectArray()) {
    // Without neighbours the whole stripe goes. Otherwise a bare stretch goes only if it is thin
    // by itself: at 300 dpi, a stripe of 600 by 20 backed over 300 columns loses the other 300
    // (ratio 15), but backed over 500 it keeps the last 100 (ratio 5).
    if (!backed || is_thin_strip(view(stretch), view, context)) kept.Remove(stretch);
  }
  return {kept.GetRectArray().begin(), kept.GetRectArray().end()};
}

void cut_thin_stripes(RectSimplifyContext& context, View view) {
  // Collected apart, because backed_stretches still reads the uncut list; thus the order of the
  // stripes does not matter.
  Rects kept;
  for (const tagRECT& rect : context.rects) {
    if (!is_thin_strip(rect, view, context)) {
      kept.push_back(rect);
      continue;
    }
    for (const tagRECT& stretch : backed_stretches(view(rect), view, context)) kept.push_back(view(stretch));
  }
  context.rects = std::move(kept);
}

// Where one spans the other's width, the narrower keeps its larger overhang.
bool cut_back_narrower(tagRECT& first, tagRECT& second, View view) {
  const auto cut = [&](tagRECT& page_narrow, const tagRECT& page_wide) {
    tagRECT narrow = view(page_narrow);
    const tagRECT wide = view(page_wide);
    if (wide.left > narrow.left || wide.right < narrow.right) return false;
    // Compares the overhang above with the one below. Rows 0 to 100 against a wide 30 to 50 give
    // 30 and 50, so 50 to 100 stays. If the narrower has no overhang, it ends up empty and
    // run_pass drops it.
    if (wide.top - narrow.top > narrow.bottom - wide.bottom) {
      narrow.bottom = wide.top;
    } else {
      narrow.top = wide.bottom;
    }
    page_narrow = view(narrow);
    return true;
  };
  return cut(first, second) || cut(second, first);
}

void remove_overlap(tagRECT& first, tagRECT& second) {
  if (cut_back_narrower(first, second, {false}) || cut_back_narrower(first, second, {true})) return;
  // Only a corner is shared here, and the tops differ, since with equal tops one would span the
  // other's height. Rows 0 to 50 against 30 to 80 leave the first 0 to 30.
  if (second.top > first.top) {
    first.bottom = second.top;
  } else {
    first.top = second.bottom;
  }
}

// Two rectangles side by side that share their top or bottom are recut to lie above each other.
bool restack(tagRECT& first, tagRECT& second) {
  if (first.h_overlap(second) != 0 || (first.top != second.top && first.bottom != second.bottom)) return false;
  const bool first_is_shorter = first.height() <= second.height();
  tagRECT& shorter = first_is_shorter ? first : second;
  tagRECT& taller = first_is_shorter ? second : first;
  shorter.left = std::min(first.left, second.left);
  shorter.right = std::max(first.right, second.right);
  // With a shared top, heights 20 and 100 become a stripe of 20 over the joint width and a rest of
  // 80 below it. Equal heights leave the taller empty, so the two become one.
  if (shorter.bottom == taller.bottom) {
    taller.bottom = shorter.top;
  } else {
    taller.top = shorter.bottom;
  }
  return true;
}

// Edits the context's own list through a reference. An emptied rectangle marks one that is joined
// or used up, until run_pass removes it.
class PairSimplifier {
 public:
  explicit PairSimplifier(RectSimplifyContext& context) : context_(context), rects_(context.rects) {}

  // True when anything changed.
  bool run_pass() {
    bool changed = false;
    // No step in the loop header: the last rectangle moves into a dropped one's place and must be
    // visited there.
    for (std::size_t first = 0; first < rects_.size();) {
      // The size is read anew each time, so pieces appended by simplify_pair are met in the same
      // pass.
      for (std::size_t second = 0; second < rects_.size() && !rects_[first].is_empty(); ++second) {
        if (second != first && !rects_[second].is_empty()) changed |= simplify_pair(first, second);
      }
      if (rects_[first].is_empty()) {
        rects_[first] = rects_.back();
        rects_.pop_back();
        changed = true;
      } else {
        ++first;
      }
    }
    return changed;
  }

 private:
  // Overlaps go first, as the later steps reckon with rectangles that at most touch.
  bool simplify_pair(std::size_t first, std::size_t second) {
    if (rects_[first].overlaps(rects_[second])) {
      remove_overlap(rects_[first], rects_[second]);
      return true;
    }
    if (restack(rects_[first], rects_[second])) return true;
    for (const View view : both_views) {
      // Copies, because the steps below may append to rects_ and so move its elements.
      const tagRECT a = view(rects_[first]);
      const tagRECT b = view(rects_[second]);
      if (rests_on(a, b)) return join_touching(first, second, view);
      if (rests_on(b, a)) return join_touching(second, first, view);
      // Only the case of a above b; the reverse comes when the pair is visited the other way
      // round.
      if (fill_gap_between_pair(a, b, view)) return true;
    }
    return false;
  }

  // Either index may be emptied or grown, and fill_notch reads both afresh on every call.
  bool join_touching(std::size_t upper, std::size_t lower, View view) {
    if (same_columns(view(rects_[upper]), view(rects_[lower]))) {
      rects_[upper] |= rects_[lower];
      rects_[lower] = {};
      return true;
    }
    bool changed = false;
    for (const bool on_left : {true, false}) changed |= fill_notch(upper, lower, on_left, view);
    for (const bool on_left : {true, false}) changed |= fill_notch(lower, upper, on_left, view);
    return changed;
  }

  // Fills the corner beside one rectangle where the other sticks out.
  bool fill_notch(std::size_t index, std::size_t wider_index, bool on_left, View view) {
    // The notch has the rows of this rectangle and the columns by which the other sticks out on
    // that side; it is empty if there are none.
    const tagRECT rect = view(rects_[index]);
    const tagRECT wider = view(rects_[wider_index]);
    tagRECT notch = on_left ? tagRECT{wider.left, rect.top, rect.left, rect.bottom}
                            : tagRECT{rect.right, rect.top, wider.right, rect.bottom};
    // A blocker costs either columns at the outer side or rows at the side away from `wider`,
    // whichever leaves more area. From a notch of 100 by 50, losing 30 columns leaves 3500 and
    // losing 10 rows leaves 4000, so the rows go.
    shrink_from_blockers(notch, view, [&](const tagRECT& blocker) {
      tagRECT narrower = notch;
      tagRECT flatter = notch;
      (on_left ? narrower.left : narrower.right) = on_left ? blocker.right : blocker.left;
      (rect.top < wider.top ? flatter.top : flatter.bottom) = rect.top < wider.top ? blocker.bottom : blocker.top;
      return narrower.area() > flatter.area() ? narrower : flatter;
    });
    if (notch.is_empty()) return false;
    // At full height the notch still adjoins the rectangle and can be merged into it. A flatter
    // one becomes a rectangle of its own, since the union would cover the blocker again.
    if (notch.height() == rect.height()) {
      rects_[index] |= view(notch);
    } else {
      rects_.push_back(view(notch));
    }
    return true;
  }

  bool fill_gap_between_pair(const tagRECT& upper, const tagRECT& lower, View view) {
    tagRECT gap = gap_between(upper, lower);
    if (gap.height() > view(context_.dpi).y / bridged_gap_divisor) return false;
    // The gap keeps its full height, so it still touches both rectangles, and gives up the shorter
    // side of the blocker.
    shrink_from_blockers(gap, view, [&](const tagRECT& blocker) {
      const tagRECT left{gap.left, gap.top, blocker.left, gap.bottom};
      const tagRECT right{blocker.right, gap.top, gap.right, gap.bottom};
      return left.width() > right.width() ? left : right;
    });
    // Judged crosswise, because a bridge may be low but not narrow: at 300 dpi one of 200 by 5 is
    // accepted, while one 10 wide and 30 high is refused unless the PDF is textual.
    if (gap.is_empty() || is_thin_strip(view(gap), view.crosswise(), context_)) return false;
    rects_.push_back(view(gap));
    return true;
  }

  // `without(blocker)` answers the part of the piece that is to stay.
  template <class Without>
  void shrink_from_blockers(tagRECT& piece, View view, Without without) const {
    // Blockers cut one after another, each from what the earlier ones left.
    const auto avoid = [&](std::span<const tagRECT> blockers, int clearance) {
      for (const tagRECT& page_blocker : blockers) {
        if (piece.is_empty()) return;
        const tagRECT blocker = view(page_blocker).grown(clearance, clearance);
        if (blocker.overlaps(piece)) piece = without(blocker);
      }
    };
    avoid(context_.obstacles, simplify_clearance);
    avoid(rects_, 0);
  }

  const RectSimplifyContext& context_;
  Rects& rects_;
};

}  // namespace

void simplify_rects(RectSimplifyContext& context) {
  show_graphic_rects("Graphic zones before simplify_rects", context);
  if (simplify_thin_ratio >= 2) {
    // The turned view works on what the upright one left.
    for (const View view : both_views) cut_thin_stripes(context, view);
  }
  PairSimplifier simplifier(context);
  for (int pass = 0; pass < max_passes; ++pass) {
    show_simplify_step(context);
    if (!simplifier.run_pass()) break;
  }
  // The last pass may have emptied rectangles whose turn was already over.
  std::erase_if(context.rects, [](const tagRECT& rect) { return rect.is_empty(); });
  show_graphic_rects("Graphic zones AFTER simplify_rects", context);
}

}  // namespace zelk
