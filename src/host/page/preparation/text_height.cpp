// The sizes of the marks mostly tell the height. But frames, bars, icons and huge figures stand in rows as letters do,
// and a few of them outweigh some words. A page that was cleaned and reduced for their height would lose the words,
// while large letters are read just as well on a page that was prepared for small ones. So if there are letters far
// below the height, it is measured again without the marks that reach it.
#include "host/page/preparation/text_height.h"

#include <algorithm>
#include <iterator>

#include "host/base/band_index.h"
#include "host/base/median.h"
#include "host/image/text_measures.h"
#include "host/page/preparation/letter_sense.h"
#include "host/page/preparation/page_scale.h"

namespace zelk {
namespace {

std::optional<double> height_by_sizes(std::vector<tagRECT> marks, ImageSize size, const DraftOrigin& origin) {
  // As they were given, the dashes of a rule are too low to be letters. Enlarged, they would outnumber them.
  constexpr double lowest_letter = 3;
  if (origin.enlargement > 1)
    std::erase_if(marks, [&](const tagRECT& mark) { return mark.height() < lowest_letter * origin.enlargement; });
  if (const std::optional<double> of_body = body_text_height(marks)) return of_body;
  if (const std::optional<double> of_crop = crop_text_height(marks, size)) return of_crop;
  // A scanner knows its scale better than a page number or some dust can tell, and large letters need no help.
  if (origin.is_scan) return std::nullopt;
  const std::optional<double> alone = lone_text_height(marks, size);
  return alone && *alone < usual_text_height * origin.enlargement ? alone : std::nullopt;
}

// Letters stand side by side, or each in one of a row of frames. The accents and dots of larger letters do neither.
std::vector<tagRECT> letters_among(const std::vector<tagRECT>& marks, const std::vector<tagRECT>& frames,
                                   const CImage& draft) {
  BandIndex rows;
  for (const tagRECT& frame : frames) rows.add(frame.top, frame.bottom);
  std::vector<tagRECT> framed;
  std::ranges::copy_if(marks, std::back_inserter(framed), [&](const tagRECT& mark) {
    return rows.any_near(mark.top, mark.bottom, [&](int frame) { return frames[frame].contains(mark); });
  });
  std::vector<tagRECT> in_rows = letter_boxes(marks);
  std::vector<tagRECT> letters = std::move(in_rows.size() < framed.size() ? framed : in_rows);
  std::erase_if(letters, [&](const tagRECT& mark) { return may_be_drawing(mark, draft); });
  return letters;
}

// Letters so far below the height that a page prepared for it would lose them. Empty if they are but a few beside many
// larger ones, as footnotes are, or no letters at all.
std::vector<tagRECT> overlooked_letters(const CImage& draft, const std::vector<tagRECT>& marks, double height,
                                        const LanguageSet& languages) {
  constexpr double far_below = 0.4;  // the small letters of a text are higher
  constexpr std::size_t min_letters = 2;
  constexpr std::size_t max_others_per_letter = 4;
  // The crumbs of hatching had up to 0.13, and small blurred letters 0.2 and more.
  constexpr double min_known_share = 0.16;
  std::vector<tagRECT> low_marks;
  std::vector<tagRECT> high_marks;
  for (const tagRECT& mark : marks) (mark.height() < far_below * height ? low_marks : high_marks).push_back(mark);
  if (low_marks.size() < min_letters) return {};

  std::vector<tagRECT> others = letter_boxes(high_marks);
  std::erase_if(others, [](const tagRECT& mark) { return 4 * mark.width() < mark.height(); });
  std::vector<tagRECT> letters = letters_among(low_marks, others, draft);
  if (letters.size() < min_letters || max_others_per_letter * letters.size() < others.size()) return {};
  // No text consists of bars alone. So where nothing else is higher, the letters may be too blurred to be known.
  if (!others.empty() && share_of_known_letters(draft, letters, languages) < min_known_share) return {};
  return letters;
}

}  // namespace

std::optional<double> text_height_of(const CImage& draft, const std::vector<tagRECT>& marks, const DraftOrigin& origin,
                                     const LanguageSet& languages) {
  constexpr double about_as_high = 0.8;
  const std::optional<double> height = height_by_sizes(marks, draft.size(), origin);
  if (!height) return std::nullopt;
  const std::vector<tagRECT> overlooked = overlooked_letters(draft, marks, *height, languages);
  if (overlooked.empty()) return height;

  std::vector<tagRECT> rest = marks;
  std::erase_if(rest, [&](const tagRECT& mark) { return mark.height() >= about_as_high * *height; });
  if (const std::optional<double> of_rest = text_height_of(draft, rest, origin, languages)) return of_rest;
  std::vector<int> heights(overlooked.size());
  std::ranges::transform(overlooked, heights.begin(), [](const tagRECT& letter) { return letter.height(); });
  return median_of(std::move(heights));
}

}  // namespace zelk
