// Writes a page's letters into the stream, with a separator wherever a word, a line or the kind of type ends.

#include "engine/style/letters/character_stream.h"

#include <algorithm>
#include <utility>

#include "engine/model/characters/character_tables.h"
#include "engine/model/choice/ravlin_code.h"
#include "host/language/character_classes.h"
#include "host/services/errors.h"
#include "host/services/log.h"

namespace zelk::style {
namespace {

// PageState::follow hands this to s_halt, and its messages spell the same number out as 0987, so
// they change together.
constexpr int halt_page_state = 987;

// By the values that a zone's languages take, in ascending order.
constexpr std::pair<int, RavlinLanguage> zone_languages[] = {
    {1, RavlinLanguage::english},  {2, RavlinLanguage::german},    {3, RavlinLanguage::french},
    {4, RavlinLanguage::dutch},    {5, RavlinLanguage::norwegian}, {6, RavlinLanguage::swedish},
    {7, RavlinLanguage::finnish},  {8, RavlinLanguage::danish},    {10, RavlinLanguage::portuguese},
    {11, RavlinLanguage::spanish}, {14, RavlinLanguage::italian},  {46, RavlinLanguage::brazilian},
};

// Walks the table upwards and lets a later hit overwrite an earlier one, so the highest value that
// a zone asks for wins. Zones asking for 2 and 3 give French, whichever comes first on the page.
// Without a hit the answer is English.
RavlinLanguage language_of(const CPage& page) {
  RavlinLanguage found = RavlinLanguage::english;
  for (const auto& [value, language] : zone_languages) {
    const auto asks_for_it = [wanted = value](const CZone& zone) {
      return zone.languages[0] == wanted || (zone.languages[0] >= 0 && zone.languages[1] == wanted);
    };
    if (std::ranges::any_of(page.ocr_zones(), asks_for_it)) found = language;
  }
  return found;
}

// The readers of bar codes, check marks, handwriting and the like, whose letters have no typeface.
bool is_from_special_reader(const LETTER& letter) {
  // Values of `LETTER::source`.
  constexpr int special_readers[] = {4, 5, 6, 7, 8, 9, 10, 14, 17};
  return std::ranges::count(special_readers, letter.source) > 0;
}

bool can_be_measured(const LETTER& letter, const CImage& image) {
  constexpr int flat_height = 3;  // in pixels
  if (letter.right() > image.width() || letter.bottom() > image.height()) return false;
  if (letter.height <= flat_height && ChrUIsAlNum(letter.code)) return false;
  return !is_from_special_reader(letter);
}

// Control characters are refused before the conversion, so a stray line feed among the letters
// cannot pass for the separator with code 10.
Ravlin stream_code(char16_t character) {
  if (character == u'\uFFFD' || character < u' ') return Ravlin::reject;
  return ChrConvFromUnicode2Ravlin(character).value_or(Ravlin::reject);
}

// Holds what the next letter is compared with: the last one's right edge, size and raising, and
// the place in the word. Letters must therefore come in reading order.
class StreamWriter {
 public:
  StreamWriter(std::vector<CPS>& stream, int dpi) : stream_(stream), dpi_(std::max(dpi, 1)) {}

  void write(const LETTER& letter) {
    // The order matters. The break is measured from the last letter's right edge, which
    // write_character overwrites and write_endings may set back to 0. Raising and size are stored
    // last, because continues_word compares them with those of the letter before.
    const bool after_initial = !continues_word(letter) && write_word_break(letter);
    write_character(letter, after_initial);
    write_endings(letter);
    in_initial_ |= letter.style.has_any(initials);
    raising_ = letter.style & raised_or_lowered;
    last_size_ = static_cast<std::uint8_t>(letter.size * 100 / dpi_);
  }

  void write_separator(Ravlin code) { stream_.push_back({.code = code, .style = {}}); }

 private:
  static constexpr LetterStyles initials{LetterStyle::drop_capital, LetterStyle::raised_capital};
  static constexpr LetterStyles raised_or_lowered{LetterStyle::subscript, LetterStyle::superscript};

  // A large initial and a superscript are set in another size than the rest of their word, and must not lend it theirs.
  bool continues_word(const LETTER& letter) const {
    if (letters_in_word_ == 0 || (in_initial_ && !letter.style.has_any(initials))) return false;
    if ((letter.style & raised_or_lowered) != raising_) return false;
    // Size matters for the second letter of a word, which must be about half as large as the first
    // or more; the 200 here against the 100 in `write` does the doubling. At 300 dpi a first
    // letter of 100 pixels is stored as 33. A second one of 40 pixels gives 26 and is split off,
    // one of 50 gives 33 and goes on.
    return letters_in_word_ > 1 || letter.size * 200 / dpi_ >= last_size_;
  }

  // Answers whether the break follows a large initial.
  bool write_word_break(const LETTER& letter) {
    if (last_right_ == 0) return false;
    constexpr int max_plain_spaces = 2;
    // A space comes here as a letter only when it ends something, since Letter2CPS drops the
    // others. Three or more spaces make a wide one.
    write_separator(letter.is_space() && letter.count > max_plain_spaces ? wide_space_code : space_code);
    CPS& record = stream_.back();
    record.left = letter.left;
    record.top = letter.top;
    record.width = letter.left - last_right_;
    return record.breaks_line = std::exchange(in_initial_, false);
  }

  void write_character(const LETTER& letter, bool after_initial) {
    using enum LetterStyle;
    const WordOpening opening = letter.in_suspect_word() ? WordOpening::suspect : WordOpening::confirmed;
    // On a letter's record breaks_line marks the first one after a large initial, or a
    // proportional style. Raising and initials are masked out of the style and do not reach the
    // stream.
    stream_.push_back({
        .code = stream_code(letter.code),
        .left = letter.left,
        .top = letter.top,
        .width = letter.width,
        .height = letter.height,
        .breaks_line = after_initial || letter.style.has(proportional),
        .style = letter.style & LetterStyles{italic, bold, sans_serif, serif, fixed_pitch, underlined},
        .opening = letters_in_word_ == 0 ? opening : WordOpening::none,
        .zone = letter.zone,
        .cell = letter.cell,
    });
    last_right_ = letter.right();
  }

  // A letter that ends word, line and page leaves the codes 32, 10 and 12, in this order. The
  // count of letters goes back to 0 at the end of a word but not of a line, so a word divided
  // between two lines goes on in the second and has one opening.
  void write_endings(const LETTER& letter) {
    const bool ends_word = letter.ends.has(LetterEnd::word);
    letters_in_word_ = ends_word ? 0 : letters_in_word_ + 1;
    if (ends_word) write_separator(space_code);
    if (letter.ends_line()) write_separator(line_end_code);
    if (letter.ends.has(LetterEnd::page)) write_separator(block_end_code);
    if (letter.ends.has_any({LetterEnd::line, LetterEnd::page})) last_right_ = 0;
  }

  std::vector<CPS>& stream_;
  const int dpi_;
  int last_right_ = 0;  // 0 at the start of a line
  int last_size_ = 0;   // in hundredths of an inch
  int letters_in_word_ = 0;
  bool in_initial_ = false;
  LetterStyles raising_;
};

}  // namespace

bool is_separator_code(Ravlin code) {
  return code <= space_code && _xctype(code).has(ControlType::separator) && !_Xtype(code).has(CharType::control);
}

bool is_dot_matrix_page(const CPage& page) {
  if (page.OCRZoneCount() == 0) return false;
  const RECOGNITIONMODULE module = page.OCRZone(0).module;
  return module == RECOGNITIONMODULE::dot_matrix || module == RECOGNITIONMODULE::draft_dot_matrix;
}

std::vector<CPS> Letter2CPS(std::span<const LETTER> letters, const CPage& page, const CImage& image) {
  std::vector<CPS> stream;
  if (letters.empty()) return stream;
  stream.reserve(letters.size() + letters.size() / 2);
  const auto write_control = [&](StreamControl control) { stream.emplace_back().control = control; };

  write_control(StreamControl::new_page);
  stream.back().language = language_of(page);
  stream.back().dot_matrix = is_dot_matrix_page(page);

  StreamWriter writer(stream, image.resolution().x);
  int zone = 0;
  for (std::size_t i = 0; i < letters.size(); ++i) {
    const LETTER& letter = letters[i];
    if (letter.is_space() && letter.ends.none()) continue;
    if (can_be_measured(letter, image)) writer.write(letter);
    // Looks one letter ahead, so that the control stands behind the last letter of the old zone.
    // Numbers only count up here: a letter of a lower zone opens nothing.
    if (i + 1 < letters.size() && letters[i + 1].zone > zone) {
      write_control(StreamControl::zone_start);
      zone = letters[i + 1].zone;
    }
  }
  if (!letters.back().ends_line()) writer.write_separator(line_end_code);
  // Zones behind that of the last letter still get their start: when the last one begun is 1 on a
  // page of four zones, two more follow.
  for (; zone < page.OCRZoneCount() - 1; ++zone) write_control(StreamControl::zone_start);
  write_control(StreamControl::close_page);
  write_control(StreamControl::end);
  return stream;
}

void PageState::follow(StreamControl control) {
  // process_page ends a page just as close_page does, and neither needs one to be open. Zone
  // starts and the end record leave the state alone.
  switch (control) {
    case StreamControl::new_page:
      if (in_page_) s_halt(halt_page_state, formatted("0987 %s: NEWPAGE while in newpage", reader_));
      in_page_ = true;
      break;
    case StreamControl::between_pages:
      if (in_page_) s_halt(halt_page_state, formatted("0987 %s: while in newpage", reader_));
      break;
    case StreamControl::process_page:
    case StreamControl::close_page:
      in_page_ = false;
      break;
    default:
      break;
  }
}

}  // namespace zelk::style
