// Merges two readings line by line. The new words are dealt out to the old lines; then each line drops the letters that
// they cover, and takes them in by their position.

#include "host/page/letter_merge.h"

#include <algorithm>
#include <span>
#include <utility>

namespace zelk {
namespace {

constexpr LetterEnds closing_ends{LetterEnd::line, LetterEnd::paragraph, LetterEnd::zone,
                                  LetterEnd::page, LetterEnd::cell,      LetterEnd::row};

tagRECT ink_box_of(std::span<const LETTER> letters) {
  tagRECT box;
  for (const LETTER& letter : letters)
    if (!letter.is_space()) box |= letter.rect();
  return box;
}

struct MergedLine {
  std::span<const LETTER> old_records;  // none for a line that only the second reading has
  tagRECT box;
  std::vector<const LETTER*> new_letters{};

  bool vertical() const { return !old_records.empty() && old_records.front().ends.has(LetterEnd::vertical); }
  // As if the line ran from left to right.
  tagRECT level(const tagRECT& rect) const { return vertical() ? rect.transposed() : rect; }
  int place_of(const LETTER& letter) const { return level(letter.rect()).centre_x(); }
};

// Cuts the records behind each one that `is_last`.
template <class IsLast>
std::vector<std::span<const LETTER>> split_records(std::span<const LETTER> records, IsLast is_last) {
  std::vector<std::span<const LETTER>> pieces;
  for (auto first = records.begin(); first != records.end();) {
    auto end = std::find_if(first, records.end(), is_last);
    if (end != records.end()) ++end;
    pieces.emplace_back(first, end);
    first = end;
  }
  return pieces;
}

// Of the lines that are level with the word, the nearest; of those that it lies within, the one that it fits best.
MergedLine* line_holding(std::vector<MergedLine>& lines, const tagRECT& word) {
  MergedLine* best = nullptr;
  std::pair<int, int> best_fit;
  for (MergedLine& line : lines) {
    const tagRECT box = line.level(line.box), level_word = line.level(word);
    const std::pair fit(std::min(box.h_overlap(level_word), 0), box.v_overlap(level_word));
    if (box.is_empty() || 2 * fit.second < std::min(box.height(), level_word.height())) continue;
    if (!best || fit > best_fit) {
      best = &line;
      best_fit = fit;
    }
  }
  return best;
}

// A line that the first reading has missed goes behind the last one that lies above it.
MergedLine& insert_missed_line(std::vector<MergedLine>& lines, const tagRECT& box) {
  const auto above = std::find_if(lines.rbegin(), lines.rend(), [&](const MergedLine& line) {
    return line.box.top < box.top && line.box.h_overlap(box) > 0;
  });
  return *lines.insert(above.base(), MergedLine{{}, box});
}

std::vector<MergedLine> deal_words_to_lines(const CLetterCont& letters, const CLetterCont& recognised) {
  std::vector<MergedLine> lines;
  for (const auto records : split_records(letters.GetText(), [](const LETTER& letter) { return letter.ends_line(); }))
    lines.push_back({records, ink_box_of(records)});

  const auto ends_word = [](const LETTER& letter) { return letter.is_space() || letter.ends_line(); };
  for (const auto word : split_records(recognised.GetText(), ends_word)) {
    const tagRECT box = ink_box_of(word);
    if (box.is_empty()) continue;
    MergedLine* found = line_holding(lines, box);
    MergedLine& line = found ? *found : insert_missed_line(lines, box);
    if (line.old_records.empty()) line.box |= box;
    for (const LETTER& letter : word)
      if (!letter.is_space()) line.new_letters.push_back(&letter);
  }
  return lines;
}

class MergeWriter {
 public:
  MergeWriter(const CLetterCont& letters, const std::vector<bool>& cut_out, const CLetterCont& recognised)
      : letters_(letters), cut_out_(cut_out), recognised_(recognised) {}

  void write(MergedLine& line) {
    // The second reading may have taken one line for several, as it does with the digits of a vertical one.
    std::ranges::stable_sort(line.new_letters,
                             [&](const LETTER* a, const LETTER* b) { return line.place_of(*a) < line.place_of(*b); });
    const int line_start = merged_.size();
    const bool has_end_record = !line.old_records.empty() && line.old_records.back().is_space();
    auto next = line.new_letters.begin();
    for (const LETTER& record : line.old_records.first(line.old_records.size() - has_end_record)) {
      if (is_replaced(record, line)) continue;
      for (; next != line.new_letters.end() && line.place_of(**next) < line.place_of(record); ++next)
        add_new(**next, line);
      add(record, letters_);
      ends_in_new_letter_ = false;
    }
    for (; next != line.new_letters.end(); ++next) add_new(**next, line);
    close(line, line_start);
  }

  CLetterCont take() { return std::move(merged_); }

 private:
  bool is_replaced(const LETTER& record, const MergedLine& line) const {
    if (!cut_out_[&record - letters_.GetText().data()]) return false;
    if (!record.is_space()) {
      return std::ranges::any_of(line.new_letters,
                                 [&](const LETTER* letter) { return letter->rect().overlaps(record.rect()); });
    }
    const auto is_replaced_letter = [&](const LETTER& other) { return !other.is_space() && is_replaced(other, line); };
    return &record != &line.old_records.front() && is_replaced_letter((&record)[-1]) &&
           is_replaced_letter((&record)[1]);
  }

  // A letter's other readings and its colours are kept by its container.
  LETTER& add(const LETTER& letter, const CLetterCont& from) {
    merged_.AddLetter(letter);
    LETTER& added = merged_.back();
    added.ends.clear(closing_ends);
    added.alternative_count = 0;
    added.colour_entry = 0;
    for (const std::u16string& reading : from.alternatives(letter)) merged_.insertAltern(added, reading);
    merged_.AddFGColour(added, from.colours(letter).text);
    merged_.AddBGColour(added, from.colours(letter).background);
    return added;
  }

  // A gap of the second reading is a space only where no old letter has come to stand in it.
  void add_new(const LETTER& letter, const MergedLine& line) {
    const bool after_gap = ends_in_new_letter_ && &letter != recognised_.GetText().data() && (&letter)[-1].is_space();
    if (after_gap && !line.vertical()) merged_.AddSpace(letter.left, 1, false);
    const LETTER* model = !line.old_records.empty() ? &line.old_records.front()
                          : merged_.empty()         ? nullptr
                                                    : &merged_.back();
    const LETTER place = model ? *model : letters_.GetText().front();
    LETTER& added = add(letter, recognised_);
    added.zone = place.zone;
    added.cell = place.cell;
    added.ends.copy({LetterEnd::in_cell, LetterEnd::vertical}, place.ends);
    ends_in_new_letter_ = true;
  }

  // The line ends as it did, with a record of its own or on its last letter.
  void close(const MergedLine& line, int line_start) {
    const bool ends_anew = std::exchange(ends_in_new_letter_, false);
    if (line.old_records.empty()) return merged_.AddLineEnd();
    const LETTER& last = line.old_records.back();
    if (last.is_space()) {
      LETTER end = last;
      if (ends_anew && !line.vertical()) end.left = static_cast<std::uint16_t>(merged_.back().right());
      add(end, letters_);
    }
    if (merged_.size() > line_start) merged_.back().ends |= last.ends & closing_ends;
  }

  const CLetterCont& letters_;
  const std::vector<bool>& cut_out_;
  const CLetterCont& recognised_;
  CLetterCont merged_;
  bool ends_in_new_letter_ = false;
};

}  // namespace

CLetterCont move_trv_letters_to_tsh(const CLetterCont& letters, const std::vector<bool>& cut_out,
                                    const CLetterCont& recognised) {
  if (letters.empty()) return recognised;
  MergeWriter writer(letters, cut_out, recognised);
  for (MergedLine& line : deal_words_to_lines(letters, recognised)) writer.write(line);
  return writer.take();
}

}  // namespace zelk
