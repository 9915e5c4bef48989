// Turns the underline marks of single letters into marks of whole words.
#include <algorithm>

#include "engine/postprocess/letters/page_letters.h"
#include "engine/postprocess/underlines/steps.h"

namespace zelk {
namespace {

// The share of a word that must be underlined. Serifs that run together look like an underline, so they need more.
constexpr double min_underlined_share = 0.33;
constexpr double min_underlined_share_with_serifs = 0.6;
// Between the word and the side of its zone: 4 is enough, 3 is not.
constexpr int min_room_for_space = 4;

// Makes one pass over the letters, gathering marks in word_ until the word ends, then settles
// them, extends them into the line end and joins them across the line break. The flags about
// earlier words are not reset, so an object serves for one run.
class WordCompleter {
 public:
  WordCompleter(CPage& page, std::span<HLINE_REC> lines, bool keep_partial_words)
      : letters_(page), lines_(lines), keep_partial_words_(keep_partial_words) {}

  void run() {
    // The count is read anew each time because closing a word can insert a space.
    for (index_ = 0; index_ < letters_.count(); ++index_) {
      LETTER& letter = letters_[index_];
      // last_underlined_ is set only once a word has been closed, so a letter before this one
      // exists.
      if (is_line_end_space(letter) && last_underlined_ && previous_underlined_ && spaces_underlined_) {
        letter.style.set(LetterStyle::underlined);
        word_.dash = letters_[index_ - 1].dash;
        word_.gap = letters_[index_ - 1].gap;
        continue;
      }
      // Starting a word replaces word_ as a whole, which drops whatever underlined spaces before
      // it had added to the count.
      if (!word_.start && !letter.is_space()) word_ = {.start = index_, .dash = letter.dash, .gap = letter.gap};
      if (is_underlined(letter)) count(letter);
      if (word_.start && ends_word_or_line(letter)) close_word();
    }
  }

 private:
  struct Word {
    std::optional<int> start;
    int underlined = 0;
    bool all_serif = true;
    std::uint8_t dash = 0;
    std::uint8_t gap = 0;
  };

  void count(const LETTER& letter) {
    ++word_.underlined;
    // Looks at the underlined letters only; one of them without serifs is enough for the lower
    // share to apply.
    word_.all_serif &= letter.style.has(LetterStyle::serif);
    spaces_underlined_ |= letter.is_space();
    // The first dash other than 0 stands for the whole word, and likewise the gap.
    if (word_.dash == 0) word_.dash = letter.dash;
    if (word_.gap == 0) word_.gap = letter.gap;
  }

  void close_word() {
    if (settle_partial_underline()) {
      continue_into_line_end();
      bridge_line_break();
    }
    word_ = {};
  }

  // False when the word lost its marks.
  bool settle_partial_underline() {
    // One less than the number of letters. In a word from 10 to 14 this is 4, so 5 marks mean that
    // it is fully underlined. With 2 marks it passes the plain share (above 1.32) and all of it is
    // underlined, but it fails the serif share (2.4) and loses its marks.
    const int steps = index_ - *word_.start;
    if (keep_partial_words_ || word_.underlined == 0 || word_.underlined > steps) return true;
    const bool mostly =
        word_.underlined > steps * (word_.all_serif ? min_underlined_share_with_serifs : min_underlined_share);
    for (LETTER& letter : letters_.range(*word_.start, index_)) {
      letter.style.set(LetterStyle::underlined, mostly);
      letter.dash = mostly ? word_.dash : 0;
      letter.gap = mostly ? word_.gap : 0;
    }
    return mostly;
  }

  // The line whose letters end at this word and which runs on past it: to the right, or to the
  // left in right-to-left text. Null when there is none.
  const HLINE_REC* line_beyond_word() const {
    const LETTER& last = letters_[index_];
    const auto found = std::ranges::find_if(lines_, [&](const HLINE_REC& line) {
      if (!line.letters) return false;
      return is_right_to_left(last) ? line.letters->first == index_ && line.x1 < last.left
                                    : line.letters->last == index_ && line.x2 > last.right();
    });
    return found == lines_.end() ? nullptr : &*found;
  }

  void continue_into_line_end() {
    LETTER* line_end = letters_.at(index_ + 1);
    const HLINE_REC* line = line_end && is_line_end_space(*line_end) ? line_beyond_word() : nullptr;
    if (!line) return;
    const LETTER& last = letters_[index_];
    const tagRECT zone = letters_.zone_rect(index_);
    if (is_right_to_left(last)) {
      if (last.left - zone.left < min_room_for_space) return;
      move_left_side_to(*line_end, std::max(zone.left, line->x1));
      letters_.container().InsertBiDiSpace(index_ + 1, line_end->right(), 1, true);
    } else {
      if (zone.right - last.right() < min_room_for_space) return;
      // Leaves room for the line-end space inside the zone: with the zone's right side at 500, a
      // width of 6 and a line to 520, it goes to 493.
      move_left_side_to(*line_end, std::min(zone.right - line_end->width - 1, line->x2));
      letters_.container().InsertSpace(index_ + 1, line_end->left, 1, true);
    }
    // Steps onto the inserted space, so that run() goes on with the line-end space after it.
    ++index_;
    // The insertion moved the later letters up by one, so their ranges must follow: after a space
    // inserted at 8, the range 10 to 14 becomes 11 to 15.
    for (HLINE_REC& later : lines_) {
      if (!later.letters || later.letters->first <= index_) continue;
      ++later.letters->first;
      ++later.letters->last;
    }
  }

  void bridge_line_break() {
    previous_underlined_ = last_underlined_;
    // Read after the word was settled, so it reflects the final marks and not the partial ones.
    last_underlined_ = is_underlined(letters_[*word_.start]);
    LETTER* before = letters_.at(*word_.start - 1);
    // The line-end space before this word is underlined only when the words on both sides of it
    // began underlined.
    if (!before || !is_line_end_space(*before) || !previous_underlined_ || !last_underlined_) return;
    before->style.set(LetterStyle::underlined);
    letters_[index_].dash = word_.dash;
    letters_[index_].gap = word_.gap;
  }

  PageLetters letters_;
  // A view of the caller's lines, so the shifted letter ranges are seen by the steps that follow.
  std::span<HLINE_REC> lines_;
  bool keep_partial_words_;
  int index_ = 0;
  Word word_;
  bool spaces_underlined_ = false;  // anywhere on the page so far
  // Whether the last word, and the one before it, began underlined.
  bool last_underlined_ = false;
  bool previous_underlined_ = false;
};

}  // namespace

void complete_underlined_words(CPage& page, std::span<HLINE_REC> lines, UnderlineOptions options) {
  // In either mode a partly underlined word keeps its marks as they are, but line ends and line
  // breaks are still handled.
  WordCompleter(page, lines, options.form_mode || options.palette_page).run();
}

}  // namespace zelk
