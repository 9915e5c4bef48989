// Accumulators for means, deviations and straight-line fits. All answer 0 while they are empty.

#pragma once

#include <vector>

namespace zelk {

class STAT_1D {
 public:
  void clear() { *this = {}; }
  void add(double value, int weight = 1) {
    count_ += weight;
    sum_ += weight * value;
    sum_of_squares_ += weight * value * value;
  }

  int count() const { return count_; }
  double mean() const { return count_ > 0 ? sum_ / count_ : 0; }
  // Of the population.
  double variance() const;
  double sd() const;

 private:
  int count_ = 0;
  double sum_ = 0;
  double sum_of_squares_ = 0;
};

// Weighted least-squares fit of y = m x + c.
class LINLSQ {
 public:
  void clear() { *this = {}; }
  void add(double x, double y, double weight = 1) { accumulate(x, y, weight, 1); }
  // Takes back an earlier `add`.
  void remove(double x, double y, double weight = 1) { accumulate(x, y, -weight, -1); }

  // Of points, whatever their weights.
  int count() const { return count_; }
  // The slope; 0 when all points have the same x.
  double m() const;
  // The best intercept for a given slope.
  double c(double slope) const;
  // Root mean square of the points' vertical distances from a line.
  double rms(double slope, double intercept) const;

 private:
  void accumulate(double x, double y, double weight, int points);

  int count_ = 0;
  double weight_ = 0;
  double x_ = 0;
  double y_ = 0;
  double xx_ = 0;
  double xy_ = 0;
  double yy_ = 0;
};

// The unweighted fit, with both coefficients at once.
class CLMS {
 public:
  struct Line {
    double slope = 0;
    double intercept = 0;
  };

  void Add(double x, double y) { fit_.add(x, y); }
  int count() const { return fit_.count(); }
  Line Calc() const { return {fit_.m(), fit_.c(fit_.m())}; }

 private:
  LINLSQ fit_;
};

// A trimmed mean. `Get` ignores, at the low and at the high end, `percent` of the values but no fewer than `count`;
// of few values it keeps the middle one or two.
class CMeanf {
 public:
  void Init() { values_.clear(); }
  void Add(double value) { values_.push_back(value); }
  int count() const { return static_cast<int>(values_.size()); }

  double Get(int low_percent, int low_count, int high_percent, int high_count) const;
  double Get(int percent, int count) const { return Get(percent, count, percent, count); }

 private:
  std::vector<double> values_;
};

// The same for integers, rounded to the nearest.
class CMean {
 public:
  void Init() { mean_.Init(); }
  void Add(int value) { mean_.Add(value); }
  int count() const { return mean_.count(); }

  int Get(int low_percent, int low_count, int high_percent, int high_count) const;
  int Get(int percent, int count) const { return Get(percent, count, percent, count); }

 private:
  CMeanf mean_;
};

}  // namespace zelk
