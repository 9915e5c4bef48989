// AMM's traces and pictures. None of them changes a result.
#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>

#include "engine/model/choice/choice.h"
#include "engine/recognition/classify/amm/prototype.h"
#include "host/base/threshold.h"
#include "host/services/log.h"

namespace zelk {

enum class AmmDebug {
  trace_search = 0,
  trace_samples = 1,
  trace_scores = 2,
  trace_learning = 3,
  show_scores = 4,  // These two for amm_score_debug_pair.
  show_best_score = 5,
  show_best_answer = 6,
  show_learning = 8,  // These two for amm_learning_debug_pair.
  show_each_sample = 9,
};

inline Flags<AmmDebug> amm_debug_mask;

// A class of one or two characters, the first in the low 16 bits.
inline INT_THRESHOLD amm_score_debug_pair{"amm_score_debug_pair", 0};
inline INT_THRESHOLD amm_learning_debug_pair{"amm_learning_debug_pair", 0};
inline BOOL_THRESHOLD amm_show_each_sample{"amm_show_each_sample", false};
inline INT_THRESHOLD amm_shown_serial{"amm_shown_serial", 0};  // Setting it draws that prototype.

struct AmmCounters {
  long long classifications = 0;
  long long prototype_matches = 0;
  long long sample_matches = 0;
  long long node_matches = 0;
};

inline AmmCounters amm_counters;

inline bool is_debug_pair(const CLASS_CH& label, int pair) {
  return pair != 0 && label.get_ch() == (pair & 0xffff) &&
         (label.length() == 1 || (label.length() == 2 && label.get_ch(1) == (pair >> 16 & 0xffff)));
}

template <class... Values>
void amm_trace(AmmDebug topic, const char* format, Values... values) {
  if (amm_debug_mask.has(topic)) log_message(LogLevel::trace, format, values...);
}

void mm_trace_learning(const MM_PROTO& prototype);
void mm_show_match(int alignment, bool second_bitmap, int shift, const MM_PATTERN& pattern, const MM_DATA& sample);
void mm_show_learning(const MM_SAMP& sample, const MM_PROTO* prototype);  // The prototype may be null.
void mm_show_proto_by_serial();

// A tool may set this to be shown each prototype by mm_show_protos, and then a null image.
inline void (*mm_display_hook)(const PIXELS* image, char16_t character, int serial) = nullptr;

// Writes a picture of every prototype to the debug folder.
void mm_dump_protos();
// A class's name for a file; capitals get a "c" in front, for file systems that ignore case.
std::string mm_char_file_name(std::u16string_view text);
// Heads a table of alignments; false if it could not be written.
bool mm_write_table_header(std::FILE* file);

}  // namespace zelk
