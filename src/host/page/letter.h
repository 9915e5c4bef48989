// One recognised character of a page, or the space, leader or line end between two of them.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "host/base/box.h"
#include "host/base/flags.h"

namespace zelk {

enum class LetterStyle {
  upright = 0,
  italic = 1,
  not_bold = 2,
  bold = 3,
  sans_serif = 4,
  serif = 5,
  proportional = 6,
  fixed_pitch = 7,
  small_capital = 8,
  underlined = 9,
  struck_through = 10,
  subscript = 11,
  superscript = 12,
  drop_capital = 13,
  raised_capital = 14,
  inverted = 15,  // light on dark, as its zone
};
using LetterStyles = Flags<LetterStyle, std::uint16_t>;

// What ends with this record, and how its line runs.
enum class LetterEnd {
  line = 0,
  paragraph = 1,
  word = 2,
  zone = 3,
  page = 4,
  cell = 5,
  row = 6,
  in_cell = 7,
  vertical = 8,
  turned = 9,
  right_to_left = 10,
};
using LetterEnds = Flags<LetterEnd, std::uint16_t>;

enum class LetterMark {
  bullet = 0,
  page_parse = 15,  // made from a clump before recognition
  confident = 16,   // a second classifier agrees
  doubtful = 17,    // from a PDF text layer that does not match the picture
  confirmed = 23,   // vouched for by another source, or by its place in a table
  clump_mark = 31,  // handed on from the letter's clump
};
using LetterMarks = Flags<LetterMark, std::uint32_t>;

enum class LeaderKind : std::uint8_t { none = 0, dotted = 2, solid = 3, dashed = 4 };

// What the classifiers say of a character that may be an I, an l or a 1, or else an O, a zero or an o: a distance for
// each of the three readings.
struct LookAlikeViews {
  static constexpr std::uint8_t not_offered = 255;
  enum Witness : std::uint8_t { all_together, csel, pcc, zpx, amm, witness_count };

  std::array<std::array<std::uint8_t, witness_count>, 3> distances = all_missing();

  // Empty for a character that has none.
  static constexpr std::u16string_view readings_of(char16_t code) {
    if (std::u16string_view(u"Il1i|ІΙ").find(code) != std::u16string_view::npos) return u"Il1";
    return std::u16string_view(u"O0oОоΟο").find(code) != std::u16string_view::npos ? u"O0o" : u"";
  }

 private:
  static constexpr std::array<std::array<std::uint8_t, witness_count>, 3> all_missing() {
    std::array<std::array<std::uint8_t, witness_count>, 3> missing{};
    for (auto& reading : missing) reading.fill(not_offered);
    return missing;
  }
};

struct LETTER {
  static constexpr char16_t space_code = u' ';
  static constexpr char16_t object_code = 0xFFFC;  // stands for a picture within the text
  static constexpr std::uint16_t no_language = 0xFFFF;
  static constexpr std::uint8_t suspect_word_bit = 0x80;
  static constexpr std::uint8_t error_of_correction = 50;  // no classifier vouches for it
  static constexpr std::uint8_t this_engine = 15;          // a value of `source`

  // In pixels of the page image.
  std::uint16_t left = 0;
  std::uint16_t top = 0;
  std::uint16_t width = 0;
  std::uint16_t height = 0;
  std::uint16_t size = 0;  // cap height of the font
  std::uint16_t baseline = 0;

  std::uint16_t zone = 0;  // index of the OCR zone; in a PDF text layer the number of the structure tag
  std::uint16_t cell = 0;  // in a table zone
  char16_t code = 0;
  std::uint8_t error = 0;       // 0 (sure) to 99, plus suspect_word_bit
  std::uint8_t filledness = 0;  // of the font, in percent

  // Kept by the container.
  std::uint8_t alternative_count = 0;
  std::uint32_t first_alternative = 0;
  std::uint16_t colour_entry = 0;

  // Spaces only.
  std::uint16_t count = 0;  // of the characters that the record stands for
  LeaderKind leader = LeaderKind::none;

  // Pattern of the underline or leader; both 0 for a solid one.
  std::uint8_t dash = 0;
  std::uint8_t gap = 0;

  LetterStyles style;
  std::uint16_t style_lock = 0;  // not 0: the style is known and is not measured again
  LetterEnds ends;
  LetterMarks marks;
  std::uint8_t source = 0;       // the engine that read the letter
  std::uint8_t source_part = 0;  // and the part of it
  std::uint16_t language = 0;    // of the dictionary that confirmed the word
  std::uint16_t second_language = 0;
  char16_t clear_reading = 0;  // what a classifier takes it for with hardly a doubt, if anything
  LookAlikeViews look_alikes;

  int right() const { return left + width; }
  int bottom() const { return top + height; }
  tagRECT rect() const { return {left, top, right(), bottom()}; }
  void set_rect(const tagRECT& rect);

  bool is_space() const { return code == space_code; }
  bool ends_line() const { return ends.has(LetterEnd::line); }
  // A space between two words, but no leader.
  bool is_word_space() const { return is_space() && !ends_line() && leader == LeaderKind::none; }
  int error_estimate() const { return error & ~suspect_word_bit; }
  // No dictionary confirmed the letter's word.
  bool in_suspect_word() const { return (error & suspect_word_bit) != 0; }
};

}  // namespace zelk
