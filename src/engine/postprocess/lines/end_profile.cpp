#include "engine/postprocess/lines/end_profile.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace zelk {
namespace {

constexpr int samples_per_stretch = 30;
constexpr int width_tolerance = 7;
constexpr int long_streak = 10;
constexpr int side_margin = 3;  // beyond half the width of a line
constexpr double mostly_gapped = 0.6;
constexpr double good_fit = 0.8;
constexpr double poor_fit = 0.725;

// What lies to one side of the line's axis.
struct SideRun {
  int ink = 0;
  int gaps = 0;
};

SideRun scan_side(const DirectedPage& page, LinePoint from, int step, int reach) {
  SideRun run;
  int open_gap = 0;
  for (LinePoint at = from; reach > 0 && at.across >= 0 && at.across < page.bounds().bottom;
       at.across += step, --reach) {
    const int value = page.pixel(at);
    if (value == 0) break;
    if (value == 1) {
      ++run.ink;
      run.gaps += open_gap;
      open_gap = 0;
    } else {
      ++open_gap;
    }
  }
  return run;
}

bool dwarfs(int wide, int narrow) {
  constexpr int max_narrow = 8;
  constexpr int min_ratio = 5;
  return narrow <= max_narrow && wide >= min_ratio * narrow;
}

// Counts like samples in a row; once long, it is not broken any more.
struct Streak {
  int length = 0;

  void feed(bool alike) {
    if (alike) {
      ++length;
    } else if (length < long_streak) {
      length = 0;
    }
  }
};

enum class Streaks { per_side, either_side };

class Profile {
 public:
  Profile(const DirectedPage& page, const CrossedLine& line, Streaks streaks)
      : page_(page), line_(line), streaks_(streaks) {}

  // From one pixel beyond `base` to `stop`. `skip` names the positions to pass over.
  template <class Skip>
  void measure(int base, int stop, int sign, Skip skip) {
    const double step = sign * std::max(1.0, sign * (stop - base) / double{samples_per_stretch});
    for (double position = base + sign; sign * (stop - static_cast<int>(position)) >= 0;) {
      if (skip(position)) {
        position += sign;
      } else {
        sample(position);
        position += step;
      }
    }
  }

  bool empty() const { return samples_ == 0; }
  double gapped_share() const { return share(gapped_); }
  double span_fit() const { return share(span_fits_); }
  // A stretch along the edge of a dark area counts as fitting.
  double ink_fit() const {
    constexpr double min_streak_share = 0.95;
    const int min_misfits = page_.vertical() ? 11 : 9;
    const int misfits = samples_ - ink_fits_;
    const int streak = std::max(first_streak_.length, second_streak_.length);
    const bool along_edge = misfits >= min_misfits && streak >= long_streak && streak >= min_streak_share * misfits;
    return share(ink_fits_ + (along_edge ? streak : 0));
  }

 private:
  double share(int count) const { return static_cast<double>(count) / samples_; }
  bool fits(int thickness) const { return std::abs(thickness - line_.width) < width_tolerance; }

  void sample(double position) {
    const LinePoint at{static_cast<int>(position), static_cast<int>(std::floor(line_.across_at(position) + 0.5))};
    const int reach = line_.width / 2 + side_margin;
    const SideRun first = scan_side(page_, {at.along, at.across - 1}, -1, reach);
    const SideRun second = scan_side(page_, at, 1, reach + 1);
    const int ink = first.ink + second.ink;
    const int gaps = first.gaps + second.gaps;
    const bool both_inked = first.ink != 0 && second.ink != 0;
    ++samples_;
    gapped_ += gaps != 0;
    ink_fits_ += ink != 0 && fits(ink);
    span_fits_ += both_inked && fits(ink + gaps);

    const bool first_wide = dwarfs(first.ink, second.ink);
    const bool second_wide = dwarfs(second.ink, first.ink);
    if (streaks_ == Streaks::either_side) {
      first_streak_.feed(first_wide || second_wide);
    } else if (both_inked) {
      second_streak_.feed(second_wide);
      if (!second_wide) first_streak_.feed(first_wide);
    }
  }

  const DirectedPage& page_;
  const CrossedLine& line_;
  Streaks streaks_;
  int samples_ = 0;
  int gapped_ = 0;
  int ink_fits_ = 0;
  int span_fits_ = 0;
  Streak first_streak_;
  Streak second_streak_;
};

int clearance(const LineCrossing& crossing) { return crossing.width / 2 + side_margin; }
int beside(const LineCrossing& crossing, int sign) { return crossing.at.along + sign * clearance(crossing); }

bool has_crossing(const CrossedLine& line, int index) { return index >= 0 && index < std::ssize(line.crossings); }

Profile piece_profile(const DirectedPage& page, const CrossedLine& line, int crossing, LineEnd which) {
  const int sign = static_cast<int>(which);
  const int line_end = which == LineEnd::start ? line.start.along : line.end.along;
  const int stop = has_crossing(line, crossing + sign) ? beside(line.crossings[crossing + sign], -sign) : line_end;
  Profile profile(page, line, page.vertical() ? Streaks::per_side : Streaks::either_side);
  profile.measure(beside(line.crossings[crossing], sign), stop, sign, [](double) { return false; });
  return profile;
}

int kept_stop(const CrossedLine& line, LineEnd which) {
  if (which == LineEnd::end) return beside(line.crossings.front(), 1);
  const LineCrossing& last = line.crossings.back();
  return line.end.along - last.at.along < clearance(last) ? beside(last, -1) : line.end.along;
}

Profile kept_profile(const DirectedPage& page, const CrossedLine& line, int crossing, LineEnd which) {
  const int sign = -static_cast<int>(which);
  int nearest = has_crossing(line, crossing + sign) ? crossing + sign : crossing;
  const auto on_crossing = [&](double position) {
    while (sign * (position - beside(line.crossings[nearest], sign)) > 0 && has_crossing(line, nearest + sign)) {
      nearest += sign;
    }
    return std::abs(position - line.crossings[nearest].at.along) < clearance(line.crossings[nearest]);
  };
  Profile profile(page, line, Streaks::either_side);
  profile.measure(beside(line.crossings[crossing], sign), kept_stop(line, which), sign, on_crossing);
  return profile;
}

}  // namespace

bool end_piece_looks_different(const DirectedPage& page, const CrossedLine& line, int crossing, LineEnd which) {
  const Profile piece = piece_profile(page, line, crossing, which);
  const Profile kept = kept_profile(page, line, crossing, which);
  if (piece.empty() || kept.empty()) return false;
  const bool gapped = piece.gapped_share() >= mostly_gapped && kept.gapped_share() >= mostly_gapped;
  if (gapped && kept.span_fit() >= good_fit && piece.span_fit() < poor_fit) return true;
  return kept.ink_fit() >= good_fit && piece.ink_fit() < poor_fit;
}

}  // namespace zelk
