// Scans a batch from line end to line end.

#include "engine/style/groups/batch_lines.h"

#include <algorithm>

#include "engine/model/characters/character_tables.h"
#include "engine/style/support/halts.h"

namespace zelk::style {
namespace {

constexpr int halt_line_too_long = 5102;

// The stretch leaves out the separator. It is empty when `start` is on a separator or just past
// the last entry.
template <class Letter>
std::span<Letter> rest_of_line(std::span<Letter> letters, int start) {
  return {letters.begin() + start, std::ranges::find_if(letters.subspan(start), &GalleyLetter::is_separator)};
}

// Whether the line after the line end at `position` was joined to the `length` entries before it.
bool join_rule_line(int position, int length, PageAnalysis& analysis) {
  const int dashes = analysis.facade.dot_matrix ? 0 : count_rule_line_dashes(analysis.letters, position);
  if (dashes == 0) return false;
  // The line end, which a join turns into an entry, is not counted: with a longest line of 80, 50
  // letters and 30 dashes fit and make 81.
  const bool fits = length + dashes <= analysis.facade.longest_line;
  mark_rule_line(analysis.letters, position, fits);
  return fits;
}

}  // namespace

std::vector<BatchLine> batch_lines(PageAnalysis& analysis) {
  std::vector<BatchLine> lines;
  bool starts_block = true;
  for (int start = 0; start < analysis.letter_count();) {
    if (const int length = line_extent(start, false, analysis)) {
      lines.push_back({start, start + length, starts_block});
      starts_block = false;
    }
    // Takes at least one entry even when the line is empty, so the loop ends.
    const LineSkip skip = line_skip(analysis.letters, start);
    start += skip.entries;
    // Empty lines after a block end keep the mark for the next line with letters.
    starts_block |= skip.passed_block_end;
  }
  return lines;
}

int line_extent(int start, bool join_rules, PageAnalysis& analysis) {
  int length = 0;
  do {
    // Measured anew after a join, since the stretch then runs on through the dashes to the next
    // line end.
    length = static_cast<int>(rest_of_line(analysis.letters, start).size());
  } while (join_rules && start + length < analysis.letter_count() && join_rule_line(start + length, length, analysis));

  // A line that does not end within the batch has not been counted yet.
  const bool is_whole = start + length < analysis.letter_count();
  // The extra one is room for the reject that a join leaves.
  if (is_whole && length > analysis.facade.longest_line + 1) fc_halt(halt_line_too_long, start);
  return length;
}

LineSkip line_skip(std::span<GalleyLetter> letters, int start, bool reject_underscores) {
  int next = start + static_cast<int>(rest_of_line(letters, start).size());
  bool block_end = false;
  // Stops just past the first block end; separators after it are left to the next call.
  while (!block_end && next < std::ssize(letters) && letters[next].is_separator()) {
    block_end = letters[next++].is_block_end();
  }
  if (block_end && reject_underscores) {
    const std::span<GalleyLetter> line = rest_of_line(letters, next);
    const auto is_underscore = [](const GalleyLetter& letter) { return letter.code == '_'; };
    // A line that the batch's end cuts off is left as it is.
    if (line.end() != letters.end() && std::ranges::all_of(line, is_underscore))
      mark_rule_line(letters, next - 1, false);
  }
  return {next - start, block_end};
}

int count_rule_line_dashes(std::span<const GalleyLetter> letters, int position) {
  const std::span<const GalleyLetter> line = rest_of_line(letters, position + 1);
  const auto is_dash = [](const GalleyLetter& letter) { return letter.code == '_' || _xchrep(letter.code) == '-'; };
  // An empty line passes the test too, but its size gives 0.
  return std::ranges::all_of(line, is_dash) ? static_cast<int>(line.size()) : 0;
}

void mark_rule_line(std::span<GalleyLetter> letters, int position, bool hold) {
  for (GalleyLetter& letter : rest_of_line(letters, position + 1)) {
    if (hold) {
      // The dashes keep their codes; the flag keeps them out of the cluster measures.
      letter.flags.set(EntryFlag::held);
    } else {
      letter.code = Ravlin::reject;
    }
  }
  // The line end stays, so the rejects remain a line of their own.
  if (!hold) return;
  letters[position].code = Ravlin::reject;
  letters[position].flags.set(EntryFlag::held);
}

}  // namespace zelk::style
