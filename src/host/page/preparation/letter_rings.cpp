// The ring of a "©" is the same shape, and its "c" is a letter, too, but the classifier knows the two as one. It also
// takes some numbers in rings for such signs. So rings of one size, as the steps of a manual have, are judged together.
#include "host/page/preparation/letter_rings.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <vector>

#include "host/base/band_index.h"
#include "host/image/components.h"
#include "host/page/preparation/letter_sense.h"
#include "host/page/preparation/page_scale.h"

namespace zelk {
namespace {

bool may_be_ring(const tagRECT& box) {
  constexpr int smallest = usual_text_height * 4 / 3;
  constexpr int largest = usual_text_height * 5;
  const auto [shorter, longer] = std::minmax({box.width(), box.height()});
  return shorter >= smallest && longer <= largest && 10 * (longer - shorter) <= longer;
}

// Whether the run lies near the circle that fills the box. Those of a disc run through its middle.
bool lies_on_circle(const PixelRun& run, int y, const tagRECT& box) {
  constexpr double innermost = 0.7;  // in radii
  constexpr double outermost = 1.1;
  const double radius = (box.width() + box.height()) / 4.0;
  const double dy = (y + 0.5 - (box.top + box.bottom) / 2.0) / radius;
  const auto is_near = [&](int x) {
    const double dx = (x + 0.5 - (box.left + box.right) / 2.0) / radius;
    const double distance = dx * dx + dy * dy;
    return distance >= innermost * innermost && distance <= outermost * outermost;
  };
  return is_near(run.start) && is_near((run.start + run.end) / 2) && is_near(run.end - 1);
}

std::vector<bool> find_rings(const Components& marks) {
  std::vector<bool> are_rings;
  for (const Component& mark : marks) are_rings.push_back(may_be_ring(mark.box));
  marks.for_each_run([&](int mark, int y, const PixelRun& run) {
    if (are_rings[mark] && !lies_on_circle(run, y, marks[mark].box)) are_rings[mark] = false;
  });
  return are_rings;
}

// A clock's hands, a smile or the dot of a radio button are no letters.
bool may_be_letters_in(const tagRECT& ring, const std::vector<tagRECT>& contents) {
  const auto may_be_letter = [&](const tagRECT& letter) {
    return ring.contains(letter) && 2 * letter.height() >= usual_text_height && 4 * letter.height() >= ring.height();
  };
  return !contents.empty() && std::ranges::all_of(contents, may_be_letter);
}

struct LetterRing {
  int mark;  // its number among the marks of the page
  tagRECT box;
  bool is_sign;            // is known together with what it holds
  bool is_round_a_letter;  // what it holds is known, and it is no sign
};

std::vector<LetterRing> find_letter_rings(const Components& marks, const CImage& page, const LanguageSet& languages) {
  const std::vector<bool> are_rings = find_rings(marks);
  if (std::ranges::find(are_rings, true) == are_rings.end()) return {};
  BandIndex rows;
  for (const Component& mark : marks) rows.add(mark.box.top, mark.box.bottom);
  const auto are_known = [&](std::span<const tagRECT> boxes) {
    return share_of_known_letters(page, boxes, languages) == 1;
  };
  std::vector<LetterRing> found;
  for (int i = 0; i < marks.size(); ++i) {
    if (!are_rings[i]) continue;
    const tagRECT& ring = marks[i].box;
    std::vector<tagRECT> contents;
    for (const int other : rows.near(ring.top, ring.bottom)) {
      if (other != i && marks[other].box.overlaps(ring)) contents.push_back(marks[other].box);
    }
    if (!may_be_letters_in(ring, contents)) continue;
    const bool is_sign = are_known({&ring, 1});
    found.push_back({i, ring, is_sign, !is_sign && are_known(contents)});
  }
  return found;
}

bool are_of_one_size(const tagRECT& ring, const tagRECT& other) {
  constexpr int tolerance = 2;  // in pixels
  return std::abs(ring.width() - other.width()) <= tolerance && std::abs(ring.height() - other.height()) <= tolerance;
}

}  // namespace

void wipe_rings_round_letters(EditedPage page, const LanguageSet& languages) {
  const Components marks(page);
  const std::vector<LetterRing> rings = find_letter_rings(marks, page, languages);
  std::vector<bool> are_wiped(marks.size());
  for (const LetterRing& ring : rings) {
    int balance = 0;
    for (const LetterRing& other : rings) {
      if (are_of_one_size(ring.box, other.box)) balance += other.is_round_a_letter - other.is_sign;
    }
    are_wiped[ring.mark] = balance > 0;
  }
  if (std::ranges::find(are_wiped, true) == are_wiped.end()) return;
  CImage& changed = page.change();
  marks.for_each_run([&](int mark, int y, const PixelRun& run) {
    if (are_wiped[mark]) fill_bits(changed.row(y), run.start, run.end, false);
  });
}

}  // namespace zelk
