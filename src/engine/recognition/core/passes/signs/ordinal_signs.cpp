#include "engine/recognition/core/passes/signs/ordinal_signs.h"

#include <algorithm>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/core/passes/signs/raised_signs.h"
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

// In blurred print an "º" has the gaps of an "ª", so without a stop they are told by the classifiers, to which an "º"
// is a degree sign.
char16_t ending_behind_letter(char16_t last, const GRPNCH& pair) {
  if (!is_raised(*pair.group)) return u' ';
  const Gaps gaps(*pair.group);
  // With the bar, they look like nothing else, but the classifiers take them for a 2 or an "o".
  if (is_one_of(last, u"nN") && gaps.has_bar && gaps.count > 1) return gaps.count > 2 ? u'ª' : u'º';
  return char_of(pair) == u'°' && is_ring(gaps, *pair.group) ? u'º' : u' ';
}

// A degree sign also for an "º" without a bar. The classifiers take such signs for figures and quotation marks, too,
// but a clear figure is a power.
char16_t ending_behind_figure(const GRPNCH& figure, const GRPNCH& pair) {
  const char16_t read = char_of(pair);
  const RaisedSign sign(*pair.group, *figure.group);
  if (!sign.is_raised) return u' ';
  if (sign.has_bar && (sign.is_ring || sign.is_a)) return sign.is_a ? u'ª' : u'º';
  if (read == u'a' || (sign.is_a && is_one_of(read, u"°Q0124*@\"'“”‘’"))) return u'ª';
  return read == u'°' || (sign.is_ring && is_one_of(read, u"oeQ09")) ? u'°' : u' ';
}

// Whether the scale, minutes or coordinates follow the ring behind a number, or it is no whole one.
bool is_surely_degree(std::u16string_view number, std::u16string_view rest, std::u16string_view next) {
  constexpr std::size_t longest_ordinal = 2;  // in figures; "180°" is common
  if (!std::ranges::all_of(number, ChrUIsDigit) || number.size() > longest_ordinal) return true;
  if (!rest.empty()) return !is_one_of(rest.front(), u",.;:)");
  if (next.empty()) return false;
  const bool is_capital = is_one_of(next.front(), number.size() > 1 ? u"CFKNSEOW" : u"CF");
  return ChrUIsDigit(next.front()) || (is_capital && (next.size() == 1 || !ChrUIsAlpha(next[1])));
}

// Temperatures and angles mostly have two figures. "5º" is a floor, and so is "5º piso".
double ordinal_bias(std::size_t figures, std::u16string_view next) {
  constexpr double of_one_figure = 5.2;
  constexpr double before_noun = 2.4;
  constexpr int shortest_noun = 5;  // as against "45° más"
  const bool precedes_noun = std::ranges::count_if(next, ChrUIsLower) >= shortest_noun && ChrUIsLower(next.front());
  return (figures == 1 ? of_one_figure : 0) + (precedes_noun ? before_noun : 0);
}

class EndingFinder {
 public:
  explicit EndingFinder(std::u16string_view endings) : endings_(endings) {}

  void find(WORD_CH& reading, std::u16string_view next) {
    std::vector<GRPNCH*> letters;
    std::u16string text;
    for (GRPNCH& pair : reading.pairs()) {
      if (!pair.group || !pair.choice || pair.choice->is(no_space_char)) continue;
      letters.push_back(&pair);
      text += char_of(pair);
    }
    for (std::size_t i = 1; i < letters.size(); ++i) {
      const char16_t last = text[i - 1];
      if (i + 1 < text.size() && ChrUIsAlNum(text[i + 1])) continue;
      if (last == u'.') {
        if (i > 1 && ChrUIsAlNum(text[i - 2])) put(ending_behind_stop(*letters[i]), *letters[i], reading);
      } else if (ChrUIsDigit(last) || (i == 1 && is_one_of(last, u"lI"))) {
        const std::u16string number = (i == 1 ? u"1" : text.substr(0, i));
        const char16_t ending = ending_behind_figure(*letters[i - 1], *letters[i]);
        if (ending == u'°' && !is_surely_degree(number, std::u16string_view(text).substr(i + 1), next)) {
          const RaisedSign ring(*letters[i]->group, *letters[i - 1]->group);
          open_rings_.push_back({letters[i - 1], letters[i], &reading, ring.likeness_to_o, ordinal_bias(i, next)});
        } else if (put(ending, *letters[i], reading) && !ChrUIsDigit(last)) {
          read_as(u"1", *letters[i - 1], reading);
        }
      } else if (ChrUIsAlpha(last)) {
        put(ending_behind_letter(last, *letters[i]), *letters[i], reading);
      }
    }
  }

  // The rings of a page are mostly of one kind, and the print of one tells little.
  void settle_open_rings() const {
    double sum = 0;
    for (const OpenRing& ring : open_rings_) sum += ring.likeness_to_o;
    const double mean = sum / std::max<double>(open_rings_.size(), 1);
    for (const OpenRing& ring : open_rings_) {
      const double likeness = (ring.likeness_to_o + mean) / 2 + ring.bias;
      if (likeness > 0 && put(u'º', *ring.sign, *ring.reading) && !holds_figure(*ring.figure))
        read_as(u"1", *ring.figure, *ring.reading);
    }
  }

 private:
  // One that only the print can tell.
  struct OpenRing {
    GRPNCH* figure;
    GRPNCH* sign;
    WORD_CH* reading;
    double likeness_to_o;
    double bias;  // by what is around it
  };

  // Whether it is one of those looked for.
  bool put(char16_t ending, GRPNCH& sign, WORD_CH& reading) const {
    if (!is_one_of(ending, endings_)) return false;
    if (!sign.choice->is(ending)) read_as({&ending, 1}, sign, reading);
    return true;
  }

  std::u16string_view endings_;
  std::vector<OpenRing> open_rings_;
};

std::u16string_view next_on_line(const PARA_CH& words, int at) {
  if (at + 1 >= words.grp_count()) return {};
  const auto& [word, reading] = words[at + 1];
  return word && reading && word->first_break->line == words[at].word->first_break->line
             ? std::u16string_view(reading->string())
             : std::u16string_view();
}

}  // namespace

void restore_raised_endings(const POLY_BASE_ILIST& regions, std::u16string_view endings) {
  EndingFinder finder(endings);
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    const PARA_CH& words = region.para();
    for (int i = 0; i < words.grp_count(); ++i) {
      const auto& [word, reading] = words[i];
      if (!word || !reading || word->flag(WORDGRP_FLAGS::fixed)) continue;
      finder.find(*reading, next_on_line(words, i));
    }
  }
  finder.settle_open_rings();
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
