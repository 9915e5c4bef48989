/*
 * Writes the height word counts of two lines to a text file, as a debugging aid that is off while
 * its threshold is empty.
 */
#include "engine/layout/textlines/making/line_merging_debug.h"

#include <cstdio>

#include "engine/layout/records/line_record.h"
#include "host/base/threshold.h"
#include "host/services/files.h"

namespace zelk {
namespace {

ARRAY_THRESHOLD save_sizeofheights{"_save_sizeofheights"};  // writes a debug file

}  // namespace

void save_height_word_counts(const BK_LINE& a, const BK_LINE& b) {
  if (save_sizeofheights.empty()) return;
  // If the file can't be opened, the counts are dropped silently.
  if (const File file = open_debug_file(save_sizeofheights.value(), "a")) {
    // Counts of 3 and 5 become two rows, `a` first, so the numbers must be read in pairs.
    std::fprintf(file.get(), "%d\n%d\n", a.height_words.size(), b.height_words.size());
  }
}

}  // namespace zelk
