#include "host/page/tables/columns/column_judge.h"

#include "host/base/checksum_trailer.h"
#include "host/language/utf8.h"
#include "host/page/tables/columns/column_pairs.h"
#include "host/services/log.h"
#include "host/services/trained_file.h"

namespace zelk {
namespace {

void log_verdict(const ColumnPair& pair, float odds) {
  const tagRECT& white = pair.white;
  log_message(LogLevel::correction, "\"%s\" beside \"%s\" at %d,%d,%d,%d: log odds of rows %.1f",
              to_utf8(pair.left.front().text).c_str(), to_utf8(pair.right.front().text).c_str(), white.left, white.top,
              white.right, white.bottom, odds);
}

}  // namespace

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

JudgedColumns::JudgedColumns(const Pieces& pieces, std::span<const RLINE> rules) {
  const ColumnJudge* judge = learnt_from_data_folder<ColumnJudge>();
  if (!judge) return;
  for (const ColumnPair& pair : find_column_pairs(pieces, rules)) {
    const std::optional<float> odds = judge->odds_of_rows(pair.inputs);
    if (!odds) {
      warn_damaged_data_file(data_path(ColumnJudge::file_name));
      return;
    }
    verdicts_.push_back({pair.white, *odds});
    if (log_enabled(LogLevel::correction)) log_verdict(pair, *odds);
  }
}

float JudgedColumns::odds_of_rows(const tagRECT& lines, int gutter) const {
  constexpr double min_share_of_rows = 0.15;
  float odds = 0;
  int longest = 0;
  for (const Verdict& verdict : verdicts_) {
    const int length = verdict.white.v_overlap(lines);
    if (verdict.white.left > gutter || verdict.white.right < gutter || length <= longest) continue;
    // The headlines of a newspaper may stand level above articles that lend the white its length.
    if (verdict.odds_of_rows > 0 && length < min_share_of_rows * verdict.white.height()) continue;
    longest = length;
    odds = verdict.odds_of_rows;
  }
  return odds;
}

}  // namespace zelk
