#include "engine/recognition/core/passes/signs/ordinal_signs.h"

#include <cstddef>
#include <span>
#include <string_view>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/image/pixels.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// As high as the small letters or higher, and clear of the baseline.
bool is_raised(const CLUMPGRP& group) {
  const Sublines& lines = group.start->sublines;
  return lines.known() && 4 * (lines.baseline - group.box.bottom) >= lines.x_height() &&
         4 * (lines.x_line - group.box.top) >= lines.x_height() && 3 * group.box.height() >= lines.x_height();
}

// The rows of white between the strokes of a letter, at the middle of its width. An "º" has one gap, which it encloses,
// and an "ª" a low one on either side of a stroke. In bold print and scans they may touch the bar that some faces set
// under them.
struct Gaps {
  explicit Gaps(const CLUMPGRP& letter) {
    PIXELS picture;
    letter.render(picture);
    const int middle = picture.x_size() / 2;
    int last_ink = -1;
    for (int y = 0; y < picture.y_size(); ++y) {
      if (!picture.is_black(middle, y)) continue;
      if (last_ink >= 0 && y - last_ink - 1 > widest) {
        widest = y - last_ink - 1;
        centre = (y + last_ink) / 2;
      }
      count += last_ink >= 0 && y > last_ink + 1;
      last_ink = y;
    }
    for (int x = 0; x < middle; ++x) is_closed |= count > 0 && picture.is_black(x, centre);
  }

  int count = 0;
  int widest = 0;
  int centre = 0;
  bool is_closed = false;  // on the left, where a 2 is open
};

// Footnotes have their figures there, and speech its quotation marks, which have no gaps.
char16_t raised_ending(const GRPNCH& pair) {
  constexpr double least_of_ring = 0.37;  // of the width; the gaps of an "ª" have up to 0.31
  const char16_t read = char_of(pair);
  if (!is_one_of(read, u"°ºªaonQ2\"“”") || !is_raised(*pair.group)) return u' ';
  const Gaps gaps(*pair.group);
  if (gaps.is_closed && gaps.widest >= least_of_ring * pair.group->box.width()) return u'º';
  return gaps.count > 0 && read != u'2' ? u'ª' : u' ';
}

}  // namespace

void restore_raised_endings(const POLY_BASE_ILIST& regions) {
  for_each_reading(regions, [](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t i = 2; i < pairs.size(); ++i) {
      if (char_at(pairs, i - 1) != u'.' || !ChrUIsAlNum(char_at(pairs, i - 2)) || ChrUIsAlNum(char_at(pairs, i + 1)))
        continue;
      const char16_t ending = raised_ending(pairs[i]);
      if (ending != u' ' && !pairs[i].choice->is(ending)) read_as({&ending, 1}, pairs[i], reading);
    }
  });
}

void restore_greek_numbers(const POLY_BASE_ILIST& regions) {
  // Some may still be read as Latin letters.
  constexpr std::u16string_view figures = u"ΑΒΓΔΕΖΗΙABEZHIαβγεζηa";
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t i = 1; i < pairs.size(); ++i) {
      if (is_one_of(char_at(pairs, i), u"'’´") && is_one_of(char_at(pairs, i - 1), figures) &&
          (i == 1 || !ChrUIsAlNum(char_at(pairs, i - 2))) && !ChrUIsAlNum(char_at(pairs, i + 1)))
        read_as(u"΄", pairs[i], reading);
    }
  });
}

}  // namespace zelk
