// A line for the word, and one for each of its letters.

#include "engine/model/font/font_samples_debug.h"

#include <cstdio>

#include "engine/model/font/font_stats.h"
#include "engine/model/word/word_group.h"
#include "host/base/threshold.h"
#include "host/language/utf8.h"

namespace zelk {
namespace {

ARRAY_THRESHOLD _fcon_fontstat_dump{"_fcon_fontstat_dump"};  // writes a debug file

}  // namespace

FontSampleDump::FontSampleDump(const FONT_STAT& font, const WORDGRP& word) : font_(font) {
  // Append mode lets the lists of successive words follow one another in the same file. With an
  // empty tunable nothing is opened, and the null file_ turns add into a no-op.
  if (!_fcon_fontstat_dump.empty()) file_ = open_debug_file(_fcon_fontstat_dump.value(), "a");
  if (file_) std::fprintf(file_.get(), "Word: %d,%d\t%d\n", word.box.left, word.box.top, font.index);
}

void FontSampleDump::add(const CLUMPGRP& letter, const CLASS_CH& choice, int class_index, double drift) const {
  if (!file_) return;
  const int perimeter = letter.start->perimeter();
  // FONT_STAT::add_word calls this after add_ink, so the two means at the end already include this
  // letter, while area, perimeter and their product with the drift are the letter's own. A class
  // that the font lacks prints zeros.
  std::fprintf(file_.get(), "\t%s\tser: %d\tsans: %d\ta: %d\tp: %d\td: %f\tpd: %f\tboldness: %f\tdrifts: %f\n",
               to_utf8(choice.get_str().substr(0, 1)).c_str(), letter.flag(CLUMPGRP_FLAGS::serif),
               letter.flag(CLUMPGRP_FLAGS::sans_serif), letter.start->area(), perimeter, drift, perimeter * drift,
               font_.ch_boldness(class_index).mean, font_.ch_drift(class_index).mean);
}

}  // namespace zelk
