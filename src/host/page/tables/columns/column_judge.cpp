#include "host/page/tables/columns/column_judge.h"

#include "host/base/checksum_trailer.h"

namespace zelk {

std::optional<ColumnJudge> ColumnJudge::parse(ByteSpan file) {
  DataReader reader(checked_contents(file));
  reader.expect(signature);
  ColumnJudge judge;
  judge.inputs_ = reader.read<std::uint16_t>();
  judge.trees_ = read_trees(reader, judge.inputs_);
  if (!reader.require(reader.at_end())) return std::nullopt;
  return judge;
}

std::optional<float> ColumnJudge::odds_of_rows(std::span<const float> inputs) const {
  if (inputs.size() != inputs_) return std::nullopt;
  return answer_of(trees_, inputs);
}

}  // namespace zelk
