// Decides word by word along a line what is set in small capitals, and marks each letter as small or full.

#include <cmath>

#include "engine/model/word/word_group.h"
#include "engine/recognition/core/small_capitals/records.h"
#include "host/base/arithmetic.h"
#include "host/base/histogram.h"
#include "host/base/statistics.h"
#include "host/base/threshold.h"
#include "host/language/character_classes.h"
#include "host/language/character_extents.h"

namespace zelk::smallcaps {
namespace {

DOUBLE_THRESHOLD smallcaps_full_cap_ratio{"smallcaps_full_cap_ratio", 1.45};  // a taller letter is a full capital

// Shares of a height.
struct Tolerances {
  double height;
  double jump;
};
constexpr Tolerances normal_tolerances{0.15, 0.10};
constexpr Tolerances large_type_tolerances{0.09, 0.08};

// Full capitals are typically 7/5 as high as small ones.
constexpr int full_parts = 7;
constexpr int small_parts = 5;

enum class LetterKind {
  other,
  mark,
  lower_case,
  descending,    // a capital such as Q
  loose_accent,  // a capital whose accent was left out of its height
  fused_accent,  // one whose accent was not
};

struct Letter {
  CLUMPGRP& group;
  CLASS_CH& choice;
  int top;
  bool has_loose_accent;

  explicit Letter(GRPNCH pair, LooseAccents accents)
      : group(*pair.group), choice(*pair.choice), top(accents.body_top), has_loose_accent(accents.count > 0) {}

  int height() const { return group.box.bottom - top; }
  int ascent() const { return group.start->sublines.baseline - top; }

  LetterKind kind(char16_t ch, int position) const {
    if (is_mark(ch)) return LetterKind::mark;
    if (ChrUIsLower(ch)) return LetterKind::lower_case;
    const auto size = ChrUIsUpper(ch) && position < max_measured ? ChrUSizeAttrib(ch) : std::nullopt;
    if (size && size->spans_all_zones()) return LetterKind::descending;
    if (!size || !size->accent_above) return LetterKind::other;
    return has_loose_accent ? LetterKind::loose_accent : LetterKind::fused_accent;
  }

  void mark(bool is_full) const {
    for (CLUMP& clump : group.clumps()) {
      clump.set_flag(CLUMP_FLAGS::small_caps);
      if (is_full) clump.set_flag(CLUMP_FLAGS::full_capital);
    }
  }
  void read_as_capital() const {
    if (ChrUIsLower(choice.get_ch())) choice.set_ch(ChrUConv2Upper(choice.get_ch()));
  }
};

std::vector<Letter> letters_of(const WORD_CH& reading) {
  std::vector<Letter> letters;
  for (const GRPNCH& pair : reading.pairs()) {
    if (!pair.group->is_space()) letters.emplace_back(pair, pair.group->loose_accents());
  }
  return letters;
}

struct HeightMeans {
  STAT_1D low;
  STAT_1D high;

  void add(bool is_high, int height, int weight = 1) { (is_high ? high : low).add(height, weight); }
  SMALLCAPS_RECORD record(int word, float cap_height) const {
    return {word, cap_height, static_cast<float>(low.mean()), static_cast<float>(high.mean())};
  }
};

// The characters of one word.
struct Census {
  int all = 0;
  int marks = 0;
  int digits = 0;
  int lower_case = 0;
  int small = 0;
  int full = 0;
  int lower_case_height_sum = 0;
  int jump = 0;  // the greatest difference in height between neighbouring capitals
  HeightMeans digit_heights;
  HISTOGRAM tops;  // of its capitals

  bool has_single_capital() const { return tops.total_count() == 1; }
};

// Nothing unless all its characters are capitals.
std::optional<double> smallcaps_capital_mean(const WORD_CH& reading) {
  STAT_1D heights;
  for (const Letter& letter : letters_of(reading)) {
    if (!std::ranges::all_of(letter.choice.get_str(), ChrUIsUpper)) return std::nullopt;
    heights.add(letter.height(), letter.choice.length());
  }
  return heights.count() > 0 ? std::optional(heights.mean()) : std::nullopt;
}

class LineDecision {
 public:
  LineDecision(const PARA_CH& path, CapitalHeights heights, RegionRecords& records)
      : path_(path),
        heights_(heights),
        records_(records),
        tolerances_(heights.small < large_type_height ? normal_tolerances : large_type_tolerances) {}

  void decide(int word, bool next_is_candidate) {
    const std::vector<Letter> letters = letters_of(*path_[word].reading);
    if (letters.empty()) return;
    const Census census = measure(letters, path_[word].word->box);
    if (census.digits > 0 && census.marks + census.digits == census.all) {
      records_.numbers.push_back(census.digit_heights.record(word, font_cap_height(path_[word])));
      if (records_.last_marked) ++*records_.last_marked;
      return;
    }
    if (census.lower_case > 0 && !admits_lower_case(word, census)) return;
    in_run_ = in_run_ && follows_marked(word);
    if (is_accepted(word, census)) mark(word, letters, census, next_is_candidate);
  }

 private:
  bool follows_marked(int word) const { return records_.last_marked == word - 1; }
  bool follows_small_pending(int word) const {
    return last_pending_ == word - 1 && lower_case_mean_ > 0 && heights_agree(lower_case_mean_, heights_.small);
  }
  bool has_jump(const Census& census) const { return census.jump >= tolerances_.jump * heights_.small; }
  bool is_full_with_accent(const Letter& letter) const {
    return static_cast<double>(letter.height()) / heights_.small >= smallcaps_full_cap_ratio;
  }
  bool is_near(int a, int b) const { return std::abs(a - b) < round_to_int(tolerances_.height * heights_.small); }

  void count_capital(const Letter& letter, LetterKind kind, Census& census) const {
    const auto reaches = [&](int height) { return std::abs(letter.ascent() - height) < tolerances_.height * height; };
    census.tops.add(letter.top);
    if (kind == LetterKind::fused_accent) {
      ++(is_full_with_accent(letter) ? census.full : census.small);
    } else if (reaches(heights_.small)) {
      ++census.small;
    } else if (heights_.full && reaches(*heights_.full)) {
      ++census.full;
    }
  }

  Census measure(const std::vector<Letter>& letters, const I2BOX& word_box) const {
    const int tall = heights_.full.value_or(full_parts * heights_.small / small_parts);
    Census census;
    census.tops.set_min_max(word_box.top, word_box.bottom);
    int reference = letters.front().group.box.height();
    bool seen_capital = false;
    for (int position = 0; const Letter& letter : letters) {
      const int box_height = letter.group.box.height();
      for (const char16_t ch : letter.choice.get_str()) {
        ++census.all;
        if (is_mark(ch)) {
          ++census.marks;
        } else if (ChrUIsDigit(ch)) {
          ++census.digits;
          census.digit_heights.add(std::abs(box_height - heights_.small) >= std::abs(box_height - tall), box_height);
        } else if (ChrUIsLower(ch)) {
          ++census.lower_case;
          census.lower_case_height_sum += box_height;
        } else if (ChrUIsUpper(ch)) {
          count_capital(letter, letter.kind(ch, position), census);
          census.jump = std::max(census.jump, std::abs(letter.height() - std::exchange(reference, letter.height())));
          seen_capital = true;
        }
        if (!seen_capital) reference = 0;
      }
      ++position;
    }
    return census;
  }

  // Its small letters must be as high as the small capitals just before it; else the next word may decide.
  bool admits_lower_case(int word, const Census& census) {
    const int capitals = census.small + census.full;
    if (capitals == 0 || census.marks + census.lower_case + capitals != census.all) return false;
    lower_case_mean_ = census.lower_case_height_sum / census.lower_case;
    if (!records_.words.empty() && follows_marked(word) && lower_case_mean_ > 0) {
      const SMALLCAPS_RECORD& last = records_.words.back();
      const float small_height = last.low_mean > 0 ? last.low_mean : last.high_mean * small_parts / full_parts;
      if (heights_agree(lower_case_mean_, small_height)) return true;
    }
    last_pending_ = word;
    return false;
  }

  // Either it shows both heights, or it has just one that fits beside small capitals.
  bool looks_like_small_capitals(int word, const Census& census) const {
    if (has_jump(census)) return census.full > 0 && census.marks + census.small > 0;
    if (census.marks + census.full == census.all || census.has_single_capital()) return true;
    return follows_small_pending(word) && census.marks + census.small == census.all;
  }

  bool is_accepted(int word, const Census& census) const {
    if (census.small + census.full + census.marks + census.digits + census.lower_case != census.all) return false;
    if (in_run_) return true;
    if (census.marks == census.all) return false;
    if (looks_like_small_capitals(word, census)) return true;
    return follows_marked(word) && records_.previous && heights_agree(heights_.small, records_.previous->small);
  }

  // A word of full capitals, or of a single one, only belongs to small capitals beside it.
  bool may_open_run(int word, const Letter& letter, bool next_is_candidate) {
    if (!heights_.full) return false;
    if (!is_near(letter.height(), *heights_.full)) return true;
    if (!follows_marked(word)) {
      const auto next_height = next_is_candidate ? smallcaps_capital_mean(*path_[word + 1].reading) : std::nullopt;
      if (!next_height || !heights_agree(*next_height, heights_.small)) return false;
    }
    return in_run_ = true;
  }

  bool is_small(const Letter& letter, LetterKind kind, const Census& census) const {
    if (is_near(letter.height(), heights_.small)) return true;
    // The stroke of an "Ø" also reaches below the baseline.
    if (kind == LetterKind::other) return is_near(letter.ascent(), heights_.small);
    if (kind == LetterKind::fused_accent) return !is_full_with_accent(letter);
    if (kind != LetterKind::descending && kind != LetterKind::loose_accent) return false;
    return has_jump(census) ? is_near(letter.top, census.tops.modian()) : is_near(letter.ascent(), heights_.small);
  }

  void mark(int word, const std::vector<Letter>& letters, const Census& census, bool next_is_candidate) {
    const bool shows_one_height =
        census.marks == 0 && (census.full == census.all || (census.has_single_capital() && census.lower_case == 0));
    HeightMeans means;
    for (int position = 0; position < std::ssize(letters); ++position) {
      const Letter& letter = letters[position];
      if (!in_run_ && shows_one_height && !may_open_run(word, letter, next_is_candidate)) return;
      const LetterKind kind = letter.kind(letter.choice.get_ch(), position);
      if (kind == LetterKind::mark || position >= max_measured) {
        letter.mark(kind != LetterKind::mark);
        continue;
      }
      const bool small = is_small(letter, kind, census);
      letter.mark(!small);
      if (small) letter.read_as_capital();
      in_run_ |= small;
      if (kind != LetterKind::descending && kind != LetterKind::fused_accent) means.add(!small, letter.height());
    }
    record(word, means);
  }

  void record(int word, const HeightMeans& means) {
    const float cap_height = font_cap_height(path_[word]);
    records_.last_marked = word;
    if (follows_small_pending(word))
      records_.words.emplace_back(smallcaps_mark_by_height(path_, word - 1, heights_)).cap_height = cap_height;
    records_.words.push_back(means.record(word, cap_height));
    path_[word].word->set_flag(WORDGRP_FLAGS::small_caps,
                               (*path_[word].reading)[0].group->start->flag(CLUMP_FLAGS::small_caps));
  }

  const PARA_CH& path_;
  CapitalHeights heights_;
  RegionRecords& records_;
  Tolerances tolerances_;
  bool in_run_ = false;
  std::optional<int> last_pending_;  // a word with small letters that is not decided yet
  int lower_case_mean_ = 0;
};

}  // namespace

void smallcaps_decide_words(const PARA_CH& path, std::span<const int> candidates, CapitalHeights heights,
                            RegionRecords& records) {
  LineDecision line(path, heights, records);
  for (std::size_t i = 0; i < candidates.size(); ++i)
    line.decide(candidates[i], i + 1 < candidates.size() && candidates[i + 1] == candidates[i] + 1);
}

SMALLCAPS_RECORD smallcaps_mark_by_height(const PARA_CH& path, int word, CapitalHeights heights) {
  HeightMeans means;
  for (const Letter& letter : letters_of(*path[word].reading)) {
    if (letter.choice.length() == 0) continue;
    const int height = letter.height();
    const bool is_full = heights.full && std::abs(height - *heights.full) < std::abs(height - heights.small);
    letter.mark(is_full);
    means.add(is_full, height, letter.choice.length());
    letter.read_as_capital();
  }
  return means.record(word, 0);
}

}  // namespace zelk::smallcaps
