// Pictures of the clump line stage, drawn over the page that decomposition holds. Without that page there are none.
#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "engine/layout/clumplines/line_merge/clump_line.h"
#include "host/services/debug_window.h"

namespace zelk {

// The records in `transposed` are those of vertical text.
std::unique_ptr<MANWIN> show_clumpchars(std::span<CLUMPCHAR* const> chars, std::span<CLUMPCHAR* const> transposed = {});
std::unique_ptr<MANWIN> show_clumplines(std::string_view title, std::span<CLUMPLINE* const> lines,
                                        std::span<CLUMPLINE* const> transposed = {});
std::unique_ptr<MANWIN> show_clumpblocks(std::span<CLUMPBLOCK* const> blocks,
                                         std::span<CLUMPBLOCK* const> transposed = {});
// Shows the blocks if one of each direction overlap.
void check_clumpblock_overlap(std::span<CLUMPBLOCK* const> blocks, std::span<CLUMPBLOCK* const> transposed);

void show_clumpline_levels(std::span<CLUMPLINE* const> lines);
void show_clumpline_reaches(std::span<CLUMPLINE* const> lines, std::span<CLUMPLINE* const> examined);

// The lines or blocks that a pass works on, with a box around each thing that it makes. Unless wanted, it does nothing.
class MergePicture {
 public:
  enum Opening { at_once, on_first_mark };
  static constexpr MW_COLOR grown_block{19};
  static constexpr MW_COLOR refused{17};

  MergePicture(bool wanted, std::string_view title, const std::vector<CLUMPLINE*>& lines, Opening opening = at_once);
  MergePicture(bool wanted, const std::vector<CLUMPBLOCK*>& blocks);  // opens on the first mark

  void mark(const I2BOX& box, MW_COLOR colour = MW_COLOR::blue);

 private:
  std::function<std::unique_ptr<MANWIN>()> open_;
  std::unique_ptr<MANWIN> window_;
};

}  // namespace zelk
