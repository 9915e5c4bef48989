// The table of the fonts' weights after each step of clustering, and their traces.

#include "engine/recognition/core/fonts/clustering_debug.h"

#include <algorithm>
#include <fstream>
#include <string>

#include "engine/model/font/font_manager.h"
#include "engine/recognition/core/fonts/clustering_steps.h"
#include "engine/recognition/core/fonts/word_letters.h"
#include "engine/run/global_info.h"
#include "host/services/files.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// For debugging: pictures, files and log entries.
INT_THRESHOLD fontmgr_debug_bold{"fontmgr_debug_bold", 0};
// Logs the initial fonts. It works without fontmgr_debug_bold.
INT_THRESHOLD fontmgr_trace{"fontmgr_trace", 0};
// Logs the fonts that font_mgr holds at the end of clustering.
INT_THRESHOLD fontmgr_log_fonts{"fontmgr_log_fonts", 0};

// The stream is a temporary, so the file is closed and its text written out before the call
// returns.
void append(const std::string& text) {
  if (fontmgr_debug_bold) std::ofstream(debug_path("font_boldness.txt"), std::ios::app) << text;
}

// The values stand in the order of the header that dump_initial_fonts writes, so the two have to
// change together. The stroke count serves twice, as stroke_count and as bd_cnt.
std::string row_of(const FONT_STAT& font) {
  return formatted("%d\t\t\t%f\t%d\t%f\t%d\t%f\t%d\t%f\t%d\n", font.bold_vote, font.stroke_width.mean,
                   font.stroke_width.count, font.filledness.mean, font.filledness.count, font.get_boldness2(),
                   font.stroke_width.count, font.get_cap_height(), font.sans_count);
}

}  // namespace

void dump_initial_fonts(const FONT_STAT_LIST& fonts) {
  append("rel_boldness\tstroke_width\tstroke_count\tfilledness\tfd_cnt\tboldness\tbd_cnt\tsize\tno_serif\n");
  dump_fonts("initial fonts:\n", fonts);
  if (fontmgr_trace) std::ranges::for_each(fonts, &FONT_STAT::log_stats);
}

// The flag is tested here as well as in append, to save formatting rows that would be thrown away.
void dump_fonts(const char* caption, const FONT_STAT_LIST& fonts) {
  if (!fontmgr_debug_bold) return;
  std::string text = caption;
  for (const FONT_STAT& font : fonts) text += row_of(font);
  append(text);
}

void dump_watched_word(const POLY_BASE_ILIST& regions, const FONT_STAT_LIST& fonts) {
  if (!fontmgr_debug_bold) return;
  for_each_run(regions, [&](const WORDBRK& run, const POLY_REGN&) {
    if (!GlobalInfo::area_of_interest.value().contains(run.box)) return;
    // Until remap_fonts has run, a run's number refers to the list; afterwards it refers to
    // font_mgr. A number without a font still gets its fontindex line, but no row.
    const FONT_STAT* font = fonts.empty() ? font_mgr.nfont_from_index(run.font)
                                          : std::ranges::find(fonts, run.font, &FONT_STAT::index).get();
    append(formatted("fontindex: %d\n", run.font) + (font ? row_of(*font) : ""));
  });
}

// Closes the dump of one clustering. It is not reached when clustering stops after the initial
// fonts.
void finish_font_dump() { append("----------\n\n\n"); }

void log_final_fonts() {
  if (fontmgr_log_fonts) for_each_font([](const FONT_STAT& font) { font.log_stats(); });
}

}  // namespace zelk
