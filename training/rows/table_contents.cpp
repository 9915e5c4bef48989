#include "training/rows/table_contents.h"

#include <memory>
#include <utility>

#include "training/corpus/alphabet.h"
#include "training/pages/token_patterns.h"

namespace zelk::training {
namespace {

using Maker = Entries::Maker;
using Column = TableContents::Column;

constexpr EntrySort label_sorts[] = {EntrySort::name, EntrySort::name,    EntrySort::place, EntrySort::goods,
                                     EntrySort::job,  EntrySort::surname, EntrySort::date,  EntrySort::date,
                                     EntrySort::time, EntrySort::phrase,  EntrySort::code};
constexpr EntrySort short_sorts[] = {EntrySort::figure, EntrySort::figure, EntrySort::figure,  EntrySort::figure,
                                     EntrySort::date,   EntrySort::time,   EntrySort::name,    EntrySort::place,
                                     EntrySort::word,   EntrySort::goods,  EntrySort::surname, EntrySort::value,
                                     EntrySort::code,   EntrySort::phone,  EntrySort::phrase};
constexpr EntrySort text_sorts[] = {EntrySort::phrase, EntrySort::clause, EntrySort::clause, EntrySort::sentence,
                                    EntrySort::sentences};
constexpr EntrySort name_sorts[] = {EntrySort::name, EntrySort::name, EntrySort::surname, EntrySort::place,
                                    EntrySort::goods};
constexpr EntrySort card_sorts[] = {EntrySort::name, EntrySort::surname, EntrySort::job,  EntrySort::street,
                                    EntrySort::word, EntrySort::place,   EntrySort::date, EntrySort::phone};

// Each line is a part of the entry, as those of an address.
Maker stacked(std::vector<Maker> lines) {
  return [lines = std::move(lines)](Random& random) {
    std::u16string text;
    for (const Maker& line : lines) text += line(random) + u'\n';
    text.pop_back();
    return text;
  };
}

Maker several(Maker make, int least, int most, std::u16string_view mark = {}) {
  return [=](Random& random) {
    std::u16string text;
    for (int count = random.between(least, most); count > 0; --count) text.append(mark).append(make(random)) += u'\n';
    text.pop_back();
    return text;
  };
}

Maker numbers() {
  return [number = 0](Random&) mutable { return to_utf16(std::to_string(++number)); };
}

class ContentsMaker {
 public:
  ContentsMaker(const Entries& entries, Random& random) : entries_(entries), random_(random) {}

  // Accounts, bank books, registers and plans of works: an entry has one line.
  TableContents lists() {
    TableContents table{.kind = "lists", .columns = {label()}, .rows = random_.between(2, 14), .rules = open_rules()};
    for (int count = random_.between(1, 5); count > 0; --count) table.columns.push_back({short_entry(), many_blanks()});
    return table;
  }

  // All columns hold the same, such as shifts, dishes, ticks or dues.
  TableContents rotas() {
    TableContents table{.kind = "rotas", .columns = {label()}, .rows = random_.between(2, 14), .rules = open_rules()};
    const Column column{short_entry(), many_blanks()};
    table.columns.resize(random_.between(3, 8), column);
    return table;
  }

  // Some entries have several lines, as they wrap or name several things.
  TableContents texts() {
    constexpr RowRules rules[] = {RowRules::none,         RowRules::none,         RowRules::between_groups,
                                  RowRules::between_rows, RowRules::between_rows, RowRules::between_rows};
    TableContents table{
        .kind = "texts", .columns = {label()}, .rows = random_.between(2, 20), .rules = random_.pick(rules)};
    const bool is_narrow = table.rules == RowRules::between_rows && random_.chance(0.5F);  // names wrap, too
    for (int count = random_.between(0, 3); count > 0; --count)
      table.columns.push_back({short_entry(), few_blanks(), is_narrow});
    for (int count = random_.between(1, table.rules == RowRules::between_rows ? 3 : 2); count > 0; --count) {
      const bool wraps = random_.chance(0.5F);
      const Column text{wraps ? column(random_.pick(text_sorts)) : any_stack(), few_blanks(),
                        wraps || random_.chance(0.3F)};
      table.columns.insert(table.columns.end() - random_.below(table.columns.size()), text);
    }
    if (random_.chance(0.35F)) table.columns[0].make = any_stack();
    table.columns[0].wraps = is_narrow || random_.chance(0.2F);
    table.has_long_entries = true;
    table.has_wide_parts = table.rules == RowRules::between_rows && random_.chance(0.25F);
    return table;
  }

  // Timetables, address labels, shifts and lists in ruled cells: all entries have lines of their own.
  TableContents stacks() {
    TableContents table{
        .kind = "stacks", .columns = {}, .rows = random_.between(2, 6), .rules = RowRules::between_rows};
    const Column column{any_stack(), few_blanks(), random_.chance(0.2F)};
    table.columns.resize(random_.between(2, 5), column);
    if (random_.chance(0.7F)) table.columns.front() = label();
    table.has_wide_parts = random_.chance(0.25F);
    return table;
  }

  // For and against, strengths and weaknesses: texts or lists that run on beside each other.
  TableContents boxes() {
    constexpr std::u16string_view marks[] = {u"", u"", u"", u"- ", u"• "};
    TableContents table{.kind = "boxes", .columns = {}, .rows = random_.between(1, 3), .rules = RowRules::between_rows};
    const std::u16string_view mark = random_.pick(marks);
    Maker make = several(column(random_.pick(text_sorts)), 1, 6, mark);
    if (random_.chance(0.3F)) make = stacked({column(EntrySort::word), make});
    const bool wraps = random_.chance(0.8F);
    table.columns.resize(random_.between(2, 3), {make, 0, wraps});
    table.has_wide_parts = random_.chance(0.5F);
    return table;
  }

  TableContents calendar() {
    TableContents table{
        .kind = "calendar", .columns = {}, .rows = random_.between(4, 6), .rules = RowRules::between_rows};
    const int most = random_.between(1, 3);
    const Maker entry = several(column(random_.pick(card_sorts)), 1, most);
    const float share = random_.uniform(0.1F, 0.6F);
    const auto day = [=, number = std::make_shared<int>(0)](Random& random) {
      const std::u16string text = to_utf16(std::to_string(++*number));
      return random.chance(share) ? text + u'\n' + entry(random) : text;
    };
    const bool wraps = random_.chance(0.3F);
    table.columns.resize(random_.chance(0.3F) ? 5 : 7, {day, 0, wraps});
    table.has_wide_parts = random_.chance(0.5F);
    return table;
  }

 private:
  Maker column(EntrySort sort) { return capitals(entries_.column(sort, random_)); }

  // Few tables are set in small letters throughout.
  Maker capitals(Maker make) const {
    if (is_small_) return make;
    return [make = std::move(make)](Random& random) { return capitalised(make(random)); };
  }

  RowRules open_rules() { return random_.chance(0.5F) ? RowRules::none : RowRules::between_groups; }

  float few_blanks() {
    constexpr float shares[] = {0, 0, 0.1F, 0.3F};
    return random_.pick(shares);
  }

  float many_blanks() {
    constexpr float shares[] = {0, 0, 0.1F, 0.3F, 0.6F, 0.85F};
    return random_.pick(shares);
  }

  Maker short_entry() {
    constexpr std::u16string_view marks = u"xX✓-1";
    if (random_.chance(0.12F)) return [mark = random_.pick(marks)](Random&) { return std::u16string(1, mark); };
    const EntrySort sort = random_.pick(short_sorts);
    const bool repeats = sort != EntrySort::figure && random_.chance(0.3F);
    return repeats ? capitals(entries_.few(sort, random_)) : column(sort);
  }

  // A date or a name may hold for several rows.
  Column label() {
    if (random_.chance(0.1F)) return {numbers()};
    return {column(random_.pick(label_sorts)), random_.chance(0.2F) ? random_.uniform(0.2F, 0.7F) : 0};
  }

  // Several things of one sort, a list, or lines that belong together.
  Maker any_stack() {
    constexpr std::u16string_view marks[] = {u"- ", u"• ", u"– "};
    const float share = random_.uniform();
    const int most = random_.between(2, 4);
    if (share < 0.03F) return several(column(EntrySort::figure), 1, most);
    if (share < 0.4F) return several(column(random_.pick(name_sorts)), 1, most);
    if (share < 0.6F) {
      const std::u16string_view mark = random_.pick(marks);
      return several(column(EntrySort::phrase), 1, most, mark);
    }
    std::vector<Maker> lines;
    for (int count = random_.between(2, 4); count > 0; --count) lines.push_back(column(random_.pick(card_sorts)));
    return stacked(std::move(lines));
  }

  const Entries& entries_;
  Random& random_;
  bool is_small_ = random_.chance(0.1F);
};

}  // namespace

TableContents random_contents(const Entries& entries, Random& random) {
  ContentsMaker maker(entries, random);
  const float share = random.uniform();
  if (share < 0.35F) return maker.lists();
  if (share < 0.5F) return maker.rotas();
  if (share < 0.8F) return maker.texts();
  if (share < 0.9F) return maker.stacks();
  return share < 0.95F ? maker.boxes() : maker.calendar();
}

}  // namespace zelk::training
