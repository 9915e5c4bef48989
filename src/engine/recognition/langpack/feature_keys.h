// The keys by which the language pack's trees are looked up. A key is a number whose digits are small features; each
// `_dims` gives their radixes, most significant first. Changing one invalidates the trained model.
#pragma once

#include <array>
#include <string>

#include "engine/model/font/font_stats.h"
#include "engine/recognition/langpack/model_tables.h"
#include "engine/recognition/langpack/word_poset.h"

namespace zelk {

class LANGPACK;
class PARA_CH;
class POLY_REGN;

template <std::size_t Count>
constexpr int pack_key(const std::array<int, Count>& dims, const std::array<int, Count>& digits) {
  int key = 0;
  for (std::size_t i = 0; i < Count; ++i) key = key * dims[i] + digits[i];
  return key;
}

// What each classifier says to one string.
struct Agreement {
  enum Level {
    silent = 0,  // for CSEL also its reject
    first_rank = 1,
    lower_rank = 2,
    sisits_disagrees = 2,
    disagrees = 3,  // CSEL, ZPX and AMM
    pcc_rejects = 3,
    pcc_disagrees = 4,
    amm_rejects = 4,
  };

  int csel = silent;
  int zpx = silent;
  int pcc = silent;
  int sisits = silent;
  int amm = silent;
  const CLASS_CH* amm_match = nullptr;
};
Agreement agreement_on(const CLASS_CH& choice, const CLUMPGRP& group);

// Class trees. The table is the class of the choice.
inline constexpr std::array comb_dims{4, 4, 5, 3, 5};  // CSEL, ZPX, PCC, SISITS, AMM
inline constexpr std::array precomb_dims{4, 8};        // CSEL; 3 + PCC, or ZPX when PCC is silent
int comb_kcon(const Agreement& agreement);
int precomb_kcon(const Agreement& agreement);
std::string comb_kcon_str(const CLASS_CH& choice, const CLUMPGRP& group);
constexpr bool is_pre(COMB_TYPES type) { return type <= COMB_TYPES::PreVP; }

// I/1 trees. The table is 0 for "I" and 1 for "1". CSEL has one digit, the others one each for "I", "l" and "1".
inline constexpr std::array comb_Il1_dims{3, 3, 3, 3, 3, 3, 3, 3, 3, 3};  // CSEL, ZPX, PCC, AMM
inline constexpr std::array precomb_Il1_dims{3, 3, 3, 3, 2};              // CSEL, PCC or ZPX, whether it is ZPX
int comb_Il1_kcon(const CLUMPGRP& group);
int precomb_Il1_kcon(const CLASS_CH& choice, const CLUMPGRP& group);

// Segmentation trees. The table is the class of `choice`: top_seg_ch for the two "pre" trees, any choice for
// wseg_kcon, and judged_choice for the others.
const CLASS_CH& judged_choice(const CLUMPGRP& group);

inline constexpr std::array fixed_pitch_dims{6};
int fixed_pitch_kcon(const CLASS_CH& choice, const CLUMPGRP& group);

// CSEL, ZPX, gap, pieces, excess width, join offered, bad sublines, separable
inline constexpr std::array prejoined_dims{4, 4, 4, 4, 4, 2, 2, 2};
int prejoined_kcon(const CLASS_CH& choice, CLUMPGRP& group, const POLY_REGN& region, const LANGPACK& model);

// CSEL and ZPX of each candidate, gap, each a fragment, each with bad sublines. Either may be null.
inline constexpr std::array prebroken_dims{4, 4, 4, 4, 4, 2, 2, 2, 2};
int prebroken_kcon(const CLUMPGRP* group, const CLUMPGRP* next, const POLY_REGN& region);

inline constexpr std::array p1joined_dims{5, 4, 2, 2, 2};  // PCC, strong chops, join offered, bad sublines, separable
inline constexpr std::array p1broken_dims{5, 4, 2, 2};     // PCC, gap, fragment, bad sublines
int p1joined_kcon(const CLASS_CH& choice, CLUMPGRP& group);
int p1broken_kcon(const CLASS_CH& choice, const CLUMPGRP& group, const POLY_REGN& region);

// ZPX, (AMM,) pieces, join offered, bad sublines, combined, splitty region, joiny region, separable
inline constexpr std::array vpjoined_dims{4, 4, 2, 2, 2, 2, 2, 2};
inline constexpr std::array ammjoined_dims{4, 5, 4, 2, 2, 2, 2, 2, 2};
int vpjoined_kcon(const CLASS_CH& choice, CLUMPGRP& group, const POLY_REGN& region);
int ammjoined_kcon(const CLASS_CH& choice, CLUMPGRP& group, const POLY_REGN& region);

// ZPX, (AMM,) gap, fragment, bad sublines, combined, splitty region, joiny region
inline constexpr std::array vpbroken_dims{4, 4, 2, 2, 2, 2, 2};
inline constexpr std::array ammbroken_dims{4, 5, 4, 2, 2, 2, 2, 2};
int vpbroken_kcon(const CLASS_CH& choice, const CLUMPGRP& group, const POLY_REGN& region);
int ammbroken_kcon(const CLASS_CH& choice, const CLUMPGRP& group, const POLY_REGN& region);

// width against the font's, gap, pieces, join offered, the choice's bad sublines, combined
inline constexpr std::array wseg_dims{7, 4, 4, 2, 2, 2};
int wseg_kcon(const CLASS_CH& choice, const CLUMPGRP& group, int font, FontMeasure width, const POLY_REGN& region);

// Word trees have one table.
struct WordDigit {
  enum {
    dictionary,
    viterbi,
    alphabetic,
    capitals,
    top_choice,
    length,
    delta,
    worst_class,
    worst_width,
    worst_cut,
    bad
  };
};
inline constexpr std::array word_dims{16, 3, 3, 3, 3, 7, 3, 6, 6, 6, 2};
int word_kcon(const WORD_CH& reading, const WordPoset& slots);
// 0: no dictionary reading. With one, 1-3: this is it, 4-6: it is not. With two, 7-10: this is the first, 11-13: the
// second, 14-15: neither. Within each range the number tells plain words from compound ones.
int dict_word_kcon(const WORD_CH& reading, const WordPoset& slots);
// By how much the reading is worse than `other` at its worst place.
int word_ch_delta(const WORD_CH& reading, const WORD_CH* other);

// worst class, worst cut, share of sound characters, length, the neighbour's worst class, from the dictionary, no
// neighbour, neighbour from the dictionary, unrivalled, neighbour unrivalled
inline constexpr std::array junk_dims{6, 6, 5, 7, 6, 2, 2, 2, 2, 2};
int junk_word_kcon(const PARA_CH& path, int index, const LANGPACK& model);

}  // namespace zelk
