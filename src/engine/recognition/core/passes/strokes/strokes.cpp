#include "engine/recognition/core/passes/strokes/strokes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <functional>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/font/font_manager.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/core/passes/stops/heavy_stops.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr std::u16string_view typed_ones = u"lIi1";
constexpr std::u16string_view typed_zeros = u"Oo0";

bool may_be_typed_figure(char16_t ch) {
  return ChrUIsDigit(ch) || is_one_of(ch, typed_ones) || is_one_of(ch, typed_zeros);
}

char16_t seen_by_pcc(const GRPNCH& pair) {
  const CLASS_CH* choice = pair.group->first_choice_of(CLASSIFIER_NAME::PCC);
  return choice ? choice->get_ch() : null_char;
}

// A typewriter gives its l a foot as wide as other letters, or 0.55 to 0.84 of its height. In other faces it has 0.4 at
// most.
bool has_wide_foot(const CLUMPGRP& stroke) {
  constexpr double min_width = 0.5;  // in heights
  return stroke.box.width() >= min_width * stroke.box.height();
}

bool is_typed_l(const GRPNCH& pair) {
  return pair.group && pair.choice && pair.choice->is_any_of(typed_ones) && seen_by_pcc(pair) == u'l' &&
         has_wide_foot(*pair.group);
}

// The letters and figures from `first` to the next sign. The points and commas of what may be a number belong to it.
std::size_t end_of_run(std::span<const GRPNCH> pairs, std::size_t first) {
  std::size_t end = first;
  while (ChrUIsAlNum(first_char_at(pairs, end))) ++end;
  while (end > first && may_be_typed_figure(first_char_at(pairs, end - 1)) &&
         is_one_of(first_char_at(pairs, end), u".,")) {
    std::size_t next = end + 1;
    while (may_be_typed_figure(first_char_at(pairs, next))) ++next;
    if (next == end + 1 || ChrUIsAlNum(first_char_at(pairs, next))) break;
    end = next;
  }
  return end;
}

// But for those beside an apostrophe, as in "l'on" and "he'll".
template <class Visit>
void for_each_run(std::span<GRPNCH> pairs, Visit visit) {
  constexpr std::u16string_view apostrophes = u"'’‘";
  for (std::size_t first = 0; first < pairs.size();) {
    const std::size_t end = end_of_run(pairs, first);
    const bool is_shortened = is_one_of(first_char_at(pairs, end), apostrophes) ||
                              (first > 0 && is_one_of(first_char_at(pairs, first - 1), apostrophes));
    if (end > first && !is_shortened) visit(pairs.subspan(first, end - first));
    first = std::max(end, first + 1);
  }
}

std::u16string text_of_run(std::span<const GRPNCH> run) {
  std::u16string text;
  for (std::size_t i = 0; i < run.size(); ++i) text += first_char_at(run, i);
  return text;
}

// What the page's typewriter writes for a 1.
class Typewriter {
 public:
  explicit Typewriter(bool is_worn) : is_worn_(is_worn) {}

  // An "l2" proves nothing, but where the l of "12" was taken for a 1, it stands for one.
  void learn(const WORDGRP& word, std::span<const GRPNCH> run) {
    const std::u16string text = text_of_run(run);
    const auto other_figures = std::ranges::count_if(text, [](char16_t ch) { return ChrUIsDigit(ch) && ch != u'1'; });
    for (const GRPNCH& pair : run) {
      if (!pair.group || !pair.choice || !pair.choice->is_any_of(typed_ones)) continue;
      const bool is_in_number = other_figures > (pair.choice->is(u'1') ? 0 : 1);
      if (is_in_number && is_typed_l(pair)) ++letters_;
      const bool is_typed = has_wide_foot(*pair.group) || font_mgr.is_font_fixed_pitch(word.font);
      if (is_in_number && is_typed && pair.group->is_clear(u'1')) ++figures_;
    }
  }

  bool has_one() const { return figures_ > letters_; }

  // "O2" is oxygen, and "Il" a word. An "l" alone and "l2" may be what they seem unless the typewriter has no 1. A
  // worn typescript with a single number does not show that, but holds no codes such as "l2" either.
  bool may_write_number(std::u16string_view text) const {
    constexpr std::ptrdiff_t min_sure_figures = 2;
    if (text.empty() || is_one_of(text.front(), u"Oo") || text.back() == u'i' ||
        !std::ranges::all_of(text, [](char16_t ch) { return may_be_typed_figure(ch) || is_one_of(ch, u".,"); }))
      return false;
    const auto figures = std::ranges::count_if(text, ChrUIsDigit);
    if (figures >= min_sure_figures) return true;
    const bool may_lack_one = is_worn_ && figures_ == 0;
    if (figures > 0 && may_lack_one) return true;
    const bool has_no_one = letters_ > figures_;
    return has_no_one && (figures > 0 || text.find_first_not_of(u"lO.,") == text.npos || text.ends_with(u"ooo"));
  }

 private:
  bool is_worn_;
  int letters_ = 0;
  int figures_ = 0;
};

// The "th" of "15th".
std::size_t length_of_ordinal_ending(std::u16string_view text) {
  for (const std::u16string_view ending : {u"st", u"nd", u"rd", u"th"}) {
    if (text.size() > ending.size() && text.ends_with(ending)) return ending.size();
  }
  return 0;
}

constexpr std::u16string_view own_kinds = u"Il1";

// Where the left and right edges of a stroke lie in each band of its height, from its middle and in its heights.
constexpr int bands = 12;
using Shape = std::array<double, 2 * bands>;

std::optional<Shape> shape_of(const CLUMPGRP& stroke) {
  const I2BOX& box = stroke.box;
  if (box.height() < bands) return std::nullopt;
  std::vector<int> left(box.height(), max_coordinate);
  std::vector<int> right(left.size(), -max_coordinate);
  for (const CLUMP& clump : stroke.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      outline.left_edge_profile(box.top, box.bottom, left);
      outline.right_edge_profile(box.top, box.bottom, right);
    }
  }
  Shape shape{};
  double middle = 0;
  for (int band = 0; band < bands; ++band) {
    const int first = band * box.height() / bands;
    const int end = (band + 1) * box.height() / bands;
    for (int row = first; row < end; ++row) {
      if (left[row] >= right[row]) return std::nullopt;  // broken, or an i
      shape[2 * band] += static_cast<double>(left[row]) / (end - first);
      shape[2 * band + 1] += static_cast<double>(right[row]) / (end - first);
    }
    middle += (shape[2 * band] + shape[2 * band + 1]) / (2 * bands);
  }
  for (double& edge : shape) edge = (edge - middle) / box.height();
  return shape;
}

struct MeanShape {
  Shape sum{};
  int count = 0;

  void add(const Shape& shape) {
    std::ranges::transform(sum, shape, sum.begin(), std::plus());
    ++count;
  }
  double distance(const Shape& shape) const {
    double difference = 0;
    for (std::size_t i = 0; i < shape.size(); ++i) difference += std::abs(sum[i] / count - shape[i]);
    return difference / shape.size();
  }
};

// By font, in the order of `own_kinds`.
using OwnPrint = std::map<int, std::array<MeanShape, own_kinds.size()>>;

bool is_sure_word(const WORD_CH& reading) {
  constexpr int min_letters = 3;
  return reading.from_dictionary() && std::ranges::count_if(reading.string(), ChrUIsAlpha) >= min_letters;
}

// As "12", but not "11", which may be a numeral.
bool is_plain_number(const WORD_CH& reading) {
  const std::u16string& text = reading.string();
  return std::ranges::none_of(text, ChrUIsAlpha) &&
         std::ranges::any_of(text, [](char16_t ch) { return ChrUIsDigit(ch) && ch != u'1'; });
}

bool may_be_stroke(const GRPNCH& pair) { return pair.group && pair.choice && pair.choice->is_any_of(own_kinds); }

// What the stroke can only be. Strokes of one kind differ by up to 0.009 in sound print, and the kinds by 0.013 or
// more, unless they are alike.
std::optional<std::size_t> nearest_kind(const CLUMPGRP& stroke, const std::array<MeanShape, own_kinds.size()>& kinds,
                                        std::size_t read) {
  constexpr int min_samples = 3;
  constexpr double max_distance = 0.009;
  constexpr double min_ratio = 2;
  constexpr double min_margin = 0.004;
  constexpr double unknown = 0.008;  // so that only a perfect likeness counts where there are no others
  const std::optional<Shape> shape = shape_of(stroke);
  if (!shape) return std::nullopt;
  const auto distance_to = [&](std::size_t kind) {
    return kinds[kind].count >= min_samples ? kinds[kind].distance(*shape) : unknown;
  };
  std::size_t nearest = read;
  for (std::size_t kind = 0; kind < kinds.size(); ++kind) {
    if (kinds[kind].count >= min_samples && distance_to(kind) < distance_to(nearest)) nearest = kind;
  }
  const double distance = distance_to(nearest);
  if (distance > max_distance || distance_to(read) < min_ratio * distance + min_margin) return std::nullopt;
  // In sans serif type, I and l differ in height only, which hardly shows here. In scans, "II." became "ll." all down a
  // page.
  const bool are_letters = own_kinds[nearest] != u'1' && own_kinds[read] != u'1';
  return are_letters ? std::nullopt : std::optional(nearest);
}

// As the l of "6 l" and "s. l.", while a 1 may begin a cell or a line.
bool may_be_letter_after(const WORD_CH* before) {
  if (!before || before->string().empty()) return false;
  const std::u16string& text = before->string();
  return ChrUIsDigit(text.back()) || (text.size() == 2 && text.back() == u'.');
}

// A 1 has its place among figures, at the head of "1ull" and at the end of "x1". But "incl" and "l/min" have an l.
bool may_be_one(std::span<const GRPNCH> pairs, std::size_t at) {
  constexpr int max_letters = 4;
  if (first_char_at(pairs, at + 1) == u'/' && ChrUIsLower(first_char_at(pairs, at + 2))) return false;
  const auto is_other_figure = [&](const GRPNCH& pair) {
    return &pair != &pairs[at] && pair.choice && ChrUIsDigit(pair.choice->get_ch());
  };
  if (std::ranges::any_of(pairs, is_other_figure)) return true;
  const auto letters = std::ranges::count_if(
      pairs, [](const GRPNCH& pair) { return pair.choice && ChrUIsAlpha(pair.choice->get_ch()); });
  return !ChrUIsAlNum(first_char_at(pairs, at - 1)) ? letters <= max_letters : letters == 2;
}

bool may_stand_there(char16_t seen, std::span<const GRPNCH> pairs, std::size_t at, const WORD_CH* before) {
  if (seen == u'1') return may_be_one(pairs, at);
  if (pairs[at].choice->is(u'1')) {
    const auto letters = std::ranges::count_if(
        pairs, [](const GRPNCH& pair) { return pair.choice && ChrUIsAlNum(pair.choice->get_ch()); });
    return letters == 1 && may_be_letter_after(before);
  }
  // In sans serif type, the I of "IPAB" is as clear an l.
  return seen == u'I' || !ChrUIsUpper(first_char_at(pairs, at + 1)) || ChrUIsLower(first_char_at(pairs, at - 1));
}

// What the page's own words and numbers tell of its strokes.
struct StrokesOfPage {
  explicit StrokesOfPage(bool is_worn) : typewriter(is_worn) {}

  Typewriter typewriter;
  OwnPrint print;

  void learn(const WORDGRP& word, WORD_CH& reading) {
    for_each_run(reading.pairs(), [&](std::span<GRPNCH> run) { typewriter.learn(word, run); });
    if (!is_sure_word(reading) && !is_plain_number(reading)) return;
    for (const GRPNCH& pair : reading.pairs()) {
      if (!may_be_stroke(pair)) continue;
      if (const auto shape = shape_of(*pair.group)) print[word.font][own_kinds.find(pair.choice->get_ch())].add(*shape);
    }
  }
};

void read_typed_numbers(const Typewriter& typewriter, bool has_ordinals, const WORDGRP& word, WORD_CH& reading) {
  for_each_run(reading.pairs(), [&](std::span<GRPNCH> run) {
    const std::u16string text = text_of_run(run);
    const std::span<GRPNCH> number = run.first(run.size() - (has_ordinals ? length_of_ordinal_ending(text) : 0));
    if (!typewriter.may_write_number(std::u16string_view(text).substr(0, number.size()))) return;
    if (!font_mgr.is_font_fixed_pitch(word.font) && std::ranges::none_of(number, is_typed_l)) return;
    for (GRPNCH& pair : number) {
      if (pair.choice->is_any_of(u"Oo")) read_as(u"0", pair, reading);
      if (pair.choice->is_any_of(u"li") || (pair.choice->is(u'I') && is_typed_l(pair))) read_as(u"1", pair, reading);
    }
  });
}

// What the stroke looks like, if that is clear and has its place there.
std::optional<std::size_t> kind_of(const WORD_CH& reading, std::size_t at, const WORD_CH* before,
                                   const std::array<MeanShape, own_kinds.size()>& print) {
  const std::span<const GRPNCH> pairs = reading.pairs();
  const CLUMPGRP& stroke = *pairs[at].group;
  if (!is_listed_word(reading)) {
    const auto clear = std::ranges::find_if(own_kinds, [&](char16_t kind) { return stroke.is_clear(kind); });
    if (clear != own_kinds.end() && !pairs[at].choice->is(*clear) && may_stand_there(*clear, pairs, at, before))
      return clear - own_kinds.begin();
  }
  if (is_sure_word(reading) || is_plain_number(reading)) return std::nullopt;
  return nearest_kind(stroke, print, own_kinds.find(pairs[at].choice->get_ch()));
}

}  // namespace

void settle_strokes(const CorePage& page) {
  StrokesOfPage strokes(has_heavy_stops(page.regions));
  for_each_reading(page.regions, [&](const WORDGRP& word, WORD_CH& reading) { strokes.learn(word, reading); });
  const bool has_ordinals = page.languages.contains(LANGUAGES::english);
  const WORD_CH* before = nullptr;
  for_each_reading(page.regions, [&](const WORDGRP& word, WORD_CH& reading) {
    if (!strokes.typewriter.has_one()) read_typed_numbers(strokes.typewriter, has_ordinals, word, reading);
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      if (!may_be_stroke(pairs[i])) continue;
      const std::optional<std::size_t> kind = kind_of(reading, i, before, strokes.print[word.font]);
      if (kind && !pairs[i].choice->is(own_kinds[*kind])) read_as(own_kinds.substr(*kind, 1), pairs[i], reading);
    }
    before = &reading;
  });
}

}  // namespace zelk
