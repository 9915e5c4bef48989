// A line begins a row unless it only goes on with the entries above it.
#include "host/page/tables/cells/row_breaks.h"

#include <algorithm>
#include <cstdlib>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "host/page/tables/cells/column_spans.h"
#include "host/page/tables/cells/row_judge.h"

namespace zelk {
namespace {

constexpr double min_rule_share = 0.7;  // of the table's width

// With at least this many rules, and no more lines than this between any two, the rules part the rows.
constexpr std::size_t min_row_rules = 2;
constexpr int max_lines_of_ruled_row = 4;

// From one line of a cell to the next, in sizes.
constexpr double least_line_step = 1.4;
constexpr double widest_wrap = 2.3;
constexpr int min_words_before_wrap = 3;
constexpr double min_heading_step = 2;  // in sizes, from the headings to the first row

// A line wraps only where the next word finds no room beside the longest entry of its column. Several entries at once
// are hardly further lines of others, so there the room reaches close to the next column.
bool had_room_above(const PieceLine& line, const PieceLine& above, std::span<const int> gutters,
                    std::span<const ColumnExtent> columns) {
  constexpr double widest_gap = 3;  // in sizes, between two columns of text
  return std::ranges::any_of(line, [&](const TextPiece* next) {
    const std::size_t column = column_of(*next, gutters);
    int end = columns[column].right;
    if (line.size() > 1 && column + 1 < columns.size())
      end = std::max(end, static_cast<int>(columns[column + 1].left - widest_gap * next->size));
    const int word_end = next->gaps.empty() ? next->box.right : next->gaps.front().left;
    const int needed = next->size / 2 + word_end - next->box.left;
    return std::ranges::any_of(above, [&](const TextPiece* piece) {
      return column_of(*piece, gutters) == static_cast<int>(column) && piece->box.right + needed <= end;
    });
  });
}

// "Prospective, / non-randomized", where the line above has so many words at least.
bool ends_text_above(const TextPiece& piece, const PieceLine& above, std::span<const int> gutters, int min_words) {
  return ChrUIsLower(piece.text.front()) && std::ranges::any_of(above, [&](const TextPiece* start) {
           return column_of(*start, gutters) == column_of(piece, gutters) && !ChrUIsLower(start->text.front()) &&
                  start->word_count() >= min_words;
         });
}

// "- Short stature", in a list within one cell. A dash alone is a blank.
bool begins_item(const PieceLine& line, std::span<const int> gutters) {
  const TextPiece& first = *line.front();
  return is_one_of(first.text.front(), u"-–•") && (line.size() > 1 || first.word_count() > 1) &&
         column_of(first, gutters) == column_of(*line.back(), gutters);
}

// A long description wraps, and leaves the first column of its further lines empty, or goes on there in small letters.
// Several short entries beside an empty first column are a row of the group above.
bool is_wrapped(const PieceLine& line, const PieceLine& above, std::span<const int> gutters,
                std::span<const ColumnExtent> columns) {
  const TextPiece& first = *line.front();
  if (has_figure(line) || first.baseline - above.front()->baseline >= widest_wrap * first.size) return false;
  const auto is_long = [](const TextPiece* piece) { return piece->word_count() >= min_words_before_wrap; };
  if (column_of(first, gutters) > 0) {
    // What stands half a line lower is centred on the row, but a whole line below an empty cell no text goes on.
    const bool is_next_line = first.baseline - above.front()->baseline >= least_line_step * first.size;
    const auto is_above = [&](const TextPiece* piece) {
      return column_of(*piece, gutters) == column_of(first, gutters);
    };
    if (is_next_line && std::ranges::none_of(above, is_above)) return false;
    const auto goes_on = [&](const TextPiece* piece) { return ends_text_above(*piece, above, gutters, 1); };
    return begins_item(line, gutters) ||
           ((line.size() == 1 || std::ranges::any_of(above, is_long)) &&
            (std::ranges::any_of(line, goes_on) || !had_room_above(line, above, gutters, columns)));
  }
  const bool ends_statement = is_one_of(above.front()->text.back(), u";{}");
  return line.size() == 1 && ChrUIsLower(first.text.front()) && is_long(above.front()) && !ends_statement &&
         !crosses_gutter(first, gutters);
}

// "2.12.2009 to" with nothing but "19.12.2009" below it. A sum such as "49 kg" below "30 kg" has a unit, too.
bool ends_range(const PieceLine& line, const PieceLine& above, std::span<const int> gutters) {
  const TextPiece& end = *line.front();
  return line.size() == 1 && ChrUIsDigit(end.text.front()) && std::ranges::none_of(end.text, ChrUIsAlpha) &&
         end.baseline - above.front()->baseline < widest_wrap * end.size &&
         std::ranges::any_of(above, [&](const TextPiece* start) {
           return column_of(*start, gutters) == column_of(end, gutters) && ChrUIsDigit(start->text.front()) &&
                  start->text.find(u' ') != start->text.npos && ChrUIsLower(start->text.back());
         });
}

// Both a label and the text beside it may wrap, and then all of the line goes on in small letters.
bool goes_on_in_each_column(const PieceLine& line, const PieceLine& above, std::span<const int> gutters) {
  if (line.size() < 2 || line.front()->baseline - above.front()->baseline >= widest_wrap * line.front()->size)
    return false;
  return std::ranges::all_of(
      line, [&](const TextPiece* piece) { return ends_text_above(*piece, above, gutters, min_words_before_wrap); });
}

// "Transactions with / other holders   842": the figures stand beside a further line of the label, which may also be a
// short name in brackets.
bool ends_wrapped_label(const PieceLine& line, const PieceLine& above, std::span<const int> gutters) {
  const TextPiece& label = *above.front();
  const TextPiece& rest = *line.front();
  const bool goes_on = ChrUIsLower(rest.text.front()) || (rest.text.front() == u'(' && rest.text.back() == u')');
  return goes_on && above.size() == 1 && line.size() > 1 && has_figure(line) && !has_figure(above) &&
         column_of(label, gutters) == 0 && column_of(rest, gutters) == 0 &&
         label.word_count() >= min_words_before_wrap && rest.baseline - label.baseline < widest_wrap * rest.size;
}

// In a sheet of facts, each rule lies under the heading of a section. The last line of a row may also be that of its
// label alone, such as the town below a firm, which stands nearer to its row than the next row to it.
bool rules_lie_under_headings(std::span<const PieceLine> lines, std::span<const int> gutters,
                              std::span<const int> row_rules) {
  constexpr double max_wrap_step = 0.9;  // to the step across the rule
  return std::ranges::all_of(row_rules, [&](int rule) {
    const auto below = std::ranges::find_if(lines, [&](const PieceLine& line) { return line[0]->baseline > rule; });
    if (below == lines.begin()) return true;
    const PieceLine& heading = below[-1];
    const bool goes_on =
        below - lines.begin() > 1 && below != lines.end() &&
        heading[0]->baseline - below[-2][0]->baseline < max_wrap_step * ((*below)[0]->baseline - heading[0]->baseline);
    return !goes_on && heading.size() == 1 && column_of(*heading[0], gutters) == 0 &&
           !ChrUIsLower(heading[0]->text.front());
  });
}

// Rather than groups of rows, which have many lines or several figures.
bool rules_part_rows(std::span<const PieceLine> lines, std::span<const int> gutters, std::span<const int> row_rules) {
  if (row_rules.size() < min_row_rules || rules_lie_under_headings(lines, gutters, row_rules)) return false;
  std::vector<int> rows_with_figures(row_rules.size() + 1);
  std::vector<int> rows(row_rules.size() + 1);
  for (const PieceLine& line : lines) {
    const auto below = std::ranges::upper_bound(row_rules, line.front()->baseline);
    rows_with_figures[below - row_rules.begin()] += has_figure(line);
    ++rows[below - row_rules.begin()];
  }
  return std::ranges::max(rows) <= max_lines_of_ruled_row && 3 * std::ranges::count_if(rows_with_figures, [](int rows) {
                                                               return rows > 1;
                                                             }) < std::ssize(rows_with_figures);
}

// The y of each boundary between rows of a group that has no rules within.
std::vector<int> breaks_in_groups(std::span<const PieceLine> lines, std::span<const int> gutters,
                                  std::span<const int> row_rules) {
  std::vector<RuledRow> groups;
  for (auto first = lines.begin(); first != lines.end();) {
    const auto rule = std::ranges::upper_bound(row_rules, first->front()->baseline);
    const auto end = std::find_if(first, lines.end(), [&](const PieceLine& line) {
      return rule != row_rules.end() && line.front()->baseline > *rule;
    });
    groups.push_back(ruled_row_of({first, end}, gutters));
    first = end;
  }
  std::vector<int> breaks;
  for (const RowsInCells& rows : judge_rows(groups, false))
    breaks.insert(breaks.end(), rows.breaks.begin(), rows.breaks.end());
  return breaks;
}

// Half way between the texts. Large type beside a table reaches past the next row, and has no say.
int edge_between(const PieceLine& above, const PieceLine& below) {
  constexpr double max_size_ratio = 1.4;
  const int smallest = std::min((*std::ranges::min_element(above, {}, &TextPiece::size))->size,
                                (*std::ranges::min_element(below, {}, &TextPiece::size))->size);
  const auto is_large = [&](const TextPiece* piece) { return piece->size > max_size_ratio * smallest; };
  const auto bounds_of_rows = [&](PieceLine line) {
    if (!std::ranges::all_of(line, is_large)) std::erase_if(line, is_large);
    return bounds_of(line);
  };
  return (bounds_of_rows(above).bottom + bounds_of_rows(below).top) / 2;
}

// White headings on a dark bar have no rule under them once the bar is lightened, and those on a grey one may have none
// at all. Headings of two lines seldom have two in every column, and are set closer in one weight.
bool begins_with_unruled_heading(std::span<const PieceLine> lines, std::span<const int> gutters) {
  if (lines.size() < 2 || gutters.empty() || has_figure(lines[0])) return false;
  constexpr std::size_t min_bold_headings = 3;
  const TextPiece& entry = *lines[1].front();
  // A lone "1" hardly shows its weight.
  const auto bold_in = [](const PieceLine& line) { return std::ranges::count_if(line, &TextPiece::bold); };
  const bool is_bold = lines[0].size() >= min_bold_headings && lines[0].size() == lines[1].size() &&
                       bold_in(lines[0]) + 1 >= std::ssize(lines[0]) && 2 * bold_in(lines[1]) < std::ssize(lines[1]);
  return (is_bold && has_figure(lines[1])) ||
         (lines[0].size() > gutters.size() && lines[1].size() > gutters.size() &&
          entry.baseline - lines[0].front()->baseline >= min_heading_step * entry.size);
}

}  // namespace

bool has_figure(const PieceLine& line) { return std::ranges::any_of(line, &TextPiece::is_figure); }

std::vector<int> row_rules_in(const tagRECT& area, std::span<const RLINE> rules) {
  std::vector<int> heights;
  for (const RLINE& rule : rules) {
    const int shared = std::min(rule.x2, area.right) - std::max(rule.x1, area.left);
    if (rule.horizontal() && rule.y1 > area.top && rule.y1 < area.bottom && shared >= min_rule_share * area.width()) {
      heights.push_back((rule.y1 + rule.y2) / 2);
    }
  }
  std::ranges::sort(heights);
  return heights;
}

std::vector<int> find_row_breaks(std::span<const PieceLine> lines, std::span<const int> gutters,
                                 std::span<const int> row_rules) {
  const bool ruled_rows = rules_part_rows(lines, gutters, row_rules);
  const std::vector<int> judged = ruled_rows ? breaks_in_groups(lines, gutters, row_rules) : std::vector<int>();
  std::vector<int> breaks;
  bool row_has_figure = !lines.empty() && has_figure(lines.front());
  tagRECT area;
  for (const PieceLine& line : lines) area |= bounds_of(line);
  const std::vector<ColumnExtent> columns = column_extents(lines, gutters, area);
  for (std::size_t i = 1; i < lines.size(); ++i) {
    const int above = lines[i - 1].front()->baseline;
    const TextPiece& first = *lines[i].front();
    const auto rule = std::ranges::upper_bound(row_rules, above);
    const bool ruled_off = rule != row_rules.end() && *rule < first.baseline;
    const bool ends_heading = i == 1 && begins_with_unruled_heading(lines, gutters);
    const bool is_wrap =
        ends_wrapped_label(lines[i], lines[i - 1], gutters) || is_wrapped(lines[i], lines[i - 1], gutters, columns) ||
        goes_on_in_each_column(lines[i], lines[i - 1], gutters) || ends_range(lines[i], lines[i - 1], gutters);
    // Entries that wrap hardly do so in every column at once.
    const bool are_full =
        gutters.size() > 1 && lines[i - 1].size() > gutters.size() && lines[i].size() > gutters.size();
    // "Date:" and "Time:", above the items of an agenda that rules part. The last line of a long label ends in a colon,
    // too, but not the one above it.
    const bool is_labelled = first.text.ends_with(u':') && lines[i - 1].front()->text.ends_with(u':');
    const bool begins_row = are_full || is_labelled || std::ranges::any_of(judged, [&](int y) {
                              return y > above - first.size && y < first.baseline;
                            });
    const bool in_ruled_row =
        ruled_rows && !begins_row && first.baseline - above < widest_wrap * first.size &&
        !(row_has_figure && has_figure(lines[i])) &&
        std::ranges::none_of(lines[i], [&](const TextPiece* piece) { return crosses_gutter(*piece, gutters); });
    const bool goes_on = !ruled_off && !ends_heading && (is_wrap || in_ruled_row);
    row_has_figure = (goes_on && row_has_figure) || has_figure(lines[i]);
    if (goes_on) continue;
    breaks.push_back(ruled_off ? *rule : edge_between(lines[i - 1], lines[i]));
  }
  return breaks;
}

}  // namespace zelk
