// Gives each run of words in small capitals, and the numbers beside it, a font that knows the height of its capitals.

#include <cmath>

#include "engine/model/font/font_manager.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/small_capitals/records.h"
#include "host/base/statistics.h"

namespace zelk::smallcaps {
namespace {

using Run = std::span<const SMALLCAPS_RECORD>;

constexpr float height_margin = 1.5f;  // pixels
constexpr std::size_t max_counted_fonts = 3;

bool is_close(float a, float b) { return std::abs(a - b) <= height_margin; }
bool has_word(const PARA_CH& path, int index) { return index >= 0 && index < path.grp_count(); }
bool is_noise(const PARA_CH& path, int index) { return path[index].word->flag(WORDGRP_FLAGS::noise); }

bool continues_run(const PARA_CH& path, const SMALLCAPS_RECORD& last, const SMALLCAPS_RECORD& next) {
  const bool adjoins = next.word == last.word + 1 || (next.word == last.word + 2 && is_noise(path, last.word + 1));
  return adjoins && (last.high_mean == 0 || next.high_mean == 0 || heights_agree(last.high_mean, next.high_mean));
}

float full_height_of(Run run) {
  if (run.front().high_mean != 0) return run.front().high_mean;
  STAT_1D heights;
  for (const SMALLCAPS_RECORD& record : run) {
    if (record.high_mean != 0) heights.add(record.high_mean);
  }
  return static_cast<float>(heights.mean());
}

// `step` is -1 for the word before and 1 for the word after. One noise word is passed over.
float neighbour_cap_height(const PARA_CH& path, int word, int step) {
  int index = word + step;
  if (has_word(path, index + step) && is_noise(path, index)) index += step;
  return has_word(path, index) ? font_cap_height(path[index]) : 0;
}

std::optional<float> run_height(const PARA_CH& path, Run run) {
  const float measured = full_height_of(run);
  const float own = run.front().cap_height;
  for (const float known :
       {neighbour_cap_height(path, run.front().word, -1), neighbour_cap_height(path, run.back().word, 1), own}) {
    if (is_close(measured, known)) return known;
  }
  return measured > own ? std::optional(measured) : std::nullopt;
}

int commonest_font(const PARA_CH& path, Run run) {
  struct Use {
    int font;
    int count;
  };
  std::vector<Use> uses;
  for (const SMALLCAPS_RECORD& record : run) {
    const int font = path[record.word].word->first_break->font;
    if (const auto use = std::ranges::find(uses, font, &Use::font); use != uses.end()) {
      ++use->count;
    } else if (uses.size() < max_counted_fonts) {
      uses.push_back({font, 1});
    }
  }
  return std::ranges::max_element(uses, {}, &Use::count)->font;
}

// Answers the new font's number.
int add_variant(const FONT_STAT& original) {
  auto variant = std::make_unique<FONT_STAT>();
  variant->copy_final_data(original);
  return font_mgr.add_new_font(std::move(variant));
}

void smallcaps_assign_run_font(const PARA_CH& path, Run run, float height) {
  int index = commonest_font(path, run);
  FONT_STAT* font = font_mgr.nfont_from_index(index);
  if (!font) return;
  if (font->small_caps_height <= 0) {
    font->small_caps_height = height;
  } else if (!is_close(font->small_caps_height, height)) {
    index = add_variant(*font);
    font_mgr.nfont_from_index(index)->small_caps_height = height;
  }
  for (const SMALLCAPS_RECORD& record : run) path[record.word].word->first_break->font = index;
}

}  // namespace

void smallcaps_run_fonts(const PARA_CH& path, std::span<const SMALLCAPS_RECORD> words) {
  while (!words.empty()) {
    std::size_t length = 1;
    while (length < words.size() && continues_run(path, words[length - 1], words[length])) ++length;
    const Run run = words.first(length);
    const std::optional<float> height = run_height(path, run);
    if (height && font_of(path[run.front().word])) smallcaps_assign_run_font(path, run, *height);
    words = words.subspan(length);
  }
}

void smallcaps_number_fonts(const PARA_CH& path, std::span<const SMALLCAPS_RECORD> numbers) {
  for (const SMALLCAPS_RECORD& number : numbers) {
    const int neighbour = number.word > 0 ? number.word - 1 : 1;
    const FONT_STAT* font = font_of(path[number.word]);
    if (!font || !has_word(path, neighbour) || !path[neighbour].word->flag(WORDGRP_FLAGS::small_caps)) continue;
    const float height = font_of(path[neighbour]) ? font_of(path[neighbour])->small_caps_height : 0;
    if (heights_agree(font->get_cap_height(), height) || !heights_agree(number.high_mean, height)) continue;
    const int variant = path[number.word].word->first_break->font = add_variant(*font);
    font_mgr.nfont_from_index(variant)->set_cap_height(CAP_STAT_SUBTYPE::all, height);
  }
}

}  // namespace zelk::smallcaps
