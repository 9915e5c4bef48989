#include "engine/recognition/core/passes/own_strokes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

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

OwnPrint learn(const POLY_BASE_ILIST& regions) {
  OwnPrint print;
  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    if (!is_sure_word(reading) && !is_plain_number(reading)) return;
    for (const GRPNCH& pair : reading.pairs()) {
      if (!may_be_stroke(pair)) continue;
      if (const auto shape = shape_of(*pair.group)) print[word.font][own_kinds.find(pair.choice->get_ch())].add(*shape);
    }
  });
  return print;
}

}  // namespace

void settle_strokes_by_own_print(const POLY_BASE_ILIST& regions) {
  const OwnPrint print = learn(regions);
  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    const auto font = print.find(word.font);
    if (font == print.end() || is_sure_word(reading) || is_plain_number(reading)) return;
    for (GRPNCH& pair : reading.pairs()) {
      if (!may_be_stroke(pair)) continue;
      const std::size_t read = own_kinds.find(pair.choice->get_ch());
      const std::optional<std::size_t> told = nearest_kind(*pair.group, font->second, read);
      if (told && *told != read) read_as(own_kinds.substr(*told, 1), pair, reading);
    }
  });
}

}  // namespace zelk
