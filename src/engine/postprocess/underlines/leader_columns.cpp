// Finds the leaders that were missed, or taken for underlines, by the column that the other leaders form.
#include <algorithm>

#include "engine/postprocess/letters/page_letters.h"
#include "engine/postprocess/underlines/leaders.h"
#include "engine/postprocess/underlines/steps.h"

namespace zelk {
namespace {

constexpr int space_end_tolerance = 49;
constexpr double max_underlined_gap = 2.5;  // in letter widths

// Closes the break between an underlined letter and the solid underlined leader after it with an
// underlined space. Gaps of 2.5 mean letter widths or more are left open.
void fill_underlined_gaps(const PageLetters& letters) {
  const int dpi = GetImgDPI(letters.page(), IMAGEINDEX::recognition).y;
  for (int index = 0; index + 1 < letters.count(); ++index) {
    const LETTER& letter = letters[index];
    const LETTER& leader = letters[index + 1];
    if (!is_leader(leader) || leader.leader != LeaderKind::solid) continue;
    if (!is_underlined(letter) || !is_underlined(leader)) continue;
    const int gap = leader.left - letter.right();
    if (gap <= 0 || gap >= max_underlined_gap * letters.neighbour_letter_means(index).width) continue;
    LETTER space;
    space.set_rect({letter.right(), letter.top, leader.left, letter.bottom()});
    space.size = static_cast<std::uint16_t>((dpi + 5) / 10);
    space.baseline = letter.baseline;
    space.zone = letter.zone;
    space.cell = letter.cell;
    space.code = LETTER::space_code;
    space.style = LetterStyle::underlined;
    // The index steps onto the new space, so the loop goes on with the leader behind it.
    letters.container().InsertLetter(++index, space);
  }
}

// The space may end up to 49 pixels from the column's end, but the line itself must meet the
// column's own, narrower tolerance. Lines marked as underlines or strikes qualify, since they may
// have been misjudged.
HLINE_REC* line_in_space(const LETTER& space, const LeaderColumn& column, std::span<HLINE_REC> lines) {
  if (!space.is_space() || is_right_to_left(space)) return nullptr;
  if (std::abs(space.right() - column.right()) > space_end_tolerance) return nullptr;
  const auto found = std::ranges::find_if(lines, [&](const HLINE_REC& line) {
    return !line.uses.has_any({LineUse::leader, LineUse::table_rule}) && column.ends_at(line.x2) &&
           segment_touches_rect(line, space.rect());
  });
  return found == lines.end() ? nullptr : &*found;
}

void take_back_marks(const PageLetters& letters, int index, const HLINE_REC& line, LetterStyle mark) {
  // Goes backwards over the marked letters that the line reaches, and stops at the first that is
  // unmarked or ends before the line starts.
  for (; index >= 0 && letters[index].style.has(mark) && letters[index].right() >= line.x1; --index) {
    letters[index].style.clear(mark);
  }
}

void turn_into_leader(const PageLetters& letters, int index, HLINE_REC& line, const LeaderColumn& column) {
  const LeaderKind kind = leader_kind_of(line.style);
  // A line of another kind than the column also becomes a leader, but the marks on its letters
  // stay. The uses are read here, before they are overwritten below.
  if (kind == column.kind()) {
    if (line.uses.has(LineUse::underline)) take_back_marks(letters, index, line, LetterStyle::underlined);
    if (line.uses.has(LineUse::strike)) take_back_marks(letters, index, line, LetterStyle::struck_through);
  }
  const int pitch =
      line.dash != 0 && line.gap != 0 ? line.dash + line.gap : letters.neighbour_letter_means(index).width;
  LETTER& space = letters[index];
  set_sides(space, std::max<int>(line.x1, space.left), line.x2);
  space.leader = kind;
  space.count = static_cast<std::uint16_t>(pitch == 0 ? 1 : (line.x2 - line.x1) / pitch);
  // This also keeps the line from being taken for a later space.
  line.uses = LineUse::leader;
}

}  // namespace

void complete_leader_columns(CPage& page, std::span<HLINE_REC> lines) {
  const PageLetters letters(page);
  fill_underlined_gaps(letters);

  std::optional<LeaderColumn> column;
  int followed_by_space = 0;  // of the column's leaders
  for (int index = 0; index < letters.count(); ++index) {
    if (!is_leader(letters[index])) {
      HLINE_REC* line = column ? line_in_space(letters[index], *column, lines) : nullptr;
      if (!line) continue;
      turn_into_leader(letters, index, *line, *column);
      // The new leader follows the habit of its column: with 3 of 4 leaders followed by a space, 6
      // > 4 and it gets one as well.
      if (const LETTER* next = letters.at(index + 1); next && 2 * followed_by_space > column->size()) {
        letters.container().InsertSpace(index + 1, next->left, 1, false);
        ++followed_by_space;
      }
    }
    // Found and newly made leaders alike shift the column's mean end, and one that does not fit
    // starts a new column.
    if (!column || !column->join(letters[index])) {
      column.emplace(letters[index]);
      followed_by_space = 0;
    }
    if (const LETTER* next = letters.at(index + 1); next && is_inner_space(*next)) ++followed_by_space;
  }
}

}  // namespace zelk
