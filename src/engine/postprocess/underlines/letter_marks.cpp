// Matches horizontal lines with the letters above them, and tells underlines from strike-throughs.
#include <algorithm>
#include <array>

#include "engine/postprocess/letters/page_letters.h"
#include "engine/postprocess/underlines/steps.h"
#include "host/base/band_index.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// A stroke low through a word underlines it.
INT_THRESHOLD underline_strikethrough2underline{"underline_strikethrough2underline", 1};

constexpr LetterStyles line_marks{LetterStyle::underlined, LetterStyle::struck_through};

// How far below the baseline an underline may lie, in letter sizes.
constexpr double underline_depth = 0.6;
constexpr double arabic_underline_depth = 1.0;
// How far above it, in heights of the letter.
constexpr double underline_rise = 0.75;
// A line must reach this far into a letter from either side, which is into its middle fifth.
constexpr double middle_share = 0.4;
// A line that lies more than this part of the letter size above the baseline strikes.
constexpr int strike_rise_divisor = 5;

LetterStyle mark_of(const HLINE_REC& line) {
  return line.uses.has(LineUse::strike) ? LetterStyle::struck_through : LetterStyle::underlined;
}

void clear_marks(LETTER& letter, LetterStyles marks) {
  letter.style.clear(marks);
  letter.dash = letter.gap = 0;
}

void set_use(std::span<HLINE_REC> lines, HLINE_REC& line, Flags<LineUse> uses, bool on) {
  line.uses.set(uses, on);
  if (line.partner) lines[*line.partner].uses.set(uses, on);
}

int y_under(const HLINE_REC& line, const LETTER& letter) {
  const int rise = (letter.rect().centre_x() - line.x1) * (line.y2 - line.y1);
  return line.y1 + (line.x2 > line.x1 ? rise / (line.x2 - line.x1) : rise);
}

bool may_underline(const HLINE_REC& line, const LETTER& letter) {
  if (line.uses.has(LineUse::table_rule) || (letter.code == u'!' && line.style == DashKind::dotted)) return false;
  const double reach = (1 - middle_share) * letter.width;
  return line.x2 > letter.right() - reach && line.x1 < letter.left + reach &&
         y_under(line, letter) > letter.baseline - underline_rise * letter.height;
}

class LineMatcher {
 public:
  LineMatcher(CPage& page, std::span<HLINE_REC> lines, bool textual_pdf)
      : letters_(page),
        lines_(lines),
        textual_pdf_(textual_pdf),
        arabic_(page.GetEnabledLanguages().contains(LANGUAGES::arabic)) {
    for (const HLINE_REC& line : lines) columns_.add(line.x1, line.x2);
  }

  void run() {
    for (index_ = 0; index_ < letters_.count(); ++index_) {
      if (!textual_pdf_ && letters_.in_table(index_)) letter().style.clear(LetterStyle::underlined);
      if (!is_line_end_space(letter())) match_letter();
    }
  }

 private:
  // Where the underline of a letter may lie.
  struct Room {
    tagRECT zone;
    double lowest = 0;
  };

  LETTER& letter() const { return letters_[index_]; }

  Room room_under_letter() const {
    const int size = letters_.neighbour_letter_means(index_).size;
    tagRECT zone = letters_.zone_rect(index_);
    // The line below the last words of a zone hangs out of it where they have no descenders.
    zone.bottom += size / 3;
    return {zone, letter().baseline + size * (arabic_ ? arabic_underline_depth : underline_depth)};
  }

  // An underline that is missed here passes for a blank to fill in, and "sign here" becomes "sign ______ here".
  bool lies_in(const HLINE_REC& line, const Room& room) const {
    const bool known = textual_pdf_ && is_underlined(letter());
    return y_under(line, letter()) < room.lowest && (known || segment_touches_rect(line, room.zone));
  }

  void match_letter() {
    std::optional<Room> room;
    for (const int place : columns_.near(letter().left, letter().right())) {
      HLINE_REC& line = lines_[place];
      if (!may_underline(line, letter())) continue;
      if (!room) room = room_under_letter();
      if (!lies_in(line, *room)) continue;
      if (line.x1 >= letter().left && line.x2 <= letter().right()) {
        set_use(lines_, line, LineUse::underline, false);
        clear_marks(letter(), LetterStyle::underlined);
        continue;
      }
      const bool between_words = letter().is_space() && !letters_.starts_line(index_) && !is_right_to_left(letter());
      if (between_words && !fit_space_to(line)) return;
      if (!mark(line)) return;
    }
  }

  // Splits the space where the line ends or begins in it. False when the line belongs to neither word beside it.
  bool fit_space_to(const HLINE_REC& line) {
    LETTER& space = letter();
    const LETTER* next = letters_.at(index_ + 1);
    const bool reaches_next = next && !is_line_end_space(*next) && line.x2 > next->left + middle_share * space.width;
    if (is_underlined(letters_[index_ - 1])) {
      if (!reaches_next && line.x2 < space.right()) {
        const int gap_end = next ? next->left : space.right();
        set_sides(space, space.left, line.x2);
        letters_.container().InsertSpace(index_ + 1, gap_end, 1, false);
      }
      return true;
    }
    if (reaches_next && line.x1 > space.left) {
      set_sides(space, line.x1, space.right());
      letters_.container().InsertSpace(index_++, line.x1, 1, false);
    }
    return reaches_next;
  }

  // False when the line belongs to another zone.
  bool mark(HLINE_REC& line) {
    letter().style.set(mark_of(line));
    letter().dash = line.dash;
    letter().gap = line.gap;
    set_use(lines_, line, line.uses.has(LineUse::strike) ? LineUse::strike : LineUse::underline, true);
    if (!line.letters) {
      line.letters = LetterRange{index_, index_};
      line.zone = letter().zone;
    }
    if (line.zone != letter().zone) return false;
    line.letters->last = index_;
    return true;
  }

  PageLetters letters_;
  std::span<HLINE_REC> lines_;
  BandIndex columns_;  // Of the lines.
  bool textual_pdf_;
  bool arabic_;
  int index_ = 0;
};

std::span<LETTER> letters_of(const PageLetters& letters, const HLINE_REC& line) {
  return letters.range(line.letters->first, line.letters->last);
}

bool is_quote(const LETTER* letter) { return letter && (letter->code == u'\'' || letter->code == u'"'); }

// Quotes hang too high to be matched by themselves.
void mark_range_with_quotes(const PageLetters& letters, HLINE_REC& line) {
  auto& [first, last] = *line.letters;
  if (is_quote(letters.at(first - 1)) && line.x1 <= letters[first - 1].left) --first;
  if (is_quote(letters.at(last + 1)) && line.x2 > letters[last + 1].right()) ++last;
  for (LETTER& letter : letters_of(letters, line)) letter.style.set(mark_of(line));
}

int zone_run_mean_size(std::span<const LETTER> run) {
  int sum = 0;
  int count = 0;
  for (const LETTER& letter : run) {
    if (letter.zone != run.front().zone) break;
    if (letter.is_space()) continue;
    sum += letter.size;
    ++count;
  }
  return count == 0 ? 0 : sum / count;
}

bool runs_through(const HLINE_REC& line, std::span<const LETTER> run) {
  double rises = 0;
  for (const LETTER& letter : run) rises += letter.baseline - line.y_at(letter.rect().centre_x());
  return strike_rise_divisor * rises / static_cast<double>(run.size()) > zone_run_mean_size(run);
}

void decide_strike(const PageLetters& letters, HLINE_REC& line) {
  if (line.uses.has(LineUse::underline) && runs_through(line, letters_of(letters, line))) {
    line.uses.clear(LineUse::underline);
    line.uses.set(LineUse::strike);
    for (LETTER& letter : letters_of(letters, line)) letter.style.copy(line_marks, LetterStyle::struck_through);
  }
  LETTER* next = letters.at(line.letters->last + 1);
  if (line.uses.has(LineUse::strike) && next && (next->code == u'.' || next->code == u',') && line.x2 > next->right()) {
    next->style.set(LetterStyle::struck_through);
  }
}

// Not in Arabic, which has long horizontal strokes of its own, nor in the two languages numbered beside it.
bool strikes_are_recognisable(const CPage& page) {
  const LanguageSet& languages = page.GetEnabledLanguages();
  const int arabic = number_of(LANGUAGES::arabic);
  return std::ranges::none_of(std::array{arabic - 1, arabic, arabic + 1},
                              [&](int number) { return languages.contains(LANGUAGES(number)); });
}

// Such a line is made of the letters' own strokes.
bool lies_inside_word(const PageLetters& letters, const HLINE_REC& line) {
  const std::span<const LETTER> run = letters_of(letters, line);
  const LETTER& first = run.front();
  const LETTER& last = run.back();
  if (std::max(line.y1, line.y2) > first.baseline) return false;
  if (std::ranges::any_of(run.first(run.size() - 1), ends_word_or_line)) return false;
  const LETTER* before = letters.at(line.letters->first - 1);
  const LETTER* after = letters.at(line.letters->last + 1);
  const bool word_goes_left =
      before && !before->is_space() && !ends_word_or_line(*before) && before->baseline == first.baseline;
  const bool word_goes_right = after && !after->is_space() && !ends_word_or_line(last);
  return (line.x1 >= first.left || (word_goes_left && line.x1 >= before->left)) &&
         (line.x2 <= last.right() || (word_goes_right && line.x2 <= after->right()));
}

void withdraw(const PageLetters& letters, std::span<HLINE_REC> lines, HLINE_REC& line) {
  for (LETTER& letter : letters_of(letters, line)) clear_marks(letter, line_marks);
  set_use(lines, line, {LineUse::underline, LineUse::strike}, false);
  line.letters.reset();
}

}  // namespace

void assign_underlines(CPage& page, std::span<HLINE_REC> lines, UnderlineOptions options) {
  LineMatcher(page, lines, options.textual_pdf).run();

  const PageLetters letters(page);
  for (HLINE_REC& line : lines) {
    if (line.letters) mark_range_with_quotes(letters, line);
  }
  if (!options.form_mode && strikes_are_recognisable(page)) {
    for (HLINE_REC& line : lines) {
      if (line.letters) decide_strike(letters, line);
    }
  }
  for (HLINE_REC& line : lines) {
    if (line.letters && lies_inside_word(letters, line)) withdraw(letters, lines, line);
  }

  complete_underlined_words(page, lines, options);
  if (underline_strikethrough2underline) {
    for (LETTER& letter : letters.all()) {
      if (letter.style.has(LetterStyle::struck_through)) letter.style.copy(line_marks, LetterStyle::underlined);
    }
  }
  mark_underline_page_lines(page, lines);
}

}  // namespace zelk
