#include "training/rows/drawn_rows.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>
#include <utility>

#include "training/columns/sheet.h"
#include "training/corpus/font_catalogue.h"
#include "training/corpus/font_files.h"
#include "training/pages/token_patterns.h"
#include "training/rows/table_contents.h"

namespace zelk::training {
namespace {

constexpr float cap_height = 0.7F;  // in ems

using Texts = std::vector<std::u16string>;  // of the cells of a row

TextPiece piece_of(const SetLine& line, float left, float baseline) {
  const auto whole = [](float at) { return static_cast<int>(std::lround(at)); };
  TextPiece piece;
  piece.baseline = whole(baseline);
  piece.size = whole(cap_height * line.em_pixels);
  for (const SetWord& word : line.words) {
    const int start = whole(left + word.left);
    if (!piece.text.empty()) {
      piece.text += u' ';
      piece.gaps.push_back({piece.box.right, start, piece.text.size()});
    } else {
      piece.box.left = start;
    }
    for (const ShapedGlyph& glyph : word.glyphs) piece.text += glyph.text;
    piece.box.right = whole(left + word.left + word.width);
  }
  piece.box.top = piece.baseline - piece.size;
  piece.box.bottom = piece.baseline + piece.size / 4;
  return piece;
}

class TableSetter {
 public:
  TableSetter(TableContents table, const std::string& font, Random& random)
      : table_(std::move(table)),
        random_(random),
        sheet_({.font = font, .leading = random.uniform(1.1F, 1.6F)}, {}),
        em_(sheet_.em()),
        has_column_rules_(random.chance(0.85F)) {}

  RowsSample set(const Entries& entries) {
    sample_.kind = table_.kind + (table_.rules == RowRules::none             ? " between columns"
                                  : table_.rules == RowRules::between_groups ? " in groups"
                                                                             : "");
    std::vector<TableRow> rows = random_rows();
    const bool names_groups = table_.rules != RowRules::between_rows && random_.chance(0.3F);
    const bool centres_names = names_groups && name_groups(rows, entries);
    const Texts headings = headings_of(entries);
    choose_widths(rows, headings);
    sample_.may_begin_with_headings = has_column_rules_;
    if (has_column_rules_ && random_.chance(0.8F)) {
      level_ = random_level();
      set_row(headings);
      end_ruled_row();
      // The judge is also asked about them alone, which may stand on several levels.
      if (random_.chance(0.04F)) {
        sample_.kind = "headings";
        return std::move(sample_);
      }
    }
    choose_spacing();
    for (const TableRow& row : rows) {
      if (row.begins_group && table_.rules != RowRules::none) end_ruled_row();
      set_row(row.cells, centres_names);
    }
    if (table_.rules != RowRules::between_rows && random_.chance(0.25F)) set_foot(entries);
    end_ruled_row();
    return std::move(sample_);
  }

 private:
  struct TableRow {
    Texts cells;
    bool begins_group = false;
  };

  std::vector<TableRow> random_rows() {
    std::vector<TableRow> rows(table_.rows);
    int rest_of_group = 0;
    for (auto& [cells, begins_group] : rows) {
      for (const TableContents::Column& column : table_.columns)
        cells.push_back(random_.chance(column.blanks) ? u"" : column.make(random_));
      // Nobody could tell to which row an entry belongs that stands alone, unless it is a label.
      if (cells[0].empty() && std::ranges::count(cells, u"") + 1 >= std::ssize(cells))
        cells[0] = table_.columns[0].make(random_);
      begins_group = rest_of_group == 0;
      if (begins_group)
        rest_of_group = table_.rules == RowRules::between_rows || random_.chance(0.1F) ? 1 : random_.between(2, 6);
      --rest_of_group;
    }
    return rows;
  }

  // A name stands above its rows, or beside them in a column of its own. Then the answer is whether it is centred.
  bool name_groups(std::vector<TableRow>& rows, const Entries& entries) {
    const Entries::Maker name = entries.column(random_.chance(0.5F) ? EntrySort::place : EntrySort::word, random_);
    if (random_.chance(0.5F)) {
      for (std::size_t row = 0; row < rows.size(); ++row) {
        if (!std::exchange(rows[row].begins_group, false)) continue;
        TableRow label{Texts(table_.columns.size()), true};
        label.cells[0] = name(random_);
        rows.insert(rows.begin() + row++, std::move(label));
      }
      return false;
    }
    table_.columns.insert(table_.columns.begin(), {name});
    for (TableRow& row : rows) row.cells.insert(row.cells.begin(), row.begins_group ? name(random_) : u"");
    return table_.rules == RowRules::between_groups && random_.chance(0.6F);
  }

  Texts headings_of(const Entries& entries) {
    constexpr int longest[] = {1, 1, 2, 4};
    const int most_words = random_.pick(longest);
    const bool are_broken = random_.chance(0.4F);      // though there may be room
    const bool has_two_levels = random_.chance(0.3F);  // "Women" over "Paid" and "Unpaid"
    Texts headings;
    for (std::size_t column = 0; column < table_.columns.size(); ++column) {
      std::u16string& heading =
          headings.emplace_back(capitalised(entries.phrase(random_.between(1, most_words), random_)));
      if (has_two_levels && column % 2 == 1) heading = capitalised(entries.phrase(1, random_)) + u'\n' + heading;
      if (!are_broken) continue;
      std::ranges::replace(heading, u' ', u'\n');
      if (random_.chance(0.3F)) heading += u"\n(" + entries.entry(EntrySort::unit, random_) + u')';
    }
    return headings;
  }

  void choose_widths(const std::vector<TableRow>& rows, const Texts& headings) {
    constexpr float spares[] = {0, 0, 1, 3};
    padding_ = random_.uniform(0.3F, 1) * em_;
    edges_ = {0};
    for (std::size_t column = 0; column < table_.columns.size(); ++column) {
      std::u16string words = headings[column];
      float longest = 0;
      for (const TableRow& row : rows) {
        const std::u16string& text = row.cells[column];
        words += u' ' + text;
        if (!text.empty()) longest = std::max(longest, sheet_.width_of(text));
      }
      std::ranges::replace(words, u' ', u'\n');
      float width = longest + random_.pick(spares) * em_;
      if (table_.columns[column].wraps) {
        const float widest = random_.uniform(8, 28) * em_;
        width = std::min(longest * random_.uniform(0.4F, 1), widest);
      }
      widths_.push_back(std::max(width, sheet_.width_of(words)) + 2);
      edges_.push_back(edges_.back() + widths_.back() + 2 * padding_);
    }
  }

  float random_level() {
    constexpr float levels[] = {0, 0, 0, 0.5F, 1};
    return random_.pick(levels);
  }

  void choose_spacing() {
    constexpr float gaps[] = {0, 0, 0.3F, 0.8F};
    level_ = random_level();
    row_gap_ = random_.pick(gaps) * em_;
    unevenness_ = random_.chance(0.2F) ? random_.uniform(0, 0.5F) * em_ : 0;
    part_gap_ = table_.has_wide_parts ? random_.uniform(0.2F, 0.8F) * em_ : 0;
    // Or nobody could tell the rows.
    if (table_.has_long_entries && (level_ > 0 || table_.columns[0].blanks > 0))
      row_gap_ = std::max(row_gap_, 0.5F * em_);
  }

  // Shorter cells may stand level with the middle or the end of the longest.
  void set_row(const Texts& row, bool begins_with_group_name = false) {
    std::vector<std::vector<SetLine>> cells;
    std::vector<float> heights;
    for (std::size_t column = 0; column < row.size(); ++column) {
      cells.push_back(sheet_.lines_of(row[column], widths_[column]));
      heights.push_back(place_lines(cells.back()));
    }
    const float height = std::ranges::max(heights);
    RowsSample::Row found{.first_baseline = std::numeric_limits<int>::max(), .last_baseline = 0};
    for (std::size_t column = 0; column < row.size(); ++column) {
      if (column == 0 && begins_with_group_name) {
        if (!cells[0].empty()) group_name_ = std::move(cells[0]);
        continue;
      }
      for (const SetLine& line : cells[column]) {
        const TextPiece& piece = add_piece(line, column, y_ + level_ * (height - heights[column]));
        found.first_baseline = std::min(found.first_baseline, piece.baseline);
        found.last_baseline = std::max(found.last_baseline, piece.baseline);
      }
    }
    rows_.push_back(found);
    y_ += height + row_gap_ + random_.uniform(0, unevenness_);
  }

  // Their baselines are counted from the top of the cell, whose height comes back.
  float place_lines(std::vector<SetLine>& lines) const {
    float height = 0;
    for (std::size_t line = 0; line < lines.size(); ++line) {
      if (line > 0 && lines[line].paragraph != lines[line - 1].paragraph) height += part_gap_;
      lines[line].baseline = height + em_;
      height += sheet_.line_step();
    }
    return height;
  }

  const TextPiece& add_piece(const SetLine& line, std::size_t column, float top) {
    constexpr int deviation = 1;  // of the baselines that are measured
    const float baseline = top + line.baseline + random_.between(-deviation, deviation);
    sample_.pieces.push_back(std::make_unique<TextPiece>(piece_of(line, edges_[column] + padding_, baseline)));
    text_.push_back(sample_.pieces.back().get());
    return *text_.back();
  }

  // A total or a remark, ruled off or far below the rest.
  void set_foot(const Entries& entries) {
    if (random_.chance(0.5F)) {
      end_ruled_row();
    } else {
      y_ += random_.uniform(0.5F, 8) * em_;
    }
    Texts foot(table_.columns.size());
    foot.front() = capitalised(entries.phrase(random_.between(1, 3), random_));
    if (random_.chance(0.6F)) foot.back() = entries.entry(EntrySort::figure, random_);
    set_row(foot);
  }

  void end_ruled_row() {
    if (rows_.empty()) return;
    const float middle = (rows_.front().first_baseline + rows_.back().last_baseline) / 2.F;
    for (const SetLine& line : group_name_)
      add_piece(line, 0, middle - (group_name_.front().baseline + group_name_.back().baseline) / 2);
    group_name_.clear();
    const int top = static_cast<int>(top_);
    y_ += 0.3F * em_;
    if (has_column_rules_) {
      RuledRow& row = sample_.ruled_rows.emplace_back();
      for (std::size_t column = 0; column < widths_.size(); ++column)
        row.cells.emplace_back().rect = {static_cast<int>(edges_[column]), top, static_cast<int>(edges_[column + 1]),
                                         static_cast<int>(y_)};
      row.text = text_;
    } else {
      const std::vector<int> gutters(edges_.begin() + 1, edges_.end() - 1);
      sample_.ruled_rows.push_back(ruled_row_of(lines_of(text_), gutters));
    }
    text_.clear();
    sample_.rows.push_back(std::exchange(rows_, {}));
    top_ = y_;
    y_ += 0.3F * em_;
  }

  TableContents table_;
  Random& random_;
  Sheet sheet_;
  float em_;
  bool has_column_rules_;
  float padding_ = 0;
  float row_gap_ = 0;
  float unevenness_ = 0;
  float part_gap_ = 0;
  float level_ = 0;
  std::vector<SetLine> group_name_;  // to be centred beside its rows
  std::vector<float> widths_;
  std::vector<float> edges_;  // of the columns
  float top_ = 0;             // of the ruled row
  float y_ = 0;
  Pieces text_;  // of the ruled row, as are these
  std::vector<RowsSample::Row> rows_;
  RowsSample sample_;
};

}  // namespace

DrawnRows::DrawnRows() {
  for (const FontEntry& font : font_catalogue(FontSet::training))
    if (font.is_body_face && !font.ascii_only && is_installed(font.name)) fonts_.push_back(font.name);
  if (fonts_.empty()) throw std::runtime_error("no fonts are installed");
}

RowsSample DrawnRows::table(std::uint64_t seed) const {
  Random random(seed, 3);
  const std::string& font = random.pick(fonts_);
  return TableSetter(random_contents(entries_, random), font, random).set(entries_);
}

}  // namespace zelk::training
