// Setting up and copying chain-code outlines.

#include "engine/geometry/outline/chain_outline.h"

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/outline/region_nodes.h"
#include "engine/geometry/outline/shares.h"
#include "host/base/memory.h"
#include "host/image/contour_tracer.h"

namespace zelk {

// Turns direction codes into an outline packed four steps to a byte. Codes from a caller or from
// the tracer are brought to one convention, cleared of retraced steps, and scanned with a
// five-code window for the counts that decide perimeter, shape and validity. The node is reset
// before that, since cancelling may move the start point; area, box and the hole flag are set
// last. A further setup only makes room for steps that the caller writes. Copying goes down the
// tree first and relinks chop points when the whole copy exists.
INT_THRESHOLD polystep_line_length{"polystep_line_length", 5000};  // in steps; a longer straight run makes it a line

namespace {

DOUBLE_THRESHOLD polystep_straight_shape_ratio{"polystep_straight_shape_ratio", 0.9};  // of steps along the axes
// Of steps that go straight on, in any direction.
DOUBLE_THRESHOLD polystep_slant_shape_ratio{"polystep_slant_shape_ratio", 0.85};

constexpr int quarter_turns_per_loop = 4;

// What five consecutive codes say about the outline there, and about the turn between the last two.
struct WindowClass {
  std::uint8_t straight = 0;
  std::uint8_t slanted = 0;
  std::uint8_t reversal = 0;
  std::int8_t turn = 0;
};

constexpr int window_length = 5;
constexpr unsigned window_count = 1u << (2 * window_length);

// The newest code is in the lowest bits.
constexpr WindowClass classify_window(unsigned window) {
  int uses[4] = {};
  for (int i = 0; i < window_length; ++i) ++uses[(window >> (2 * i)) & 3];
  WindowClass found;
  for (int code = 0; code < 4; ++code) {
    // One direction must have at least three of the five codes, so at most one round of the loop
    // gets past this test. More than one step back rules it out.
    if (uses[code] < 3 || uses[reversed(code)] > 1) continue;
    // A neighbouring direction used twice makes a slant: 0, 0, 1, 0, 1 is slanted, 0, 0, 1, 0, 0
    // is straight, and 0, 0, 0, 2, 2 is neither.
    found.slanted = uses[(code + 1) & 3] >= 2 || uses[(code + 3) & 3] >= 2;
    found.straight = !found.slanted;
  }
  constexpr std::int8_t signed_turn[4] = {0, 1, 0, -1};
  // The difference of the last two codes modulo 4: 0 followed by 3 gives 3, a right turn, counted
  // as -1. A reversal gives 2 and counts as no turn.
  const unsigned turn = (window - (window >> 2)) & 3;
  found.reversal = turn == 2;
  found.turn = signed_turn[turn];
  return found;
}

// Built at compile time for all 1024 windows, so that scanning a step costs one lookup.
constexpr auto window_classes = [] {
  std::array<WindowClass, window_count> table;
  for (unsigned window = 0; window < window_count; ++window) table[window] = classify_window(window);
  return table;
}();

// Cancels steps that retrace each other, also across the ends, where the start point moves with them.
std::span<std::uint8_t> without_reversals(std::span<std::uint8_t> codes, I2COORD& start) {
  std::size_t end = 0;
  // The front of the same span serves as a stack, and writing never overtakes reading. Dropping a
  // pair exposes the code before it, so nested retracing goes too: 0, 1, 3, 2 leaves nothing.
  for (const std::uint8_t code : codes) {
    if (end > 0 && codes[end - 1] == reversed(code)) {
      --end;
    } else {
      codes[end++] = code;
    }
  }
  std::size_t first = 0;
  // The last step leads back along the first, so both go and the start moves over the first: with
  // 1 in front and 3 at the end it moves by (0, -1).
  for (; end - first > 1 && codes[first] == reversed(codes[end - 1]); ++first, --end) {
    start += POLY_STEP::step_from_chain(codes[first]);
  }
  if (first > 0) std::copy(codes.begin() + first, codes.begin() + end, codes.begin());
  return codes.first(end - first);
}

// The copied chop points are still linked to those of the source.
void copy_subtree(const POLY_STEP& source, POLY_STEP& copy) {
  // This also copies the source's parent, which is why copied children are given their new parent
  // below, while the root of the copy keeps the source's.
  copy.setup_outline(source);
  for (const CHOP_PT& point : source.chop_pts()) copy.chop_pts().emplace_back(point)->outline = &copy;
  for (const POLY_BASE& child : source.children) {
    if (child.is_region()) {
      copy.children.push_back(copy_region(child))->set_parent(&copy);
    } else if (const auto* outline = child.as<POLY_STEP>()) {
      auto child_copy = std::make_unique<POLY_STEP>();
      copy_subtree(*outline, *child_copy);
      copy.children.push_back(std::move(child_copy))->set_parent(&copy);
    }
  }
}

}  // namespace

// Counts over a whole ring of codes, gathered in one pass. The codes must be 0 to 3, as larger
// values would spill into their neighbours in the window.
struct POLY_STEP::ChainScan {
  explicit ChainScan(std::span<const std::uint8_t> codes) {
    if (codes.empty()) return;
    const std::size_t size = codes.size();
    unsigned window = 0;
    // The window starts with the last four codes, so that the first steps are judged with what
    // precedes them round the ring. Places that a shorter chain cannot fill are 0.
    for (std::size_t back = window_length - 1; back > 0; --back) {
      window = window << 2 | codes[back <= size ? size - back : 0];
    }
    // Locals, because the compiler must assume that the bytes alias the members.
    int straights = 0, slants = 0, reversals = 0, turns = 0;
    for (const std::uint8_t code : codes) {
      window = (window << 2 | code) & (window_count - 1);
      const WindowClass here = window_classes[window];
      straights += here.straight;
      slants += here.slanted;
      reversals += here.reversal;
      turns += here.turn;
    }
    straight = straights;
    slanted = slants;
    turn_sum = turns;
    has_reversal = reversals > 0;
  }

  static ChainScan after_cancelling(std::span<std::uint8_t>& codes, I2COORD& start) {
    const ChainScan scan(codes);
    // Without a reversal, the seam between last and first code included, there is nothing to
    // cancel and one scan is enough. Otherwise the counts are stale after cancelling and are taken
    // again.
    if (!scan.has_reversal) return scan;
    codes = without_reversals(codes, start);
    return ChainScan(codes);
  }

  // With the default ratios, 95 straight steps of 100 make it straight, 50 straight and 40 slanted
  // make it smooth, and 60 with 20 make it ragged.
  POLY_SHAPE shape(int step_count) const {
    if (exceeds_share(straight, step_count, polystep_straight_shape_ratio)) return POLY_SHAPE::straight;
    if (exceeds_share(straight + slanted, step_count, polystep_slant_shape_ratio)) return POLY_SHAPE::smooth;
    return POLY_SHAPE::ragged;
  }

  int straight = 0;
  int slanted = 0;
  int turn_sum = 0;
  bool has_reversal = false;
};

// Only the storage goes; count and the measures keep their values. The pointer is reset so that a
// second call, as from the destructor, frees nothing twice.
void POLY_STEP::clear() {
  if (store_) D_free_small(store_, store_size_);
  store_ = nullptr;
  store_size_ = 0;
}

void POLY_STEP::allocate_store(int step_count) {
  clear();
  count = step_count;
  if (count <= 0) return;
  // Rounded up to whole bytes: 5 steps take 2.
  const std::size_t size = (static_cast<std::size_t>(count) + 3) / 4;
  store_ = static_cast<std::uint8_t*>(D_alloc_small(size));
  store_size_ = size;
  // Steps that do not fill the last byte are ORed into it, so it must start at zero.
  store_[size - 1] = 0;
}

void POLY_STEP::reset_node(I2COORD first_point) {
  start = first_point;
  children.clear();
  parent = nullptr;
  levels = 0;
  set_flags({});
}

void POLY_STEP::store_chain(std::span<const std::uint8_t> codes, const ChainScan& scan) {
  allocate_store(static_cast<int>(codes.size()));
  std::uint8_t* const store = store_;
  const std::size_t whole_bytes = codes.size() / 4;
  for (std::size_t byte = 0; byte < whole_bytes; ++byte) {
    const std::uint8_t* four = &codes[4 * byte];
    // The first code lands in the lowest bits, as packed_code expects: 0, 1, 2, 3 become 0 + 4 +
    // 32 + 192 = 228.
    store[byte] = static_cast<std::uint8_t>(four[0] | four[1] << 2 | four[2] << 4 | four[3] << 6);
  }
  for (std::size_t i = 4 * whole_bytes; i < codes.size(); ++i) store[whole_bytes] |= codes[i] << (2 * (i % 4));
  perimeter = scan.straight;
  set_shape(scan.shape(count));
  // A simple closed loop turns by four quarters in all, to the left or to the right. Any other
  // sum, such as the 0 of a figure of eight or of an empty chain, marks the outline invalid.
  set_flag(POLY_FLAGS::invalid, std::abs(scan.turn_sum) != quarter_turns_per_loop);
}

int POLY_STEP::setup(I2COORD first_point, std::span<std::uint8_t> codes) {
  reset_node(first_point);
  // Higher bits would corrupt both the window and the packed bytes, so they go before the scan.
  for (std::uint8_t& code : codes) code &= 3;
  const ChainScan scan = ChainScan::after_cancelling(codes, start);
  store_chain(codes, scan);

  Extent columns{start.x, start.x};
  Extent rows{start.y, start.y};
  std::int64_t signed_area = 0;
  for (const OutlineStep step : steps()) {
    // Horizontal steps add or subtract their y. A single pixel at (0, 0), run down its left side,
    // goes east at y = 1 and west at y = 0, which gives +1; the other way round it gives -1.
    signed_area += step.dx() * step.y;
    columns.include(step.x);
    rows.include(step.y);
  }
  area = static_cast<int>(signed_area);
  box = {columns.low, rows.low, columns.high, rows.high};
  set_flag(POLY_FLAGS::hole, area < 0);
  return count;
}

int POLY_STEP::setup(Contour& contour) {
  reset_node({contour.start_x, contour.box.bottom});
  // The tracer keeps the ink on its right and counts its directions clockwise from up.
  std::span<std::uint8_t> codes = contour.steps;
  // The first code tells a hole from a shape, so it must be read before the order is reversed.
  const bool hole = !codes.empty() && codes.front() == contour_right;
  std::ranges::reverse(codes);
  // Walking backwards also turns each step about. The tracer's up, 0, becomes SOUTH, 3, and its
  // right, 1, becomes WEST, 2, which is 3 minus the code.
  for (std::uint8_t& code : codes) code = ~code & 3;
  const ChainScan scan = ChainScan::after_cancelling(codes, start);
  store_chain(codes, scan);

  area = hole ? -contour.area : contour.area;
  box = to_box(contour.box);
  set_flag(POLY_FLAGS::hole, hole);
  // This must follow store_chain, which sets the shape by share alone: with the default limit,
  // 6000 straight steps of 8000 fall short of the ratio but still make a line.
  if (scan.straight > polystep_line_length) set_shape(POLY_SHAPE::straight);
  return count;
}

int POLY_STEP::setup(I2COORD first_point, const I2BOX& bounds, int signed_area, int straight_steps, int step_count) {
  reset_node(first_point);
  box = bounds;
  area = signed_area;
  perimeter = straight_steps;
  allocate_store(step_count);
  // Until set_step has written them, all steps read as EAST. Shape and validity are not worked out
  // here.
  std::ranges::fill(packed_steps(), 0);
  return count;
}

void POLY_STEP::setup_outline(const POLY_STEP& other) {
  children.clear();
  copy_node_fields(other);
  allocate_store(other.count);
  std::ranges::copy(other.packed_steps(), store_);
}

POLY_STEP& POLY_STEP::operator=(const POLY_STEP& other) {
  // Copying onto itself would clear the children and free the steps before they are read.
  if (this == &other) return *this;
  copy_subtree(other, *this);
  // Seams run between an outline and its holes, so they can only be relinked once every point has its copy.
  for_each_in_tree(*this, [](POLY_BASE& node) {
    if (POLY_STEP* outline = node.as<POLY_STEP>()) {
      for (CHOP_PT& point : outline->chop_pts()) point.remap();
    }
  });
  return *this;
}

void POLY_STEP::set_step(int i, POLY_STEP_DIR code) {
  // Step 6 lies in byte 1 at shift 4; its two bits are cleared before the new code goes in, so
  // steps can be rewritten in any order.
  const int shift = 2 * (i % 4);
  store_[i / 4] = static_cast<std::uint8_t>((store_[i / 4] & ~(3 << shift)) | code << shift);
}

void POLY_STEP::copy_steps(int first, int step_count, std::uint8_t* codes) const {
  const std::uint8_t* const store = store_;
  for (int i = 0; i < step_count; ++i) codes[i] = packed_code(store, first + i);
}

std::vector<I2COORD> POLY_STEP::points() const {
  std::vector<I2COORD> all(count);
  for (const OutlineStep step : steps()) all[step.index] = step.from();
  return all;
}

}  // namespace zelk
