// Layout has made text zones of a table's columns, or has left its rows among other lines. Each table that the letters
// show takes its lines out of those zones; what they hold above it is read before the table, and the rest after.
#include "host/page/tables/unruled/nongridded_tables.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <limits>
#include <set>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "host/page/facing_pages.h"
#include "host/page/tables/columns/column_judge.h"
#include "host/page/tables/columns/column_pairs.h"
#include "host/page/tables/ruled/table_finder.h"
#include "host/page/tables/unruled/block_columns.h"
#include "host/page/tables/unruled/block_cuts.h"
#include "host/page/tables/unruled/table_blocks.h"
#include "host/page/zone_parts.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// The labels along the axes of a chart line up as well.
constexpr double max_graphic_share = 0.15;

constexpr double farthest_heading = 2.5;  // in sizes, from its baseline to the grid
constexpr std::size_t min_headings = 3;

// The caller's text zones and the paragraphs of a tagged page are known to be no tables.
bool may_hold_table(const CPage& page, int index) {
  if (index >= page.OCRZoneCount()) return false;
  const CZone& zone = page.OCRZone(index);
  const bool from_user = zone.user_zone >= 0 && zone.user_zone < page.UserZoneCount() &&
                         page.UserZone(zone.user_zone).type != ZONETYPE::automatic;
  return zone.type == ZONETYPE::text && !from_user && !zone.flags.has(ZoneFlag::tagged);
}

bool is_clear_of_other_zones(const CPage& page, const tagRECT& area) {
  std::int64_t graphics = 0;
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    const CZone& zone = page.OCRZone(index);
    if (zone.type == ZONETYPE::graphic) {
      graphics += (zone.bounds() & area).area();
    } else if (!may_hold_table(page, index) && zone.intersects(area)) {
      return false;
    }
  }
  return graphics <= max_graphic_share * area.area();
}

// The headings of narrow columns may be set sideways. Lines that stand beside one are a heading too, read as odd signs.
// As rows between the others they would cost the whole table.
void leave_out_sideways_headings(const CPage& page, TableBlock& block) {
  const auto stands_beside_one = [&](const PieceLine& line) {
    const tagRECT box = bounds_of(line);
    return std::ranges::any_of(page.ocr_zones(), [&](const CZone& zone) {
      return is_turned_text(zone.type) && zone.bounds().v_overlap(box) > 0;
    });
  };
  if (is_clear_of_other_zones(page, bounds_of(block))) return;
  block.erase(block.begin(), std::ranges::find_if_not(block, stands_beside_one));
}

// A table that is yet to be made. Line numbers change as tables are made, so it knows its lines by where they lie.
struct FoundTable {
  tagRECT area;
  std::vector<CELL_INFO> cells;
};

enum class Side { above, table, rest };

// Layout may have joined a row to a line of whatever stands beside the table.
void cut_lines_at_sides(CPage& page, const tagRECT& area) {
  const std::span<LETTER> letters = page.GetText();
  const auto is_inside = [&](const LETTER& letter) {
    return area.contains_pixel(letter.rect().centre_x(), letter.rect().centre_y());
  };
  for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
    const LETTER& before = letters[i - 1];
    const LETTER& after = letters[i + 1];
    if (!letters[i].is_space() || before.is_space() || after.is_space() || !may_hold_table(page, before.zone)) continue;
    if (is_inside(before) != is_inside(after) && after.left - before.right() > before.size) {
      letters[i].ends.set(LetterEnd::line);
    }
  }
}

// A line goes as a whole, with the most of its letters. A paragraph to the left of the table comes before it, to its
// end.
std::vector<Side> sides_of_letters(const CPage& page, const tagRECT& area) {
  const std::span<const LETTER> letters = page.GetText();
  const std::vector<int> numbers = line_numbers(page);
  std::vector<Side> sides;
  int zone_at_left = -1;
  while (sides.size() < letters.size()) {
    const auto first = numbers.begin() + sides.size();
    const auto line = letters.subspan(sides.size(), std::upper_bound(first, numbers.end(), *first) - first);
    int inside_over_outside = 0;
    tagRECT ink;
    for (const LETTER& letter : line) {
      if (letter.is_space()) continue;
      ink |= letter.rect();
      inside_over_outside += area.contains_pixel(letter.rect().centre_x(), letter.rect().centre_y()) ? 1 : -1;
    }
    const bool is_left = !ink.is_empty() && ink.right <= area.left;
    if (is_left && ink.centre_y() >= area.top && ink.centre_y() < area.bottom) zone_at_left = line.front().zone;
    if (!is_left && ink.centre_y() >= area.bottom) zone_at_left = -1;
    const bool comes_first =
        line.front().rect().centre_y() < area.top || (is_left && line.front().zone == zone_at_left);
    Side side = comes_first ? Side::above : Side::rest;
    if (inside_over_outside > 0 && may_hold_table(page, line.front().zone)) side = Side::table;
    sides.insert(sides.end(), line.size(), side);
  }
  return sides;
}

CZone part_of(CZone zone, const tagRECT& letters, const tagRECT& table) {
  std::vector<tagRECT> rects;
  for (const tagRECT& rect : zone.rects()) {
    if (rect.overlaps(letters)) rects.push_back(rect & letters);
  }
  if (rects.empty()) rects.push_back(letters);
  zone.SetRects(rects);
  zone.SubRect(table);
  return zone;
}

// Lists the page's zones anew with a table among them. A zone that gives some of its lines to the table is parted into
// what is read before it and what is read after.
class TableInsertion {
 public:
  TableInsertion(CPage& page, const FoundTable& found)
      : page_(page),
        found_(found),
        letters_(page.GetText()),
        sides_(sides_of_letters(page, found.area)),
        sources_(page.OCRZoneCount()) {
    for (std::size_t i = 0; i < letters_.size(); ++i) {
      const LETTER& letter = letters_[i];
      if (letter.zone < sources_.size() && !letter.is_space()) sources_[letter.zone].ink_on(sides_[i]) |= letter.rect();
    }
    first_ = static_cast<int>(std::ranges::find_if(sources_, &Source::gives_lines) - sources_.begin());
  }

  void run() {
    if (first_ == page_.OCRZoneCount()) return;
    old_zones_.assign(page_.ocr_zones().begin(), page_.ocr_zones().end());
    page_.FreeOCRZoneBuffer();
    add_zones_before();
    const int table = add_table();
    add_zones_after(table);
    for (std::size_t i = 0; i < letters_.size(); ++i) {
      LETTER& letter = letters_[i];
      if (letter.zone < old_zones_.size()) letter.zone = sources_[letter.zone].index_on(sides_[i]);
    }
    deal_out_letters(page_.GetLetters(), table, page_.OCRZone(table));
    SortLettersByCells(page_);
  }

 private:
  // What becomes of an old zone.
  struct Source {
    std::array<tagRECT, 3> ink;  // by Side
    std::array<int, 3> index{};  // of the new zone that takes over

    tagRECT& ink_on(Side side) { return ink[static_cast<int>(side)]; }
    int& index_on(Side side) { return index[static_cast<int>(side)]; }
    bool gives_lines() const { return !ink[static_cast<int>(Side::table)].is_empty(); }
  };

  int zone_count() const { return static_cast<int>(old_zones_.size()); }

  int add(CZone zone) {
    page_.InsertOCRZone(-1, std::move(zone));
    return page_.OCRZoneCount() - 1;
  }

  void add_part(int zone, Side side) {
    const tagRECT& ink = sources_[zone].ink_on(side);
    // Spaces that have no letters about them go with the zone before.
    sources_[zone].index_on(side) =
        ink.is_empty() ? std::max(page_.OCRZoneCount() - 1, 0) : add(part_of(old_zones_[zone], ink, found_.area));
  }

  // A zone that lies wholly above the table, such as the heading of its last column, may have been read late.
  bool comes_before(int zone) const {
    const tagRECT& bounds = old_zones_[zone].bounds();
    return zone < first_ || (bounds.bottom <= found_.area.top && bounds.h_overlap(found_.area) > 0);
  }

  void add_zones_before() {
    for (int zone = 0; zone < zone_count(); ++zone) {
      if (sources_[zone].gives_lines()) {
        add_part(zone, Side::above);
      } else if (comes_before(zone)) {
        sources_[zone].index.fill(add(old_zones_[zone]));
      }
    }
  }

  int add_table() {
    CZone table(ZONETYPE::table, found_.area);
    table.user_zone = old_zones_[first_].user_zone;
    table.order = old_zones_[first_].order;
    table.table = table_of(found_.cells, found_.area);
    return add(std::move(table));
  }

  void add_zones_after(int table) {
    for (int zone = first_; zone < zone_count(); ++zone) {
      if (sources_[zone].gives_lines()) {
        sources_[zone].index_on(Side::table) = table;
        add_part(zone, Side::rest);
      } else if (!comes_before(zone)) {
        sources_[zone].index.fill(add(old_zones_[zone]));
      }
    }
  }

  CPage& page_;
  const FoundTable& found_;
  const std::span<LETTER> letters_;
  const std::vector<Side> sides_;
  std::vector<Source> sources_;  // by old zone
  int first_ = 0;                // of those that give lines
  std::vector<CZone> old_zones_;
};

void make_table(CPage& page, const FoundTable& found) {
  cut_lines_at_sides(page, found.area);
  TableInsertion(page, found).run();
}

// A form may rule nothing but its boxes, which leaves their labels outside the grid. Each stands level with its row.
std::optional<FoundTable> grid_with_labels(const CPage& page, int index, std::span<const TextPiece> pieces) {
  constexpr std::size_t min_rows = 3;
  constexpr double min_labelled_share = 0.7;
  const CZone& zone = page.OCRZone(index);
  if (zone.type != ZONETYPE::table || !zone.table || zone.user_zone >= 0 || zone.flags.has(ZoneFlag::tagged)) return {};
  const tagRECT& grid = zone.bounds();
  FoundTable found{grid, {}};
  std::vector<CELL_INFO> rows;
  for (CELL_INFO cell : zone.table->cells()) {
    cell.rect = cell.rect.moved(grid.left, grid.top);
    if (cell.rect.left == grid.left) rows.push_back(cell);
    found.cells.push_back(cell);
  }

  std::size_t labelled = 0;
  for (const CELL_INFO& row : rows) {
    tagRECT label;
    for (const TextPiece& piece : pieces) {
      const int height = piece.box.centre_y();
      if (height < row.rect.top || height >= row.rect.bottom || piece.box.left >= row.rect.right) continue;
      // Rows that have names need no labels, unless these are the headings. Text that lies across their edges is none.
      const bool is_heading = row.rect.top == grid.top;
      if (piece.zone == index ? piece.has_word() && !is_heading : piece.prose || !may_hold_table(page, piece.zone))
        return {};
      if (piece.zone == index) continue;
      const int slack = piece.size / 3;
      if (piece.box.right > grid.left || piece.box.top < row.rect.top - slack ||
          piece.box.bottom > row.rect.bottom + slack)
        return {};
      label |= piece.box;
    }
    if (label.is_empty()) continue;
    ++labelled;
    found.area.left = std::min(found.area.left, label.left);
  }
  if (rows.size() < min_rows || labelled < min_labelled_share * rows.size()) return {};
  for (CELL_INFO& row : rows) {
    row.rect = {found.area.left, row.rect.top, grid.left, row.rect.bottom};
    row.left = row.top = row.bottom = {};
    row.right = Border{LineStyle::single, 1};
    found.cells.push_back(row);
  }
  return found;
}

void join_labels_to_grids(CPage& page) {
  if (std::ranges::count(page.ocr_zones(), ZONETYPE::table, &CZone::type) == 0) return;
  std::vector<TextPiece> pieces = text_pieces(page);
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    const std::optional<FoundTable> found = grid_with_labels(page, index, pieces);
    if (!found) continue;
    CZone& grid = page.OCRZone(index);
    grid.type = ZONETYPE::text;
    grid.table.reset();
    make_table(page, *found);
    pieces = text_pieces(page);
  }
}

// A grid may begin below the table's headings. Layout takes each of them for a column of its own, and reads whatever
// stands above the last ones between them.
PieceLine headings_over(const CZone& zone, const Pieces& pieces) {
  if (!zone.table) return {};
  const tagRECT& grid = zone.bounds();
  Pieces close_above;
  for (const TextPiece* piece : pieces) {
    const int step = grid.top - piece->baseline;
    if (!piece->prose && step > 0 && step < farthest_heading * piece->size) close_above.push_back(piece);
  }
  const std::vector<PieceLine> lines = lines_of(std::move(close_above));
  if (lines.empty()) return {};
  std::set<int> columns;
  for (const TextPiece* piece : lines.back()) {
    columns.insert(zone.table->cell_at(piece->box.centre_x() - grid.left, 1));
  }
  const bool one_to_each = columns.size() == lines.back().size() && !columns.contains(-1);
  return one_to_each && columns.size() >= min_headings ? lines.back() : PieceLine();
}

// One or two figures are no table to the eye. But where layout has set them apart from their labels, nobody could tell
// which of them is the total or the date. Years and page numbers may stand across from a title, and the date of a
// letter across from any line of an address, which must not be taken out of it.
std::vector<TableBlock> figures_apart_from_labels(const Pieces& pieces) {
  constexpr int min_digits = 5;  // of a date or the number of an invoice
  const auto is_sum = [](const TextPiece& piece) {
    const std::size_t point = piece.text.find_last_of(u".,");
    return piece.is_figure() && point != piece.text.npos && point + 3 == piece.text.size();
  };
  const auto is_number = [](const TextPiece& piece) {
    return piece.is_figure() && piece.word_count() == 1 && std::ranges::count_if(piece.text, ChrUIsDigit) >= min_digits;
  };
  const auto is_label = [&](const TextPiece& piece) {
    return is_one_of(piece.text.back(), u":.°") || std::ranges::count(pieces, piece.zone, &TextPiece::zone) == 1;
  };
  const auto is_apart = [&](const PieceLine& line) {
    if (line.size() != 2 || line[0]->zone == line[1]->zone || line[0]->prose || line[1]->prose) return false;
    return !line[0]->is_figure() && (is_sum(*line[1]) || (is_number(*line[1]) && is_label(*line[0])));
  };
  const auto follows = [&](const PieceLine& above, const PieceLine& line) {
    return is_apart(above) && is_apart(line) && above[0]->zone == line[0]->zone && above[1]->zone == line[1]->zone;
  };
  std::vector<TableBlock> blocks;
  const std::vector<PieceLine> lines = lines_of(pieces);
  for (auto first = lines.begin(); first != lines.end();) {
    const auto last = std::adjacent_find(first, lines.end(), std::not_fn(follows));
    const auto end = last == lines.end() ? last : last + 1;
    const auto in_zone = [&](const TextPiece* piece) { return piece->zone == first->back()->zone; };
    if (is_apart(*first) && std::ranges::count_if(pieces, in_zone) == end - first) blocks.emplace_back(first, end);
    first = end;
  }
  return blocks;
}

// Facing pages have tables of their own, and so have boxes that stand side by side on a data sheet. A box of fewer rows
// may be a cell or the field of a form, and a table may have its headings or sums outside the only box.
std::vector<Pieces> parts_with_own_tables(const CPage& page, Pieces pieces, std::span<const tagRECT> frames) {
  std::vector<Pieces> parts;
  const auto take_out = [&](auto is_inside) {
    const auto inside = std::ranges::stable_partition(pieces, std::not_fn(is_inside));
    parts.emplace_back(inside.begin(), inside.end());
    pieces.erase(inside.begin(), inside.end());
  };
  if (const std::optional<int> fold = find_fold(page)) take_out([&](auto* piece) { return piece->box.left >= *fold; });
  std::vector<tagRECT> from_the_smallest(frames.begin(), frames.end());
  std::ranges::stable_sort(from_the_smallest, {}, &tagRECT::area);
  for (const tagRECT& frame : from_the_smallest) {
    const auto is_inside = [&](const TextPiece* piece) {
      return frame.contains_pixel(piece->box.centre_x(), piece->box.centre_y());
    };
    const auto is_beside = [&](const tagRECT& other) {
      return frame.v_overlap(other) > 0 && frame.h_overlap(other) <= 0;
    };
    if (std::ranges::none_of(frames, is_beside)) continue;
    Pieces inside;
    std::ranges::copy_if(pieces, std::back_inserter(inside), is_inside);
    const auto is_row = [](const PieceLine& line) { return line.size() > 1; };
    if (std::ranges::count_if(lines_of(std::move(inside)), is_row) >= min_table_rows) take_out(is_inside);
  }
  parts.push_back(std::move(pieces));
  return parts;
}

std::vector<FoundTable> find_tables(const CPage& page, bool exactly_one, std::span<const tagRECT> frames) {
  const std::vector<TextPiece> all_pieces = text_pieces(page);
  Pieces pieces;
  for (const TextPiece& piece : all_pieces) {
    if (may_hold_table(page, piece.zone)) pieces.push_back(&piece);
  }
  if (column_pair_observer) column_pair_observer(pieces, page.lines());
  const JudgedColumns judged(pieces, page.lines());
  std::vector<TableBlock> blocks;
  for (const Pieces& part : parts_with_own_tables(page, pieces, frames))
    std::ranges::move(find_table_blocks(part, page.lines(), judged), std::back_inserter(blocks));
  for (TableBlock& block : blocks) leave_out_sideways_headings(page, block);
  for (const CZone& zone : page.ocr_zones()) {
    if (PieceLine headings = headings_over(zone, pieces); !headings.empty()) blocks.push_back({std::move(headings)});
  }
  std::ranges::move(figures_apart_from_labels(pieces), std::back_inserter(blocks));
  std::erase_if(blocks, [&](const TableBlock& block) {
    return block.empty() || !is_clear_of_other_zones(page, bounds_of(block));
  });
  if (exactly_one && !pieces.empty()) {
    const auto area_of = [](const TableBlock& block) { return bounds_of(block).area(); };
    TableBlock largest = blocks.empty() ? table_lines_of(pieces) : *std::ranges::max_element(blocks, {}, area_of);
    blocks.assign(1, std::move(largest));
  }

  std::vector<FoundTable> tables;
  for (const TableBlock& block : blocks) {
    const tagRECT area = bounds_of(block);
    if (std::ranges::any_of(tables, [&](const FoundTable& other) { return other.area.overlaps(area); })) continue;
    tables.push_back({area, cells_around(block, area, page.lines())});
  }
  return tables;
}

// At the foot of a letter, the details of a firm may stand so close side by side that layout has read them across.
void part_contact_details(CPage& page) {
  const std::vector<TextPiece> pieces = text_pieces(page);
  const int count = page.OCRZoneCount();
  for (int index = 0; index < count; ++index) {
    if (!may_hold_table(page, index)) continue;
    Pieces of_zone;
    for (const TextPiece& piece : pieces) {
      if (piece.zone == index) of_zone.push_back(&piece);
    }
    const TableBlock lines = table_lines_of(std::move(of_zone));
    const TableBlock foot(std::ranges::find_if(lines, [](const PieceLine& line) { return line.size() > 1; }),
                          lines.end());
    const std::vector<int> gutters = find_gutters(foot);
    const auto runs_across = [&](const PieceLine& line) {
      return std::ranges::any_of(line, [&](const TextPiece* piece) { return crosses_gutter(*piece, gutters); });
    };
    if (!edge_of_contact_details(foot, gutters) || std::ranges::any_of(foot, runs_across)) continue;
    const std::size_t above = foot.size() < lines.size();
    const int top = bounds_of(foot).top;
    part_zone(page, index, above + gutters.size() + 1, [&](const LETTER& letter) -> std::size_t {
      if (letter.rect().centre_y() < top) return 0;
      return above + (std::ranges::upper_bound(gutters, letter.left) - gutters.begin());
    });
  }
}

}  // namespace

bool kRecGetNongriddedTableDetect() { return sts_DecompTableDetectFlags != ruled_tables_only; }

RECERR FindNonGriddedTables(CPage& page, PageDescriptor descriptor, std::span<const tagRECT> frames) {
  if (descriptor.tables == PageDescriptor::Expect::none) return RECERR::ok;
  const bool exactly_one = descriptor.tables == PageDescriptor::Expect::one;
  if (exactly_one && std::ranges::count(page.ocr_zones(), ZONETYPE::table, &CZone::type) > 0) return RECERR::ok;
  join_labels_to_grids(page);
  for (const FoundTable& table : find_tables(page, exactly_one, frames)) make_table(page, table);
  part_contact_details(page);
  return RECERR::ok;
}

}  // namespace zelk
