// Finds the members of a sequence that lie near a stretch of rows, or of columns, without going through them all.
#pragma once

#include <algorithm>
#include <vector>

namespace zelk {

class BandIndex {
 public:
  // Files the next member, which reaches from one coordinate to the other, both included.
  void add(int from, int to) {
    const int last = band_of(std::max(from, to));
    if (last >= std::ssize(bands_)) bands_.resize(last + 1);
    for (int band = band_of(std::min(from, to)); band <= last; ++band) bands_[band].push_back(count_);
    ++count_;
  }

  // The places, in rising order, of all members that touch the stretch, and of some that only come close.
  std::vector<int> near(int from, int to) const {
    std::vector<int> found;
    const int last = std::min<int>(band_of(std::max(from, to)), std::ssize(bands_) - 1);
    for (int band = band_of(std::min(from, to)); band <= last; ++band) {
      const auto added = found.insert(found.end(), bands_[band].begin(), bands_[band].end());
      std::inplace_merge(found.begin(), added, found.end());
      found.erase(std::unique(found.begin(), found.end()), found.end());
    }
    return found;
  }

  // Whether any member near the stretch passes the test, which may be asked about one of them several times.
  template <class Test>
  bool any_near(int from, int to, Test test) const {
    const int last = std::min<int>(band_of(std::max(from, to)), std::ssize(bands_) - 1);
    for (int band = band_of(std::min(from, to)); band <= last; ++band) {
      if (std::ranges::any_of(bands_[band], test)) return true;
    }
    return false;
  }

 private:
  static constexpr int band_size = 64;
  static constexpr int max_coordinate = 32767;

  static int band_of(int coordinate) { return std::clamp(coordinate, 0, max_coordinate) / band_size; }

  std::vector<std::vector<int>> bands_;
  int count_ = 0;
};

}  // namespace zelk
