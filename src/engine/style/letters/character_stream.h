// A page's letters as the style pass reads them: one stream of characters, separators and page controls.
#pragma once

#include <span>
#include <vector>

#include "engine/model/characters/ravlin.h"
#include "host/page/page.h"

namespace zelk::style {

// Codes of the separator records.
inline constexpr Ravlin line_end_code{10};
inline constexpr Ravlin block_end_code{12};
inline constexpr Ravlin wide_space_code{16};
inline constexpr Ravlin space_code{32};
// The code of a record that stands for a small picture in the line.
inline constexpr Ravlin graphic_code{14};

bool is_separator_code(Ravlin code);

enum class StreamControl {
  none,  // a character or a separator
  process_page,
  new_page,
  close_page,
  between_pages,  // any order that is out of place inside a page
  zone_start,
  end,
};

// The stage for which a control record is meant.
enum class StreamChannel { all, template_pass, galley };

// Whether a letter is the first after a space, and then whether a dictionary knew its word.
enum class WordOpening { none, confirmed, suspect };

struct CPS {
  StreamControl control = StreamControl::none;
  StreamChannel channel = StreamChannel::all;

  Ravlin code = Ravlin::null;
  int left = 0;  // in pixels of the recognition image
  int top = 0;
  int width = 0;
  int height = 0;
  bool breaks_line = false;  // a space that counts as the end of a line, as the one after a drop capital
  LetterStyles style;        // what recognition found: italic, bold, the face, a fixed pitch and the underline
  WordOpening opening = WordOpening::none;
  int glyph_template = 0;  // shared by letters of one shape; 0 for none
  bool is_symbol = false;  // of a graphic: it is one sign, which may recur as a letter does
  int zone = 0;
  int cell = 0;

  // Of a new page.
  RavlinLanguage language = RavlinLanguage::english;
  bool dot_matrix = false;

  bool is_control() const { return control != StreamControl::none; }
  bool is_for(StreamChannel stage) const { return channel == StreamChannel::all || channel == stage; }
  bool is_separator() const { return !is_control() && is_separator_code(code); }
  tagRECT box() const { return {left, top, left + width, top + height}; }
};

bool is_dot_matrix_page(const CPage& page);

// The stream opens with a new page and ends with its close and the end record; without letters it is empty. Letters
// that reach out of `image`, or are too flat to be what they were read as, get no record.
std::vector<CPS> Letter2CPS(std::span<const LETTER> letters, const CPage& page, const CImage& image);

// Whether the records seen so far have opened a page. Reports orders that do not fit that, in the name of `reader`.
class PageState {
 public:
  explicit PageState(const char* reader) : reader_(reader) {}

  bool in_page() const { return in_page_; }
  void follow(StreamControl control);

 private:
  const char* reader_;
  bool in_page_ = false;
};

}  // namespace zelk::style
