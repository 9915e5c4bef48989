#include "engine/recognition/core/passes/signs/ordinal_signs.h"

#include <algorithm>
#include <array>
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

// Of these characters, which the classifiers have for it.
char16_t raised_ending(const GRPNCH& pair, std::u16string_view answers) {
  constexpr double least_of_ring = 0.37;  // of the width; the gaps of an "ª" have up to 0.31
  const char16_t read = char_of(pair);
  if (!is_one_of(read, answers) || !is_raised(*pair.group)) return u' ';
  const Gaps gaps(*pair.group);
  if (gaps.count > 2) return u'ª';  // and a bar
  if (gaps.is_closed && gaps.widest >= least_of_ring * pair.group->box.width()) return u'º';
  return gaps.count > 0 && read != u'2' ? u'ª' : u' ';
}

// Whether the ring behind a number may be a degree sign: before its scale or minutes, behind a fraction, in a list of
// temperatures, or behind an angle. "5º" is a floor, and in "25º aniversario" a word follows.
bool may_be_degrees(std::u16string_view number, std::u16string_view rest, std::u16string_view next) {
  constexpr std::array<std::u16string_view, 4> angles{u"30", u"45", u"60", u"90"};
  if (number.size() > 2 || !std::ranges::all_of(number, ChrUIsDigit) || std::ranges::count(angles, number)) return true;
  if (!rest.empty() && is_one_of(rest.front(), u"'’′\"”″-–")) return true;
  const bool precedes_word = rest.empty() && next.size() > 1 && ChrUIsAlpha(next.front());
  return next == u"C" || next == u"F" || (number.size() > 1 && !precedes_word);
}

void restore_raised_endings(WORD_CH& reading, std::u16string_view next) {
  const std::span<GRPNCH> pairs = reading.pairs();
  for (std::size_t i = 1; i < pairs.size(); ++i) {
    const char16_t last = char_at(pairs, i - 1);
    if (ChrUIsAlNum(char_at(pairs, i + 1))) continue;
    char16_t ending = u' ';
    if (last == u'.' && i > 1 && ChrUIsAlNum(char_at(pairs, i - 2))) {
      // Footnotes have their figures there, and speech its quotation marks, which have no gaps.
      ending = raised_ending(pairs[i], u"°ºªaonQ2\"“”");
    } else if (ChrUIsAlNum(last)) {
      const std::u16string& text = reading.string();
      // Letters also have letters of footnotes there.
      ending = raised_ending(pairs[i], ChrUIsDigit(last) ? u"°ªaoQ" : u"°");
      if (ChrUIsDigit(last) && text.size() == pairs.size() && ending == u'º' &&
          may_be_degrees(std::u16string_view(text).substr(0, i), std::u16string_view(text).substr(i + 1), next))
        ending = u'°';
    }
    if (ending != u' ' && !pairs[i].choice->is(ending)) read_as({&ending, 1}, pairs[i], reading);
  }
}

}  // namespace

void restore_raised_endings(const POLY_BASE_ILIST& regions) {
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    const PARA_CH& words = region.para();
    for (int i = 0; i < words.grp_count(); ++i) {
      const auto& [word, reading] = words[i];
      if (!word || !reading || word->flag(WORDGRP_FLAGS::fixed)) continue;
      const WORD_CH* next = i + 1 < words.grp_count() ? words[i + 1].reading : nullptr;
      restore_raised_endings(*reading, next ? std::u16string_view(next->string()) : std::u16string_view());
    }
  }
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
