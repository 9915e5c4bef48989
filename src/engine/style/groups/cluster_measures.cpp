// Walks a set of letters into histograms, and reads the set's record off them.

#include "engine/style/groups/cluster_measures.h"

#include <algorithm>
#include <numeric>

#include "engine/style/letters/letter_traits.h"
#include "engine/style/support/arithmetic.h"

namespace zelk::style {
namespace {

constexpr int scaled_height(int height, int shift) { return (height + (1 << shift) / 2) >> shift; }

int weighted_mean_bin(std::span<const int> bins) {
  int sum = 0;
  int total = 0;
  for (int bin = 0; bin < std::ssize(bins); ++bin) {
    sum += bin * bins[bin];
    total += bins[bin];
  }
  return total == 0 ? 0 : round_div(sum, total);
}

// Closes in from both ends, always from the lighter side.
int balanced_median(std::span<const int> bins) {
  int left = 0;
  int right = static_cast<int>(bins.size()) - 1;
  int left_sum = bins[left];
  int right_sum = bins[right];
  while (left < right) {
    if (left_sum <= right_sum) {
      left_sum += bins[++left];
    } else {
      right_sum += bins[--right];
    }
  }
  return left;
}

int typical_bin(std::span<const int> bins, int samples) {
  return samples < 3 ? weighted_mean_bin(bins) : balanced_median(bins);
}

template <int bin_count>
class ModeFinder {
 public:
  void add(int bin) {
    if (bin < 0 || bin >= bin_count) return;
    ++bins_[bin];
    ++count_;
  }
  Sampled mode() const { return {count_, static_cast<int>(std::ranges::max_element(bins_) - bins_.begin())}; }

 private:
  std::array<int, bin_count> bins_{};
  int count_ = 0;
};

// The measure of "I", "l" and "1" is five small numbers: four of three bits, and the last of four.
class StrokeMeasureMean {
 public:
  void add(int measure) {
    for (int field = 0; field < fields; ++field) sums_[field] += measure >> 3 * field & (field + 1 < fields ? 7 : 15);
    ++count_;
  }
  Sampled mean() const {
    int packed = 0;
    for (int field = 0; count_ > 0 && field < fields; ++field) packed |= round_div(sums_[field], count_) << 3 * field;
    return {count_, packed};
  }

 private:
  static constexpr int fields = 5;
  std::array<int, fields> sums_{};
  int count_ = 0;
};

// That of "S" and "5" is two bytes, the low one signed.
class CurveMeasureMean {
 public:
  void add(int measure) {
    high_ += measure >> 8;
    low_ += static_cast<std::int8_t>(measure);
    ++count_;
  }
  Sampled mean() const { return {count_, count_ == 0 ? 0 : high_ / count_ << 8 | (low_ / count_ & 0xFF)}; }

 private:
  int high_ = 0;
  int low_ = 0;
  int count_ = 0;
};

// The measures of single characters, by which look-alikes such as "O" and "0" differ within a font.
class CharacterSamples {
 public:
  CharacterSamples(int shift, bool dot_matrix) : shift_(shift), dot_matrix_(dot_matrix) {}

  void add(const GalleyLetter& letter) {
    const Ravlin code = letter.code;
    const auto aspect = [&] { return (percent_of(letter.height, letter.width) + 5) / 10; };
    if (code == '0') zero_.add(aspect());
    if (code == 'O') capital_o_.add(aspect());
    if (code == '.') full_stop_.add(letter.width >> shift_);
    if (code == '\'' && letter.ambiguous) apostrophe_.add(letter.height >> shift_);
    if (code == ',') {
      comma_.add(letter.height >> shift_);
      comma_measures_ += letter.shape_measure;
    }
    if (dot_matrix_) return;
    if (code == '1') one_.add(letter.shape_measure);
    if (code == 'I') capital_i_.add(letter.shape_measure);
    if (code == 'l') small_l_.add(letter.shape_measure);
    if (code == 'S') capital_s_.add(letter.shape_measure);
    if (code == '5') five_.add(letter.shape_measure);
  }

  void write_to(StyleGroup& record) const {
    record.full_stop = sign_size(full_stop_.mode());
    record.comma = sign_size(comma_.mode());
    record.apostrophe = sign_size(apostrophe_.mode());
    if (const int commas = comma_.mode().count) record.comma_measure = comma_measures_ / commas;
    record.capital_o = capital_o_.mode();
    record.zero = zero_.mode();
    record.capital_i = capital_i_.mean();
    record.small_l = small_l_.mean();
    record.one = one_.mean();
    record.capital_s = capital_s_.mean();
    record.five = five_.mean();
  }

 private:
  Sampled sign_size(Sampled bin) const {
    constexpr int min_samples = 3;
    constexpr int size_limit = 127;  // in pixels
    if (bin.count < min_samples) return {};
    const int size = bin.value << shift_;
    return {bin.count, size < size_limit ? size : 0};
  }

  const int shift_;
  const bool dot_matrix_;
  ModeFinder<32> full_stop_, comma_, apostrophe_;  // sizes, in the bins of the heights
  ModeFinder<40> capital_o_, zero_;                // heights in tenths of the width
  StrokeMeasureMean capital_i_, small_l_, one_;
  CurveMeasureMean capital_s_, five_;
  int comma_measures_ = 0;
};

class ClusterMeasures {
 public:
  ClusterMeasures(CaseMode mode, int shift, bool dot_matrix)
      : tall_(shift), x_(shift), top_line_(shift), characters_(shift, dot_matrix) {
    record_.case_mode = mode;
  }

  void add(const GalleyLetter& letter) {
    if (is_alphanumeric(letter.code)) {
      ++record_.letter_count;
      ink_sum_ += letter.ink_share;
    }
    characters_.add(letter);
    if (is_punctuation(letter.code)) return;
    add_height(letter);
    add_slant(letter);
    add_mark(letter);
  }

  StyleGroup finish_cluster_measures() {
    if (record_.letter_count >= 2) record_.ink_mean = ink_sum_ / record_.letter_count;
    finish_heights();
    finish_slant();
    finish_face();
    characters_.write_to(record_);
    return record_;
  }

 private:
  void add_height(const GalleyLetter& letter) {
    const bool small_capitals = record_.is_small_capitals();
    if (spans_x_height(letter.code)) {
      x_.add(letter.height);
    } else if (is_tall_letter(letter) || (small_capitals && is_upper(letter.code))) {
      const bool is_small = small_capitals && !letter.flags.has(EntryFlag::small_capitals_initial);
      (is_small ? x_ : tall_).add(letter.height);
    }
    if (!small_capitals && reaches_top_line(letter.code) && !letter.is_slanted_f()) top_line_.add(letter.height);
  }

  // A slight slant means nothing in a small letter, and a round letter shows its slant badly.
  void add_slant(const GalleyLetter& letter) {
    constexpr int min_height_for_slight_slant = 19;  // in pixels
    constexpr int enough_samples = 5;
    const int slant = letter.slant_class;
    const bool is_slight = slant > upright_class && slant < min_italic_class;
    if (slant == 0 || (is_slight && letter.height < min_height_for_slight_slant)) return;
    if (is_among(letter.code, "eo") && record_.slant_count >= enough_samples) return;
    ++slants_[slant];
    ++record_.slant_count;
  }

  // A "1" has a flag even in a face without serifs.
  void add_mark(const GalleyLetter& letter) {
    if (letter.code == '1') return;
    const bool alternate = letter.marks == StyleMark::alternate_form;
    serif_marks_ += alternate || letter.marks == StyleMark::serif;
    sans_marks_ += letter.marks == StyleMark::sans;
    if (alternate && letter.slant_class == 0) {
      ++slants_[usual_italic_class];
      ++record_.slant_count;
    }
  }

  void finish_heights() {
    // Among many ascenders a few capitals are a poor sample. All letters that reach the top line then give the height.
    constexpr int max_few_capitals = 9;
    const int tall_count = tall_.total();
    const bool too_few_capitals =
        tall_count == 0 || (tall_count <= max_few_capitals && tall_count < top_line_.total() / 8);
    record_.tall_count = too_few_capitals ? -top_line_.total() : tall_count;
    record_.tall_height = (too_few_capitals ? top_line_ : tall_).typical();
    record_.x_count = x_.total();
    record_.x_height = x_.typical();
    if (record_.tall_height == 0 || record_.x_height == 0 || record_.is_small_capitals()) return;
    if (heights_agree(record_.tall_height, record_.x_height)) return;

    constexpr int max_overruled = 49;  // letters; a height that more of them show is kept although the other disagrees
    if (record_.tall_count >= record_.x_count && record_.x_count <= max_overruled) {
      record_.x_height = record_.x_count = 0;
    } else if (record_.tall_count <= max_overruled && record_.tall_count < record_.x_count) {
      record_.tall_height = record_.tall_count = 0;
    }
  }

  // An italic needs a tenth of the letters to show it, unless the set is only a word or so. Class 2, a slant of about
  // four degrees, is neither upright nor italic.
  bool is_believable_slant(int slant) const {
    const int samples = record_.slant_count;
    if (slant <= 2) return slant != 2;
    if (samples == 2 && slants_[upright_class] > 0) return false;
    if (samples == 1 && (slant == 3 || record_.letter_count <= 10)) return true;
    return samples > percent_part(record_.letter_count, 10);
  }

  void finish_slant() {
    const int slant = typical_bin(slants_, record_.slant_count);
    if (!is_believable_slant(slant)) {
      record_.slant_count = 0;
      return;
    }
    record_.slant_class = slant;
    const bool is_firm = slant >= min_italic_class && record_.slant_count > percent_part(record_.letter_count, 10);
    if (record_.slant_count == 1 && !is_firm) record_.slant_count = -1;
  }

  void finish_face() {
    constexpr int min_marks = 3;
    constexpr int certain_percent = 86;    // of the marks
    constexpr int min_marked_percent = 5;  // of the letters
    const int marks = record_.mark_count = serif_marks_ + sans_marks_;
    if (marks < min_marks) return;
    if (marks <= percent_part(record_.letter_count, min_marked_percent)) {
      record_.mark_count = 0;
      return;
    }
    const bool certain = percent_of(std::max(serif_marks_, sans_marks_), marks) >= certain_percent;
    if (serif_marks_ > sans_marks_) record_.serif_class = certain ? SerifClass::serif : SerifClass::leaning_serif;
    if (sans_marks_ > serif_marks_) record_.serif_class = certain ? SerifClass::sans : SerifClass::leaning_sans;
  }

  StyleGroup record_;
  HeightHistogram tall_, x_, top_line_;
  std::array<int, 16> slants_{};
  int serif_marks_ = 0;
  int sans_marks_ = 0;
  int ink_sum_ = 0;
  CharacterSamples characters_;
};

// Small capitals are refused once a tenth of the letters are in lower case. On the way each word has its initial
// flagged, which tells the capitals' height from that of the small ones.
bool has_much_lower_case(const LetterList& members, std::span<GalleyLetter> letters) {
  constexpr int min_letters = 11;
  int count = 0;
  int lower = 0;
  for (const int i : members) {
    if (letters[i].starts_word()) small_caps_word_test(letters, i);
    if (!is_alphanumeric(letters[i].code)) continue;
    ++count;
    if (!is_lower(letters[i].code)) continue;
    if (count >= min_letters && lower >= percent_part(count, 10)) return true;
    ++lower;
  }
  return false;
}

// The first word that shows its case decides.
CaseMode case_mode_of_set(const LetterList& members, std::span<GalleyLetter> letters) {
  for (const int i : members) {
    const CaseMode mode = letters[i].starts_word() ? small_caps_word_test(letters, i) : CaseMode::unknown;
    if (mode == CaseMode::unknown) continue;
    return mode == CaseMode::small_capitals && !has_much_lower_case(members, letters) ? mode : CaseMode::lower_case;
  }
  return CaseMode::unknown;
}

}  // namespace

int HeightHistogram::shift_for(int height) {
  int shift = 0;
  while (scaled_height(height, shift) >= bin_count) ++shift;
  return shift;
}

void HeightHistogram::add(int height, int weight) {
  bins_[std::min(scaled_height(height, shift_), bin_count - 1)] += weight;
  total_ += weight;
}

int HeightHistogram::typical() const { return typical_bin(bins_, total_) << shift_; }

bool is_tall_letter(const GalleyLetter& letter) {
  if (is_punctuation(letter.code) || letter.is_long_f()) return false;
  return is_digit(letter.code) || spans_cap_height(letter.code) || is_tall_and_broad(letter.code);
}

StyleGroup measure_cluster(const LetterList& members, std::span<GalleyLetter> letters, bool dot_matrix) {
  int highest = 0;
  for (const int i : members) {
    if (is_alphanumeric(letters[i].code)) highest = std::max(highest, letters[i].height);
  }
  ClusterMeasures measures(case_mode_of_set(members, letters), HeightHistogram::shift_for(highest), dot_matrix);
  for (const int i : members) measures.add(letters[i]);
  return measures.finish_cluster_measures();
}

}  // namespace zelk::style
