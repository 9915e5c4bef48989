// Tells a capital I from a small l where both are bare strokes. In most faces the capitals are a little lower than the
// small letters that go up: in type of 10 points at 300 dpi by 1 pixel, or by 2 or 3 in rounder faces. In the others,
// such as Helvetica, they are a little wider, by a third of a pixel.
//
// A 1 has a flag, which some faces hardly show: in Marcellus it is as small as the serif of an l. There it is told by
// its likeness to the strokes in the page's numbers.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "host/image/image.h"
#include "host/language/languages.h"
#include "host/page/letter.h"

namespace zelk::reader {

struct TellingShape {
  char16_t code;  // I or l
  bool is_clear;  // as in clean print, where nothing else needs to speak for it
};

// A classifier hardly doubts that it is one, even where the word was read with a 1.
bool is_typed_l(const LETTER& stroke);

class StrokeShapes {
 public:
  // Learns them from the page's own letters. The 8-bit picture of the page, if there is one, shows parts of a pixel.
  // Both pictures may be missing, and have to outlive this.
  StrokeShapes(std::span<const LETTER> letters, const LanguageSet& languages, const CImage* grey,
               const CImage* bilevel);

  // What the bare stroke can only be. Nothing where the two are alike, or the page has too few letters to tell.
  std::optional<TellingShape> reading_of(const LETTER& stroke) const;

  // "1" if it is like the ones of the page's numbers, and "Ili" if it is like the strokes of its words. Typewriter type
  // can tell an "I" from an "l", too. Empty where it is like neither or both.
  std::u16string_view own_print_of(const LETTER& stroke) const;

 private:
  // Where the left and right edges lie in each band of the height, from the middle and in heights.
  static constexpr int bands = 12;
  using Edges = std::array<double, 2 * bands>;
  struct MeanEdges {
    Edges sum{};
    int count = 0;

    bool is_known() const { return count >= 3; }
    void add(const Edges& edges);
    double distance(const Edges& edges) const;
    // As in faces without serifs, also where typewriter type stands among them.
    bool is_bare_stem() const;
  };
  struct OwnPrint {
    MeanEdges ones;
    MeanEdges capitals;
    MeanEdges small_letters;
  };
  using Font = std::array<int, 3>;
  static Font font_of(const LETTER& letter);
  std::optional<Edges> edges_of(const LETTER& stroke) const;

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
  const CImage* bilevel_;
  KindsBySize heights_;
  KindsBySize thinness_;
  std::map<Font, OwnPrint> own_print_;
};

}  // namespace zelk::reader
