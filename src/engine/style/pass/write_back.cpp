// Walks the entries of a batch and the letters of the page side by side.

#include "engine/style/pass/write_back.h"

#include <algorithm>
#include <cstdlib>

#include "host/services/log.h"

namespace zelk::style {
namespace {

// Each pair serves as the mask of a copy that replaces both of its marks at once. A finder that
// answers an empty set therefore leaves the letter with neither mark, meaning undecided.
constexpr LetterStyles slant_styles{LetterStyle::upright, LetterStyle::italic};
constexpr LetterStyles weight_styles{LetterStyle::not_bold, LetterStyle::bold};
constexpr LetterStyles face_styles{LetterStyle::sans_serif, LetterStyle::serif};
constexpr LetterStyles pitch_styles{LetterStyle::proportional, LetterStyle::fixed_pitch};
constexpr LetterStyles font_styles =
    slant_styles | weight_styles | face_styles | pitch_styles | LetterStyle::small_capital;

// The mask limits only the style marks; size and both languages go along whatever it holds.
void copy_font(const LETTER& from, LetterStyles styles, LETTER& space) {
  space.style.copy(styles, from.style);
  space.size = from.size;
  space.language = from.language;
  space.second_language = from.second_language;
}

// The line's face outranks the group's.
LetterStyles face_found(const GalleyLetter& entry, const StyleGroup& group) {
  if (entry.verdict.has_any(face_styles)) return entry.verdict & face_styles;
  if (tends_to_serif(group.serif_class)) return LetterStyle::serif;
  return tends_to_sans(group.serif_class) ? LetterStyle::sans_serif : LetterStyles{};
}

LetterStyles pitch_found(const StyleGroup& group) {
  // Zero means that no pitch was settled. Without this test it would pass for a fixed pitch below.
  if (group.letter_pitch == 0) return {};
  return group.letter_pitch == proportional_pitch ? LetterStyle::proportional : LetterStyle::fixed_pitch;
}

// A pitch that is in doubt contradicts neither.
LetterStyles reconciled_pitch(LetterStyles read, const StyleGroup& group) {
  if (read.none()) return pitch_found(group);
  const int pitch = group.letter_pitch;
  // A fixed reading falls only to a proportional group, a proportional one only to a positive
  // pitch. Read as proportional with a group pitch of 12, a letter loses its mark; with 0 either
  // reading stands.
  const bool stands = (read.has(LetterStyle::fixed_pitch) && pitch != proportional_pitch) ||
                      (read.has(LetterStyle::proportional) && pitch <= 0);
  return stands ? read : LetterStyles{};
}

LetterStyles slant_found(const GalleyLetter& entry, const StyleGroup& group) {
  // One sign of italic suffices, even in an upright group. A class below upright_class leaves the
  // slant open.
  if (group.slant_class > upright_class || entry.is_italic() || entry.verdict.has(LetterStyle::italic)) {
    return LetterStyle::italic;
  }
  return group.slant_class == upright_class ? LetterStyle::upright : LetterStyles{};
}

// Serves one batch. The cursor only moves forward, so entries must come in the order of the
// letters, and each letter is finished before the space after it copies its font.
class StyleWriter {
 public:
  StyleWriter(const PageAnalysis& analysis, std::span<LETTER> letters, int cursor, StyleFields fields)
      : analysis_(analysis), letters_(letters), cursor_(cursor), fields_(fields) {}

  int write_batch() {
    for (const GalleyLetter& entry : analysis_.letters) {
      if (entry.is_separator()) continue;
      // Fails only when the letters have run out, so the remaining entries have nothing to be
      // paired with.
      if (!advance_to(entry)) break;
      LETTER& letter = letters_[cursor_];
      // A lock guards the font only; the zone's flag is written regardless.
      if (letter.style_lock == 0) write_style(entry, letter);
      write_zone_flag(letter);
      ++cursor_;
    }
    // Spaces that end the batch are filled now, while the cursor still stands right behind their
    // source.
    fill_spaces();
    return cursor_;
  }

 private:
  bool at_end() const { return cursor_ >= std::ssize(letters_); }

  void write_zone_flag(LETTER& letter) const {
    const CPage& page = analysis_.facade.page;
    if (letter.zone >= page.OCRZoneCount()) return;
    letter.style.set(LetterStyle::inverted, page.OCRZone(letter.zone).flags.has(ZoneFlag::inverted));
  }

  void fill_spaces() {
    for (; !at_end() && letters_[cursor_].is_space(); ++cursor_) {
      // The page's first letter has no predecessor to copy from.
      if (cursor_ == 0) continue;
      LETTER& space = letters_[cursor_];
      // In a run of spaces each copies the one before, so the font travels along. The inverted
      // mark is left out because it comes from the space's own zone.
      if (space.style_lock == 0) copy_font(letters_[cursor_ - 1], font_styles, space);
      write_zone_flag(space);
    }
  }

  // Passes the letters that have no entry: those that the stream left out, and words that are a single ligature.
  bool advance_to(const GalleyLetter& entry) {
    // Filling spaces before each test means that the cursor never rests on a space when boxes are
    // compared.
    for (fill_spaces(); !at_end(); fill_spaces()) {
      const tagRECT box = letters_[cursor_].rect();
      if (box.left == entry.left && box.top == entry.top) return true;
      if (cursor_ + 1 < std::ssize(letters_) && letters_[cursor_ + 1].rect() == box) {
        // Letters sharing one box are passed together: an "fi" alone in its word moves the cursor
        // by two, without a warning.
        for (; !at_end() && letters_[cursor_].rect() == box; ++cursor_) write_zone_flag(letters_[cursor_]);
      } else {
        log_message(LogLevel::warning, "fcon: !!!! Can not synchronize LETTER & Galley !!!!\n");
        ++cursor_;
      }
    }
    return false;
  }

  void write_style(const GalleyLetter& entry, LETTER& letter) {
    const StyleGroup& group = analysis_.group(entry.cluster);
    // A font without capitals on the page is taken to have them at 7/5 of its x-height.
    if (const int size = group.tall_height != 0 ? group.tall_height : group.x_height * 7 / 5) {
      // An x-height of 20 without capitals gives 28. If both heights are 0, the previous size
      // stays. This must precede write_small_capital, which reads it.
      size_ = static_cast<std::uint16_t>(size);
    }
    LetterStyles& style = letter.style;
    if (fields_.has(StyleField::small_capitals)) write_small_capital(entry, group, letter);
    if (fields_.has(StyleField::face) || (fields_.has(StyleField::missing_face) && !style.has_any(face_styles))) {
      style.copy(face_styles, face_found(entry, group));
    }
    if (fields_.has(StyleField::pitch)) style.copy(pitch_styles, pitch_found(group));
    if (fields_.has(StyleField::disputed_pitch))
      style.copy(pitch_styles, reconciled_pitch(style & pitch_styles, group));
    if (fields_.has(StyleField::weight)) {
      style.copy(weight_styles, entry.is_bold() ? LetterStyle::bold : LetterStyle::not_bold);
    }
    if (fields_.has(StyleField::slant)) style.copy(slant_styles, slant_found(entry, group));
    if (fields_.has(StyleField::size)) letter.size = size_;
  }

  // Small capitals keep the size of the text that they stand in, if theirs is nearly the same.
  void write_small_capital(const GalleyLetter& entry, const StyleGroup& group, LETTER& letter) const {
    letter.style.set(LetterStyle::small_capital,
                     group.is_small_capitals() && !entry.flags.has(EntryFlag::small_capitals_initial));
    if (!group.is_small_capitals()) return;
    constexpr int max_difference = 2;  // in pixels
    // After a letter of size 30, a small capital of 32 takes 30 here, while one of 33 keeps 33.
    const bool like_previous = cursor_ > 0 && std::abs(letters_[cursor_ - 1].size - size_) <= max_difference;
    letter.size = like_previous ? letters_[cursor_ - 1].size : size_;
  }

  const PageAnalysis& analysis_;
  const std::span<LETTER> letters_;
  int cursor_;
  const StyleFields fields_;
  // Starts at 20 again with each batch, since each has its own writer.
  std::uint16_t size_ = 20;  // in pixels, of the last letter whose group had one
};

}  // namespace

int galley_write_back(const PageAnalysis& analysis, std::span<LETTER> letters, int cursor, StyleFields fields) {
  return StyleWriter(analysis, letters, cursor, fields).write_batch();
}

void atmflag4LETTER(std::span<LETTER> letters) {
  const auto can_lead = [](const LETTER& letter) { return !letter.is_space() || letter.ends_line(); };
  auto lead = letters.begin();
  for (auto letter = letters.begin(); letter != letters.end(); ++letter) {
    // The search stops at the last letter, so `lead` can be dereferenced even if nothing
    // qualifies. In a line of spaces it is the one that ends the line.
    if (letter == letters.begin() || letter[-1].ends_line()) lead = std::find_if(letter, letters.end() - 1, can_lead);
    // In " ab c" the first space copies "a" and the second "b". The page's first letter never lies
    // behind `lead`, so letter[-1] is not read there.
    if (letter->is_space())
      copy_font(letter <= lead ? *lead : letter[-1], font_styles | LetterStyle::inverted, *letter);
  }
}

}  // namespace zelk::style
