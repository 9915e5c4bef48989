#include "engine/face/results/repeated_letters.h"

#include <algorithm>
#include <vector>

#include "host/base/band_index.h"
#include "host/page/page.h"

namespace zelk {
namespace {

bool is_users_text(const CZone& zone) { return zone.type == ZONETYPE::text && zone.user_zone >= 0; }

std::vector<bool> overlapping_zones(const CPage& page) {
  const std::span<const CZone> zones = page.ocr_zones();
  std::vector<bool> overlapping(zones.size());
  for (std::size_t i = 0; i < zones.size(); ++i) {
    if (!is_users_text(zones[i])) continue;
    for (std::size_t j = i + 1; j < zones.size(); ++j) {
      if (!is_users_text(zones[j]) || zones[i].user_zone == zones[j].user_zone) continue;
      if (zones[i].bounds().overlaps(zones[j].bounds())) overlapping[i] = overlapping[j] = true;
    }
  }
  return overlapping;
}

struct Line {
  tagRECT box;
  int zone = 0;
};

// The lines in the zones that overlap another, and the place of each letter's line; -1 for letters elsewhere.
struct Lines {
  Lines(std::span<const LETTER> letters, const std::vector<bool>& overlapping) {
    bool starts = true;
    for (const LETTER& letter : letters) {
      const bool counts = letter.zone < overlapping.size() && overlapping[letter.zone];
      if (counts && (starts || lines.back().zone != letter.zone)) lines.push_back({{}, letter.zone});
      starts = !counts || letter.ends_line();
      if (counts && !letter.is_space()) lines.back().box |= letter.rect();
      line_of.push_back(counts ? static_cast<int>(lines.size()) - 1 : -1);
    }
    for (const Line& line : lines) rows.add(line.box.top, line.box.bottom);
  }

  std::vector<Line> lines;
  std::vector<int> line_of;
  BandIndex rows;
};

// Whether `line` is the same text as `other`, or what the border of its zone has left of it.
bool gives_way(const Line& line, const Line& other) {
  constexpr double whole = 0.9;  // of the height; a lower line has lost something
  if (line.box.height() < whole * other.box.height()) return true;
  return other.box.height() >= whole * line.box.height() && line.zone > other.zone;
}

}  // namespace

void drop_repeated_letters(CPage& page) {
  const std::vector<bool> overlapping = overlapping_zones(page);
  if (std::ranges::find(overlapping, true) == overlapping.end()) return;
  const std::span<const LETTER> letters = page.GetText();
  const Lines found(letters, overlapping);
  const auto is_repeated = [&](std::size_t index) {
    if (found.line_of[index] < 0) return false;
    const Line& own = found.lines[found.line_of[index]];
    const tagRECT box = letters[index].rect();
    return std::ranges::any_of(found.rows.near(box.top, box.bottom), [&](int place) {
      const Line& other = found.lines[place];
      return other.zone != own.zone && other.box.contains_pixel(box.centre_x(), box.centre_y()) &&
             page.OCRZone(other.zone).PntInZone(box.centre_x(), box.centre_y()) >= 0 && gives_way(own, other);
    });
  };

  // A space goes with the letter before it, and a line end stays only behind a letter of its line.
  std::vector<LETTER> kept;
  bool keeps_last = true;
  bool keeps_line = false;
  for (std::size_t i = 0; i < letters.size(); ++i) {
    const LETTER& letter = letters[i];
    if (!letter.is_space()) keeps_last = !is_repeated(i);
    keeps_line |= keeps_last && !letter.is_space();
    if (letter.ends_line() ? keeps_line : keeps_last) kept.push_back(letter);
    if (letter.ends_line()) keeps_line = false;
  }
  page.GetLetters().Attach(std::move(kept));
}

}  // namespace zelk
