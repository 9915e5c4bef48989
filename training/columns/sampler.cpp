/*
 * Has the engine read a printed page and keeps the pieces and rules that it hands to the observer
 * of column pairs, together with the lines that were truly printed.
 */
#include "training/columns/sampler.h"

#include "host/page/tables/columns/column_pairs.h"
#include "training/langpack/practice_pages.h"
#include "training/pages/engine_reading.h"

namespace zelk::training {

ColumnsSample sample_of(const ColumnsPage& page, std::uint64_t seed) {
  ColumnsSample sample{.seed = seed, .lines = {}, .pieces = {}, .rules = {}};
  // Replaces what an earlier call left, so the last call counts. It refers to the local sample and
  // must be taken away before the return.
  column_pair_observer = [&](const Pieces& pieces, std::span<const RLINE> rules) {
    sample.pieces.clear();
    for (const TextPiece* piece : pieces) sample.pieces.push_back(*piece);
    sample.rules.assign(rules.begin(), rules.end());
  };
  const EngineReading reading = read_scan(as_image(page.printed.grey), {LANGUAGES::english});
  column_pair_observer = nullptr;
  const PageTransform from_print = reading.to_scan.inverse();
  for (const TrueLine& line : page.printed.lines)
    if (!line.box.is_empty()) sample.lines.push_back({from_print(line.box), page.parts[line.paragraph]});
  return sample;
}

}  // namespace zelk::training
