// Replaces dots or dashes that were read as text by a leader, where they end in line with a column of leaders.
#include <algorithm>
#include <utility>

#include "engine/postprocess/letters/page_letters.h"
#include "engine/postprocess/underlines/leaders.h"
#include "engine/postprocess/underlines/steps.h"

namespace zelk {
namespace {

bool is_dot(const LETTER& letter) { return letter.code == u'.'; }

// A single pass that remembers the column of the latest leaders. A run becomes a leader when it
// starts left of the column's end, stops at that end and is of a matching kind; dots seen before
// there is a column wait for the first dotted one.
class RunReplacer {
 public:
  explicit RunReplacer(CPage& page) : letters_(page) {}

  void run() {
    for (index_ = 0; index_ < letters_.count(); ++index_) {
      const LETTER& letter = letters_[index_];
      if (letter.zone != zone_) column_.reset();
      if (is_leader(letter)) {
        meet_leader();
      } else if (is_dot(letter)) {
        meet_dots();
      } else if (is_dash(letter)) {
        meet_dashes();
      }
      // The letter is looked up again, since the steps above may have moved the index or replaced
      // the letters.
      if (letters_[index_].ends_line()) ++lines_since_leader_;
    }
  }

 private:
  // Leaves the scan on the run's last letter.
  LetterRange take_run(bool (*belongs)(const LETTER&)) {
    const int first = index_;
    while (index_ + 1 < letters_.count() && belongs(letters_[index_ + 1])) ++index_;
    return {first, index_};
  }

  void meet_leader() {
    const LETTER* next = letters_.at(index_ + 1);
    space_follows_leader_ = next && next->is_space();
    lines_since_leader_ = 0;
    if (column_ && column_->join(letters_[index_])) return;
    column_.emplace(letters_[index_]);
    zone_ = letters_[index_].zone;
    if (early_dots_ && column_->kind() == LeaderKind::dotted && letters_[early_dots_->first].zone == zone_) {
      const LetterRange dots = *std::exchange(early_dots_, std::nullopt);
      // The run lies before the current leader, so the index must follow the letters that close
      // up: six dots turned into one leader take it from 20 to 15.
      if (fits_column(dots)) index_ -= replace(dots);
    }
  }

  void meet_dots() {
    const LetterRange dots = take_run(is_dot);
    if (!column_) {
      // Only the first run of two or more dots is kept; later ones do not displace it.
      if (!early_dots_ && dots.last > dots.first) early_dots_ = dots;
    } else if (column_->kind() == LeaderKind::dotted && fits_column(dots)) {
      replace(dots);
      index_ = dots.first;
    }
  }

  void meet_dashes() {
    const LetterRange dashes = take_run(is_dash);
    if (column_ && column_->kind() != LeaderKind::dotted && fits_column(dashes)) {
      replace(dashes);
      index_ = dashes.first;
    }
  }

  bool fits_column(LetterRange run) const {
    // A single dot may be the leader of an entry whose title nearly fills the line, but it is
    // accepted only on the line of the last leader or the next one. A single dash is never
    // accepted.
    const bool lone_dot_allowed = column_->kind() == LeaderKind::dotted && lines_since_leader_ <= 1;
    const LETTER& last = letters_[run.last];
    return (run.last > run.first || lone_dot_allowed) && last.zone == zone_ && column_->ends_at(last.right()) &&
           letters_[run.first].left < column_->right();
  }

  bool takes_along(const LETTER* next) const {
    // The space behind the run goes too when the last leader had none after it, or when the space
    // itself reaches the column's end. Otherwise it stays, as it does after that leader.
    return next && is_inner_space(*next) && !is_leader(*next) &&
           (!space_follows_leader_ || column_->ends_at(next->right()));
  }

  // The leader ends up at the run's first index. Answers by how many letters the page shrank.
  int replace(LetterRange run) {
    tagRECT box;
    int ink_width = 0;
    for (const LETTER& letter : letters_.range(run.first, run.last)) {
      box |= letter.rect();
      ink_width += letter.width;
    }
    const int count = run.last - run.first + 1;
    const bool ends_line = letters_[run.last].ends_line();
    const int removed = count + takes_along(letters_.at(run.last + 1));
    const int neighbour = letters_.starts_line(run.first) ? run.first : run.first - 1;
    // The leader is inserted behind the letters to be removed while they still exist, because the
    // neighbour may be the run's own first letter. Deleting them then brings it to the run's first
    // index.
    letters_.container().InsertLeader(run.first + removed, neighbour, box, count, column_->kind());
    letters_.container().DeleteLetters(run.first, removed);

    LETTER& leader = letters_[run.first];
    leader.ends.set(LetterEnd::line, ends_line);
    leader.dash = static_cast<std::uint8_t>(ink_width / count);
    // Five dots 3 wide in a box of 35 leave 20 for four gaps, so the gap is 5. One dot has no gap,
    // and the test avoids a division by zero.
    leader.gap = static_cast<std::uint8_t>(count > 1 ? std::max(box.width() - ink_width, 0) / (count - 1) : 0);
    lines_since_leader_ = 0;
    return removed - 1;
  }

  PageLetters letters_;
  int index_ = 0;
  std::optional<LeaderColumn> column_;
  int zone_ = -1;  // of the column
  bool space_follows_leader_ = false;
  int lines_since_leader_ = 0;
  std::optional<LetterRange> early_dots_;  // the first entry of a list comes before its column is known
};

}  // namespace

void leaders_from_dot_runs(CPage& page) { RunReplacer(page).run(); }

}  // namespace zelk
