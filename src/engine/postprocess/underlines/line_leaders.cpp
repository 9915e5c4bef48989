// Makes leaders of the lines that start just after a word or end just before one.
#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "engine/postprocess/letters/page_letters.h"
#include "engine/postprocess/underlines/leaders.h"
#include "engine/postprocess/underlines/steps.h"
#include "host/base/band_index.h"
#include "host/image/line_ink.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

constexpr int endless_gap = 9999999;
constexpr int leader_height = 5;
constexpr int max_absorbed_dots = 2;
constexpr int min_space_width = 3;

// How far from a word its leader is looked for: in the middle of a small gap, a few letters into a wide one. A short
// blank at the end of a line, as in "Age __", does not reach as far as that.
std::vector<int> probe_distances(int gap, int letter_width) {
  if (gap < 6 * letter_width) return {gap / 2};
  return {4 * letter_width, letter_width};
}

int letters_in(int width, int letter_width) {
  return letter_width == 0 ? 0 : (width - 1 + letter_width) / letter_width;
}

// The least gap beside a letter that counts as a space; narrow letters have wide margins.
int min_space_beside(const LETTER& letter, int letter_width) {
  return std::max(letter_width - letter.width, 0) + letter_width;
}

bool letter_contains_line(const HLINE_REC& line, std::span<const LETTER> letters) {
  const int y = (line.y1 + line.y2) / 2;
  return std::ranges::any_of(letters, [&](const LETTER& letter) {
    return !letter.is_space() && letter.rect().contains({line.x1, y, line.x2, y});
  });
}

struct Leader {
  HLINE_REC* line = nullptr;
  tagRECT rect;
  int count = 0;

  Leader(HLINE_REC& source, int left, int right, int letter_width)
      : line(&source),
        rect{left, std::min(source.y1, source.y2) - leader_height, right, std::max(source.y1, source.y2)},
        count(source.style == DashKind::solid ? letters_in(right - left, letter_width) : source.count) {}

  // Whether a dot at that distance keeps the pitch. The test tightens with each dot absorbed on that side.
  bool continues_over(int gap, int absorbed) const { return gap * (count + absorbed - 1) <= rect.width(); }
};

class LeaderFinder {
 public:
  LeaderFinder(CPage& page, std::span<HLINE_REC> lines, bool textual_pdf)
      : letters_(page),
        container_(page.GetLetters()),
        lines_(lines),
        textual_pdf_(textual_pdf),
        sure_length_(GetImgDPI(page, IMAGEINDEX::recognition).x / 3) {
    for (const HLINE_REC& line : lines) rows_.add(line.y1, line.y2);
  }

  void after_words() {
    for (int index = 0; index < letters_.count(); ++index) {
      if (!may_precede_leader(index)) continue;
      means_ = letters_.neighbour_letter_means(index);
      std::optional<Leader> leader = leader_after(index);
      const LETTER* next = letter_after(index);
      if (leader && !(next && are_underscores_before(*next, *leader))) index = place_after(index, *leader);
    }
  }

  void before_words() {
    for (int index = 0; index < letters_.count(); ++index) {
      if (!letters_.starts_line(index) && (!letters_[index - 1].is_space() || is_leader(letters_[index - 1]))) continue;
      means_ = letters_.neighbour_letter_means(index);
      if (const std::optional<Leader> leader = leader_before(index)) place_before(index, *leader);
    }
  }

  // Those of "__init__" touch, and may have been read as one.
  void part_touching_underscores() {
    const std::vector<double> widths = widths_of_underscores();
    if (widths.empty()) return;
    const double pitch = letter_pitch();
    for (int index = 0; index < letters_.count(); ++index) {
      LETTER& first = letters_[index];
      if (first.code != u'_' || is_leader(first) || !is_width_of_two(index, widths, pitch)) continue;
      LETTER second = first;
      second.alternative_count = 0;
      const int middle = first.left + first.width / 2;
      set_sides(second, middle, first.right());
      set_sides(first, first.left, middle);
      first.ends = {};
      container_.InsertLetter(++index, second);
    }
  }

 private:
  // Of underscores, in capital heights. One is widest in Computer Modern, and two in typewriter faces. Two narrow ones
  // begin at 1.5.
  static constexpr double max_width_of_one = 1.4;
  static constexpr double max_width_of_two = 2.3;

  static double width_in_heights(const LETTER& letter) {
    return letter.size > 0 ? static_cast<double>(letter.width) / letter.size : 0;
  }

  static bool is_underscore_code(char16_t code) { return code == u'_'; }

  // Without the halves of pairs, which may have been cut anywhere.
  std::vector<double> widths_of_underscores() const {
    std::vector<double> widths;
    for (int index = 0; index < letters_.count(); ++index) {
      const LETTER& letter = letters_[index];
      if (letter.code == u'_' && !is_leader(letter) && !is_beside(index, is_underscore_code))
        widths.push_back(width_in_heights(letter));
    }
    return widths;
  }

  // Of small letters that are neither narrow nor wide, in capital heights.
  double letter_pitch() const {
    constexpr double usual_pitch = 0.7;
    constexpr int min_count = 5;
    double sum = 0;
    int count = 0;
    for (int index = 1; index < letters_.count(); ++index) {
      const LETTER& letter = letters_[index - 1];
      const LETTER& next = letters_[index];
      if (!is_one_of(letter.code, u"abcdeghknopqsuvxyz") || letter.ends_line() || !ChrUIsLower(next.code)) continue;
      sum += static_cast<double>(next.left - letter.left) / std::max<int>(letter.size, 1);
      ++count;
    }
    return count >= min_count ? sum / count : usual_pitch;
  }

  // Of the letter before it or behind it in its word.
  bool is_beside(int index, bool (*kind)(char16_t)) const { return follows(index, kind) || precedes(index, kind); }
  bool follows(int index, bool (*kind)(char16_t)) const {
    return !letters_.starts_line(index) && kind(letters_[index - 1].code);
  }
  bool precedes(int index, bool (*kind)(char16_t)) const {
    return !letters_[index].ends_line() && index + 1 < letters_.count() && kind(letters_[index + 1].code);
  }

  // Two of Roboto or DejaVu Sans are narrower than one of Computer Modern. But a page with "__init__" mostly has names
  // such as "max_size", too, and their underscores are half as wide. Where none tells, two are still wider than two
  // letters, and a single one mostly stands between letters.
  bool is_width_of_two(int index, std::span<const double> widths_on_page, double pitch) const {
    constexpr double min_width = 1.15;  // in capital heights, as are the next two
    constexpr double min_width_at_end = 0.93;
    constexpr double tolerance = 0.06;
    constexpr double min_pitches = 1.3;
    const double width = width_in_heights(letters_[index]);
    if (is_beside(index, is_underscore_code)) return false;
    if (width > max_width_of_one) return width <= max_width_of_two;
    const auto is_half = [&](double other) { return std::abs(other - width / 2) <= tolerance; };
    if (width >= min_width && std::ranges::any_of(widths_on_page, is_half)) return true;
    const bool ends_name = follows(index, ChrUIsAlNum) != precedes(index, ChrUIsAlNum);
    return ends_name && width >= std::max(min_width_at_end, min_pitches * pitch) &&
           min_pitches * width > std::ranges::max(widths_on_page);
  }

  bool may_precede_leader(int index) const {
    const LETTER& letter = letters_[index];
    if (textual_pdf_ && is_underlined(letter)) return (ends_word(letter) && !is_leader(letter)) || letter.ends_line();
    return !letter.is_space() && (index + 1 == letters_.count() || ends_word_or_line(letter));
  }

  // Of the same line; may be null.
  const LETTER* letter_after(int index) const {
    for (int next = index + 1; next < letters_.count() && !letters_[next - 1].ends_line(); ++next) {
      if (!letters_[next].is_space()) return &letters_[next];
    }
    return nullptr;
  }

  int gap_after(int index) const {
    for (int next = index + 1; next < letters_.count() && !letters_[next].ends_line(); ++next) {
      if (!letters_[next].is_space()) return letters_[next].left - letters_[index].right();
    }
    return endless_gap;
  }

  int gap_before(int index) const {
    if (letters_.starts_line(index) || letters_.starts_line(index - 1)) return endless_gap;
    return letters_[index].left - letters_[index - 2].right();
  }

  tagRECT strip(const LETTER& letter, int left, int right) const {
    return {left, letter.baseline - means_.size, right, letter.baseline + means_.size / 2};
  }

  // A blank to fill in hangs below the zone where the last line has no descenders.
  bool lies_in_zone(const Leader& leader, int index, const CZone& zone) const {
    if (zone.RectInZone(leader.rect)) return true;
    const bool begins_at_word = leader.rect.left == leader.line->x1;
    const int lift = leader.rect.bottom - letters_[index].baseline;
    return begins_at_word && lift > 0 && zone.RectInZone(leader.rect.moved(0, -lift));
  }

  // Where the underlines of two headings nearly meet, a pixel or two of a rule may be left between them.
  bool is_crumb(const Leader& leader) const {
    return leader.line->style == DashKind::solid && 3 * leader.rect.width() < means_.width;
  }

  bool fits(const Leader& leader, int index, const tagRECT& probe) const {
    const HLINE_REC& line = *leader.line;
    const CZone* zone = letters_.zone_of(index);
    return line.uses.none() && !is_crumb(leader) && segment_touches_rect(line, probe) && zone &&
           lies_in_zone(leader, index, *zone) &&
           (line.x2 - line.x1 >= sure_length_ || !letter_contains_line(line, letters_.all()));
  }

  // The lines of a chart begin at the middle of the numbers on its axis, and lead to no text. A leader or a blank lies
  // at the feet of the letters.
  static bool is_chart_line(const LETTER& last, const Leader& leader) {
    constexpr double min_rise = 0.25;  // above the baseline, in capital heights
    return last.baseline - (leader.line->y1 + leader.line->y2) / 2.0 >= min_rise * last.size;
  }

  std::optional<Leader> leader_after(int index) const {
    const int gap = gap_after(index);
    if (gap <= 0) return std::nullopt;
    for (const int distance : probe_distances(gap, means_.width)) {
      if (std::optional<Leader> leader = leader_after(index, distance)) return leader;
    }
    return std::nullopt;
  }

  std::optional<Leader> leader_after(int index, int distance) const {
    const LETTER& letter = letters_[index];
    const tagRECT probe = strip(letter, letter.right() + distance - distance / 10, letter.right() + distance);
    const int zone_right = letters_.zone_rect(index).right;
    for (const int place : rows_.near(probe.top, probe.bottom)) {
      HLINE_REC& line = lines_[place];
      const Leader leader(line, line.x1 < letter.left ? letter.right() : line.x1, std::min(line.x2, zone_right),
                          means_.width);
      if (line.x1 >= zone_right || !fits(leader, index, probe)) continue;
      if (gap_after(index) < endless_gap || is_dash(letter, leader) || !is_chart_line(letter, leader)) return leader;
    }
    return std::nullopt;
  }

  std::optional<Leader> leader_before(int index) const {
    const int gap = gap_before(index);
    if (gap <= 0) return std::nullopt;
    for (const int distance : probe_distances(gap, means_.width)) {
      if (std::optional<Leader> leader = leader_before(index, distance)) return leader;
    }
    return std::nullopt;
  }

  std::optional<Leader> leader_before(int index, int distance) const {
    const LETTER& letter = letters_[index];
    const tagRECT probe = strip(letter, letter.left - distance, letter.left - distance + distance / 10);
    const int zone_left = letters_.zone_rect(index).left;
    for (const int place : rows_.near(probe.top, probe.bottom)) {
      HLINE_REC& line = lines_[place];
      const Leader leader(line, std::max(line.x1, zone_left), line.x2, means_.width);
      if (line.x2 >= zone_left && fits(leader, index, probe)) return leader;
    }
    return std::nullopt;
  }

  void insert(const Leader& leader, int index, int neighbour) {
    container_.InsertLeader(index, neighbour, leader.rect, leader.count, leader_kind_of(leader.line->style));
    letters_[index].dash = leader.line->dash;
    letters_[index].gap = leader.line->gap;
    leader.line->uses.set(LineUse::leader);
  }

  // Computer Modern has underscores that are wider than its capitals are high: "gs_input_profile". A blank to fill in
  // can be as short, but has room beside it.
  bool is_underscore(int index, const Leader& leader) const {
    const LETTER& letter = letters_[index];
    const int width = leader.rect.width();
    if (leader.line->style != DashKind::solid || width <= 0) return false;
    if (width < letter.size) return true;
    const LETTER* next = letters_.at(index + 2);
    const int min_space = min_underscore_space(letter);
    return width < max_width_of_one * letter.size && leader.rect.left - letter.right() < min_space && next &&
           !letters_[index].ends_line() && !letters_[index + 1].ends_line() &&
           next->left - leader.rect.right < min_space;
  }

  // As at the end of "_d__". A blank to fill in keeps some distance or is longer.
  bool is_pair_of_underscores(int index, const Leader& leader) const {
    const LETTER& letter = letters_[index];
    return leader.line->style == DashKind::solid && ChrUIsAlNum(letter.code) && !is_right_to_left(letter) &&
           leader.line->x1 >= letter.left && leader.rect.left - letter.right() < min_underscore_space(letter) &&
           leader.rect.width() <= max_width_of_two * letter.size;
  }

  // Of a rule under a number only the part before it may be left, which would make "_4981" of "4981".
  bool runs_on_under(const LETTER& word, const HLINE_REC& line) const {
    constexpr double min_ink = 0.8;
    return level_ink(*letters_.page().GetImage(IMAGEINDEX::bilevel), line.y2, word.left, word.right()) >= min_ink;
  }

  // As at the start of "__init__". A blank to fill in keeps some distance or is longer.
  bool are_underscores_before(const LETTER& word, const Leader& leader) const {
    return leader.line->style == DashKind::solid && ChrUIsAlNum(word.code) && !is_right_to_left(word) &&
           leader.line->x2 <= word.right() && leader.line->y1 >= word.baseline - 1 &&
           word.left - leader.rect.right < min_underscore_space(word) &&
           leader.rect.width() <= max_width_of_two * word.size && !runs_on_under(word, *leader.line);
  }

  // The dash that opens a line of dialogue, "— Pourquoi", is long enough to pass for a rule. But the blanks to fill in
  // lie at the feet of the letters.
  static bool is_dash(const LETTER& neighbour, const Leader& leader) {
    constexpr double min_rise = 0.2;   // above the baseline, in capital heights, as are the next two
    constexpr double max_rise = 0.65;  // a line through a word or over it is higher or longer
    constexpr double max_width = 2;
    const double rise = neighbour.baseline - (leader.line->y1 + leader.line->y2) / 2.0;
    return leader.line->style == DashKind::solid && rise >= min_rise * neighbour.size &&
           rise <= max_rise * neighbour.size && leader.rect.width() <= max_width * neighbour.size;
  }

  // A word space has a third of the letters' size or more.
  static int min_underscore_space(const LETTER& letter) { return letter.size / 4; }

  // Answers the last letter dealt with.
  int place_after(int index, Leader& leader) {
    if (is_dash(letters_[index], leader) || is_underscore(index, leader)) return place_underscore(index, leader);
    if (is_pair_of_underscores(index, leader)) return place_pair_of_underscores(index, leader);
    if (leader.line->style == DashKind::dotted) {
      index = absorb_dots_before(index, leader);
      absorb_dots_after(index, leader);
    }
    insert(leader, index + 1, index);
    fit_space_after(index + 2, leader.rect.right);
    const LETTER& last = letters_[index];
    if (leader.line->x1 - last.right() >= min_space_beside(last, means_.width) && !is_right_to_left(last)) {
      container_.InsertSpace(index + 1, leader.rect.left, 1, false);
    }
    return index;
  }

  // The first dots of a leader are often read as full stops. Answers the letter that now precedes the leader.
  int absorb_dots_before(int index, Leader& leader) {
    for (int absorbed = 0; absorbed < max_absorbed_dots && index >= 1; ++absorbed) {
      const LETTER& dot = letters_[index];
      if (dot.code != u'.' || dot.ends_line() || !leader.continues_over(leader.rect.left - dot.right(), absorbed)) {
        break;
      }
      leader.rect.left = dot.left;
      ++leader.count;
      container_.DeleteLetter(index--);
    }
    return index;
  }

  void absorb_dots_after(int index, Leader& leader) {
    for (int absorbed = 0; absorbed < max_absorbed_dots; ++absorbed) {
      const LETTER* dot = letters_.at(index + 2);
      if (!dot || dot->code != u'.' || letters_[index].ends_line() || letters_[index + 1].ends_line() ||
          !leader.continues_over(dot->left - leader.rect.right, absorbed)) {
        return;
      }
      leader.rect.right = dot->right();
      ++leader.count;
      letters_[index + 1].ends.copy({LetterEnd::line, LetterEnd::word}, dot->ends);
      container_.DeleteLetter(index + 2);
    }
  }

  // Leaves of the gap that held the leader what lies beyond it.
  void fit_space_after(int index, int leader_right) {
    LETTER* space = letters_.at(index);
    if (!space || !space->is_space()) return;
    if (space->ends_line()) return move_left_side_to(*space, leader_right);
    const LETTER* next = letters_.at(index + 1);
    if (!next) return;
    const int gap = next->left - leader_right;
    if (is_underlined(*next) || gap < min_space_beside(*next, means_.width)) {
      container_.DeleteLetter(index);
      return;
    }
    set_sides(*space, leader_right, leader_right + std::max(gap, min_space_width));
    space->count = static_cast<std::uint16_t>(gap <= min_space_width ? 1 : letters_in(gap, means_.width));
  }

  // Or a dash.
  static LETTER underscore_like(LETTER letter, const Leader& leader) {
    const auto [top, bottom] = std::minmax(leader.line->y1, leader.line->y2);
    letter.set_rect({leader.rect.left, top, leader.rect.right, std::max(top + letter.size / 8, bottom)});
    letter.code = is_dash(letter, leader) ? u'—' : u'_';
    letter.ends.set(LetterEnd::word);
    letter.error = letter.alternative_count = 0;
    letter.first_alternative = letter.clear_reading = 0;
    letter.count = 0;
    letter.leader = LeaderKind::none;
    return letter;
  }

  // Answers the last letter placed.
  int place_underscore(int index, const Leader& leader) {
    const LETTER letter = letters_[index];
    const LETTER underscore = underscore_like(letter, leader);
    const tagRECT& rect = leader.rect;
    LETTER* space = letters_.at(index + 1);
    const LETTER* next = letters_.at(index + 2);
    const int min_space = min_underscore_space(letter);
    const bool attached = rect.left - letter.right() < min_space || is_right_to_left(letter);
    const bool room_after = next && next->left - rect.right >= min_space && !is_right_to_left(letter);

    if (!space || !space->is_space() || (attached && space->ends_line())) {
      container_.InsertLetter(++index, underscore);
    } else if (attached && room_after) {
      set_sides(*space, rect.right, space->right());
      container_.InsertLetter(++index, underscore);
    } else if (attached) {
      *space = underscore_like(*space, leader);
      ++index;
    } else if (space->ends_line()) {
      move_left_side_to(*space, rect.right);
      container_.InsertSpace(++index, rect.left, 1, false);
      container_.InsertLetter(++index, underscore);
    } else {
      set_sides(*space, space->left, rect.left);
      index += 2;
      container_.InsertLetter(index, underscore);
      if (room_after) {
        ++index;
        container_.InsertSpace(index, letters_[index].left, 1, false);
      }
    }
    return index;
  }

  int place_pair_of_underscores(int index, const Leader& leader) {
    Leader first = leader;
    Leader second = leader;
    first.rect.right = second.rect.left = leader.rect.centre_x();
    return place_underscore(place_underscore(index, first), second);
  }

  void assign_leader_cell(int index) {
    const CZone* zone = letters_.zone_of(index);
    if (!letters_.in_table(index) || !zone->table) return;
    LETTER& leader = letters_[index];
    const tagRECT box = leader.rect().moved(-zone->bounds().left, -zone->bounds().top);
    const int cell = zone->table->cell_at(box.centre_x(), box.centre_y());
    if (cell < 0) return;
    leader.cell = static_cast<std::uint16_t>(cell);
    LETTER* before = letters_.at(index - 1);
    if (before && before->cell == cell && before->ends.has(LetterEnd::cell)) {
      before->ends.clear(LetterEnd::cell);
      leader.ends.set(LetterEnd::cell);
    }
  }

  void place_dash_before(int index, const Leader& leader) {
    LETTER dash = underscore_like(letters_[index], leader);
    dash.ends = LetterEnd::word;
    leader.line->uses.set(LineUse::leader);
    container_.InsertLetter(index, dash);
    const LETTER& word = letters_[index + 1];
    if (word.left - dash.right() >= min_underscore_space(word)) container_.InsertSpace(index + 1, word.left, 1, false);
  }

  void place_underscores_before(int index, const Leader& leader) {
    const LETTER word = letters_[index];
    const int count = leader.rect.width() > max_width_of_one * word.size ? 2 : 1;
    for (int i = 0; i < count; ++i) {
      Leader part = leader;
      part.rect.left = leader.rect.left + leader.rect.width() * i / count;
      part.rect.right = leader.rect.left + leader.rect.width() * (i + 1) / count;
      LETTER underscore = underscore_like(word, part);
      underscore.ends = {};
      container_.InsertLetter(index + i, underscore);
    }
    leader.line->uses.set(LineUse::leader);
    if (index < 2 || !is_inner_space(letters_[index - 1])) return;
    LETTER& before = letters_[index - 2];
    if (leader.rect.left - before.right() >= min_underscore_space(word)) {
      set_sides(letters_[index - 1], before.right(), leader.rect.left);
    } else {
      before.ends.clear(LetterEnd::word);
      container_.DeleteLetter(index - 1);
    }
  }

  void place_before(int index, const Leader& leader) {
    if (are_underscores_before(letters_[index], leader)) return place_underscores_before(index, leader);
    if (is_dash(letters_[index], leader)) return place_dash_before(index, leader);
    insert(leader, index, index);
    assign_leader_cell(index);
    const LETTER& word = letters_[index + 1];
    const bool right_to_left = is_right_to_left(letters_[index]);
    if (letters_[index].cell == word.cell) {
      if (word.left - leader.line->x2 >= means_.width && !right_to_left) {
        container_.InsertSpace(index + 1, word.left, 1, false);
      }
    } else if (right_to_left) {
      container_.InsertBiDiSpace(index + 1, 0, 1, false);
    } else {
      container_.InsertSpace(index + 1, 0, 1, false);
    }
    fit_space_before(index - 1, leader.line->x1);
  }

  void fit_space_before(int index, int leader_left) {
    if (index < 1 || !is_inner_space(letters_[index])) return;
    const LETTER& before = letters_[index - 1];
    if (!before.ends_line() && leader_left - before.right() >= means_.width) {
      set_sides(letters_[index], before.right(), std::max(leader_left, before.right() + 1));
    } else {
      container_.DeleteLetter(index);
    }
  }

  PageLetters letters_;
  CLetterCont& container_;
  std::span<HLINE_REC> lines_;
  BandIndex rows_;  // Of the lines.
  bool textual_pdf_;
  int sure_length_;    // a line this long is no stroke of a letter
  LetterMeans means_;  // around the letter in hand
};

}  // namespace

void find_leader_lines(CPage& page, std::span<HLINE_REC> lines, bool textual_pdf) {
  LeaderFinder finder(page, lines, textual_pdf);
  finder.after_words();
  finder.before_words();
  finder.part_touching_underscores();
  complete_leader_columns(page, lines);
}

}  // namespace zelk
