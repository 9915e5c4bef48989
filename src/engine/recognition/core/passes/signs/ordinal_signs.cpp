#include "engine/recognition/core/passes/signs/ordinal_signs.h"

#include <algorithm>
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
    has_bar = stands_on_bar(picture);
  }

  // Whether a stroke as wide as the letter lies under it, with white between them.
  static bool stands_on_bar(const PIXELS& picture) {
    const auto ink_in = [&](int y) {
      int ink = 0;
      for (int x = 0; x < picture.x_size(); ++x) ink += picture.is_black(x, y);
      return ink;
    };
    int y = picture.y_size() - 1;
    int widest = 0;
    for (; y >= 0 && ink_in(y) > 0; --y) widest = std::max(widest, ink_in(y));
    return 5 * (picture.y_size() - y - 1) <= picture.y_size() && 2 * y > picture.y_size() &&
           4 * widest >= 3 * picture.x_size();
  }

  int count = 0;
  int widest = 0;
  int centre = 0;
  bool is_closed = false;  // on the left, where a 2 is open
  bool has_bar = false;
};

bool is_ring(const Gaps& gaps, const CLUMPGRP& letter) {
  constexpr double least_of_ring = 0.37;  // of the width; the gaps of an "ª" have up to 0.31
  return gaps.is_closed && gaps.widest >= least_of_ring * letter.box.width();
}

// Footnotes have their figures there, and speech its quotation marks, which have no gaps.
char16_t ending_behind_stop(const GRPNCH& pair) {
  const char16_t read = char_of(pair);
  if (!is_one_of(read, u"°ºªaonQ2\"“”") || !is_raised(*pair.group)) return u' ';
  const Gaps gaps(*pair.group);
  if (gaps.count > 2) return u'ª';  // and a bar
  if (is_ring(gaps, *pair.group)) return u'º';
  return gaps.count > 0 && read != u'2' ? u'ª' : u' ';
}

// Temperatures and angles mostly have two figures, or their scale, minutes or coordinates follow. "5º" is a floor.
bool is_ordinal(std::u16string_view number, std::u16string_view rest, std::u16string_view next) {
  return number.size() == 1 && (rest.empty() || is_one_of(rest.front(), u",.;:)")) && next != u"C" && next != u"F" &&
         (next.empty() || !ChrUIsDigit(next.front()));
}

// In blurred print an "º" has the gaps of an "ª", so without a stop they are told by the classifiers, to which an "º"
// is a degree sign. Letters of footnotes stand behind words, and not behind numbers.
char16_t ending_behind(char16_t last, const GRPNCH& pair, bool may_be_ordinal) {
  const char16_t read = char_of(pair);
  const bool follows_figure = ChrUIsDigit(last);
  // With the bar, they look like nothing else, but the classifiers take them for a 2 or an "o".
  if ((follows_figure || is_one_of(last, u"nN")) && is_raised(*pair.group)) {
    const Gaps gaps(*pair.group);
    if (gaps.has_bar && gaps.count > 1) return gaps.count > 2 ? u'ª' : u'º';
  }
  if (!is_one_of(read, follows_figure ? u"°aoQ" : u"°") || !is_raised(*pair.group)) return u' ';
  const Gaps gaps(*pair.group);
  if (read == u'a') return gaps.count > 0 ? u'ª' : u' ';
  if (!is_ring(gaps, *pair.group)) return u' ';
  return !follows_figure || may_be_ordinal ? u'º' : u'°';
}

void restore_raised_endings(WORD_CH& reading, std::u16string_view next, std::u16string_view endings) {
  const std::span<GRPNCH> pairs = reading.pairs();
  for (std::size_t i = 1; i < pairs.size(); ++i) {
    const char16_t last = char_at(pairs, i - 1);
    if (ChrUIsAlNum(char_at(pairs, i + 1))) continue;
    char16_t ending = u' ';
    if (last == u'.' && i > 1 && ChrUIsAlNum(char_at(pairs, i - 2))) {
      ending = ending_behind_stop(pairs[i]);
    } else if (ChrUIsAlNum(last)) {
      const std::u16string_view text = reading.string();
      ending = ending_behind(last, pairs[i],
                             text.size() == pairs.size() && is_ordinal(text.substr(0, i), text.substr(i + 1), next));
    }
    if (is_one_of(ending, endings) && !pairs[i].choice->is(ending)) read_as({&ending, 1}, pairs[i], reading);
  }
}

}  // namespace

void restore_raised_endings(const POLY_BASE_ILIST& regions, std::u16string_view endings) {
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    const PARA_CH& words = region.para();
    for (int i = 0; i < words.grp_count(); ++i) {
      const auto& [word, reading] = words[i];
      if (!word || !reading || word->flag(WORDGRP_FLAGS::fixed)) continue;
      const WORD_CH* next = i + 1 < words.grp_count() ? words[i + 1].reading : nullptr;
      restore_raised_endings(*reading, next ? std::u16string_view(next->string()) : std::u16string_view(), endings);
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
