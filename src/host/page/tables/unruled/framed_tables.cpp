// The rules are sorted into sets with the same ends. Between two tables of one set stand notes and captions, which have
// no columns.
#include "host/page/tables/unruled/framed_tables.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "host/base/median.h"
#include "host/page/tables/cells/heading_cells.h"

namespace zelk {
namespace {

// From the top.
using RuleSet = std::vector<RLINE>;

// As the line of a form's field is. The rules of a table keep clear of its entries, below whose baselines tails hang.
bool is_written_on(const RLINE& rule, const Pieces& pieces) {
  constexpr double max_drop = 0.3;  // in sizes; in forms it was up to 0.2
  return std::ranges::any_of(pieces, [&](const TextPiece* piece) {
    const int drop = rule.y1 - piece->baseline;
    return drop >= 0 && drop <= max_drop * piece->size && piece->box.right > rule.x1 && piece->box.left < rule.x2;
  });
}

// A dotted rule may have been found in parts, which would frame a few columns of the table.
std::vector<RLINE> whole_rules(std::span<const RLINE> rules, int widest_gap) {
  std::vector<RLINE> from_the_left;
  std::ranges::copy_if(rules, std::back_inserter(from_the_left), &RLINE::horizontal);
  std::ranges::stable_sort(from_the_left, {}, &RLINE::x1);
  std::vector<RLINE> whole;
  for (const RLINE& rule : from_the_left) {
    const auto goes_on = [&](const RLINE& part) {
      return std::abs(part.x2 - rule.x1) <= widest_gap && std::abs(part.y2 - rule.y1) <= rule.width;
    };
    const auto part = std::ranges::find_if(whole, goes_on);
    if (part == whole.end()) {
      whole.push_back(rule);
    } else {
      part->x2 = rule.x2;
      part->y2 = rule.y2;
    }
  }
  return whole;
}

std::vector<RuleSet> rules_with_same_ends(std::span<const RLINE> rules, const Pieces& pieces, int tolerance) {
  std::vector<RuleSet> sets;
  for (const RLINE& rule : whole_rules(rules, tolerance)) {
    if (is_written_on(rule, pieces)) continue;
    const auto has_same_ends = [&](const RuleSet& set) {
      return std::abs(set[0].x1 - rule.x1) <= tolerance && std::abs(set[0].x2 - rule.x2) <= tolerance;
    };
    const auto set = std::ranges::find_if(sets, has_same_ends);
    (set == sets.end() ? sets.emplace_back() : *set).push_back(rule);
  }
  for (RuleSet& set : sets) std::ranges::stable_sort(set, {}, &RLINE::y1);
  return sets;
}

Pieces pieces_between(const RLINE& upper, const RLINE& lower, const Pieces& pieces) {
  Pieces between;
  std::ranges::copy_if(pieces, std::back_inserter(between), [&](const TextPiece* piece) {
    const int x = piece->box.centre_x();
    return piece->baseline > upper.y1 && piece->baseline <= lower.y1 + piece->size / 4 && x > upper.x1 && x < upper.x2;
  });
  return between;
}

// Lines that go on below an entry count as part of its row.
bool stands_in_columns(const Pieces& text) {
  constexpr double min_share = 0.6;
  if (2 * std::ranges::count_if(text, &TextPiece::prose) > std::ssize(text)) return false;
  Pieces entries;
  for (const PieceLine& line : lines_of(text)) {
    const auto is_below_entry = [&](const TextPiece* piece) {
      return std::ranges::any_of(entries, [&](const TextPiece* entry) {
        return 2 * std::abs(entry->box.left - piece->box.left) <= piece->size;
      });
    };
    std::ranges::copy_if(line, std::back_inserter(entries),
                         [&](const TextPiece* piece) { return line.size() > 1 || is_below_entry(piece); });
  }
  return !entries.empty() && entries.size() >= min_share * text.size();
}

// "Northern states" may stand alone between two rules, with the rows of that group below them. So may the caption of
// the next table, but that is followed by headings.
bool is_subheading(const Pieces& text, const Pieces& below) {
  return text.size() == 1 && !below.empty() && std::ranges::any_of(lines_of(below).front(), &TextPiece::is_figure);
}

// Accounts rule off the sums of their columns, but not the labels beside them.
bool leaves_out_labels(std::span<const PieceLine> block, const RLINE& rule, const Pieces& pieces) {
  const auto has_label_outside = [&](const PieceLine& line) {
    return std::ranges::none_of(line, &TextPiece::has_word) && std::ranges::any_of(pieces, [&](const TextPiece* piece) {
             return piece->box.right <= rule.x1 && !piece->prose && piece->has_word() &&
                    share_baseline(*piece, *line.front());
           });
  };
  return 2 * std::ranges::count_if(block, has_label_outside) >= std::ssize(block);
}

// Rules that part the rows are no frame: there may be none below the last row.
bool goes_on_below(const RLINE& upper, const RLINE& lower, const Pieces& pieces) {
  RLINE end_of_next = lower;
  end_of_next.y1 += lower.y1 - upper.y1;
  return lines_of(pieces_between(upper, lower, pieces)).size() == 1 &&
         stands_in_columns(pieces_between(lower, end_of_next, pieces));
}

// Nor are rules that part groups of as many rows each. The first group has none above it.
bool goes_on_above(const RLINE& upper, const RLINE& lower, const Pieces& pieces) {
  RLINE begin_of_last = upper;
  begin_of_last.y1 -= lower.y1 - upper.y1;
  // A line of one text is the end of an entry, or a label beside the middle of its row.
  const auto rows_in = [](const Pieces& text) {
    return std::ranges::count_if(lines_of(text), [](const PieceLine& line) { return line.size() > 1; });
  };
  const auto rows = rows_in(pieces_between(upper, lower, pieces));
  const Pieces above = pieces_between(begin_of_last, upper, pieces);
  return rows > 1 && rows_in(above) == rows && stands_in_columns(above);
}

}  // namespace

std::vector<std::vector<PieceLine>> find_framed_blocks(const Pieces& pieces, std::span<const RLINE> rules) {
  std::vector<int> sizes;
  for (const TextPiece* piece : pieces) sizes.push_back(piece->size);
  std::vector<std::vector<PieceLine>> blocks;
  for (const RuleSet& set : rules_with_same_ends(rules, pieces, median_of(std::move(sizes)))) {
    std::size_t upper = 0;
    while (upper + 2 < set.size()) {
      const auto text_below = [&](std::size_t rule) {
        return rule + 1 < set.size() ? pieces_between(set[rule], set[rule + 1], pieces) : Pieces();
      };
      Pieces text = text_below(upper);
      std::size_t lower = upper + 1;
      if (stands_in_columns(text) && std::ranges::none_of(text, &TextPiece::prose)) {
        for (; lower + 1 < set.size(); ++lower) {
          const Pieces next = text_below(lower);
          if (!stands_in_columns(next) && !is_subheading(next, text_below(lower + 1))) break;
          text.insert(text.end(), next.begin(), next.end());
        }
      }
      if (lower > upper + 1) {
        std::vector<PieceLine> block = table_lines_of(std::move(text));
        if (count_headings(block, find_gutters(block), rules) > 0 && !leaves_out_labels(block, set[upper], pieces) &&
            !goes_on_below(set[lower - 1], set[lower], pieces) && !goes_on_above(set[upper], set[upper + 1], pieces)) {
          blocks.push_back(std::move(block));
        }
      }
      upper = lower;
    }
  }
  return blocks;
}

}  // namespace zelk
