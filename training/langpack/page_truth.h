// Says what the engine's candidates and readings really are, by who owns their ink.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <tuple>
#include <vector>

#include "engine/model/model_fwd.h"
#include "host/image/image.h"
#include "host/image/resample.h"
#include "host/page/letter.h"
#include "training/pages/rendered_page.h"

namespace zelk::training {

// How far a statement holds, from 0 to 1; nothing for a borderline case.
using Verdict = std::optional<float>;

// With quotation marks made alike, and without the spaces that are a matter of taste.
std::u16string plain_form(std::u16string_view text);
int edit_distance(std::u16string_view a, std::u16string_view b);

class PageTruth {
 public:
  // `ink` is the bilevel image that the engine reads. The printed page must outlive this.
  PageTruth(const RenderedPage& printed, const CImage& ink, const PageTransform& ink_to_print);

  Verdict spells(const CLUMPGRP& group, std::u16string_view text);
  // Letters that `read_as` spells, such as "fi", count as one.
  Verdict is_not_several(const CLUMPGRP& group, std::u16string_view read_as);
  // A speck counts as a piece, here and in the next: joining it to a letter is the way to be rid of it.
  Verdict is_no_piece(const CLUMPGRP& group);
  // Of one glyph, and no speck.
  bool is_mere_piece(const CLUMPGRP& group);
  Verdict has_boundary_between(const CLUMPGRP& left, const CLUMPGRP& right);
  // Whether two glyphs meet within a few pixels.
  bool is_junction(int x, int y) const;

  // It spells its ink, and starts and ends where words do.
  bool is_right(const WORD_CH& reading);
  bool is_text(const WORD_CH& reading);

  // The edit distance, line by line, so that the order of reading does not count.
  int count_errors(std::span<const LETTER> letters) const;

 private:
  // The pixels of a candidate or a word.
  struct Ink {
    std::map<int, int> of_glyph;
    int stray = 0;
    int total = 0;
  };

  const Ink& ink_of(const CLUMPGRP& group);
  Ink ink_of(const WORD_CH& reading);
  float share_of(int glyph, const Ink& ink) const;
  // Those that matter to the ink, or to which it matters.
  std::vector<int> glyphs_in(const Ink& ink) const;
  bool is_small_capital(int glyph) const;
  bool is_word_edge(int glyph_after) const;
  std::optional<int> line_of(const LETTER& letter) const;

  const RenderedPage& printed_;
  PageTransform ink_to_print_;
  Image<std::int32_t> owners_;
  std::vector<int> glyph_sizes_;
  std::map<std::tuple<int, int, int, int, int>, Ink> known_ink_;  // by box and perimeter
};

}  // namespace zelk::training
