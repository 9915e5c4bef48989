// How a text tells the typesetter to change the face. Emphasis runs from a word that opens with an underscore to the
// next underscore, _like this_; all other underscores are printed. The other faces hold for one word, which opens with
// their mark.
#pragma once

#include <string>
#include <string_view>

namespace zelk::training {

inline constexpr char16_t emphasis_mark = u'_';
inline constexpr char16_t small_capitals_mark = u'\uE000';
inline constexpr char16_t typewriter_mark = u'\uE001';

enum class Face { plain, emphasised, small_capitals, typewriter };

struct MarkedWord {
  std::u16string text;
  Face face = Face::plain;
};

// Takes the words of a paragraph in order, and strips them of their marks.
class MarkupReader {
 public:
  explicit MarkupReader(bool has_emphasis = true) : has_emphasis_(has_emphasis) {}

  MarkedWord read(std::u16string_view word);

 private:
  bool has_emphasis_;
  bool in_emphasis_ = false;
};

}  // namespace zelk::training
