// The smaller the print and the more of its outline faces graphics, the likelier a zone is a label.
#include "engine/postprocess/zones/consolidation/pdf_labels.h"

#include <algorithm>

#include "engine/postprocess/zones/consolidation/zone_list.h"

namespace zelk {
namespace {

constexpr int max_slender_graphic = 45;
constexpr int min_graphic_divisor = 7;  // of an inch
constexpr int max_letters_per_label = 20;
constexpr int max_swallowed_letters = 200;

struct SmallPrintRule {
  double near_weight;
  double close_weight;
  int letter_limit;
  int min_contacts;
};

// By letter size in hundredths of an inch, from 1.
constexpr SmallPrintRule small_print_rules[] = {
    {4, 9, 75, 1},   {4, 9, 75, 1},   {4, 9, 75, 1}, {4, 8.6, 75, 1}, {3, 5.5, 75, 1}, {2.5, 5, 75, 1}, {2, 5, 40, 2},
    {2, 4.5, 40, 3}, {2, 4.5, 40, 3}, {2, 4, 35, 3}, {2, 3.5, 35, 3}, {2, 3, 30, 3},   {2, 3, 20, 3},   {2, 3, 10, 3}};

// How much of a zone's outline has graphics within some distance.
struct Contact {
  int reach_x;
  int reach_y;
  int length = 0;
  int count = 0;

  void add(const tagRECT& text, const tagRECT& graphic) {
    add_sideways(text, graphic, reach_x);
    add_sideways(text.transposed(), graphic.transposed(), reach_y);
  }

  void add_sideways(const tagRECT& text, const tagRECT& graphic, int reach) {
    const int shared = text.v_overlap(graphic);
    if (shared <= 0) return;
    const int sides = (std::min(text.right + reach, graphic.right) > std::max(text.left, graphic.left)) +
                      (std::min(text.right, graphic.right) > std::max({text.left - reach, 0, graphic.left}));
    count += sides;
    length += sides * shared;
  }
};

struct Contacts {
  Contact far;
  Contact near;
  Contact close;

  int touches() const { return near.count + close.count; }
};

struct Entry {
  enum class State { other, text, graphic, label };

  Entry(PconZoneRec& record, int dpi) : zone(&record), letters(static_cast<int>(record.letters.size())) {
    if (record.kind == ZoneKind::graphics) state = State::graphic;
    if (record.kind == ZoneKind::text) state = State::text;
    if (letters == 0) return;
    perimeter = 2 * (record.box.width() + record.box.height());
    std::vector<int> sizes;
    int sum = 0;
    for (const LETTER& letter : record.letters) sum += sizes.emplace_back(letter.size * 100 / dpi);
    mean_size = std::max(sum / letters, 1);
    size_range = std::ranges::max(sizes) - std::ranges::min(sizes);
  }

  PconZoneRec* zone;
  State state = State::other;
  const Entry* enclosing = nullptr;
  int letters;
  int perimeter = 0;
  int mean_size = 1;  // in hundredths of an inch
  int size_range = 0;
};

bool is_small_print_label(const Entry& text, const Contacts& contacts) {
  constexpr int min_near_tenths = 4;
  constexpr int min_surrounded_perimeters = 6;
  constexpr int min_size_range = 10;
  const auto& [far, near, close] = contacts;
  const SmallPrintRule& rule = small_print_rules[text.mean_size - 1];
  if (contacts.touches() < rule.min_contacts) return false;
  if (text.letters < rule.letter_limit) {
    const double weighted_length = near.length * rule.near_weight + close.length * rule.close_weight;
    return weighted_length >= 2 * text.perimeter && 10 * near.length > min_near_tenths * text.perimeter;
  }
  const bool surrounded = far.length + near.length + close.length >= min_surrounded_perimeters * text.perimeter;
  return surrounded && text.letters < 2 * rule.letter_limit && text.size_range >= min_size_range;
}

bool is_medium_print_label(const Entry& text, const Contacts& contacts) {
  constexpr int max_letters = 39;
  constexpr int min_touches = 7;
  const bool hemmed_in = 3 * contacts.near.length >= 2 * text.perimeter && 2 * contacts.close.length >= text.perimeter;
  return hemmed_in && text.letters <= max_letters && contacts.touches() >= min_touches;
}

bool is_label_for_its_size(const Entry& text, const Contacts& contacts) {
  constexpr int large_print = 20;
  constexpr int huge_print = 50;
  if (text.mean_size <= std::ssize(small_print_rules)) return is_small_print_label(text, contacts);
  if (text.mean_size < large_print) return is_medium_print_label(text, contacts);
  return text.mean_size < huge_print && text.letters <= 2 && contacts.touches() > 0;
}

bool is_jumble_of_sizes(const Entry& text, const Contacts& contacts) {
  constexpr int max_letters = 44;
  constexpr int min_size_range = 25;
  return text.letters <= max_letters && text.size_range >= min_size_range && contacts.far.length > text.perimeter / 2;
}

// A few large letters with graphics all round, as in an emblem.
bool is_monogram(const Entry& text, const Contacts& contacts) {
  constexpr int min_size = 41;
  constexpr int max_size = 79;
  constexpr int max_letters = 5;
  constexpr int all_sides = 4;
  const auto& [far, near, close] = contacts;
  const bool enclosed = std::min({far.count, near.count, close.count}) >= all_sides &&
                        std::min(near.length, close.length) >= text.perimeter;
  return enclosed && text.letters <= max_letters && text.mean_size >= min_size && text.mean_size <= max_size;
}

bool acts_as_graphic(const Entry& entry, Resolution dpi) {
  const auto [shorter, longer] = std::minmax({entry.zone->box.width(), entry.zone->box.height()});
  return (entry.state == Entry::State::graphic || entry.state == Entry::State::label) &&
         shorter >= std::max(dpi.y / min_graphic_divisor, 1) && longer / shorter <= max_slender_graphic;
}

// True when it found any.
bool find_labels(std::span<Entry> entries, Resolution dpi) {
  bool found = false;
  for (Entry& text : entries) {
    if (text.state != Entry::State::text) continue;
    Contacts contacts{{7 * dpi.x / 16, 7 * dpi.x / 16}, {dpi.x / 4, dpi.y / 4}, {dpi.x / 8, dpi.y / 8}};
    for (const Entry& graphic : entries) {
      if (!acts_as_graphic(graphic, dpi)) continue;
      if (graphic.zone->box.contains(text.zone->box)) text.enclosing = &graphic;
      for (Contact* contact : {&contacts.far, &contacts.near, &contacts.close}) {
        contact->add(text.zone->box, graphic.zone->box);
      }
    }
    if (is_label_for_its_size(text, contacts) || is_jumble_of_sizes(text, contacts) || is_monogram(text, contacts)) {
      text.state = Entry::State::label;
      found = true;
    }
  }
  return found;
}

// The zones inside a graphic share one fate: where short labels prevail, all are part of it, and else all stay text.
void settle_inside(const Entry& graphic, std::span<Entry> entries) {
  struct Sum {
    int zones = 0;
    int letters = 0;
    std::int64_t area = 0;
  } text, labels;
  for (const Entry& entry : entries) {
    if (entry.enclosing != &graphic) continue;
    Sum& sum = entry.state == Entry::State::text ? text : labels;
    ++sum.zones;
    sum.letters += entry.letters;
    sum.area += entry.zone->box.area();
  }
  const bool labels_prevail = 2 * text.letters <= labels.letters && 2 * text.area <= labels.area &&
                              text.letters <= max_swallowed_letters &&
                              (labels.zones == 0 || labels.letters / labels.zones <= max_letters_per_label);
  for (Entry& entry : entries) {
    if (entry.enclosing == &graphic) entry.state = labels_prevail ? Entry::State::label : Entry::State::other;
  }
}

}  // namespace

void convert_pdf_text_near_graphics(PconZoneList& list) {
  const Resolution dpi = GetImgDPI(list.page(), IMAGEINDEX::recognition);
  std::vector<Entry> entries;
  for (PconZoneRec& record : list.records()) entries.emplace_back(record, dpi.y);

  // A label counts as a graphic, and may so make labels of its neighbours.
  while (find_labels(entries, dpi)) continue;
  for (const Entry& entry : entries) {
    if (entry.state == Entry::State::graphic) settle_inside(entry, entries);
  }
  for (const Entry& entry : entries) {
    if (entry.state == Entry::State::label) entry.zone->kind = ZoneKind::graphics;
  }
}

}  // namespace zelk
