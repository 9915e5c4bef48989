// Whether two neighbouring columns are read by rows or one after the other: boosted trees that have learnt it from
// drawn pages.
//
// Their file is little-endian: the signature; the number of inputs (16 bits); the trees; then a checksum trailer.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "host/base/data_file.h"
#include "host/base/decision_trees.h"
#include "host/page/tables/cells/text_grid.h"

namespace zelk {

class ColumnJudge {
 public:
  static constexpr std::string_view file_name = "columns.bin";
  static constexpr std::string_view signature = "ZELKCOL1";

  // Nothing when the data is damaged.
  static std::optional<ColumnJudge> parse(ByteSpan file);

  // The log odds that a pair with these inputs is read by rows. Nothing if the file has learnt from others.
  std::optional<float> odds_of_rows(std::span<const float> inputs) const;

 private:
  std::size_t inputs_ = 0;
  DecisionTrees trees_;
};

// What the judge says of neighbouring columns among some pieces of text.
class JudgedColumns {
 public:
  // The log odds beyond which it is seldom wrong, for rows or against them. Lists beside each other mostly have 5
  // to 10. The results of a laboratory beside their units reached 3.9 against rows.
  static constexpr float sure = 4;

  JudgedColumns() = default;  // knows nothing
  JudgedColumns(const Pieces& pieces, std::span<const RLINE> rules);

  // The log odds that these lines are read by rows across the gutter; 0 where nothing is known.
  float odds_of_rows(std::span<const PieceLine> lines, int gutter) const;
  // The y at which it turns from sure texts side by side to sure rows, or back, going down the white around the gutter.
  std::optional<int> change_at(std::span<const PieceLine> lines, int gutter) const;

 private:
  struct Verdict {
    tagRECT white;
    float odds_of_rows;
  };
  std::vector<Verdict> verdicts_;
};

}  // namespace zelk
