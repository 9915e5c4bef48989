#include "host/page/preparation/draft.h"

#include <utility>

#include "host/image/text_measures.h"
#include "host/page/preparation/dot_matrix.h"
#include "host/page/preparation/pictures.h"
#include "host/page/preparation/underlined_marks.h"

namespace zelk {

Draft::Draft(CImage page, CImage shades, const DraftOrigin& origin, const LanguageSet& languages)
    : page_(std::move(page)), shades_(std::move(shades)), ink_(page_), origin_(origin), languages_(languages) {}

// The leaders of a menu may have more dots than it has letters.
std::vector<tagRECT> Draft::without_dots(std::vector<tagRECT> marks) const {
  std::erase_if(marks, [&](const tagRECT& mark) {
    const int shape = ink_.at(mark.centre_x(), mark.centre_y());
    return shape >= 0 && ink_[shape].box == mark && is_round_dot(ink_[shape]);
  });
  return marks;
}

// The size, slope and sense of a photographed sheet would be lost among the marks of the desk round it.
const std::vector<tagRECT>& Draft::marks() {
  if (!marks_) {
    const std::optional<Components> letters = without_underlines(page_, ink_);
    marks_ = without_marks_of_pictures(mark_boxes(letters ? *letters : ink_, origin_.enlargement), shades_);
    text_height_ = text_height_of(page_, without_dots(*marks_), origin_, languages_);
  }
  return *marks_;
}

std::optional<double> Draft::text_height() {
  marks();
  return text_height_;
}

}  // namespace zelk
