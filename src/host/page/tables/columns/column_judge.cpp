#include "host/page/tables/columns/column_judge.h"

#include <algorithm>
#include <iterator>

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

// Between the nearest pieces on either side.
tagRECT white_around(int gutter, std::span<const PieceLine> lines) {
  tagRECT all;
  for (const PieceLine& line : lines) all |= bounds_of(line);
  tagRECT white = all;
  for (const PieceLine& line : lines) {
    for (const TextPiece* piece : line) {
      if (piece->box.right <= gutter) white.left = std::max(white.left, piece->box.right);
      if (piece->box.left >= gutter) white.right = std::min(white.right, piece->box.left);
    }
  }
  return white;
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

float JudgedColumns::odds_of_rows(std::span<const PieceLine> lines, int gutter) const {
  const tagRECT white = white_around(gutter, lines);
  // The headings of a receipt say little of the sums below them, and headlines that stand level nothing of the
  // articles.
  const auto speaks_of_lines = [&](const tagRECT& judged, int length) {
    constexpr double min_share_of_lines = 0.35;
    constexpr double min_share_of_rows = 0.15;
    return length >= min_share_of_lines * white.height() && length >= min_share_of_rows * judged.height();
  };
  float odds = 0;
  int longest = 0;
  for (const Verdict& verdict : verdicts_) {
    const int length = verdict.white.v_overlap(white);
    if (verdict.white.h_overlap(white) <= 0 || length <= longest) continue;
    if (!speaks_of_lines(verdict.white, length)) continue;
    longest = length;
    odds = verdict.odds_of_rows;
  }
  return odds;
}

std::optional<int> JudgedColumns::change_at(std::span<const PieceLine> lines, int gutter) const {
  const tagRECT white = white_around(gutter, lines);
  std::vector<Verdict> verdicts;
  std::ranges::copy_if(verdicts_, std::back_inserter(verdicts),
                       [&](const Verdict& verdict) { return verdict.white.overlaps(white); });
  std::ranges::sort(verdicts, {}, [](const Verdict& verdict) { return verdict.white.top; });
  for (std::size_t i = 1; i < verdicts.size(); ++i) {
    const Verdict& above = verdicts[i - 1];
    const Verdict& below = verdicts[i];
    const auto [least, greatest] = std::minmax(above.odds_of_rows, below.odds_of_rows);
    if (least < -sure && greatest > sure && above.white.v_overlap(below.white) <= 0) return below.white.top;
  }
  return {};
}

}  // namespace zelk
