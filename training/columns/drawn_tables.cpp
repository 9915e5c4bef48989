#include "training/columns/drawn_tables.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

#include "host/language/character_classes.h"
#include "training/corpus/alphabet.h"
#include "training/pages/token_patterns.h"

namespace zelk::training {
namespace {

using Row = std::vector<std::u16string>;
using Sorts = std::vector<EntrySort>;

constexpr EntrySort texts[] = {EntrySort::phrase, EntrySort::clause, EntrySort::sentence, EntrySort::sentences,
                               EntrySort::question};
constexpr EntrySort short_words[] = {EntrySort::value, EntrySort::place,  EntrySort::name, EntrySort::surname,
                                     EntrySort::word,  EntrySort::phrase, EntrySort::job,  EntrySort::date,
                                     EntrySort::time,  EntrySort::goods,  EntrySort::code, EntrySort::unit};

// Nothing in their letters tells these apart, so the lines must.
constexpr EntrySort names_and_words[] = {EntrySort::name,  EntrySort::surname, EntrySort::place, EntrySort::job,
                                         EntrySort::goods, EntrySort::word,    EntrySort::phrase};

enum class Rules { none, below_heading, between_rows, around, between_columns };

struct Table {
  std::string kind;
  Sorts sorts;
  bool needs_headings = false;  // without them it may pass for lists beside each other
  std::vector<Row> rows;
  std::size_t headings = 0;
  bool bold_headings = false;
  bool bold_labels = false;
  std::vector<std::size_t> group_labels;  // rows with a label alone

  bool has_texts() const { return std::ranges::any_of(sorts, is_text); }
  bool has_figures() const { return std::ranges::count(sorts, EntrySort::figure) > 0; }
};

Sorts different_sorts(std::size_t count, Random& random) {
  Sorts all(entry_sorts);
  for (int sort = 0; sort < entry_sorts; ++sort) all[sort] = static_cast<EntrySort>(sort);
  random.shuffle(all);
  all.resize(count);
  return all;
}

// A label with figures, texts beside each other, the same sort of entry again and again, or anything.
void choose_columns(Table& table, Random& random) {
  constexpr std::size_t counts[] = {2, 2, 2, 3, 3, 4, 5, 6};
  std::size_t count = random.pick(counts);
  const float share = random.uniform();
  if (share < 0.25F) {
    table.kind = "figures";
    table.sorts.assign(count, EntrySort::figure);
    table.sorts[0] = any_sort(random);
  } else if (share < 0.33F) {
    // Results with their units and normal values look like two short lists, were it not for the headings.
    table.kind = "measures";
    table.sorts = {random.pick(short_words), EntrySort::figure, EntrySort::unit, EntrySort::figure};
    while (table.sorts.size() < count) table.sorts.push_back(EntrySort::figure);
    table.needs_headings = random.chance(0.7F);
  } else if (share < 0.43F) {
    table.kind = "texts";
    count = std::min<std::size_t>(count, 3);
    table.sorts = {random.chance(0.5F) ? random.pick(short_words) : random.pick(texts)};
    while (table.sorts.size() < count) table.sorts.push_back(random.pick(texts));
  } else if (share < 0.6F) {
    table.kind = "repeated";
    const EntrySort sort = random.chance(0.5F) ? random.pick(names_and_words) : random.pick(short_words);
    table.sorts.assign(std::clamp<std::size_t>(count, 3, 5), sort);
    while (table.sorts[0] == sort) table.sorts[0] = any_sort(random);
    table.needs_headings = random.chance(0.5F);
  } else if (share < 0.67F) {
    table.kind = "pairs";  // such as words and their translations, or two teams
    const EntrySort sort = random.pick(short_words);
    table.sorts.assign(random.chance(0.7F) ? 2 : 3, sort);
    table.needs_headings = true;
  } else if (share < 0.87F) {
    table.kind = "words";
    count = std::min<std::size_t>(count, 4);
    const std::span<const EntrySort> sorts =
        random.chance(0.6F) ? std::span<const EntrySort>(names_and_words) : short_words;
    while (table.sorts.size() < count)
      if (const EntrySort sort = random.pick(sorts); std::ranges::count(table.sorts, sort) == 0)
        table.sorts.push_back(sort);
  } else {
    table.kind = "any";
    table.sorts = different_sorts(count, random);
  }
}

void sort_by_label(std::vector<Row>& rows) {
  std::ranges::stable_sort(rows, {}, [](const Row& row) { return row.front(); });
}

void fill(Table& table, const Entries& entries, Random& random) {
  constexpr float emptiness[] = {0, 0, 0, 0.1F, 0.3F};
  std::vector<Entries::Maker> makers;
  for (const EntrySort sort : table.sorts) {
    const bool repeats = !makers.empty() && sort != EntrySort::figure && random.chance(0.2F);
    makers.push_back(repeats ? entries.few(sort, random) : entries.column(sort, random));
  }
  // All columns may choose from a few values, as where products are compared.
  if (table.kind == "repeated" && random.chance(0.4F))
    std::fill(makers.begin() + 1, makers.end(), entries.few(table.sorts[1], random));
  const float empty = random.pick(emptiness);
  for (int count = table.has_texts() ? random.between(3, 8) : random.between(3, 14); count > 0; --count) {
    Row& row = table.rows.emplace_back();
    for (const Entries::Maker& make : makers)
      row.push_back(row.empty() || !random.chance(empty) ? make(random) : random.chance(0.7F) ? u"" : u"–");
  }
  if (random.chance(0.25F)) sort_by_label(table.rows);
  // A day or a room that holds for several rows.
  if (random.chance(0.07F) && table.sorts.size() > 2)
    for (std::size_t row = 1; row < table.rows.size(); ++row)
      if (random.chance(0.5F)) table.rows[row][0].clear();
}

// Each row has entries of its own sort: a price, then a size, then a colour.
void fill_by_rows(Table& table, const Entries& entries, Random& random) {
  constexpr EntrySort label_sorts[] = {EntrySort::label, EntrySort::label, EntrySort::word, EntrySort::goods,
                                       EntrySort::phrase};
  constexpr std::size_t counts[] = {2, 2, 2, 3, 4, 5};
  table.kind = "facts";
  const EntrySort values = random.pick(short_words);
  table.sorts.assign(random.pick(counts), values);
  table.sorts[0] = random.pick(label_sorts);
  const Entries::Maker label = entries.column(table.sorts[0], random);
  for (int count = random.between(3, 12); count > 0; --count) {
    const EntrySort sort = random.chance(0.4F) ? EntrySort::figure : random.pick(short_words);
    const Entries::Maker make = entries.column(sort, random);
    Row& row = table.rows.emplace_back(Row{label(random)});
    while (row.size() < table.sorts.size()) row.push_back(make(random));
  }
}

// Often of several lines over narrow columns.
void add_headings(Table& table, const Entries& entries, Random& random) {
  constexpr int longest[] = {1, 2, 2, 4, 7};
  constexpr std::u16string_view units[] = {u"", u"(%)", u"kg", u"in £", u"No.", u"total"};
  if (!table.needs_headings && !random.chance(table.has_figures() ? 0.5F : 0.7F)) return;
  const int most_words = random.pick(longest);
  const bool in_capitals_only = random.chance(0.1F);
  Row row;
  for (std::size_t column = 0; column < table.sorts.size(); ++column) {
    const int words = random.between(1, most_words);
    std::u16string text =
        words == 1 ? capitalised(entries.entry(EntrySort::word, random)) : capitalised(entries.phrase(words, random));
    row.push_back(in_capitals_only ? in_capitals(text) : text);
  }
  if (!table.needs_headings && random.chance(0.15F)) row[0].clear();
  table.rows.insert(table.rows.begin(), row);
  table.headings = 1;
  table.bold_headings = random.chance(0.6F);
  if (!random.chance(0.12F)) return;
  for (std::u16string& text : row) text = random.pick(units);
  table.rows.insert(table.rows.begin() + 1, row);
  ++table.headings;
}

void add_numbers(Table& table, Random& random) {
  const std::u16string_view ends[] = {u"", u".", u")"};
  const std::u16string_view end = random.pick(ends);
  int number = random.chance(0.8F) ? 1 : random.between(2, 60);
  for (std::size_t row = 0; row < table.rows.size(); ++row) {
    const std::u16string text = row < table.headings ? u"" : to_utf16(std::to_string(number++)).append(end);
    table.rows[row].insert(table.rows[row].begin(), text);
  }
  table.sorts.insert(table.sorts.begin(), EntrySort::figure);
}

void add_group_labels(Table& table, const Entries& entries, Random& random) {
  for (std::size_t row = table.headings; row + 1 < table.rows.size(); row += random.between(3, 6)) {
    Row label(table.sorts.size());
    label[0] = capitalised(entries.phrase(random.between(1, 3), random));
    table.rows.insert(table.rows.begin() + row, label);
    table.group_labels.push_back(row);
  }
}

Table random_table(const Entries& entries, Random& random) {
  Table table;
  if (random.chance(0.05F)) {  // the lines of a transcript or a program
    table.kind = "numbered lines";
    table.sorts = {EntrySort::clause};
    for (int count = random.between(6, 24); count > 0; --count)
      table.rows.push_back({entries.phrase(random.between(1, 9), random)});
    add_numbers(table, random);
    return table;
  }
  if (random.chance(0.15F)) {
    fill_by_rows(table, entries, random);
  } else {
    choose_columns(table, random);
    fill(table, entries, random);
  }
  add_headings(table, entries, random);
  table.bold_labels = random.chance(0.15F);
  if (random.chance(0.12F)) {
    add_numbers(table, random);
  } else if (!table.has_texts() && table.rows.size() > 6 && random.chance(0.2F)) {
    add_group_labels(table, entries, random);
  }
  return table;
}

// Sets the rows in columns as wide as they need, or as there is room for.
class TableSetter {
 public:
  TableSetter(Sheet& sheet, const Area& area, Table& table, Random& random)
      : sheet_(sheet), area_(area), table_(table), gap_(random.uniform(1.1F, 4) * sheet.em()) {
    while (!choose_widths(random)) drop_last_column();
    choose_alignments(random);
    constexpr float leads[] = {0, 0, 0.1F, 0.3F, 0.6F, 1};
    lead_ = random.pick(leads) * sheet.em();
    // Without any white between the rows, long texts beside each other would pass for a newspaper.
    if (std::ranges::count_if(table.sorts, is_text) > 1) lead_ = std::max(lead_, random.uniform(0.3F, 1) * sheet.em());
    constexpr Rules rules[] = {Rules::none,          Rules::none,         Rules::none,   Rules::none,
                               Rules::none,          Rules::none,         Rules::none,   Rules::below_heading,
                               Rules::below_heading, Rules::between_rows, Rules::around, Rules::between_columns};
    rules_ = random.pick(rules);
    constexpr float levels[] = {0, 0, 0, 0, 0, 0, 0.5F, 1};
    level_ = random.pick(levels);
    numbers_level_only_ = random.chance(0.5F);
  }

  float set() {
    const float top = area_.top;
    float y = top;
    if (rules_ == Rules::around) y = ruled(y);
    for (std::size_t row = 0; row < table_.rows.size(); ++row) {
      y = set_row(row, y) + lead_;
      const bool ends_heading = row + 1 == table_.headings;
      if (rules_ == Rules::between_rows || (ends_heading && rules_ != Rules::none)) y = ruled(y);
    }
    if (rules_ == Rules::around) y = ruled(y);
    if (rules_ == Rules::between_columns) {
      float x = area_.left;
      for (std::size_t column = 0; column + 1 < widths_.size(); ++column) {
        x += widths_[column] + gap_;
        sheet_.rule(x - gap_ / 2 - 1, top, x - gap_ / 2 + 2, y);
      }
    }
    return y;
  }

 private:
  TextStyle style_of(std::size_t row, std::size_t column) const {
    const bool is_group = std::ranges::count(table_.group_labels, row) > 0;
    return {.bold = row < table_.headings ? table_.bold_headings : (table_.bold_labels && column == 0) || is_group};
  }

  // Fails where not even the longest words have room.
  bool choose_widths(Random& random) {
    const std::size_t count = table_.sorts.size();
    const float room = area_.width() - gap_ * (count - 1);
    const std::size_t first = random.chance(0.6F) ? table_.headings : 0;  // a heading may wrap over its column
    std::vector<float> least(count, sheet_.em());
    widths_ = least;
    for (std::size_t row = 0; row < table_.rows.size(); ++row) {
      if (std::ranges::count(table_.group_labels, row) > 0) continue;
      for (std::size_t column = 0; column < count; ++column) {
        const std::u16string& text = table_.rows[row][column];
        std::u16string words = text;
        std::ranges::replace(words, u' ', u'\n');
        const TextStyle style = style_of(row, column);
        least[column] = std::max(least[column], sheet_.width_of(words, style) + 2);
        widths_[column] =
            std::max({widths_[column], least[column], row < first ? 0 : sheet_.width_of(text, style) + 2});
      }
    }
    const auto sum = [](const std::vector<float>& widths) {
      return std::accumulate(widths.begin(), widths.end(), 0.F);
    };
    const float needed = sum(widths_);
    if (needed <= room) {
      constexpr float stretches[] = {0, 0, 0.5F, 1, 1};
      const float more = random.pick(stretches) * (room - needed) / count;
      for (float& width : widths_) width += more;
      return true;
    }
    const float spare = room - sum(least);
    if (spare < 0 && count > 1) return false;
    // Long texts get the most of what is left, but not all that they could use.
    float wanted = 0;
    for (std::size_t column = 0; column < count; ++column) wanted += std::sqrt(widths_[column] - least[column]);
    for (std::size_t column = 0; column < count; ++column)
      widths_[column] = least[column] + spare * std::sqrt(widths_[column] - least[column]) / wanted;
    return true;
  }

  void drop_last_column() {
    table_.sorts.pop_back();
    for (Row& row : table_.rows) row.pop_back();
  }

  void choose_alignments(Random& random) {
    using enum Alignment;
    constexpr Alignment of_figures[] = {right, right, right, left, centre};
    const Alignment figures = random.pick(of_figures);
    const bool centred = random.chance(0.08F);
    for (const EntrySort sort : table_.sorts)
      alignments_.push_back(sort == EntrySort::figure ? figures : centred ? centre : left);
    if (table_.sorts[0] == EntrySort::figure && random.chance(0.7F)) alignments_[0] = left;
    if (figures == right && random.chance(0.3F)) align_points();
  }

  void align_points() {
    for (const Row& row : table_.rows)
      for (std::size_t column = 0; column < row.size(); ++column)
        if (table_.sorts[column] == EntrySort::figure)
          widest_decimals_ = std::max(widest_decimals_, decimals_width(row[column]));
  }

  float decimals_width(std::u16string_view text) const {
    const std::size_t point = text.find_last_of(u".,");
    return point == text.npos ? 0 : sheet_.width_of(text.substr(point));
  }

  // The shorter cells may stand level with the middle or the end of the longest.
  float set_row(std::size_t row, float y) {
    std::vector<std::vector<SetLine>> cells;
    std::size_t most = 1;
    for (std::size_t column = 0; column < widths_.size(); ++column) {
      const std::u16string& text = table_.rows[row][column];
      const bool spans = std::ranges::count(table_.group_labels, row) > 0;
      cells.push_back(sheet_.lines_of(text, spans ? area_.width() : widths_[column], style_of(row, column)));
      most = std::max(most, cells.back().size());
    }
    float x = area_.left;
    for (std::size_t column = 0; column < widths_.size(); ++column) {
      const bool sinks = !numbers_level_only_ || table_.sorts[column] == EntrySort::figure;
      const float drop = sinks ? level_ * (most - cells[column].size()) * sheet_.line_step() : 0;
      const bool has_point =
          widest_decimals_ > 0 && table_.sorts[column] == EntrySort::figure && row >= table_.headings;
      const float indent = has_point ? widest_decimals_ - decimals_width(table_.rows[row][column]) : 0;
      if (!cells[column].empty())
        sheet_.set(std::move(cells[column]), x, y + drop, widths_[column] - indent, alignments_[column]);
      x += widths_[column] + gap_;
    }
    return y + most * sheet_.line_step();
  }

  float ruled(float y) {
    const float width = std::accumulate(widths_.begin(), widths_.end(), gap_ * (widths_.size() - 1));
    sheet_.rule(area_.left, y + 4, area_.left + width, y + 7);
    return y + 10;
  }

  Sheet& sheet_;
  const Area& area_;
  Table& table_;
  float gap_;
  float lead_ = 0;
  float level_ = 0;
  float widest_decimals_ = 0;  // where the points stand below each other
  bool numbers_level_only_ = false;
  Rules rules_ = Rules::none;
  std::vector<float> widths_;
  std::vector<Alignment> alignments_;
};

}  // namespace

std::string draw_table(Sheet& sheet, Area& area, const Entries& entries, Random& random) {
  Table table = random_table(entries, random);
  area.top = TableSetter(sheet, area, table, random).set();
  return "table of " + table.kind;
}

}  // namespace zelk::training
