// A letter counts only if the classifier is sure of it and knows one beside it, too: a cell of a code or a piece of a
// pattern may look like some letter, but hardly two in a row. Each letter that is known only before the step or only
// after it speaks for or against all the places, that is, connected changes, which it touches.
#include "host/page/preparation/letter_guard.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <vector>

#include "host/base/band_index.h"
#include "host/base/vectorised.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/text_measures.h"
#include "host/page/preparation/flatten.h"
#include "host/page/preparation/letter_sense.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Leaves 0 where a level has changed.
ZELK_VECTORISED void compare_levels(const std::uint8_t* before, const std::uint8_t* after, int width,
                                    std::uint8_t* __restrict out) {
  constexpr int least_change = 40;  // flattened paper differs by less
  for (int x = 0; x < width; ++x) out[x] = std::abs(before[x] - after[x]) >= least_change ? 0 : 255;
}

CImage changed_pixels(const CImage& before, const CImage& after) {
  if (after.bits_per_pixel() == 1) {
    CImage changed = before;
    XorImgs(changed, after);
    return changed;
  }
  CImage changed(after.size(), {}, 1);
  const auto is_same = [&](int y) { return std::memcmp(before.row(y), after.row(y), after.width()) == 0; };
  int top = 0;
  while (top < after.height() && is_same(top)) ++top;
  int bottom = after.height();
  while (bottom > top && is_same(bottom - 1)) --bottom;
  if (top == bottom) return changed;
  CImage unchanged({after.width(), bottom - top}, {}, 8);
  for (int y = top; y < bottom; ++y) compare_levels(before.row(y), after.row(y), after.width(), unchanged.row(y - top));
  changed.paste(0, top, ImageCutThreshold(unchanged, 1), unchanged.bounds());
  return changed;
}

bool stand_side_by_side(const tagRECT& letter, const tagRECT& other) {
  const auto [lower, higher] = std::minmax({letter.height(), other.height()});
  const int gap = std::max(letter.left, other.left) - std::min(letter.right, other.right);
  return 4 * gap > -lower && 2 * gap <= 3 * higher && 8 * lower >= 5 * higher && 2 * letter.v_overlap(other) >= lower;
}

// A letter that stands alone does not count, and most marks of a picture do.
std::vector<tagRECT> those_side_by_side(const std::vector<tagRECT>& marks) {
  BandIndex rows;
  for (const tagRECT& mark : marks) rows.add(mark.top, mark.bottom);
  std::vector<tagRECT> found;
  std::ranges::copy_if(marks, std::back_inserter(found), [&](const tagRECT& mark) {
    return rows.any_near(mark.top, mark.bottom, [&](int other) { return stand_side_by_side(mark, marks[other]); });
  });
  return found;
}

// Slanting bars cross each row once, and all alike. Those of a hatching look like slashes and like l's in italics.
std::vector<tagRECT> marks_but_bars(const Components& shapes) {
  std::vector<int> crossings(shapes.size());
  std::vector<int> longest(shapes.size());
  shapes.for_each_run([&](int shape, int, const PixelRun& run) {
    ++crossings[shape];
    longest[shape] = std::max(longest[shape], run.length());
  });
  std::vector<tagRECT> found;
  for (int i = 0; i < shapes.size(); ++i) {
    const auto& [box, area, perimeter] = shapes[i];
    const bool is_bar = 2 * box.width() >= box.height() && crossings[i] == box.height() &&
                        2 * longest[i] * std::int64_t{box.height()} <= 3 * area;
    if (!is_bar) found.push_back(box);
  }
  return found;
}

bool are_same_letter(const tagRECT& letter, const tagRECT& other) {
  const tagRECT both = letter & other;
  return !both.is_empty() && 10 * both.area() >= 7 * std::max(letter.area(), other.area());
}

// Boxes of letters, of which a page may have a hundred thousand.
class Letters {
 public:
  void add(const tagRECT& letter) {
    boxes_.push_back(letter);
    columns_.add(letter.left, letter.right);
  }

  bool empty() const { return boxes_.empty(); }
  auto begin() const { return boxes_.begin(); }
  auto end() const { return boxes_.end(); }

  template <typename Test>
  bool any_near(const tagRECT& area, Test test) const {
    return columns_.any_near(area.left, area.right, [&](int number) { return test(boxes_[number]); });
  }

 private:
  std::vector<tagRECT> boxes_;
  BandIndex columns_;
};

std::vector<tagRECT> difference(const Letters& letters, const Letters& others) {
  std::vector<tagRECT> found;
  std::ranges::copy_if(letters, std::back_inserter(found), [&](const tagRECT& letter) {
    return !others.any_near(letter, [&](const tagRECT& other) { return are_same_letter(letter, other); });
  });
  return found;
}

class ChangeJudge {
 public:
  ChangeJudge(const CImage& before, const CImage& after, const CleaningStep& step, const LanguageSet& languages)
      : step_(step), languages_(languages), changed_(changed_pixels(before, after)), places_(changed_) {
    if (places_.size() == 0) return;
    for (const Component& place : places_) area_ |= place.box;
    const int lines_around = 3 * step.text_height;
    area_ = area_.grown(lines_around, lines_around) & after.bounds();
    CImage old_part;
    CImage new_part;
    old_part.GetImageArea(before, &area_);
    new_part.GetImageArea(after, &area_);
    compare(old_part, new_part);
    if (step.ground != TextGround::as_given) return;
    old_part.InvertRect();
    new_part.InvertRect();
    compare(old_part, new_part);
  }

  // The pixels to put back, with the soft rim that changed by less. Empty if no letters were lost.
  CImage losses() {
    if (lost_.empty()) return {};
    log_balance();
    verdicts_.resize(places_.size());
    if (is_wrong_as_a_whole()) {
      for (Verdict& verdict : verdicts_) verdict.is_loss = true;
      return condemned();
    }
    for (const tagRECT& letter : won_) for_each_place_in(letter, [&](int place) { ++verdicts_[place].won; });
    for (const tagRECT& letter : lost_) for_each_place_in(letter, [&](int place) { ++verdicts_[place].lost; });
    for (Verdict& verdict : verdicts_) verdict.is_loss = verdict.lost > verdict.won;
    for (const tagRECT& letter : lost_) condemn_marks_beside(letter, letter.height(), 4);
    condemn_scraps();
    return condemned();
  }

  int letters_lost() const { return static_cast<int>(lost_.size()); }
  int letters_won() const { return static_cast<int>(won_.size()); }

 private:
  void log_balance() const {
    tagRECT area;
    for (const tagRECT& letter : lost_) area |= letter;
    log_message(LogLevel::correction, "put_lost_letters_back: %zu lost, %zu won at %d,%d,%d,%d", lost_.size(),
                won_.size(), area.left, area.top, area.right, area.bottom);
  }

  struct Verdict {
    int lost = 0;
    int won = 0;
    bool is_loss = false;
  };

  // Of thousands of specks, some look like letters.
  bool is_wrong_as_a_whole() const {
    constexpr int fewest_letters = 3;
    constexpr int most_changes_per_letter = 20;
    const auto balance = std::ssize(lost_) - std::ssize(won_);
    return step_.scope == Scope::page && balance >= fewest_letters &&
           most_changes_per_letter * balance >= places_.size();
  }

  CImage condemned() const {
    constexpr int soft_rim = 3;
    CImage found(changed_.size(), {}, 1);
    places_.for_each_run([&](int place, int y, const PixelRun& run) {
      if (verdicts_[place].is_loss) fill_bits(found.row(y), run.start, run.end, true);
    });
    for (int i = 0; i < soft_rim; ++i) ImgDilatation8(found);
    return found;
  }

  bool is_changed_in(const tagRECT& box) const { return ImageHistogram(changed_, &box)[1] > 0; }

  // The classifier may be sure of a letter only before a step, or only after it, though the step took no more than the
  // strokes around it. Such a letter is neither lost nor won.
  void compare(const CImage& before, const CImage& after) {
    const CImage old_ink = ink_of(before);
    const Letters old_letters = changed_letters(old_ink);
    // What a step on the whole page has won may outweigh letters that another comparison finds lost.
    if (old_letters.empty() && step_.scope == Scope::things) return;
    const CImage new_ink = ink_of(after);
    const Letters new_letters = changed_letters(new_ink);
    CImage redrawn = old_ink;
    XorImgs(redrawn, new_ink);
    const auto is_redrawn = [&](const tagRECT& letter) {
      constexpr int least_share = 10;  // one in so many pixels; a letter that is wiped changes nearly all of them
      const tagRECT box = letter.moved(-area_.left, -area_.top);
      return least_share * ImageHistogram(redrawn, &box)[1] > ImageHistogram(old_ink, &box)[1];
    };
    std::ranges::copy_if(difference(old_letters, new_letters), std::back_inserter(lost_), is_redrawn);
    std::ranges::copy_if(difference(new_letters, old_letters), std::back_inserter(won_), is_redrawn);
  }

  // The letters that a part of the page has where anything has changed.
  Letters changed_letters(const CImage& ink) const {
    std::vector<tagRECT> marks = marks_but_bars(Components(ink));
    const auto on_page = [&](const tagRECT& box) { return box.moved(area_.left, area_.top); };
    std::erase_if(marks, [&](const tagRECT& mark) {
      return may_be_drawing(mark, ink) || !is_changed_in(on_page(mark).grown(mark.height(), 0));
    });
    marks = those_side_by_side(marks);
    const std::vector<bool> are_known = are_known_letters(ink, marks, languages_);
    Letters letters;
    Letters known;
    for (std::size_t i = 0; i < marks.size(); ++i) {
      if (are_known[i]) known.add(on_page(marks[i]));
    }
    for (const tagRECT& letter : known) {
      if (is_cross(letter.moved(-area_.left, -area_.top), ink)) continue;
      const tagRECT around = letter.grown(2 * letter.height(), 0);
      const auto is_beside = [&](const tagRECT& other) { return stand_side_by_side(letter, other); };
      if (is_changed_in(letter) && known.any_near(around, is_beside)) letters.add(letter);
    }
    return letters;
  }

  CImage ink_of(const CImage& part) const {
    if (part.bits_per_pixel() == 1) return part;
    if (step_.ground == TextGround::white) return ImageCutThreshold(part, ink_threshold);
    return ImageCutThreshold(flatten(part, step_.text_height, Edges::plain, Print::letters_alone), ink_threshold);
  }

  template <typename Visit>
  void for_each_place_in(const tagRECT& box, Visit visit) const {
    std::vector<int> found;
    const tagRECT inside = box & changed_.bounds();
    for (int y = inside.top; y < inside.bottom; ++y) {
      for (const PixelRun& run : GetRuns(changed_, y, inside.left, inside.right)) {
        found.push_back(places_.at(run.start, y));
      }
    }
    std::ranges::sort(found);
    found.erase(std::ranges::unique(found).begin(), found.end());
    std::ranges::for_each(found, visit);
  }

  // The classifier can't tell an l, a stop or the dot of an i from other marks. But they stand close beside letters, or
  // beside each other, as in "ill".
  void condemn_marks_beside(const tagRECT& mark, int letter_height, int further_marks) {
    for_each_place_in(mark.grown(letter_height / 3, letter_height / 4), [&](int place) {
      Verdict& verdict = verdicts_[place];
      const tagRECT& box = places_[place].box;
      if (verdict.is_loss || verdict.won > 0 || box.width() > 0.6 * letter_height ||
          box.top < mark.top - 0.4 * letter_height || box.bottom > mark.bottom + 0.3 * letter_height)
        return;
      verdict.is_loss = true;
      if (box.height() > 0.6 * letter_height && further_marks > 0)
        condemn_marks_beside(box, letter_height, further_marks - 1);
    });
  }

  // What is left of a change that was mostly undone would stick to the letters.
  void condemn_scraps() {
    const CImage undone = condemned();
    places_.for_each_run([&](int place, int y, const PixelRun& run) {
      Verdict& verdict = verdicts_[place];
      if (verdict.won == 0 && !verdict.is_loss) verdict.is_loss = !GetRuns(undone, y, run.start, run.end).empty();
    });
  }

  const CleaningStep& step_;
  const LanguageSet& languages_;
  const CImage changed_;
  const Components places_;
  tagRECT area_;  // all places, with the lines around them
  std::vector<tagRECT> lost_;
  std::vector<tagRECT> won_;
  std::vector<Verdict> verdicts_;  // on each place
};

}  // namespace

void put_lost_letters_back(const CImage& before, CImage& page, const CleaningStep& step, const LanguageSet& languages) {
  const CImage losses = ChangeJudge(before, page, step, languages).losses();
  if (losses.empty()) return;
  const RunTable runs(losses);
  for (int y = runs.top(); y < runs.bottom(); ++y) {
    for (const PixelRun& run : runs.row(y)) page.paste(run.start, y, before, {run.start, y, run.end, y + 1});
  }
}

bool spoils_letters(const CImage& before, const CImage& after, const LanguageSet& languages) {
  // A few are lost in any redrawing. Where joining a printer's dots helped, up to 1.1 letters were lost for each that
  // was won, and from 1.5 where it did harm.
  constexpr int fewest_letters = 3;
  constexpr double most_lost_per_won = 1.3;
  const CleaningStep step{.scope = Scope::page};
  int lost = 0;
  int won = 0;
  // Enough letters are known upside down, but none on its side.
  for (const IMG_ROTATE turn : {IMG_ROTATE::none, IMG_ROTATE::right}) {
    const auto turned = [turn](const CImage& page) {
      CImage result;
      result.RotateImageArea(page, nullptr, turn);
      return result;
    };
    const ChangeJudge judge(turned(before), turned(after), step, languages);
    lost += judge.letters_lost();
    won += judge.letters_won();
  }
  log_message(LogLevel::correction, "spoils_letters: %d lost, %d won", lost, won);
  return lost >= fewest_letters && lost > most_lost_per_won * won;
}

}  // namespace zelk
