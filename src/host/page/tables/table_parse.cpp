// Deals the letters of a table out to its cells. The engine may have read a line across several of them.
#include <algorithm>
#include <iterator>
#include <map>
#include <utility>

#include "host/page/tables/table_finder.h"
#include "host/page/tables/table_order.h"
#include "host/page/tables/tagged_tables.h"
#include "host/page/tables/text_grid.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// The part of a line of text that lies in one cell.
struct Phrase {
  int cell = 0;
  // Only the letters that are not spaces widen the box, so blanks at the end of a line do not
  // shift the sorting.
  tagRECT box;
  // Starts with a letter that is not a space, because phrases_of opens a phrase only for one.
  // lookalike_digit and write_as_line rely on this.
  std::vector<LETTER> letters;
};

// A letter that sticks out of the table goes to the nearest cell.
int cell_of(const LETTER& letter, const CZone& zone) {
  const tagRECT& bounds = zone.bounds();
  // The table's cells are measured from the corner of the zone, and the right edge is exclusive.
  // With bounds from 100 to 300, a centre at 305 becomes 199 and one at 90 becomes 0.
  const int x = std::max(std::min(letter.rect().centre_x(), bounds.right - 1) - bounds.left, 0);
  const int y = std::max(std::min(letter.rect().centre_y(), bounds.bottom - 1) - bounds.top, 0);
  return std::max(zone.table->cell_at(x, y), 0);
}

// Only a rule cuts a word; punctuation may hang into the row below.
bool stays_with_word(const CTable& table, int word_cell, int own_cell) {
  const CELL_INFO& cell = table.GetCellInfo(word_cell);
  // A cell that begins left of the word cell's right edge does not lie beyond that edge, so its
  // border is not asked.
  return table.GetCellInfo(own_cell).rect.left < cell.rect.right || cell.right.style == LineStyle::none;
}

std::vector<Phrase> phrases_of(std::span<const LETTER> letters, int index, const CZone& zone) {
  std::vector<Phrase> phrases;
  bool in_line = false;
  bool in_word = false;
  for (const LETTER& letter : letters) {
    if (letter.zone != index) continue;
    if (!letter.is_space()) {
      const int cell = cell_of(letter, zone);
      // in_line is tested first, because phrases may still be empty while it is false.
      const bool goes_on = in_line && (cell == phrases.back().cell ||
                                       (in_word && stays_with_word(*zone.table, phrases.back().cell, cell)));
      if (!goes_on) phrases.push_back({cell, {}, {}});
      phrases.back().box |= letter.rect();
      in_line = true;
    }
    // A space goes to the phrase before it, whatever cell it lies over; spaces at the start of a
    // line are dropped.
    if (in_line) phrases.back().letters.push_back(letter);
    in_line = in_line && !letter.ends_line();
    in_word = !letter.is_space() && !letter.ends.has(LetterEnd::word);
  }
  return phrases;
}

// The overlap must exceed half of the lower height: boxes 20 and 30 high need more than 10.
bool share_row(const Phrase& a, const Phrase& b) {
  return a.cell == b.cell && 2 * a.box.v_overlap(b.box) > std::min(a.box.height(), b.box.height());
}

// Sharing a row is not transitive, so it cannot be part of the sort order. The phrases are sorted
// by cell and height first, then each run that shares a row with its topmost phrase is sorted from
// left to right.
void sort_for_reading(std::vector<Phrase>& phrases) {
  std::ranges::stable_sort(phrases, {},
                           [](const Phrase& phrase) { return std::pair(phrase.cell, phrase.box.centre_y()); });
  for (auto row = phrases.begin(); row != phrases.end();) {
    const auto end =
        std::find_if(row + 1, phrases.end(), [&](const Phrase& phrase) { return !share_row(*row, phrase); });
    std::ranges::stable_sort(row, end, {}, [](const Phrase& phrase) { return phrase.box.left; });
    row = end;
  }
}

auto count_characters(const Phrase& phrase) { return std::ranges::count(phrase.letters, false, &LETTER::is_space); }

char16_t digit_shaped_like(char16_t letter) {
  if (letter == u'O' || letter == u'o') return u'0';
  return letter == u'I' || letter == u'l' ? u'1' : 0;
}

// The digit that the engine could hardly tell from the phrase's only letter; 0 when there is none.
char16_t lookalike_digit(const Phrase& phrase, const CLetterCont& letters) {
  if (count_characters(phrase) != 1) return 0;
  const LETTER& letter = phrase.letters.front();
  const char16_t digit = digit_shaped_like(letter.code);
  // Without a lookalike, digit is 0 and so is the answer, whatever the count.
  return std::ranges::count(letters.alternatives(letter), std::u16string{digit}) > 0 ? digit : 0;
}

bool is_number(const Phrase& phrase) {
  const auto digits = std::ranges::count_if(
      phrase.letters, [](const LETTER& letter) { return letter.code >= u'0' && letter.code <= u'9'; });
  // Half is enough, so "12 km" with two digits among four characters counts as a number.
  return 2 * digits >= count_characters(phrase);
}

// The old reading becomes the first alternative.
void read_as(char16_t code, LETTER& letter, CLetterCont& letters) {
  std::vector<std::u16string> others{{letter.code}};
  // The old alternatives are gathered before the count is reset, and without the new code, which
  // would otherwise be its own alternative.
  std::ranges::remove_copy(letters.alternatives(letter), std::back_inserter(others), std::u16string{code});
  letter.code = code;
  letter.alternative_count = 0;
  for (const std::u16string& other : others) letters.insertAltern(letter, other);
}

// The engine reads along rows, and a character alone in its cell has no word to go by. Its column tells.
void settle_lone_digits(std::vector<Phrase>& phrases, const CTable& table, CLetterCont& letters) {
  std::map<int, int> numbers_over_words;  // by the left edge of the column
  const auto balance = [&](const Phrase& phrase) -> int& {
    return numbers_over_words[table.GetCellInfo(phrase.cell).rect.left];
  };
  for (const Phrase& phrase : phrases) {
    // Doubtful characters have no vote. A column with 12, 7, Total and a doubtful O stands at 1 +
    // 1 - 1 = 1, so the O becomes 0; a tie changes nothing.
    if (!lookalike_digit(phrase, letters)) balance(phrase) += is_number(phrase) ? 1 : -1;
  }
  for (Phrase& phrase : phrases) {
    const char16_t digit = lookalike_digit(phrase, letters);
    if (digit && balance(phrase) > 0) read_as(digit, phrase.letters.front(), letters);
  }
}

void write_as_line(Phrase& phrase, CLetterCont& letters) {
  // Blanks with a leader are kept. The loop ends at the latest at the first letter, which is no
  // space.
  while (phrase.letters.back().is_space() && phrase.letters.back().leader == LeaderKind::none) {
    phrase.letters.pop_back();
  }
  for (LETTER letter : phrase.letters) {
    letter.cell = static_cast<std::uint16_t>(phrase.cell);
    // The letter may now stand in the middle of a line, so its former line and page ends no longer
    // hold.
    letter.ends.clear({LetterEnd::line, LetterEnd::page});
    letters.AddLetter(letter);
  }
  if (!letters.back().is_space()) letters.back().ends.set(LetterEnd::word);
  letters.AddLineEnd();
}

// Cells that the caller or the tags of a PDF page gave are final.
bool has_given_cells(const CPage& page, const CZone& zone) {
  const bool from_user = zone.user_zone >= 0 && zone.user_zone < page.UserZoneCount();
  return zone.flags.has(ZoneFlag::tagged) || (from_user && page.UserZone(zone.user_zone).table);
}

void cut_at_white_gaps(CZone& zone, const Pieces& pieces, std::span<const RLINE> rules) {
  const tagRECT area = zone.bounds();
  // The pieces are measured on the page, so the cells are moved there. This is done on a copy,
  // which leaves the zone's table as it was when there are no pieces.
  CTable ruled = *zone.table;
  ruled.move_cells(area.left, area.top);
  std::vector<CELL_INFO> cells(ruled.cells().begin(), ruled.cells().end());
  if (pieces.empty()) return;
  // Ruled columns are kept and only their rows are split. If every cell begins at the left edge,
  // the grid is built anew from the text and the rules.
  const bool has_columns =
      std::ranges::any_of(cells, [&](const CELL_INFO& cell) { return cell.rect.left != area.left; });
  zone.table = table_of(
      has_columns ? split_tall_cells(std::move(cells), pieces) : cells_around(lines_of(pieces), area, rules), area);
}

void add_unruled_cells(CPage& page) {
  if (std::ranges::count(page.ocr_zones(), ZONETYPE::table, &CZone::type) == 0) return;
  // by_zone points into this vector, which must therefore outlive it and stay unchanged.
  const std::vector<TextPiece> all_pieces = text_pieces(page);
  std::map<int, Pieces> by_zone;
  for (const TextPiece& piece : all_pieces) by_zone[piece.zone].push_back(&piece);
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    CZone& zone = page.OCRZone(index);
    if (zone.type == ZONETYPE::table && !has_given_cells(page, zone))
      cut_at_white_gaps(zone, by_zone[index], page.lines());
  }
}

}  // namespace

// The table's letters come to stand together, where the first of them stood.
void deal_out_letters(CLetterCont& letters, int index, const CZone& zone) {
  std::vector<Phrase> phrases = phrases_of(letters.GetText(), index, zone);
  sort_for_reading(phrases);
  settle_lone_digits(phrases, *zone.table, letters);
  CLetterCont dealt;
  for (const LETTER& letter : letters.GetText()) {
    if (letter.zone != index) {
      dealt.AddLetter(letter);
    } else {
      // The exchange empties phrases, so the table's first letter writes all of them and the later
      // ones write nothing.
      for (Phrase& phrase : std::exchange(phrases, {})) write_as_line(phrase, dealt);
    }
  }
  letters.Attach({dealt.GetText().begin(), dealt.GetText().end()});
}

RECERR TableParse(CPage& page, bool grids_only) {
  // This comes first because it deletes zones and so changes the indices of those behind them.
  gather_tagged_tables(page);
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    CZone& zone = page.OCRZone(index);
    if (zone.type != ZONETYPE::table) continue;
    if (!zone.table || zone.table->GetCellNumber() == 0) zone.table = ruled_table_in(page, zone.bounds());
  }
  // Every table zone must have been given its grid by now, and the cells must be final before
  // letters are dealt to them by number.
  if (!grids_only && sts_DecompTableNGSplitters != 0) add_unruled_cells(page);
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    if (page.OCRZone(index).type == ZONETYPE::table) deal_out_letters(page.GetLetters(), index, page.OCRZone(index));
  }
  // Zones are renumbered here, so this waits until the letters have been dealt out by zone index.
  move_tables_into_reading_order(page);
  return RECERR::ok;
}

}  // namespace zelk
