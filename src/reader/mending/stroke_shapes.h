// Tells a capital I from a small l where both are bare strokes. In most faces the capitals are a little lower than the
// small letters that go up: in type of 10 points at 300 dpi by 1 pixel, or by 2 or 3 in rounder faces. In the others,
// such as Helvetica, they are a little wider, by a third of a pixel.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <vector>

#include "host/image/image.h"
#include "host/language/languages.h"
#include "host/page/letter.h"

namespace zelk::reader {

struct TellingShape {
  char16_t code;  // I or l
  bool is_clear;  // as in clean print, where nothing else needs to speak for it
};

class StrokeShapes {
 public:
  // Learns both from the page's own letters. The 8-bit picture of the page, if there is one, shows parts of a pixel,
  // and has to outlive this.
  StrokeShapes(std::span<const LETTER> letters, const LanguageSet& languages, const CImage* grey);

  // What the bare stroke can only be. Nothing where the two are alike, or the page has too few letters to tell.
  std::optional<TellingShape> reading_of(const LETTER& stroke) const;

 private:
  struct Range {
    double low;
    double high;
    double spread() const { return high - low; }
    double distance(double value) const;
  };
  // Of a measure that is smaller for capitals.
  struct Kinds {
    Range capitals;
    Range small_letters;
    std::optional<TellingShape> reading_of(double value, double min_gap) const;
  };
  using KindsBySize = std::map<int, Kinds>;  // by the cap height that the letters give

  static Range range_of(std::vector<double>& values);

  const CImage* grey_;
  KindsBySize heights_;
  KindsBySize thinness_;
};

}  // namespace zelk::reader
