// Deals the letters of a table out to its cells. The engine may have read a line across several of them.
#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>
#include <utility>

#include "host/language/character_classes.h"
#include "host/language/correction.h"
#include "host/page/forms/boxed_letters.h"
#include "host/page/forms/letter_removal.h"
#include "host/page/tables/cells/text_grid.h"
#include "host/page/tables/ruled/box_labels.h"
#include "host/page/tables/ruled/table_finder.h"
#include "host/page/tables/ruled/tall_cells.h"
#include "host/page/tables/ruled/unruled_columns.h"
#include "host/page/tables/table_order.h"
#include "host/page/tables/tagged_tables.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// The part of a line of text that lies in one cell.
struct Phrase {
  int cell = 0;
  tagRECT box;
  std::vector<LETTER> letters;
};

// A letter that sticks out of the table goes to the nearest cell.
int cell_of(const LETTER& letter, const CZone& zone) {
  const tagRECT& bounds = zone.bounds();
  const int x = std::max(std::min(letter.rect().centre_x(), bounds.right - 1) - bounds.left, 0);
  const int y = std::max(std::min(letter.rect().centre_y(), bounds.bottom - 1) - bounds.top, 0);
  return std::max(zone.table->cell_at(x, y), 0);
}

// A word too long for its column is printed across the rule, with its letters no wider apart than elsewhere. Two cells
// that were read as one word, as "12" and "34", leave paper on both sides of the rule.
bool parts_word(const Border& rule, const LETTER& before, const LETTER& letter, int widest_gap) {
  return letter.left - before.right() > std::max(widest_gap, rule.width + letter.size / 8);
}

// The cells of a word's letters. Only a rule cuts a word; punctuation may hang into the row below.
std::vector<int> cells_of_word(std::span<const LETTER> word, const CZone& zone, bool continues_text) {
  std::vector<int> places;
  for (const LETTER& letter : word) places.push_back(cell_of(letter, zone));
  int widest_gap = 0;
  for (std::size_t i = 1; i < word.size(); ++i) {
    if (places[i] == places[i - 1]) widest_gap = std::max(widest_gap, word[i].left - word[i - 1].right());
  }

  std::vector<int> cells = places;
  bool crosses_rule = false;
  for (std::size_t i = 1; i < word.size(); ++i) {
    const CELL_INFO& cell = zone.table->GetCellInfo(cells[i - 1]);
    const bool is_beyond_rule =
        zone.table->GetCellInfo(cells[i]).rect.left >= cell.rect.right && cell.right.style != LineStyle::none;
    if (is_beyond_rule && parts_word(cell.right, word[i - 1], word[i], widest_gap)) continue;
    crosses_rule |= is_beyond_rule;
    cells[i] = cells[i - 1];
  }
  // An amount too long for its column begins in the column before.
  if (crosses_rule && !continues_text && cells.front() == cells.back())
    std::ranges::fill(cells, places[places.size() / 2]);
  return cells;
}

std::span<const LETTER> first_word(std::span<const LETTER> letters) {
  const auto ends = [](const LETTER& letter) { return letter.ends.has(LetterEnd::word) || letter.ends_line(); };
  std::size_t length = 0;
  while (length < letters.size() && !letters[length].is_space()) {
    if (ends(letters[length++])) break;
  }
  return letters.first(length);
}

// Columns that are parted by white space alone may stand close to each other.
bool has_rule_between_columns(const CZone& zone) {
  return std::ranges::any_of(zone.table->cells(), [&](const CELL_INFO& cell) {
    return cell.right.style != LineStyle::none && cell.rect.right < zone.bounds().width();
  });
}

// The boxes in some rows of a form make columns that the other rows do not have. A sentence runs on across them.
bool runs_on(const LETTER& last, const LETTER& next, const CZone& zone) {
  constexpr double widest_space = 0.6;  // in letter sizes
  if (next.left - last.right() > widest_space * next.size) return false;
  const CELL_INFO& before = zone.table->GetCellInfo(cell_of(last, zone));
  const CELL_INFO& after = zone.table->GetCellInfo(cell_of(next, zone));
  return after.rect.left < before.rect.right || before.right.style == LineStyle::none;
}

void drop_trailing_spaces(Phrase& phrase) {
  while (phrase.letters.back().is_space() && phrase.letters.back().leader == LeaderKind::none)
    phrase.letters.pop_back();
}

// `letters` are those of the zone.
std::vector<Phrase> phrases_of(std::span<const LETTER> letters, const CZone& zone) {
  const bool is_ruled = has_rule_between_columns(zone);
  std::vector<Phrase> phrases;
  LETTER last;
  bool in_line = false;
  while (!letters.empty()) {
    const std::span<const LETTER> word = first_word(letters);
    if (word.empty()) {
      if (in_line) phrases.back().letters.push_back(letters.front());
      in_line = in_line && !letters.front().ends_line();
      letters = letters.subspan(1);
      continue;
    }
    const bool continues_text = in_line && word[0].left - phrases.back().box.right < word[0].size;
    std::vector<int> cells = cells_of_word(word, zone, continues_text);
    if (is_ruled && continues_text && runs_on(last, word[0], zone)) {
      std::ranges::replace(cells, int{cells.front()}, phrases.back().cell);
    }
    last = word.back();
    for (std::size_t i = 0; i < word.size(); ++i) {
      if (!in_line || cells[i] != phrases.back().cell) phrases.push_back({cells[i], {}, {}});
      phrases.back().box |= word[i].rect();
      phrases.back().letters.push_back(word[i]);
      in_line = true;
    }
    in_line = !word.back().ends_line();
    letters = letters.subspan(word.size());
  }
  std::ranges::for_each(phrases, drop_trailing_spaces);
  return phrases;
}

bool share_row(const Phrase& a, const Phrase& b) {
  return a.cell == b.cell && 2 * a.box.v_overlap(b.box) > std::min(a.box.height(), b.box.height());
}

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

// Layout may have taken the white beside the commas of a typewriter's "3,269,557" for a gutter.
void join_torn_numbers(std::vector<Phrase>& phrases) {
  constexpr double widest_gap = 0.8;  // in letter sizes
  for (auto phrase = phrases.begin(); phrase != phrases.end() && phrase + 1 != phrases.end();) {
    const Phrase& rest = phrase[1];
    const LETTER& last = phrase->letters.back();
    const LETTER& next = rest.letters.front();
    const bool is_torn = share_row(*phrase, rest) && last.code == u',' && ChrUIsDigit(next.code) &&
                         phrase->letters.size() > 1 && ChrUIsDigit(phrase->letters.end()[-2].code) &&
                         next.left - last.right() < widest_gap * next.size;
    if (!is_torn) {
      ++phrase;
      continue;
    }
    phrase->letters.back().ends.clear({LetterEnd::word, LetterEnd::line});
    phrase->letters.insert(phrase->letters.end(), rest.letters.begin(), rest.letters.end());
    phrase->box |= rest.box;
    phrases.erase(phrase + 1);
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
  return letters.has_alternative(letter, digit) ? digit : 0;
}

bool is_number(const Phrase& phrase) {
  const auto digits = std::ranges::count_if(
      phrase.letters, [](const LETTER& letter) { return letter.code >= u'0' && letter.code <= u'9'; });
  return 2 * digits >= count_characters(phrase);
}

// Not yet in the text.
struct TableText {
  std::vector<Phrase>& phrases;
  const CTable& table;
  CLetterCont& letters;  // holds their alternatives
};

std::vector<PrintedWord> words_of(const TableText& text) {
  std::vector<PrintedWord> words;
  for (const Phrase& phrase : text.phrases) {
    PrintedWord& word = words.emplace_back();
    for (const LETTER& letter : phrase.letters) word.text += letter.code;
    word.box = to_box(phrase.box);
  }
  return words;
}

void settle_lone_digits(TableText& text) {
  auto& [phrases, table, letters] = text;
  std::map<int, int> numbers_over_words;  // by the left edge of the column
  const auto balance = [&](const Phrase& phrase) -> int& {
    return numbers_over_words[table.GetCellInfo(phrase.cell).rect.left];
  };
  for (const Phrase& phrase : phrases) {
    if (!lookalike_digit(phrase, letters)) balance(phrase) += is_number(phrase) ? 1 : -1;
  }
  for (Phrase& phrase : phrases) {
    const char16_t digit = lookalike_digit(phrase, letters);
    if (digit && balance(phrase) > 0) letters.read_as(digit, phrase.letters.front());
  }
}

const Correction<TableText> text_corrections[] = {
    {"join_torn_numbers", [](TableText& text) { join_torn_numbers(text.phrases); }},
    // The engine reads along rows, and a character alone in its cell has no word to go by. Its column tells.
    {"settle_lone_digits", settle_lone_digits},
};

void write_as_line(Phrase& phrase, CLetterCont& letters) {
  for (LETTER letter : phrase.letters) {
    letter.cell = static_cast<std::uint16_t>(phrase.cell);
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
  CTable ruled = *zone.table;
  ruled.move_cells(area.left, area.top);
  std::vector<CELL_INFO> cells(ruled.cells().begin(), ruled.cells().end());
  if (pieces.empty()) return;
  const bool has_columns =
      std::ranges::any_of(cells, [&](const CELL_INFO& cell) { return cell.rect.left != area.left; });
  zone.table = table_of(
      has_columns
          ? split_tall_cells(cut_labels_beside_boxes(cut_unruled_columns(std::move(cells), pieces), pieces), pieces)
          : cells_around(table_lines_of(pieces), area, rules),
      area);
}

void add_unruled_cells(CPage& page) {
  if (std::ranges::count(page.ocr_zones(), ZONETYPE::table, &CZone::type) == 0) return;
  const std::vector<TextPiece> all_pieces = text_pieces(page);
  std::map<int, Pieces> by_zone;
  for (const TextPiece& piece : all_pieces) by_zone[piece.zone].push_back(&piece);
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    CZone& zone = page.OCRZone(index);
    if (zone.type == ZONETYPE::table && !has_given_cells(page, zone))
      cut_at_white_gaps(zone, by_zone[index], page.lines());
  }
}

// What is left of two thin rules where they cross is read as a full stop or a comma at the head of the cell.
bool is_crumb_of_rules(const LETTER& letter, const CZone& zone) {
  if (letter.code != u'.' && letter.code != u',') return false;
  const int x = letter.rect().centre_x() - zone.bounds().left;
  const int y = letter.rect().centre_y() - zone.bounds().top;
  const auto lies_on = [](const Border& border, int distance, int size) {
    return border.style != LineStyle::none && std::abs(distance) <= std::max<int>(border.width, size);
  };
  return std::ranges::any_of(zone.table->cells(), [&](const CELL_INFO& cell) {
    return lies_on(cell.left, x - cell.rect.left, letter.width) && lies_on(cell.top, y - cell.rect.top, letter.height);
  });
}

void drop_crumbs_of_rules(CPage& page) {
  CLetterCont& letters = page.GetLetters();
  for (int i = letters.size() - 1; i >= 0; --i) {
    const LETTER& letter = letters.GetText()[i];
    if (letter.zone >= page.OCRZoneCount()) continue;
    const CZone& zone = page.OCRZone(letter.zone);
    if (zone.type == ZONETYPE::table && is_crumb_of_rules(letter, zone)) remove_from_text(letters, i);
  }
}

struct PageText {
  CPage& page;
};

std::vector<PrintedWord> words_of(const PageText& text) { return words_of(text.page.GetLetters()); }

const Correction<PageText> boxed_letters{"join_boxed_letters", [](PageText& text) { join_boxed_letters(text.page); }};
const Correction<PageText> crumbs{"drop_crumbs_of_rules", [](PageText& text) { drop_crumbs_of_rules(text.page); }};

}  // namespace

// The table's letters come to stand together, where the first of them stood.
void deal_out_letters(CLetterCont& letters, int index, const CZone& zone) {
  std::vector<LETTER> own_letters;
  std::ranges::copy_if(letters.GetText(), std::back_inserter(own_letters),
                       [&](const LETTER& letter) { return letter.zone == index; });
  std::vector<Phrase> phrases = phrases_of(own_letters, zone);
  sort_for_reading(phrases);
  TableText text{phrases, *zone.table, letters};
  for (const Correction<TableText>& correction : text_corrections) correction.run(text);
  CLetterCont dealt;
  for (const LETTER& letter : letters.GetText()) {
    if (letter.zone != index) {
      dealt.AddLetter(letter);
    } else {
      for (Phrase& phrase : std::exchange(phrases, {})) write_as_line(phrase, dealt);
    }
  }
  letters.Attach({dealt.GetText().begin(), dealt.GetText().end()});
}

RECERR TableParse(CPage& page, bool grids_only) {
  PageText text{page};
  boxed_letters.run(text);  // or they would pass for columns
  gather_tagged_tables(page);
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    CZone& zone = page.OCRZone(index);
    if (zone.type != ZONETYPE::table) continue;
    if (!zone.table || zone.table->GetCellNumber() == 0) zone.table = ruled_table_in(page, zone.bounds());
  }
  crumbs.run(text);  // or they would pass for a line of their own
  if (!grids_only && sts_DecompTableNGSplitters != 0) add_unruled_cells(page);
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    if (page.OCRZone(index).type == ZONETYPE::table) deal_out_letters(page.GetLetters(), index, page.OCRZone(index));
  }
  move_tables_into_reading_order(page);
  return RECERR::ok;
}

}  // namespace zelk
