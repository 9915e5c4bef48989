// Measures the capitals of each line. Their commonest height is taken for that of small capitals, and a clearly
// greater one for that of full capitals.

#include "engine/recognition/core/small_capitals/small_capitals.h"

#include <cmath>

#include "engine/geometry/region/region.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/small_capitals/records.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"

namespace zelk::smallcaps {
namespace {

DOUBLE_THRESHOLD smallcaps_tall_ratio_min{"smallcaps_tall_ratio_min", 1.15};  // of capitals to small capitals
DOUBLE_THRESHOLD smallcaps_tall_ratio_max{"smallcaps_tall_ratio_max", 1.8};   // beyond it they are different fonts
DOUBLE_THRESHOLD smallcaps_tall_ratio_min_large{"smallcaps_tall_ratio_min_large", 1.08};  // the same for large print
DOUBLE_THRESHOLD smallcaps_tall_ratio_max_large{"smallcaps_tall_ratio_max_large", 1.8};   // likewise
DOUBLE_THRESHOLD smallcaps_agree_tolerance{"smallcaps_agree_tolerance", 1.1};  // letters of one height differ by less

constexpr int min_capitals_on_line = 4;
constexpr int min_tall_initials = 2;
constexpr double height_scatter = 1.05;  // of letters of one height
constexpr std::u16string_view shaped_like_capitals = u"copsuvwxz";

I2BOX line_box(const ChosenWord& chosen) {
  const TEXT_LINE* line = chosen.word->first_break->line;
  return line ? line->box : I2BOX();
}

// Above the baseline, unless most of the letter hangs below it.
int capital_height(const CLUMPGRP& group) {
  const int top = group.loose_accents().body_top;
  const int baseline = group.start->sublines.baseline;
  return (group.box.bottom - baseline > floor_div(group.box.bottom - top, 2) ? group.box.bottom : baseline) - top;
}

// The tail of a small "p" hangs below the line. Taken for a small capital, it would make "pH" a "PH".
bool stands_on_line(const CLUMPGRP& letter) {
  return 8 * (letter.box.bottom - letter.start->sublines.baseline) <= letter.box.height();
}

struct LineCapitals {
  HISTOGRAM heights;
  HISTOGRAM initials;  // of them, those that begin a word and are higher than the next
};

// Adds the capitals of a word that may be in small capitals.
bool is_candidate(const WORD_CH& reading, LineCapitals& line) {
  std::vector<int> capitals;
  int digits = 0;
  int small_letters = 0;
  int neutral = 0;
  for (const auto& [group, choice] : reading.pairs()) {
    if (group->is_space()) {
      ++neutral;
      continue;
    }
    for (const char16_t ch : choice->get_str()) {
      if (ChrUIsUpper(ch) && std::ssize(capitals) < max_measured) capitals.push_back(capital_height(*group));
      digits += ChrUIsDigit(ch);
      neutral += is_mark(ch);
      small_letters += is_one_of(ch, shaped_like_capitals) && stands_on_line(*group);
    }
  }
  const int others = reading.grp_count() - neutral - static_cast<int>(capitals.size());
  const bool qualifies = capitals.empty() ? digits > 0 && digits == others
                                          : digits == others || (small_letters > 0 && small_letters == others);
  if (!qualifies) return neutral == reading.grp_count();
  for (const int height : capitals) line.heights.add(height);
  if (capitals.size() > 1 && capitals[0] > capitals[1]) line.initials.add(capitals[0]);
  return true;
}

// Answers the candidates, and leaves `index` at the first word of the next line.
std::vector<int> smallcaps_collect_line(const PARA_CH& path, int& index, LineCapitals& capitals) {
  const I2BOX line = line_box(path[index]);
  for (HISTOGRAM* heights : {&capitals.heights, &capitals.initials})
    heights->set_min_max(0, std::max(0, line.height()));
  std::vector<int> candidates;
  for (; index < path.grp_count() && line_box(path[index]) == line; ++index) {
    path[index].word->set_flag(WORDGRP_FLAGS::small_caps, false);
    if (is_candidate(*path[index].reading, capitals)) candidates.push_back(index);
  }
  return candidates;
}

// In a full line of prose, the few full capitals are too rare to make a mode. They stand at the head of words, though,
// where those of a face with a taller "T", or with its accents grown on, stand anywhere. And no letter is nearly as
// high, as some are in a caption whose capitals measure 13, 14 or 15 pixels.
std::optional<int> height_of_tall_initials(const LineCapitals& line, int small, double low, double high) {
  int best = 0;
  for (int height = static_cast<int>(std::ceil(low)); height <= high; ++height) {
    if (line.initials.count(height) > line.initials.count(best)) best = height;
  }
  const auto near_best = [&](const HISTOGRAM& heights) {
    return heights.range_count(best / height_scatter, best * height_scatter);
  };
  const int initials = near_best(line.initials);
  if (initials < min_tall_initials || 2 * initials < near_best(line.heights)) return std::nullopt;
  for (int height = small + 1; height < best; ++height) {
    if (line.heights.count(height) == 0) return best;
  }
  return std::nullopt;
}

std::optional<int> full_capital_height(const LineCapitals& line, int small) {
  const bool is_large = small >= large_type_height;
  const double low = small * (is_large ? smallcaps_tall_ratio_min_large : smallcaps_tall_ratio_min);
  const double high = small * (is_large ? smallcaps_tall_ratio_max_large : smallcaps_tall_ratio_max);
  for (int mode = HISTOGRAM::no_mode; (mode = line.heights.next_mode(mode)) != HISTOGRAM::no_mode;) {
    if (low <= mode && mode <= high) return mode;
  }
  return height_of_tall_initials(line, small, low, high);
}

RegionRecords smallcaps_scan_lines(const PARA_CH& path) {
  RegionRecords records;
  LineCapitals capitals;
  for (int index = 0; index < path.grp_count();) {
    const std::vector<int> candidates = smallcaps_collect_line(path, index, capitals);
    const int small = capitals.heights.modian();
    if (capitals.heights.total_count() < min_capitals_on_line || small <= 0) continue;
    const bool is_like_previous = records.previous && heights_agree(small, records.previous->small);
    CapitalHeights heights{small, full_capital_height(capitals, small)};
    // The last line of a paragraph may hold a single full capital.
    if (!heights.full && is_like_previous) heights.full = records.previous->full;
    smallcaps_decide_words(path, candidates, heights, records);
    records.previous = heights;
  }
  return records;
}

void smallcaps_numbers_between(const PARA_CH& path, RegionRecords& records) {
  const auto is_marked = [&](int index) {
    return index >= 0 && index < path.grp_count() && path[index].word->flag(WORDGRP_FLAGS::small_caps);
  };
  for (const SMALLCAPS_RECORD& number : records.numbers) {
    if (!is_marked(number.word - 1) || !is_marked(number.word + 1) || !font_of(path[number.word - 1])) continue;
    smallcaps_mark_by_height(path, number.word, {0, static_cast<int>(font_cap_height(path[number.word - 1]))});
    records.words.push_back(number);
  }
}

}  // namespace

bool heights_agree(double a, double b) { return approximately_equal(a, b, smallcaps_agree_tolerance); }

bool is_mark(char16_t ch) { return ChrUIsPunct(ch) || ChrUIsMisc(ch); }

FONT_STAT* font_of(const ChosenWord& chosen) { return font_mgr.nfont_from_index(chosen.word->first_break->font); }

float font_cap_height(const ChosenWord& chosen) { return font_of(chosen) ? font_of(chosen)->get_cap_height() : 0; }

}  // namespace zelk::smallcaps

void zelk::set_smallcaps(const POLY_BASE_ILIST& regions) {
  using namespace smallcaps;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    RegionRecords records = smallcaps_scan_lines(region.para());
    smallcaps_numbers_between(region.para(), records);
    std::ranges::stable_sort(records.words, {}, &SMALLCAPS_RECORD::word);
    smallcaps_run_fonts(region.para(), records.words);
    smallcaps_number_fonts(region.para(), records.numbers);
  }
}
