#include "host/page/tables/side_notes.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>

#include "host/base/median.h"
#include "host/page/tables/cells/text_grid.h"
#include "host/page/zone_parts.h"

namespace zelk {
namespace {

using Lines = std::vector<PieceLine>;
using LinesByZone = std::map<int, Lines>;
using Cuts = std::map<int, std::set<int>>;  // heights, by zone

LinesByZone lines_by_zone(const CPage& page, const std::vector<TextPiece>& pieces) {
  std::map<int, Pieces> by_zone;
  for (const TextPiece& piece : pieces) {
    if (piece.zone < page.OCRZoneCount() && page.OCRZone(piece.zone).type == ZONETYPE::text) {
      by_zone[piece.zone].push_back(&piece);
    }
  }
  LinesByZone lines;
  for (const auto& [zone, pieces_of_zone] : by_zone) lines[zone] = lines_of(pieces_of_zone);
  return lines;
}

tagRECT box_of(const Lines& lines) {
  tagRECT box;
  for (const PieceLine& line : lines) box |= bounds_of(line);
  return box;
}

int gap_above(const Lines& lines, std::size_t index) {
  return (bounds_of(lines[index - 1]).bottom + bounds_of(lines[index]).top) / 2;
}

// The first line of each.
std::vector<std::size_t> paragraphs_of(const Lines& lines) {
  constexpr double min_step = 1.2;  // in the usual steps from line to line
  std::vector<int> steps;
  for (std::size_t i = 1; i < lines.size(); ++i) {
    steps.push_back(lines[i].front()->baseline - lines[i - 1].front()->baseline);
  }
  const int usual = median_of(steps);
  std::vector<std::size_t> paragraphs{0};
  for (std::size_t i = 1; i < lines.size(); ++i) {
    if (steps[i - 1] > min_step * usual) paragraphs.push_back(i);
  }
  return paragraphs;
}

// The number of paragraphs that have a note beside them, or 0 unless each note has a paragraph of its own. Notes at the
// left begin with theirs. What is level with no line stands over the notes, as "Who" does, or over the paragraphs.
std::size_t part_noted_paragraphs(const Lines& text, const Lines& notes, std::set<int>& cuts) {
  const std::vector<std::size_t> paragraphs = paragraphs_of(text);
  std::set<std::size_t> noted;
  for (const PieceLine& note : notes) {
    const auto line =
        std::ranges::find_if(text, [&](const PieceLine& each) { return share_baseline(*note.front(), *each.front()); });
    if (line == text.end()) continue;
    const std::size_t index = line - text.begin();
    const std::size_t paragraph = std::ranges::upper_bound(paragraphs, index) - paragraphs.begin() - 1;
    const bool is_left = note.front()->box.right <= line->front()->box.left;
    if ((is_left && index != paragraphs[paragraph]) || !noted.insert(paragraph).second) return 0;
  }
  for (const std::size_t paragraph : noted) {
    if (paragraph > 0) cuts.insert(gap_above(text, paragraphs[paragraph]));
    if (paragraph + 1 < paragraphs.size()) cuts.insert(gap_above(text, paragraphs[paragraph + 1]));
  }
  return noted.size();
}

// Adds where the text and the notes beside it are to be cut. Whatever else stands there makes them columns.
std::size_t cut_at_notes(int zone, const LinesByZone& texts, Cuts& cuts) {
  const Lines& text = texts.at(zone);
  const tagRECT box = box_of(text);
  Lines notes;
  Cuts own_cuts;
  for (const auto& [other_zone, other] : texts) {
    const tagRECT other_box = box_of(other);
    if (other_zone == zone || other_box.v_overlap(box) <= 0) continue;
    if (other_box.h_overlap(box) > 0 || 2 * other_box.width() >= box.width()) return 0;
    notes.insert(notes.end(), other.begin(), other.end());
    for (std::size_t i = 1; i < other.size(); ++i) own_cuts[other_zone].insert(gap_above(other, i));
  }
  const std::size_t count = part_noted_paragraphs(text, notes, own_cuts[zone]);
  if (count == 0) return 0;
  for (const auto& [index, heights] : own_cuts) cuts[index].insert(heights.begin(), heights.end());
  return count;
}

// The notes and the paragraphs may each ask for a cut in the same white.
std::vector<int> cuts_between_letters(const CPage& page, int index, const std::set<int>& cuts) {
  std::set<int> middles;
  for (const LETTER& letter : page.GetText()) {
    if (letter.zone == index && !letter.is_space()) middles.insert(letter.rect().centre_y());
  }
  std::vector<int> heights;
  for (const int cut : cuts) {
    const auto next = middles.lower_bound(cut);
    if (next == middles.begin() || next == middles.end()) continue;
    if (heights.empty() || *std::prev(next) >= heights.back()) heights.push_back(cut);
  }
  return heights;
}

void cut_zone(CPage& page, int index, const std::set<int>& cuts) {
  const std::vector<int> heights = cuts_between_letters(page, index, cuts);
  if (heights.empty()) return;
  part_zone(page, index, heights.size() + 1, [&](const LETTER& letter) {
    return std::ranges::upper_bound(heights, letter.rect().centre_y()) - heights.begin();
  });
}

}  // namespace

void part_paragraphs_with_notes(CPage& page) {
  constexpr std::size_t min_notes = 2;
  const std::vector<TextPiece> pieces = text_pieces(page);
  const LinesByZone texts = lines_by_zone(page, pieces);
  Cuts cuts;
  std::size_t count = 0;
  for (const auto& [zone, text] : texts) count += cut_at_notes(zone, texts, cuts);
  std::erase_if(cuts, [](const auto& cut) { return cut.second.empty(); });
  if (count < min_notes) return;
  for (const auto& [zone, heights] : cuts) cut_zone(page, zone, heights);
}

}  // namespace zelk
