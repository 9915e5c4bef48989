// A line that runs through words is their strokes, or their underline, or two lines that were joined across them.
#include <algorithm>
#include <optional>

#include "engine/postprocess/lines/vote_records.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr double vertical_stroke_share = 0.9;
constexpr double underline_share = 0.5;
// An underline lies at least this many times as far from the top of its word as from the bottom.
constexpr int underline_depth_ratio = 5;

struct CrossedWords {
  std::vector<tagRECT> words;
  int covered = 0;  // of the line's length
  bool at_bottom = true;
};

CrossedWords words_crossed_by(const CVoteLine& line, const DirectedPage& page) {
  const int limit = page.min_word_side();
  CrossedWords crossed;
  for (const tagRECT& word : page.words()) {
    const int from = std::max(line.start.along, word.left);
    const int to = std::min(line.end.along, word.right);
    if (from >= to || std::min(word.width(), word.height()) < limit) continue;
    const auto [least, greatest] = std::minmax({line.across_at(from), line.across_at(to)});
    if (greatest < word.top || least > word.bottom) continue;
    const double middle = (least + greatest) / 2;
    const double above = middle - line.width / 2 - word.top;
    const double below = word.bottom - middle;
    const bool is_the_line_itself = above < limit && below - line.width / 2 < limit;
    if (is_the_line_itself) continue;
    crossed.words.push_back(word);
    crossed.covered += to - from;
    crossed.at_bottom &= above >= underline_depth_ratio * below;
  }
  return crossed;
}

// True when the words account for the line.
bool explain_by_words(CVoteLine& line, const CrossedWords& crossed, bool vertical) {
  if (vertical ? crossed.covered > vertical_stroke_share * line.length() : crossed.covered == line.length()) {
    line.set_flag(within_words);
  } else if (!vertical && crossed.at_bottom && crossed.covered > underline_share * line.length()) {
    line.set_kind(LineKind::underline);
  } else {
    return false;
  }
  return true;
}

// Where the engine's rules stop on either side of a word.
struct RuleGap {
  std::optional<int> from;
  std::optional<int> to;
};

// Neither end when a rule runs through the word as well.
RuleGap gap_around(const tagRECT& word, const CVoteLine& line, const VoteLineList& group) {
  RuleGap gap;
  for (const CVoteLine& rule : group) {
    if (!rule.candidate() || rule.end.along <= line.start.along || rule.start.along >= line.end.along) continue;
    if (rule.end.along <= word.left) {
      gap.from = std::max(gap.from.value_or(0), rule.end.along);
    } else if (rule.start.along < word.right) {
      return {};
    } else if (!gap.to) {
      gap.to = rule.start.along;
    }
  }
  return gap;
}

void cut_at_word(const tagRECT& word, VoteLineList& group, std::size_t index) {
  CVoteLine& line = group[index];
  if (word.left >= line.end.along || word.right <= line.start.along) return;
  const RuleGap gap = gap_around(word, line, group);
  const auto point_at = [&](int along) { return LinePoint{along, round_to_int(line.across_at(along))}; };
  CVoteLine rest = line;
  if (gap.to) (gap.from ? rest : line).start = point_at(*gap.to);
  if (gap.from) line.end = point_at(*gap.from);
  if (!gap.from || !gap.to) return;
  const auto starts_later = [&](const CVoteLine& other) { return other.start.along > rest.start.along; };
  const auto place = std::find_if(group.begin() + index + 1, group.end(), starts_later);
  group.insert(place, std::move(rest));
}

}  // namespace

void check_lines_in_words(const DirectedPage& page, VoteGroups& groups) {
  for (VoteLineList& group : groups) {
    for (std::size_t index = 0; index < group.size(); ++index) {
      if (!group[index].accepted()) continue;
      const CrossedWords crossed = words_crossed_by(group[index], page);
      if (crossed.words.empty() || explain_by_words(group[index], crossed, page.vertical())) continue;
      for (const tagRECT& word : crossed.words) cut_at_word(word, group, index);
    }
  }
}

}  // namespace zelk
