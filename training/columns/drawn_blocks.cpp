#include "training/columns/drawn_blocks.h"

#include <algorithm>
#include <numeric>

#include "training/corpus/alphabet.h"
#include "training/pages/token_patterns.h"

namespace zelk::training {
namespace {

// Without labels, columns of figures or grades would pass for a table, and nobody could tell.
constexpr EntrySort list_sorts[] = {EntrySort::name,   EntrySort::name,     EntrySort::surname,   EntrySort::place,
                                    EntrySort::job,    EntrySort::goods,    EntrySort::goods,     EntrySort::word,
                                    EntrySort::street, EntrySort::phrase,   EntrySort::phrase,    EntrySort::clause,
                                    EntrySort::clause, EntrySort::sentence, EntrySort::sentences, EntrySort::question};

// An address, a signature or a card.
constexpr EntrySort card_lines[] = {EntrySort::name,  EntrySort::surname, EntrySort::job,     EntrySort::street,
                                    EntrySort::place, EntrySort::phone,   EntrySort::address, EntrySort::date};

enum class Figures { none, at_edge, at_tab };

// How the blocks of a row are made.
struct Template {
  std::vector<Entries::Maker> lines;  // of an entry
  bool has_texts = false;
  int entries = 1;
  float lead = 0;           // between its lines, in ems like the next
  float space = 0;          // between entries
  float opening_space = 0;  // below the first line of an entry, as over a signature
  int heading_words = 0;
  TextStyle heading_style;
  bool begins_bold = false;
  std::u16string_view mark;
  bool is_numbered = false;
  bool is_sorted = false;
  bool justified = false;
  Figures figures = Figures::none;
  Entries::Maker figure;
  bool has_leaders = false;
};

void add_figures(Template& made, const Entries& entries, Random& random) {
  constexpr EntrySort beside_label[] = {EntrySort::figure, EntrySort::value, EntrySort::time,
                                        EntrySort::place,  EntrySort::phone, EntrySort::name};
  made.figures = random.chance(0.65F) ? Figures::at_edge : Figures::at_tab;
  const EntrySort sort = made.figures == Figures::at_edge ? EntrySort::figure : random.pick(beside_label);
  made.figure = entries.column(sort, random);
  // Beside the labels of a form, each is of another sort.
  if (made.figures == Figures::at_tab && random.chance(0.5F))
    made.figure = [&entries, beside_label](Random& random) { return entries.entry(random.pick(beside_label), random); };
  // The pages of a table of contents.
  if (made.figures == Figures::at_edge && random.chance(0.2F))
    made.figure = [page = random.between(1, 40)](Random& random) mutable {
      return to_utf16(std::to_string(page += random.between(0, 12)));
    };
  made.has_leaders = made.figures == Figures::at_edge && random.chance(0.3F);
}

void add_line(Template& made, EntrySort sort, const Entries& entries, Random& random) {
  made.has_texts |= is_text(sort);
  made.lines.push_back(entries.column(sort, random));
}

// A card or an address, a verse, a question with its answer, or any lines.
void add_block_lines(Template& made, const Entries& entries, Random& random) {
  constexpr EntrySort openings[] = {EntrySort::question, EntrySort::phrase, EntrySort::name, EntrySort::date};
  const int count = random.between(2, 6);
  const float share = random.uniform();
  if (share < 0.12F) {
    add_line(made, EntrySort::clause, entries, random);
    made.lines.assign(count, made.lines[0]);
  } else if (share < 0.3F) {
    add_line(made, random.pick(openings), entries, random);
    add_line(made, random.chance(0.5F) ? EntrySort::sentence : EntrySort::sentences, entries, random);
  } else {
    const bool is_card = random.chance(0.6F);
    while (std::ssize(made.lines) < count)
      add_line(made, is_card ? random.pick(card_lines) : any_sort(random), entries, random);
  }
}

Template random_template(const Entries& entries, Random& random) {
  constexpr float leads[] = {0, 0, 0.1F, 0.3F, 0.5F};
  constexpr float spaces[] = {0, 0.4F, 1};
  constexpr std::u16string_view marks[] = {u"", u"", u"", u"", u"• ", u"– "};
  Template made;
  const bool is_list = random.chance(0.45F);
  if (is_list) {
    add_line(made, random.pick(list_sorts), entries, random);
  } else {
    add_block_lines(made, entries, random);
  }
  constexpr int repeats[] = {1, 1, 1, 2, 3};
  made.entries = !is_list ? random.pick(repeats) : made.has_texts ? random.between(2, 6) : random.between(3, 14);
  made.lead = random.pick(leads);
  made.space = is_list ? 0 : random.pick(spaces);
  made.opening_space = is_list || random.chance(0.75F) ? 0 : random.uniform(0.3F, 2);
  made.heading_words = random.chance(0.5F) ? random.between(1, made.has_texts ? 6 : 3) : 0;
  made.heading_style = {.bold = random.chance(0.7F), .scale = random.chance(0.5F) ? 1 : random.uniform(1, 1.8F)};
  made.begins_bold = !is_list && random.chance(0.25F);
  made.mark = random.pick(marks);
  made.is_numbered = is_list && made.mark.empty() && random.chance(0.1F);
  made.is_sorted = is_list && random.chance(0.2F);
  made.justified = made.has_texts && random.chance(0.5F);
  if (random.chance(0.35F)) add_figures(made, entries, random);
  return made;
}

std::vector<std::vector<std::u16string>> texts_of(const Template& made, int count, Random& random) {
  std::vector<std::vector<std::u16string>> texts(count);
  for (std::vector<std::u16string>& entry : texts)
    for (const Entries::Maker& make : made.lines) entry.push_back(make(random));
  if (made.is_sorted) std::ranges::sort(texts);
  return texts;
}

// A label with its figure at the edge of the column or at a tab, perhaps behind a row of dots.
float set_entry(Sheet& sheet, const Template& made, std::u16string text, float x, float y, float width, bool bold,
                Random& random) {
  const TextStyle style{.bold = bold, .justified = made.justified && made.figures == Figures::none};
  if (made.figures == Figures::none) return sheet.set(text, x, y, width, Alignment::left, style);
  const std::u16string figure = made.figure(random);
  const float tab = made.figures == Figures::at_tab ? 0.52F * width : width - sheet.width_of(figure);
  const float room = std::max(tab - sheet.em(), 0.3F * width);
  std::vector<SetLine> lines = sheet.lines_of(text, room, style);
  if (made.has_leaders && lines.size() == 1) {
    const float dots = (room - sheet.width_of(text, style)) / sheet.width_of(u"....................") * 20;
    if (dots > 3) text += u' ' + std::u16string(static_cast<std::size_t>(dots) - 2, u'.');
    lines = sheet.lines_of(text, 0, style);
  }
  const float foot = sheet.set(std::move(lines), x, y, room, Alignment::left, style);
  const float other_foot = sheet.set(figure, x + tab, y, made.figures == Figures::at_tab ? width - tab : 0);
  return std::max(foot, other_foot);
}

float set_block(Sheet& sheet, const Template& made, const std::u16string& heading, int count, float x, float y,
                float width, Random& random) {
  const float em = sheet.em();
  if (!heading.empty()) y = sheet.set(heading, x, y, width, Alignment::left, made.heading_style) + made.lead * em;
  int number = 1;
  for (const std::vector<std::u16string>& entry : texts_of(made, count, random)) {
    for (std::size_t line = 0; line < entry.size(); ++line) {
      std::u16string text = line == 0 ? std::u16string(made.mark) + entry[line] : entry[line];
      if (made.is_numbered) text = to_utf16(std::to_string(number++) + ". ") + text;
      const bool bold = line == 0 && made.begins_bold;
      y = line == 0 ? set_entry(sheet, made, text, x, y, width, bold, random)
                    : sheet.set(text, x, y, width, Alignment::left, {.justified = made.justified});
      y += (line == 0 ? made.lead + made.opening_space : made.lead) * em;
    }
    y += made.space * em;
  }
  return y;
}

std::u16string heading_of(const Template& made, const Entries& entries, Random& random) {
  return made.heading_words == 0 ? u"" : capitalised(entries.phrase(made.heading_words, random));
}

struct Fold {
  int columns;
  float width;  // of each, in pixels
  float gap;
};

std::string draw_folded_text(Sheet& sheet, Area& area, const Fold& fold, const Entries& entries, Random& random) {
  const TextStyle style{.justified = random.chance(0.6F)};
  std::u16string text;
  for (int paragraphs = random.between(1, 2 * fold.columns); paragraphs > 0; --paragraphs)
    text += entries.prose(random.between(2, 6), random) + u'\n';
  const std::vector<SetLine> lines = sheet.lines_of(text, fold.width, style);
  const std::size_t height = (lines.size() + fold.columns - 1) / fold.columns;
  const float top = area.top;
  float x = area.left;
  for (std::size_t start = 0; start < lines.size(); start += height, x += fold.width + fold.gap) {
    const auto end = lines.begin() + std::min(start + height, lines.size());
    const float foot = sheet.set({lines.begin() + start, end}, x, top, fold.width, Alignment::left, style);
    area.top = std::max(area.top, foot);
  }
  return "folded text";
}

std::string draw_folded_list(Sheet& sheet, Area& area, const Fold& fold, const Entries& entries, Random& random) {
  Template made = random_template(entries, random);
  while (made.lines.size() > 1 || made.has_texts) made = random_template(entries, random);
  made.is_sorted = random.chance(0.5F);
  const int height = random.between(3, 16);
  // Nobody could tell a plain list in columns of one length from a table.
  const bool is_plain = made.figures == Figures::none && !made.is_sorted && !made.is_numbered && made.mark.empty();
  const int missing = is_plain ? random.between(1, height / 2) : random.between(0, 2);
  const std::vector<std::vector<std::u16string>> texts = texts_of(made, height * fold.columns - missing, random);
  const float top = area.top;
  float x = area.left;
  float y = top;
  for (std::size_t at = 0; at < texts.size(); ++at) {
    if (at > 0 && at % height == 0) {
      x += fold.width + fold.gap;
      y = top;
    }
    std::u16string text = std::u16string(made.mark) + texts[at][0];
    if (made.is_numbered) text = to_utf16(std::to_string(at + 1) + ". ") + text;
    y = set_entry(sheet, made, text, x, y, fold.width, false, random) + made.lead * sheet.em();
    area.top = std::max(area.top, y);
  }
  return made.figures == Figures::none ? "folded list" : "folded list with figures";
}

int most_columns(const Sheet& sheet, const Area& area) {
  constexpr float narrowest = 11;  // ems
  return std::max(2, static_cast<int>(area.width() / (narrowest * sheet.em())));
}

}  // namespace

std::string draw_blocks(Sheet& sheet, Area& area, const Entries& entries, Random& random) {
  constexpr int counts[] = {2, 2, 2, 3, 3, 4, 5};
  const int count = std::min(random.pick(counts), most_columns(sheet, area));
  const float gap = random.uniform(1.2F, 4) * sheet.em();
  const bool are_alike = random.chance(0.7F);
  std::vector<float> shares(count, 1);
  if (!are_alike && random.chance(0.5F))
    for (float& share : shares) share = random.uniform(0.5F, 1.5F);
  const float room = (area.width() - gap * (count - 1)) / std::accumulate(shares.begin(), shares.end(), 0.F);
  const Template shared = random_template(entries, random);
  float x = area.left;
  float foot = area.top;
  int previous = 0;
  for (const float share : shares) {
    const Template made = are_alike ? shared : random_template(entries, random);
    int length = made.entries > 3 ? std::max(2, made.entries + random.between(-3, 3)) : made.entries;
    // Nobody could tell two plain lists of one length, or blocks of different things, from a table.
    const auto lines = [&] { return length * static_cast<int>(made.lines.size()); };
    if ((made.lines.size() == 1 || !are_alike) && !made.has_texts && lines() == previous) length += length > 4 ? -1 : 1;
    previous = lines();
    foot = std::max(
        foot, set_block(sheet, made, heading_of(made, entries, random), length, x, area.top, share * room, random));
    x += share * room + gap;
  }
  area.top = foot;
  const std::string kind = shared.lines.size() > 1 ? "blocks" : shared.has_texts ? "lists of texts" : "lists";
  return (are_alike ? kind : "different blocks") +
         (shared.figures != Figures::none && are_alike ? " with figures" : "");
}

std::string draw_folded(Sheet& sheet, Area& area, const Entries& entries, Random& random) {
  constexpr int counts[] = {2, 2, 2, 3, 3, 4, 5};
  const int count = std::min(random.pick(counts), most_columns(sheet, area));
  const float gap = random.uniform(1.2F, 4) * sheet.em();
  const Fold fold{.columns = count, .width = (area.width() - gap * (count - 1)) / count, .gap = gap};
  return random.chance(0.5F) ? draw_folded_text(sheet, area, fold, entries, random)
                             : draw_folded_list(sheet, area, fold, entries, random);
}

}  // namespace zelk::training
