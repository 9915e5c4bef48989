// The sums of money on a page, such as "12.50", and how far their figures stand apart.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "host/page/letter.h"

namespace zelk::reader {

// A mark between the figures of an amount, each perhaps a space away. All are places among the letters.
struct Separator {
  std::size_t before;  // the figure
  std::size_t mark;
  std::size_t after;
};

// Nothing but a figure may stand on the left, and just so many figures on the right. Only behind three does an amount
// go on.
std::optional<Separator> separator_at(std::span<const LETTER> letters, std::size_t mark, std::size_t figures = 2);

// The point of a sum in which a broken figure may pass for a letter, as in "7.U0", "U.00" and "2e.50". Another letter
// before all figures may belong to a currency: "S7.00".
std::optional<Separator> lettered_sum_at(std::span<const LETTER> letters, std::size_t mark);

// Whether that is the space of "9 50", no wider than a point makes it.
bool may_have_lost_point(std::span<const LETTER> letters, std::size_t space);

// Where the figures begin that end before the given place, and where the letters and figures do.
std::size_t first_figure(std::span<const LETTER> letters, std::size_t figure);
std::size_t start_of_run(std::span<const LETTER> letters, std::size_t index);

// From one figure of the cents to the other, and across the mark before them, from centre to centre.
double pitch_of(std::span<const LETTER> letters, const Separator& mark);
double step_across(std::span<const LETTER> letters, const Separator& mark);

constexpr double widest_step = 2.4;  // in pitches; a typewriter's point makes it 2

// Where letters are wide, a point has a cell of its own, about in the middle. A full stop keeps to the figure before
// it: after "won by 5. 12 left early" the gap is 2.8 times as wide or more, and on receipts it was 2.5 times at most.
bool has_own_cell(const LETTER& before, const LETTER& point, const LETTER& after);

// What a zero with missing dots may look like.
bool is_broken_ring(const LETTER& letter);

// The amounts of the page, with their right ends, which tell the columns. Thermal print can lose points without a
// trace. But "16 50" is an amount where its figures stand as far apart as those of the others, if it ends flush with
// some of them or fills a column alone.
class Amounts {
 public:
  explicit Amounts(std::span<const LETTER> letters);

  // Most amounts must have kept their points. Otherwise "2 50" may be two pieces at 50. But "0 40" has no other
  // meaning.
  bool include(std::span<const LETTER> letters, const Separator& gap) const;

  // Whether the column holds nothing but sums, apart from a few with letters. The items "7.10" and "7.1A" may share one
  // in sound print, so there it must be longer.
  bool fill_column_of(std::span<const LETTER> letters, const Separator& lettered) const;

  // Whether the others leave no doubt that this is a sum with broken figures.
  bool confirm(std::span<const LETTER> letters, const Separator& lettered) const;

  // Whether another amount, whose figures stand as far apart, has its point close to both.
  bool have_one_like(std::span<const LETTER> letters, const Separator& point) const;

  // Whether no space parts the point from the figures.
  bool have_close_point(std::span<const LETTER> letters, const Separator& point) const;

 private:
  struct Amount {
    double right;
    double step;        // from the last figure before the point to the first after it
    double pitch;       // from figure to figure
    double point_size;  // its area, in that of a square as wide as the pitch
  };

  // Whether most sums whose figures stand as far apart are made of figures alone.
  bool outnumber_those_like(std::span<const LETTER> letters, const Separator& lettered) const;

  static Amount measure(std::span<const LETTER> letters, const Separator& gap);
  static bool are_spaced_alike(const Amount& a, const Amount& b);
  static bool share_column(const Amount& a, const Amount& b);
  bool is_close(std::span<const LETTER> letters, const Separator& point) const;
  bool has_uneven_points() const;

  int usual_space_;
  std::vector<Amount> amounts_;
  std::vector<Amount> gaps_;
  std::vector<Amount> lettered_;
  bool is_worn_ = false;
};

}  // namespace zelk::reader
