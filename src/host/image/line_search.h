// Finds and erases straight rules in a bilevel image.
#pragma once

#include <optional>
#include <vector>

#include "host/image/image.h"

namespace zelk {

enum class LineDirection { horizontal = 0, vertical = 1 };

// A rule by its centre line, from left to right or from top to bottom.
struct RECLINE {
  tagPOINT start;
  tagPOINT end;
  int width = 1;  // thickness
  LineDirection direction = LineDirection::horizontal;
  bool dashed = false;
};

struct LineLimits {
  int min_length = 0;
  int max_length = max_image_side;
  int max_width = 0;
};

// Every unbroken stroke of set pixels within the limits, be it a rule or part of a letter.
std::vector<RECLINE> ImgSearchLine(const CImage& image, const tagRECT* area, LineDirection direction,
                                   const LineLimits& limits);

// The solid, broken and dashed rules of a page, horizontal ones first. A stroke that might belong to a letter is left
// out, since a false rule costs text and a missed one seldom does.
std::vector<RECLINE> find_ruling_lines(const CImage& page, const tagRECT* area = nullptr);

// Erases the thin, roughly horizontal stroke near the segment, and keeps whatever crosses it.
void ImgRemoveLine(CImage& image, tagPOINT from, tagPOINT to);

// The box of the shape from which a supposed rule was cut: all the ink connected to the inside of `rule`. Nothing when
// there is no ink or it reaches beyond `limit`.
std::optional<tagRECT> FindOriginalRect(const CImage& image, const tagRECT& rule, const tagRECT& limit);

}  // namespace zelk
