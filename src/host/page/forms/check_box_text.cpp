// Recognition reads the frame of a check box as whatever it resembles, often as several letters, or drops it as a
// drawing. It is found in the picture instead, and put where it stands in its line.
#include <algorithm>
#include <cstdlib>
#include <limits>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "host/page/forms/check_boxes.h"
#include "host/page/forms/form_services.h"
#include "host/page/forms/letter_removal.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// In cap heights of the text beside the box.
constexpr double min_side = 0.8;  // an x-height is less
constexpr double max_side = 2.5;
constexpr double max_distance = 8;

constexpr std::size_t max_boxes = 2000;  // more are a pattern

char16_t code_of(CheckBox::State state) {
  switch (state) {
    case CheckBox::State::empty:
      return u'\u2610';
    case CheckBox::State::ticked:
      return u'\u2611';
    case CheckBox::State::crossed:
      return u'\u2612';
  }
  return u'\u2610';
}

int typical_size(std::span<const LETTER> letters) {
  std::vector<int> sizes;
  for (const LETTER& letter : letters) {
    if (!letter.is_space()) sizes.push_back(letter.size);
  }
  return median_of(std::move(sizes));
}

class BoxInText {
 public:
  BoxInText(CLetterCont& letters, const CheckBox& box) : letters_(letters), box_(box) {}

  void put() {
    if (frames_a_word() || is_initial_de()) return;
    const std::optional<int> neighbour = nearest_letter();
    if (!neighbour) {
      replace_readings();
    } else if (suits(letters_.GetText()[*neighbour]) && !carries_on_word(*neighbour)) {
      const LETTER letter = ballot_box(letters_.GetText()[*neighbour]);
      remove_readings();
      insert(letter, *nearest_letter());
    }
  }

 private:
  bool is_reading(const LETTER& letter) const {
    return !letter.is_space() &&
           box_.frame.grown(2, 2).contains_pixel(letter.rect().centre_x(), letter.rect().centre_y());
  }

  // A manual shows keys and numbers its steps, and a page number may have a frame. What is read there is no mark,
  // unless it is unclear or a tick: a scribble is read as IE, a tick as v or s/.
  bool frames_a_word() const {
    constexpr std::u16string_view marks = u"xXvVIl";
    constexpr int max_error = 65;
    bool holds_letter = false;
    for (const LETTER& letter : letters_.GetText()) {
      if (!is_reading(letter)) continue;
      if (letter.height >= box_.frame.height() * 4 / 5) return false;  // the frame was read too
      if (letter.code == u'/' || letter.error_estimate() >= max_error) return false;
      holds_letter |= ChrUIsAlNum(letter.code) && !is_one_of(letter.code, marks);
    }
    return holds_letter && box_.state != CheckBox::State::empty;
  }

  // In bold type the Cyrillic letter is a frame with two feet. A box that was read as one has a space after it.
  bool is_initial_de() const {
    return std::ranges::any_of(letters_.GetText(), [&](const LETTER& letter) {
      return letter.code == u'Д' && is_reading(letter) && !letter.ends.has(LetterEnd::word);
    });
  }

  // A letter of a squarish typeface may still look like a box, but stands close to the next one or is too low.
  bool suits(const LETTER& neighbour) const {
    const int side = box_.frame.width();
    return -neighbour.rect().h_overlap(box_.frame) >= side / 5 && side >= min_side * neighbour.size &&
           side <= max_side * neighbour.size;
  }

  // What stands no further from a letter than the next one is a letter, too. In the wide type of a receipt that is as
  // far as a box stands from its label, and "FISH" would become "FIS ☑".
  bool carries_on_word(int neighbour) const {
    constexpr double least_apart = 1.5;  // a box stands, in gaps between the letters of its label
    const std::span<const LETTER> text = letters_.GetText();
    const bool is_before = text[neighbour].rect().centre_x() < box_.frame.centre_x();
    const int next = is_before ? neighbour - 1 : neighbour + 1;
    if (next < 0 || next >= std::ssize(text) || text[next].is_space()) return false;
    if (text[std::min(neighbour, next)].ends_line()) return false;
    const int letter_gap = -text[neighbour].rect().h_overlap(text[next].rect());
    return -text[neighbour].rect().h_overlap(box_.frame) < least_apart * letter_gap;
  }

  // Of the text that the box stands beside.
  std::optional<int> nearest_letter() const {
    std::optional<int> nearest;
    int min_gap = std::numeric_limits<int>::max();
    const std::span<const LETTER> text = letters_.GetText();
    for (int index = 0; index < std::ssize(text); ++index) {
      const LETTER& letter = text[index];
      if (letter.is_space() || is_reading(letter) || letter.ends.has(LetterEnd::turned)) continue;
      const tagRECT line{letter.left, letter.baseline - letter.size, letter.right(), letter.baseline};
      const int gap = -line.h_overlap(box_.frame);
      const int shared_height = line.v_overlap(box_.frame);
      if (gap < min_gap && gap <= max_distance * letter.size &&
          2 * shared_height >= std::min<int>(letter.size, box_.frame.height())) {
        min_gap = gap;
        nearest = index;
      }
    }
    return nearest;
  }

  LETTER ballot_box(const LETTER& neighbour) const {
    LETTER letter = neighbour;
    letter.code = code_of(box_.state);
    letter.set_rect(box_.frame);
    letter.error = 0;
    letter.alternative_count = 0;
    letter.language = letter.second_language = LETTER::no_language;
    letter.ends.set(LetterEnd::word);
    return letter;
  }

  // Far from the text, as in a column of boxes, what was read keeps its place.
  void replace_readings() {
    const std::span<const LETTER> text = letters_.GetText();
    const auto first = std::ranges::find_if(text, [&](const LETTER& letter) { return is_reading(letter); });
    if (first == text.end()) return;
    const int index = static_cast<int>(first - text.begin());
    remove_readings(index + 1);
    letters_.GetText()[index] = ballot_box(letters_.GetText()[index]);
  }

  void remove_readings(int from = 0) {
    for (int index = letters_.size() - 1; index >= from; --index) {
      if (is_reading(letters_.GetText()[index])) remove_from_text(letters_, index);
    }
  }

  void insert(const LETTER& letter, int neighbour) {
    const auto at = [&](int index) -> LETTER& { return letters_.GetText()[index]; };
    int place = neighbour;
    if (at(neighbour).rect().centre_x() < box_.frame.centre_x()) {
      ++place;
      if (place < letters_.size() && at(place).is_word_space()) ++place;
    }
    if (place > 0 && !at(place - 1).ends_line()) {
      if (at(place - 1).is_word_space()) {
        at(place - 1).set_rect({at(place - 1).left, at(place - 1).top, box_.frame.left, at(place - 1).bottom()});
      } else {
        at(place - 1).ends.set(LetterEnd::word);
        letters_.InsertSpace(place++, box_.frame.left, 1, /*underlined=*/false);
      }
    }
    letters_.InsertLetter(place, letter);
    if (place + 1 < letters_.size() && !at(place + 1).is_space()) {
      letters_.InsertSpace(place + 1, at(place + 1).left, 1, /*underlined=*/false);
    }
  }

  CLetterCont& letters_;
  const CheckBox& box_;
};

}  // namespace

void ImgFormPostProcessCheckboxInfo(CPage& page) {
  const CImage* ink = page.GetImage(IMAGEINDEX::bilevel);
  const int size = typical_size(page.GetText());
  if (!ink || size == 0) return;
  const int least = static_cast<int>(min_side * size);
  const int greatest = static_cast<int>(max_side * size);
  const std::vector<CheckBox> boxes = find_check_boxes(*ink, least, greatest);
  if (boxes.size() > max_boxes) return;
  for (const CheckBox& box : boxes) BoxInText(page.GetLetters(), box).put();
}

}  // namespace zelk
