// Each object links to the next of its height on its right. Dots, commas and other chains that lie close to a row are
// then attached to it, so that they take its colour.
#include "engine/colour/mrc/foreground/object_rows.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <utility>

#include "engine/colour/colour_distance.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// Colours nearer than this count as one ink.
INT_THRESHOLD cpparse_colorpairdistance{"cpparse_colorpairdistance", 15000};

using RowMembers = std::vector<const FgObject*>;

// A box by its centre and half sides, all rounded down.
struct CentredBox {
  explicit CentredBox(const tagRECT& box)
      : x(box.centre_x()), y(box.centre_y()), width(box.width()), height(box.height()) {}

  int left() const { return x - width / 2; }
  int right() const { return x + width / 2; }
  int top() const { return y - height / 2; }
  int bottom() const { return y + height / 2; }

  int x, y, width, height;
};

ObjectRow row_of(RowMembers members) {
  ObjectRow row{std::move(members), {}};
  for (const FgObject* member : row.members) row.box |= member->box;
  return row;
}

// The boxes are sorted from left to right, and none is wider than `widest`.
std::optional<std::size_t> next_in_row(std::span<const CentredBox> boxes, std::size_t index, int widest, int dpi) {
  constexpr int height_ratio = 3;
  const int small = dpi / 30;
  const CentredBox& box = boxes[index];
  const int last_left = box.right() + 4 * box.height / 3;
  for (std::size_t other = index + 1; other < boxes.size() && boxes[other].x - widest / 2 <= last_left; ++other) {
    const CentredBox& next = boxes[other];
    // Specks must not make a row of their own.
    if (box.height < small && next.height < small) break;
    if (box.y < next.top() || box.y > next.bottom()) continue;
    if (next.height > height_ratio * box.height || box.height > height_ratio * next.height) continue;
    if (next.left() > last_left) break;
    const int half_step = (next.x - box.x) / 2;
    if (std::abs(next.y - box.y) <= (half_step < box.width ? 2 * half_step : half_step)) return other;
  }
  return std::nullopt;
}

std::vector<ObjectRow> link_rows(const RowMembers& sorted, int dpi) {
  std::vector<CentredBox> boxes;
  int widest = 0;
  for (const FgObject* object : sorted) widest = std::max(widest, boxes.emplace_back(object->box).width);

  std::vector<ObjectRow> rows;
  std::vector<std::optional<std::size_t>> row_index(sorted.size());
  for (std::size_t i = 0; i < sorted.size(); ++i) {
    if (!row_index[i]) {
      row_index[i] = rows.size();
      rows.emplace_back();
    }
    ObjectRow& row = rows[*row_index[i]];
    row.members.push_back(sorted[i]);
    row.box |= sorted[i]->box;
    const std::optional<std::size_t> next = next_in_row(boxes, i, widest, dpi);
    if (next && !row_index[*next]) row_index[*next] = row_index[i];
  }
  return rows;
}

// Straight up, down or sideways from an object to a row; none when it lies off a corner.
std::optional<int> distance_to_row(const CentredBox& object, const tagRECT& row) {
  std::optional<int> distance;
  const auto offer = [&](int a, int b) { distance = std::min({distance.value_or(max_coordinate), a, b}); };
  if (row.left <= object.x && object.x <= row.right) {
    offer(std::abs(row.top - object.bottom()), std::abs(object.top() - row.bottom));
  }
  if (row.top <= object.y && object.y <= row.bottom) {
    offer(std::abs(row.left - object.right()), std::abs(object.left() - row.right));
  }
  return distance;
}

ObjectRow* row_to_join(const ObjectRow& row, std::span<ObjectRow* const> long_rows, int dpi) {
  const int margin = dpi / 100;
  const int margin_below = dpi / 70;  // commas hang lower
  const int reach = dpi / 37;
  if (reach == 0) return nullptr;

  const tagRECT& head = row.members.front()->box;
  ObjectRow* nearest = nullptr;
  int min_distance = reach;
  for (ObjectRow* other : long_rows) {
    if (other == &row || other->members.empty()) continue;
    const tagRECT& box = other->box;
    if (head.overlaps({box.left - margin, box.top - margin, box.right + margin, box.bottom + margin_below}))
      return other;
    const int distance = distance_to_row(CentredBox(head), box).value_or(reach);
    if (distance >= min_distance) continue;
    nearest = other;
    min_distance = distance;
  }
  return nearest;
}

// Leaves `row` empty, unless it is itself a row of several that starts further left.
void join_row(ObjectRow& row, ObjectRow& target) {
  const int x = row.members.front()->box.centre_x();
  const auto place = std::ranges::find_if(target.members, [&](const FgObject* o) { return o->box.centre_x() > x; });
  if (place == target.members.begin() && row.members.size() > 1) return;
  target.members.insert(place, row.members.begin(), row.members.end());
  target.box |= row.box;
  row.members.clear();
}

void attach_rows(std::vector<ObjectRow>& rows, int dpi) {
  std::vector<ObjectRow*> long_rows;
  for (ObjectRow& row : rows) {
    if (row.members.size() > 1) long_rows.push_back(&row);
  }
  for (ObjectRow& row : rows) {
    if (ObjectRow* target = row_to_join(row, long_rows, dpi)) join_row(row, *target);
  }
  std::erase_if(rows, [](const ObjectRow& row) { return row.members.empty(); });
}

bool is_coloured(const FgObject* object) { return object->verdict == FgObject::Verdict::coloured; }

class RowColouring {
 public:
  RowColouring(std::span<const ObjectRow> rows, const Palette& palette, int dpi) : palette_(palette), tiny_(dpi / 40) {
    std::array<int, 256> counts{};
    for (const ObjectRow& row : rows) {
      for (const FgObject* member : row.members) counts[member->palette_index] += is_coloured(member);
    }
    main_ink_ = static_cast<int>(std::ranges::max_element(counts) - counts.begin());
  }

  // Colours the row, and answers the part that had to be cut off its end, if any.
  RowMembers colour_row(ObjectRow& row, bool split) const {
    const std::vector<InkCount> inks = inks_of(row.members);
    int ink = inks.empty() ? row.members.front()->palette_index : commonest(inks);
    if (split && !all_similar(inks)) {
      const auto last = std::ranges::adjacent_find(row.members, [&](const FgObject* a, const FgObject* b) {
        return !similar(a->palette_index, b->palette_index);
      });
      if (last != row.members.end()) {
        RowMembers rest(last + 1, row.members.end());
        row = row_of({row.members.begin(), last + 1});
        colour_row(row, split);
        return rest;
      }
      // The colour drifts without a step.
      ink = (*std::find_if(row.members.rbegin(), row.members.rend(), is_coloured))->palette_index;
    }
    row.color = similar(ink, main_ink_) ? main_ink_ : ink;
    return {};
  }

 private:
  struct InkCount {
    int index;
    int count;
  };

  bool similar(int a, int b) const { return palette_colors_similar(palette_, a, b, cpparse_colorpairdistance); }

  // A dot is too small to show its true colour, and has no say.
  std::vector<InkCount> inks_of(const RowMembers& members) const {
    constexpr std::size_t max_inks = 19;
    std::vector<InkCount> inks;
    for (const FgObject* member : members) {
      if (!is_coloured(member) || std::max(member->box.width(), member->box.height()) <= tiny_) continue;
      const auto known = std::ranges::find(inks, member->palette_index, &InkCount::index);
      if (known != inks.end()) {
        ++known->count;
      } else if (inks.size() < max_inks) {
        inks.push_back({member->palette_index, 1});
      }
    }
    return inks;
  }

  static int commonest(std::span<const InkCount> inks) {
    return std::ranges::max_element(inks, {}, &InkCount::count)->index;
  }

  bool all_similar(std::span<const InkCount> inks) const {
    return std::ranges::all_of(inks, [&](const InkCount& a) {
      return std::ranges::all_of(inks, [&](const InkCount& b) { return similar(a.index, b.index); });
    });
  }

  const Palette& palette_;
  int tiny_;
  int main_ink_ = 0;  // the page's commonest, which every colour like it gives way to
};

}  // namespace

std::vector<ObjectRow> chain_objects_into_rows(std::span<const FgObject> objects, int dpi) {
  RowMembers sorted;
  for (const FgObject& object : objects) {
    if (object.verdict != FgObject::Verdict::dropped && !object.is_rule()) sorted.push_back(&object);
  }
  std::ranges::stable_sort(sorted, {},
                           [](const FgObject* o) { return std::pair(o->box.centre_x(), o->box.centre_y()); });
  std::vector<ObjectRow> rows = link_rows(sorted, dpi);
  attach_rows(rows, dpi);
  return rows;
}

void assign_row_colors(std::vector<ObjectRow>& rows, const Palette& palette, int dpi, bool split) {
  const RowColouring colouring(rows, palette, dpi);
  for (std::size_t i = 0; i < rows.size(); ++i) {
    RowMembers rest = colouring.colour_row(rows[i], split);
    if (!rest.empty()) rows.push_back(row_of(std::move(rest)));
  }
}

}  // namespace zelk
