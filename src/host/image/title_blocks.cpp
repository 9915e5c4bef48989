// Chains marks into rows: each joins the first row that it is level with and no farther from than its own height.

#include "host/image/title_blocks.h"

#include <algorithm>

#include "host/image/text_measures.h"

namespace zelk {

std::vector<tagRECT> DecompForTitle(const CImage& reduced) {
  std::vector<tagRECT> marks = mark_boxes(Components(reduced));
  std::ranges::stable_sort(marks, {}, &tagRECT::left);
  std::vector<tagRECT> rows;
  for (const tagRECT& mark : marks) {
    const auto row = std::ranges::find_if(rows, [&](const tagRECT& other) {
      return 2 * other.v_overlap(mark) > std::max(other.height(), mark.height()) &&
             mark.left - other.right <= mark.height();
    });
    if (row == rows.end()) {
      rows.push_back(mark);
    } else {
      *row |= mark;
    }
  }
  return rows;
}

}  // namespace zelk
