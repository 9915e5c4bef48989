// One letter or line end of the galley, with all that the style pass finds out about it.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/style/letters/character_stream.h"

namespace zelk::style {

enum class EntryFlag {
  word_start = 0,
  word_end = 1,
  line_end = 2,
  held = 3,       // contradicts the words that it shares glyphs with, and stays out of their statistics
  set_aside = 4,  // of another size than the letters of its kind, as the initial of a word in small capitals
  bold = 5,
  before_break = 6,  // a space ended its line, as happens to a drop capital
  underlined = 7,
  fixed_pitch = 8,  // as recognition found it
  small_capitals = 9,
  small_capitals_initial = 10,
  regular_evidence = 13,  // each such letter lets its word withstand a vote for bold
  bold_evidence = 14,     // or for regular
};
using EntryFlags = Flags<EntryFlag, std::uint16_t>;

// What a glyph's shape says about its face. An alternate form is one that only italics have, as the one-storey "a".
enum class StyleMark { serif = 0, sans = 1, alternate_form = 2 };
using StyleMarks = Flags<StyleMark, std::uint8_t>;

// A slant class is half the slant in degrees, 1 at least; 0 is unknown.
inline constexpr int upright_class = 1;
inline constexpr int min_italic_class = 4;
inline constexpr int usual_italic_class = 5;  // assumed of an alternate form that showed no slant

enum class ItalicMark { looks_italic = 0, italic = 1, upright = 2, candidate = 3 };
using ItalicMarks = Flags<ItalicMark, std::uint8_t>;

inline constexpr int no_cluster = 0;
inline constexpr int held_out = -1;

struct GalleyLetter {
  Ravlin code = line_end_code;
  int left = 0;  // in pixels of the recognition image
  int top = 0;
  int width = 0;
  int height = 0;
  int zone = 0;
  int cell = 0;
  int glyph_template = 0;
  bool ambiguous = false;  // may have been another character
  EntryFlags flags;
  LetterStyles attributes;  // italic, bold and the face, at first as recognition found them
  LetterStyles verdict;     // italic and the face, where its word or its line decided them

  int word = -1;             // in the word table
  int cluster = no_cluster;  // the style cluster and, once the groups are built, the style group

  int ink_count = 0;
  int ink_share = 0;     // percent of the box
  int stroke_width = 0;  // of the upright strokes; 0 when not measured

  int slant_class = 0;
  StyleMarks marks;
  std::uint16_t shape_measure = 0;  // its meaning depends on the character

  ItalicMarks italic_state;
  int expected_runs = 0;  // long straight edges of the character's upright form

  int line_width = 0;            // of the first stem
  std::optional<int> gap_ratio;  // white between the strokes, in percent of the ink
  int margin = 0;                // by which the gap ratio passed its limit
  int weight = 0;                // of that margin: positive for bold, negative for regular
  int bold_votes = 0;
  int regular_votes = 0;

  int right() const { return left + width; }
  tagRECT box() const { return {left, top, right(), top + height}; }
  bool is_separator() const { return code == line_end_code; }
  bool is_block_end() const { return is_separator() && flags.has(EntryFlag::line_end); }
  bool starts_word() const { return flags.has(EntryFlag::word_start); }
  bool ends_word() const { return flags.has(EntryFlag::word_end); }
  bool ends_line() const { return flags.has(EntryFlag::line_end); }
  bool is_bold() const { return flags.has(EntryFlag::bold); }
  bool is_italic() const { return attributes.has(LetterStyle::italic); }
  bool is_left_out() const { return flags.has_any({EntryFlag::held, EntryFlag::set_aside}); }
  // An italic "f" hangs below the line, so that its height is no cap height.
  bool is_slanted_f() const { return code == 'f' && slant_class >= min_italic_class; }
  bool is_long_f() const { return is_slanted_f() || (code == 'f' && marks == StyleMark::alternate_form); }
};

// Indexes into a batch's entries, ascending.
using LetterList = std::vector<int>;

GalleyLetter make_galley_letter(const CPS& record, RavlinLanguage language, const CImage& image);

// The entries of the word that holds `position`, and those from `position` to its end.
std::span<GalleyLetter> word_around(std::span<GalleyLetter> letters, int position);
std::span<GalleyLetter> rest_of_word(std::span<GalleyLetter> letters, int position);

// Whether the word is a capital followed by smaller capitals. Its initial gets or loses the flag that says so.
enum class CaseMode { lower_case = -1, unknown = 0, small_capitals = 1 };
CaseMode small_caps_word_test(std::span<GalleyLetter> letters, int position);
void mark_small_caps_words(std::span<GalleyLetter> letters);
void clear_word_hold_flags(std::span<GalleyLetter> letters, int position);

struct BucketFilter {
  int cluster = no_cluster;  // only the letters of this one
  bool skip_ambiguous = false;
  bool e_and_c_only = false;  // those that are not bold, together in one list
  bool keep_all = false;      // also held letters and those set aside
};

// A list for each character class that occurs, in the order of the classes.
std::vector<LetterList> bucket_letters(std::span<GalleyLetter> letters, const BucketFilter& filter);
// Splits a list by cluster, in the order of their first letters. Letters without a cluster are in none of the parts.
std::vector<LetterList> chain_letters_by_cluster(const LetterList& bucket, std::span<const GalleyLetter> letters);
// A list for each character in each style group.
std::vector<LetterList> character_groups(std::span<GalleyLetter> letters);

}  // namespace zelk::style
